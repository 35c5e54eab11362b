/** One replacement in a text. */
export interface TextEdit {
  readonly start: number
  readonly removed: string
  readonly inserted: string
}

interface Step extends TextEdit {
  readonly onTravel?: (() => void) | undefined
  /** Tells the words apart that an input method puts together. */
  readonly composition?: number | undefined
}

/** Typing that pauses for longer becomes a step of its own. */
const pause = 1000

/**
 * What was typed, step by step. The browser's own history ends whenever a field's text is set, and this field is
 * given other lines while the user scrolls.
 */
export class EditHistory {
  #done: Step[] = []
  #undone: Step[] = []
  #lastAt = 0

  get canRedo(): boolean {
    return this.#undone.length > 0
  }

  /** `onTravel` is called whenever the step is taken back or made again. */
  add(edit: Step, now = Date.now()): void {
    const last = this.#done.at(-1)
    const isPaused = now - this.#lastAt >= pause
    const joined =
      last && this.#undone.length === 0
        ? (joinComposed(last, edit) ?? (isPaused ? undefined : join(last, edit)))
        : undefined
    if (joined) this.#done[this.#done.length - 1] = joined
    else this.#done.push(edit)
    this.#undone = []
    this.#lastAt = now
  }

  /** The replacement that takes the last step back; undefined when there is none. */
  undo(): TextEdit | undefined {
    const edit = this.#done.pop()
    if (edit) this.#undone.push(edit)
    edit?.onTravel?.()
    return edit && { start: edit.start, removed: edit.inserted, inserted: edit.removed }
  }

  redo(): TextEdit | undefined {
    const edit = this.#undone.pop()
    if (edit) this.#done.push(edit)
    edit?.onTravel?.()
    return edit
  }
}

/** Until a word is complete, each stroke replaces some of what those before have written. */
function joinComposed(last: Step, next: Step): Step | undefined {
  const at = next.start - last.start
  const isSame = next.composition !== undefined && next.composition === last.composition
  if (!isSame || at < 0 || at + next.removed.length > last.inserted.length) return undefined
  const inserted = last.inserted.slice(0, at) + next.inserted + last.inserted.slice(at + next.removed.length)
  return { ...last, inserted }
}

/** Letters typed or deleted one after the other are one step. */
function join(last: Step, next: Step): Step | undefined {
  if (last.onTravel || next.onTravel || last.composition !== next.composition) return undefined
  const isTyping = next.removed === "" && next.inserted.length === 1 && next.inserted !== "\n"
  if (isTyping && last.inserted !== "" && next.start === last.start + last.inserted.length)
    return { ...last, inserted: last.inserted + next.inserted }
  const isErasing = next.inserted === "" && last.inserted === "" && next.removed.length === 1
  if (isErasing && next.start + 1 === last.start)
    return { start: next.start, removed: next.removed + last.removed, inserted: "" }
  return undefined
}

/**
 * The smallest replacement that makes one text into another. Where several are as small, such as for one more blank
 * among others, it is the one that ends at the caret.
 */
export function editBetween(before: string, after: string, caret = 0): TextEdit {
  const shorter = Math.min(before.length, after.length)
  const behindCaret = Math.min(shorter, after.length - caret)
  let end = 0
  while (
    end < behindCaret &&
    before.charCodeAt(before.length - 1 - end) === after.charCodeAt(after.length - 1 - end)
  )
    end++
  let start = 0
  while (start < shorter - end && before.charCodeAt(start) === after.charCodeAt(start)) start++
  return {
    start,
    removed: before.slice(start, before.length - end),
    inserted: after.slice(start, after.length - end),
  }
}
