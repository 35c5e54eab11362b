/*
 * Lays out the assistant's panel for the open project: a header, the conversation so far and the
 * input. The outer component picks the chat by project id and hands it down through a context, so
 * the log, the action chips and the composer work on the same one. Readiness and the recovery lock
 * are read once above the composer, which turns them into a disabled input and a placeholder that
 * gives the reason. Submitting passes the chat's current text and action to ask, and the reply
 * shows up through the chat's state.
 */
import { CircleHelp, X } from "lucide-react"
import { useMemo, useState } from "react"
import type { AskAiMode } from "../../../protocol/routes/assistant.ts"
import { IconButton } from "../../ui/IconButton.tsx"
import { keepFocusInside } from "../../ui/keepFocusInside.ts"
import { Notice } from "../../ui/Notice.tsx"
import { readEditor, useEditor } from "../assistantEditor.ts"
import { ask, chatAbout } from "../chats.ts"
import { useProjectRecovery } from "../recoveryLock.ts"
import { selectedLines } from "../selectionContext.ts"
import { AskAiGuideDialog } from "./AskAiGuideDialog.tsx"
import { AssistantActionChips } from "./AssistantActionChips.tsx"
import { AssistantChatLog } from "./AssistantChatLog.tsx"
import { AssistantInput } from "./AssistantInput.tsx"
import { ChatContext, useChat, useOntologyChat } from "./ChatContext.ts"
import { ProviderLine } from "./ProviderLine.tsx"
import { useSlashCommands } from "./slashCommands.ts"
import { type Readiness, useProviderReadiness } from "./useProviderReadiness.ts"

/** The conversation about the open ontology. */
export function AskAiPanel({ takesFocus }: { readonly takesFocus: boolean }) {
  const projectId = useEditor(({ projectId }) => projectId)
  // Without a project this stays empty and the panel shows a notice instead. The memo looks the
  // chat up again only when the project changes, not on each render.
  const chat = useMemo(() => projectId && chatAbout(projectId), [projectId])
  return (
    <section
      aria-label="Ask AI"
      tabIndex={-1}
      ref={keepFocusInside}
      className="flex min-h-0 min-w-0 flex-1 flex-col bg-surface outline-none"
    >
      <AskAiPanelHeader />
      {chat ? (
        <ChatContext value={chat}>
          <Conversation takesFocus={takesFocus} />
        </ChatContext>
      ) : (
        <Notice className="m-3">Open a project first — the assistant needs one to work against.</Notice>
      )}
    </section>
  )
}

function AskAiPanelHeader() {
  // The guide is mounted only while this is true, so closing it discards the dialog altogether.
  const [isGuideOpen, setIsGuideOpen] = useState(false)
  const documentPath = useEditor(({ documentPath }) => documentPath)
  return (
    <header className="flex h-9 shrink-0 items-center gap-2 border-b border-line px-3">
      <h2 className="font-semibold">Ask AI</h2>
      <span className="min-w-0 flex-1 truncate text-sm text-faint">{documentPath}</span>
      <IconButton label="Guide" icon={<CircleHelp />} onClick={() => setIsGuideOpen(true)} />
      <IconButton label="Close" icon={<X />} onClick={() => readEditor().closePanel()} />
      {isGuideOpen && <AskAiGuideDialog onClose={() => setIsGuideOpen(false)} />}
    </header>
  )
}

function Conversation({ takesFocus }: { readonly takesFocus: boolean }) {
  // Read here rather than in the children, so the log's opening hint and the composer work from
  // the same value.
  const readiness = useProviderReadiness()
  // The lock stops new questions but leaves the log in place, so earlier answers can still be
  // read.
  const { locked } = useProjectRecovery()
  return (
    <>
      {locked && (
        <Notice tone="warning" className="m-3 mb-0 shrink-0">
          Changes are paused until the project is checked. See the notice above the code.
        </Notice>
      )}
      <AssistantChatLog isReady={readiness.isReady} />
      <AskAiComposer readiness={readiness} isLocked={locked} takesFocus={takesFocus} />
    </>
  )
}

function AskAiComposer({
  readiness,
  isLocked,
  takesFocus,
}: {
  readonly readiness: Readiness
  readonly isLocked: boolean
  readonly takesFocus: boolean
}) {
  const chat = useOntologyChat()
  // Only what the composer draws is selected. The typed text isn't among it, as it is needed just
  // at submission.
  const { hasEntries, isAsking, action } = useChat(({ entries, question, action }) => ({
    hasEntries: entries.length > 0,
    isAsking: question !== null,
    action,
  }))
  const { managedProvider, isReady, modelUnavailable } = readiness
  const commands = useSlashCommands(managedProvider !== null)
  return (
    <div className="relative flex shrink-0 flex-col gap-2 border-t border-line px-3 py-2">
      {hasEntries && <AssistantActionChips compact />}
      <SelectionChip />
      <AssistantInput
        commands={commands}
        disabled={!isReady || modelUnavailable !== null || isLocked}
        isWaiting={isAsking}
        takesFocus={takesFocus}
        placeholder={askAiPlaceholder(readiness, isLocked, action)}
        onSubmit={() => {
          // Taken from the chat at the moment of submitting, not from the last render, so the text
          // and the action are the current ones and belong together.
          const { input, action } = chat.getState()
          void ask(chat, { text: input, action })
        }}
      />
      <ProviderLine managedProvider={managedProvider} />
    </div>
  )
}

function askAiPlaceholder(
  { isReady, modelUnavailable }: Readiness,
  isLocked: boolean,
  action: AskAiMode,
): string {
  // The first match wins, so the order ranks the reasons: someone without a key whose project is
  // also locked reads about the lock. The first four cases mirror the composer's disabled
  // condition, and a new reason to disable the input needs its own text here.
  if (isLocked) return "Paused until the recovery notice above is resolved..."
  if (!isReady) return "Add an API key using the model picker below..."
  // Has to come before the next test, because "loading" is truthy too and would otherwise be
  // reported as a failure.
  if (modelUnavailable === "loading") return "Looking for available models..."
  if (modelUnavailable) return "Couldn't load available models — check your API key below..."
  return action === "local-edit" ? "Describe the change you want..." : "Type your question..."
}

function SelectionChip() {
  const selection = useEditor(({ editorSelection }) => editorSelection)
  // The chip follows the editor's state: its button asks the editor to clear the selection, and
  // the chip goes once the editor reports none.
  if (!selection) return null
  return (
    <div className="flex items-center gap-1 self-start rounded-full bg-hover py-px pr-1 pl-2.5 text-sm text-muted">
      {`Using your selection: ${selectedLines(selection)}`}
      <IconButton
        size="small"
        label="Stop using the selection"
        icon={<X />}
        onClick={() => readEditor().onClearEditorSelection()}
      />
    </div>
  )
}
