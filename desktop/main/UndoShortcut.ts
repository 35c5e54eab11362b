import type { Input } from "electron"

/** Whether a key press asks for undo or redo. The page never sees these keys; it hears of them as an event. */
export function undoRedoKind({
  type,
  key,
  control,
  meta,
  shift,
  alt,
}: KeyPress): "undo" | "redo" | undefined {
  if (type !== "keyDown" || alt || !(control || meta)) return undefined
  const letter = key.toLowerCase()
  if (letter === "z") return shift ? "redo" : "undo"
  return letter === "y" && !shift ? "redo" : undefined
}

type KeyPress = Pick<Input, "type" | "key" | "control" | "meta" | "shift" | "alt">
