import type { UndoRunStatus } from "../../editing/undo/useUndoRunStatus.ts"

/** What the status chip says. */
export function undoStatusText(status: UndoRunStatus): string {
  const { phase, reason, pending, summary, completed, running, slow } = status
  if (phase === "paused") return `Paused · ${reason} · ${pending} pending`
  if (phase === "checking") return "Checking result… · further undos paused"
  if (phase === "finished") return summary ?? ""
  const progress = `${completed} completed · ${running ? 1 : 0} running · ${pending} pending`
  return slow ? `${progress} · Taking longer than usual…` : progress
}

const explanations = [
  ["still refer to", "Other items still use it, so it can't be removed yet."],
  ["changed since", "It was changed after this edit. Undo the later changes first."],
  ["no longer exists", "It has already been removed."],
  ["created again", "It was created again after this edit."],
  ["old name is in use", "The old name is being used again."],
  ["still running", "The server is still working on the last request."],
] as const

/** Puts the server's reason into plain words where it is a known one, and keeps the reason itself. */
export function explainUndoConflict(message = ""): string {
  const explanation = explanations.find(([phrase]) => message.toLowerCase().includes(phrase))?.[1]
  return explanation ? `${explanation} (${message})` : message
}
