/*
 * Draws the line for a running question: moving dots, the current status text, the seconds spent
 * in this stage once it takes long, the remaining budget if there is one, and a Cancel button.
 * What it shows comes in as props; the chat from the context is needed only to cancel the run.
 */
import { Badge } from "../../ui/Badge.tsx"
import { Button } from "../../ui/Button.tsx"
import type { RunningQuestion } from "../chat.ts"
import { cancelRun } from "../chats.ts"
import { useOntologyChat } from "./ChatContext.ts"
import { useNow } from "./useNow.ts"

const longStageMs = 3000

/** What the assistant is doing, and what it may still read. */
export function AssistantStatusLine({
  statusText,
  stageStartedAt,
  liveBudget,
}: Pick<RunningQuestion, "statusText" | "stageStartedAt" | "liveBudget">) {
  const chat = useOntologyChat()
  // Counts from the start of the stage, not of the question, so a new stageStartedAt hides the
  // seconds again. At 2999 ms nothing is shown, at 3000 ms "(3s)", and at 3600 ms "(4s)", since
  // the value is rounded.
  const elapsed = useNow(true) - stageStartedAt
  return (
    <div className="flex flex-wrap items-center gap-x-2 gap-y-1 text-muted">
      <span aria-hidden className="flex gap-0.5 pt-1">
        {[0, 150, 300].map(delay => (
          <span
            key={delay}
            className="size-1 animate-bounce rounded-full bg-muted"
            style={{ animationDelay: `${delay}ms` }}
          />
        ))}
      </span>
      <span role="status" className="min-w-0 wrap-break-word">
        {statusText || "Working..."}
      </span>
      {elapsed >= longStageMs && <span className="tabular-nums">({Math.round(elapsed / 1000)}s)</span>}
      <span className="ml-auto flex items-center gap-2">
        {liveBudget && (
          <Badge>
            {`${liveBudget.retrievalAttemptsRemaining} calls left · ${liveBudget.tokenBudgetRemaining.toLocaleString("en-US")} tokens left`}
          </Badge>
        )}
        <Button size="small" onClick={() => cancelRun(chat)}>
          Cancel
        </Button>
      </span>
    </div>
  )
}
