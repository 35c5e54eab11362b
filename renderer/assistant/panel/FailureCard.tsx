/*
 * Shows the error text of an unanswered question and, where the entry's dead end allows it, a
 * single button below. Depending on the kind of action, that button signs the user out by way of
 * the editor or asks the stored question again, if need be after a countdown.
 */
import { LogIn, RotateCcw } from "lucide-react"
import { useAuth } from "../../core/AuthContext.tsx"
import { Button } from "../../ui/Button.tsx"
import { Notice } from "../../ui/Notice.tsx"
import { readEditor } from "../assistantEditor.ts"
import type { ErrorEntry } from "../chat.ts"
import { ask } from "../chats.ts"
import { useOntologyChat } from "./ChatContext.ts"
import { useNow } from "./useNow.ts"

/** Why a question was not answered, with at most one way on. */
export function FailureCard({ entry, isActive }: { readonly entry: ErrorEntry; readonly isActive: boolean }) {
  return (
    <Notice tone="error">
      <p className="text-ink">{entry.text}</p>
      <WayOn entry={entry} isActive={isActive} />
    </Notice>
  )
}

function WayOn({ entry, isActive }: { readonly entry: ErrorEntry; readonly isActive: boolean }) {
  const chat = useOntologyChat()
  const { logout } = useAuth()
  const { deadEnd, retry, retryAt } = entry
  // The clock is asked to run only while this card is active and its retry time still lies ahead.
  const now = useNow(isActive && Boolean(retryAt && retryAt > Date.now()))
  const kind = deadEnd?.action.kind
  if (!deadEnd || kind === "explain" || kind === "recovery") return null
  // Rounds up, so with 4200 ms left it says 5 s, and the button is not enabled before the time is
  // reached. Past times give 0.
  const seconds = isActive && retryAt ? Math.max(0, Math.ceil((retryAt - now) / 1000)) : 0
  // A label that comes with the action wins over the countdown text, but the button stays disabled
  // while seconds remain.
  const label =
    "label" in deadEnd.action ? deadEnd.action.label : seconds > 0 ? `Try again in ${seconds} s` : "Try again"
  return (
    <Button
      size="small"
      className="mt-1.5"
      icon={kind === "sign-in" ? <LogIn /> : <RotateCcw />}
      disabled={!isActive || seconds > 0}
      onClick={() => {
        if (kind === "sign-in") readEditor().leaveSafely(logout)
        else if (retry) void ask(chat, retry, true)
      }}
    >
      {label}
    </Button>
  )
}
