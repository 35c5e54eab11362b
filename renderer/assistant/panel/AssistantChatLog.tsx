/*
 * Shows the conversation: finished entries, then the answer that is still being written. Entries
 * are drawn by kind, and the running answer comes from the chat's question, which is null when
 * nothing is being asked. The log keeps itself scrolled to the end while either grows, until the
 * user scrolls up.
 */
import { Check, Copy } from "lucide-react"
import { memo, useEffect, useLayoutEffect, useRef, useState } from "react"
import { Button } from "../../ui/Button.tsx"
import type { ChatEntry } from "../chat.ts"
import { askAiModes } from "../modes.ts"
import { AssistantActionChips } from "./AssistantActionChips.tsx"
import { AssistantStatusLine } from "./AssistantStatusLine.tsx"
import { useChat } from "./ChatContext.ts"
import { FailureCard } from "./FailureCard.tsx"
import { MarkdownAnswer } from "./MarkdownAnswer.tsx"
import { ReviewEntryView } from "./ReviewEntryView.tsx"
import { UsagePanel } from "./UsagePanel.tsx"

/** Whoever has scrolled up further than this is reading. */
const followingDistance = 120

/** What was said so far. */
export function AssistantChatLog({ isReady }: { readonly isReady: boolean }) {
  // A null question means idle. Only then can the last entry's dead end be active, so the ways out
  // of a failure aren't offered on older entries or during a new question.
  const { entries, isAsking } = useChat(({ entries, question }) => ({ entries, isAsking: question !== null }))
  const log = useFollowingScroll()
  return (
    <div
      ref={log}
      role="log"
      aria-label="Conversation"
      className="flex min-h-0 flex-1 flex-col gap-3 overflow-y-auto px-3 py-3 [scrollbar-gutter:stable] outline-offset-[-2px]"
    >
      {entries.length === 0 && (
        <div className="m-auto flex max-w-72 flex-col items-center gap-3 text-center text-muted">
          <p>
            {isReady
              ? "Ask a question about this document, or request an edit. Answers are grounded in the actual ontology content."
              : "Pick a model below to add your API key, then ask a question or request an edit."}
          </p>
          <AssistantActionChips />
        </div>
      )}
      {entries.map((entry, index) => (
        <ChatEntryView
          key={entry.id}
          entry={entry}
          deadEndActive={!isAsking && index === entries.length - 1}
        />
      ))}
      <RunningAnswer />
    </div>
  )
}

/** Follows what is added at the end, unless the user reads further up. */
function useFollowingScroll() {
  const log = useRef<HTMLDivElement>(null)
  // A ref, because scrolling shouldn't render anything and the layout effect needs the latest
  // value. It starts as true, so a chat that already has entries opens at its end.
  const isFollowing = useRef(true)
  const { entries, question } = useChat(({ entries, question }) => ({ entries, question }))
  useEffect(() => {
    const element = log.current
    const onScroll = () => {
      if (!element) return
      const { scrollHeight, scrollTop, clientHeight } = element
      // With a content height of 1000 and a view of 400, a scrollTop of 500 leaves 100 below, so
      // the log keeps following; at 400 there are 200 left and it stops.
      isFollowing.current = scrollHeight - scrollTop - clientHeight <= followingDistance
    }
    element?.addEventListener("scroll", onScroll, { passive: true })
    return () => element?.removeEventListener("scroll", onScroll)
  }, [])
  const draft = question?.draft
  // biome-ignore lint/correctness/useExhaustiveDependencies: these are what makes the log longer
  useLayoutEffect(() => {
    const element = log.current
    // Uses the answer from the last scroll event, before the new content came. Measuring now would
    // take a long addition for the user having scrolled up. As a layout effect it runs before
    // painting, so the log doesn't visibly jump.
    if (element && isFollowing.current) element.scrollTop = element.scrollHeight
  }, [entries, draft, question?.statusText])
  return log
}

function RunningAnswer() {
  const question = useChat(({ question }) => question)
  if (!question) return null
  return (
    <>
      {question.draft && (
        // Read aloud once it is whole.
        <div aria-live="off" className={answerLook}>
          <MarkdownAnswer text={question.draft} />
        </div>
      )}
      <AssistantStatusLine {...question} />
    </>
  )
}

/**
 * Shared by the running draft and the finished answer, so the box keeps its look when one replaces
 * the other.
 */
const answerLook = "flex min-w-0 flex-col gap-2 rounded-lg bg-sunken px-3 py-2"

/**
 * Memoised so that finished entries, with their Markdown, aren't drawn again for each piece of a
 * draft. This works only while an unchanged entry stays the same object.
 */
const ChatEntryView = memo(function ChatEntryView({
  entry,
  deadEndActive,
}: {
  readonly entry: ChatEntry
  /** It is the last one, and nothing is being asked. */
  readonly deadEndActive: boolean
}) {
  if (entry.role === "user") {
    // An action that is no longer among the modes shows its raw id.
    const mode = askAiModes.find(({ id }) => id === entry.action)?.label ?? entry.action
    return (
      <div className="ml-8 max-w-full self-end rounded-lg bg-accent-tint px-3 py-2">
        <div className="text-xs font-medium text-muted">{mode}</div>
        <div className="wrap-anywhere whitespace-pre-wrap">{entry.text}</div>
      </div>
    )
  }
  if (entry.kind === "error") return <FailureCard entry={entry} isActive={deadEndActive} />
  if (entry.kind === "review") return <ReviewEntryView entry={entry} />
  // Errors and reviews have returned by now, so what is left is an answer.
  return (
    <div className={answerLook}>
      <MarkdownAnswer text={entry.text} />
      <CopyAnswer text={entry.text} />
      <UsagePanel events={entry.contextUsed} usage={entry.usage} />
    </div>
  )
})

const copiedMs = 1500

function CopyAnswer({ text }: { readonly text: string }) {
  // Counts copies instead of just setting a flag, so that each one restarts the timer. A second
  // copy after 1000 ms clears the first timer, and "Copied" stays until 2500 ms.
  const [copies, setCopies] = useState(0)
  const [isCopied, setIsCopied] = useState(false)
  useEffect(() => {
    // Zero is the state after mounting, when nothing has been copied.
    if (copies === 0) return
    setIsCopied(true)
    const timer = setTimeout(() => setIsCopied(false), copiedMs)
    return () => clearTimeout(timer)
  }, [copies])
  // A refused clipboard write is swallowed, and the button simply keeps saying "Copy".
  return (
    <Button
      look="quiet"
      size="small"
      className="-ml-2 self-start"
      icon={isCopied ? <Check /> : <Copy />}
      onClick={() =>
        void navigator.clipboard.writeText(text).then(
          () => setCopies(count => count + 1),
          () => {},
        )
      }
    >
      {isCopied ? "Copied" : "Copy"}
    </Button>
  )
}
