/*
 * Turns the state of an undo or redo run, and the server's reason for refusing one, into text for
 * the user. undoStatusWords gives the short form; undoStatusText puts the same words first and
 * adds details that depend on the phase. explainUndoConflict works apart from both, on the message
 * alone.
 */
import type { UndoRunStatus } from "../../editing/undo/useUndoRunStatus.ts"

/** The words on the status chip, which has little room. */
export function undoStatusWords({ phase, kind, completed }: UndoRunStatus): string {
  const isRedo = kind === "redo"
  if (phase === "paused") return isRedo ? "Redo paused" : "Undo paused"
  if (phase === "checking") return "Checking…"
  if (phase !== "finished") return isRedo ? "Redoing…" : "Undoing…"
  const done = isRedo ? "redone" : "undone"
  // With 3 completed this gives "3 undone"; with 1 or none the bare word gets a capital, "Undone".
  return completed > 1 ? `${completed} ${done}` : done.replace(/^./, letter => letter.toUpperCase())
}

/** All that the chip stands for. */
export function undoStatusText(status: UndoRunStatus): string {
  return [undoStatusWords(status), ...undoDetails(status)].join(" · ")
}

function undoDetails(status: UndoRunStatus): readonly string[] {
  const { phase, reason, pending, completed, changeCount, running, slow, finishedItems } = status
  if (phase === "paused") return [reason ?? "", `${pending} pending`]
  if (phase === "checking") return ["further undos paused"]
  // A single undo is told by the labels of its items; any other number is summed up by
  // changeCount, not by completed.
  if (phase === "finished")
    return completed === 1 ? finishedItems.map(({ label }) => label) : [`${changeCount} changes`]
  const progress = [`${completed} completed`, `${running ? 1 : 0} running`, `${pending} pending`]
  return slow ? [...progress, "Taking longer than usual…"] : progress
}

/**
 * The phrases must be in lower case, since the message is lowered before the search. The first one
 * it contains wins.
 */
const explanations = [
  ["still refer to", "Other items still use it, so it can't be removed yet."],
  ["changed since", "It was changed after this edit. Undo the later changes first."],
  ["no longer exists", "It has already been removed."],
  ["created again", "It was created again after this edit."],
  ["stands below", "Others have moved it since, so it would stand below itself."],
  ["old name is in use", "The old name is being used again."],
  ["still running", "The server is still working on the last request."],
] as const

/** Puts the server's reason into plain words where it is a known one, and keeps the reason itself. */
export function explainUndoConflict(message = ""): string {
  const explanation = explanations.find(([phrase]) => message.toLowerCase().includes(phrase))?.[1]
  return explanation ? `${explanation} (${message})` : message
}
