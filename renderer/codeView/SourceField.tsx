import {
  type ChangeEvent,
  type ClipboardEvent,
  type KeyboardEvent,
  type Ref,
  type RefObject,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
} from "react"
import { flushSync } from "react-dom"
import { type EditHistory, editBetween, type TextEdit } from "./EditHistory.ts"
import { followCaret } from "./followCaret.ts"
import type { SourceText } from "./SourceText.ts"

export interface CaretPosition {
  /** Both counted from 1. */
  readonly line: number
  readonly column: number
  readonly row: number
}

export interface SourceFieldHandle {
  /** The caret goes to the given row, else to the first one in sight unless it is in sight already. */
  focus(firstInSight: number, row: number | null): void
  /** Selects a part of a line, and leaves the focus where it is. */
  selectInLine(line: number, column: number, length: number): void
  /** Selects a whole line. */
  selectLine(line: number): void
  /** Takes over where a key has moved the caret. The browser tells of that only after it has scrolled there. */
  readSelection(): void
  /** The selection's offsets in the whole text, when the node is the field. */
  selectionIn(node: Node): { readonly start: number; readonly end: number } | undefined
}

interface SourceFieldProps {
  readonly source: SourceText
  /** The rows that the field holds: those in sight and some around them. */
  readonly first: number
  readonly end: number
  readonly rowsInSight: number
  readonly history: EditHistory
  readonly isUnsaved: boolean
  /** The keyboard passes it by until the user comes back. */
  readonly isLeft: boolean
  /** Set while the lines must not change under the browser's hands. */
  readonly isHeld: RefObject<boolean>
  readonly handle: Ref<SourceFieldHandle>
  readonly onEdit: (source: SourceText) => void
  readonly onSave: () => void
  readonly onCaretMove: (position: CaretPosition) => void
  /** Brings a row into sight, and so into the field. */
  readonly onReveal: (row: number, place: "middle" | "inSight") => void
  readonly onEnter: () => void
  readonly onLeave: () => void
  readonly onRelease: () => void
}

/** Offsets in the whole text. */
interface Selection {
  readonly start: number
  readonly end: number
  readonly isBackward: boolean
}

/** These do nothing at the caret. */
const keysThatStay = [
  "shift",
  "alt",
  "command control",
  "command meta",
  "command a",
  "command c",
  "command f",
]

/** Larger pastes go straight into the text: the browser would lay them out as a whole first. */
const longestPaste = 20_000

/**
 * A plain text area that holds the lines around those in sight. A browser takes a second for each key in a field
 * with 10 MB, so the rest of the text stays outside, and the selection is kept for the whole text.
 */
export function SourceField({
  source,
  first,
  end,
  rowsInSight,
  history,
  isUnsaved,
  isLeft,
  isHeld,
  handle,
  onEdit,
  onSave,
  onCaretMove,
  onReveal,
  onEnter,
  onLeave,
  onRelease,
}: SourceFieldProps) {
  const field = useRef<HTMLTextAreaElement>(null)
  const selection = useRef<Selection>({ start: 0, end: 0, isBackward: false })
  /** The text in which the selection is counted. */
  const selectedIn = useRef(source)
  /** Counts the words that an input method has put together. */
  const composition = useRef(0)
  /** The part of the selection that lies in the field, as it was last set or read. */
  const shown = useRef({ start: 0, end: 0 })
  const text = source.rows(first, end).join("\n")
  const from = source.startOfRow(first)
  /** Where the field breaks a long line, which the source does not. */
  const breaks = useMemo(
    () => (source.hasLongLines ? breaksIn(source, first, end) : []),
    [source, first, end],
  )
  const toSource = (offset: number) => from + offset - breaks.filter(at => at < offset).length
  const toField = (offset: number) => breaks.reduce((at, next) => (next <= at ? at + 1 : at), offset - from)

  const isInside = () => {
    const { start, end } = selection.current
    return start >= from && end <= toSource(text.length)
  }

  /** A key there would need lines that the field does not hold. */
  const isCaretAtEdge = () => {
    const { start, end: selectionEnd } = selection.current
    const row = source.rowAt(start)
    return (
      start === selectionEnd && ((first > 0 && row <= first) || (end < source.rowCount && row >= end - 1))
    )
  }

  const select = (next: Selection, within = source) => {
    selection.current = next
    const line = within.lineAt(next.start)
    const column = next.start - within.startOf(line) + 1
    onCaretMove({ line: line + 1, column, row: within.rowAt(next.start) })
  }

  const showSelection = () => {
    const element = field.current
    if (!element) return
    const clip = (offset: number) => Math.min(Math.max(toField(offset), 0), text.length)
    const { start, end, isBackward } = selection.current
    shown.current = { start: clip(start), end: clip(end) }
    if (element.selectionStart !== shown.current.start || element.selectionEnd !== shown.current.end)
      element.setSelectionRange(shown.current.start, shown.current.end, isBackward ? "backward" : "forward")
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever the field holds another part of the text
  useLayoutEffect(showSelection, [text, from])

  /** Keeps the caret in its line when the text was replaced from outside. */
  const followText = useEffectEvent((next: SourceText) => {
    const before = selectedIn.current
    if (before === next) return
    selectedIn.current = next
    const { start, end, isBackward } = selection.current
    select({ start: followCaret(before, next, start), end: followCaret(before, next, end), isBackward })
    showSelection()
    if (document.activeElement === field.current) onReveal(source.rowAt(selection.current.start), "inSight")
  })
  useLayoutEffect(() => followText(source), [source])

  /** What the user has selected. The field's edges lie out of sight, so whoever gets there means the text's own. */
  const readSelection = () => {
    const element = field.current
    if (!element || element.value !== text) return
    const { selectionStart, selectionEnd, selectionDirection } = element
    const last = shown.current
    if (selectionStart === last.start && selectionEnd === last.end) return
    const offsetOf = (offset: number) =>
      offset === 0 ? 0 : offset === text.length ? source.length : toSource(offset)
    const start = selectionStart === last.start ? selection.current.start : offsetOf(selectionStart)
    const isCaret = selectionStart === selectionEnd
    const end = isCaret ? start : selectionEnd === last.end ? selection.current.end : offsetOf(selectionEnd)
    shown.current = { start: selectionStart, end: selectionEnd }
    select({ start, end, isBackward: selectionDirection === "backward" })
    const isEverything = start === 0 && end === source.length
    if (!isInside() && !isEverything)
      onReveal(source.rowAt(selection.current.isBackward ? start : end), "inSight")
  }

  const replace = ({ start, removed, inserted }: TextEdit, selected: Selection): SourceText => {
    const next = source.replace(start, start + removed.length, inserted)
    selectedIn.current = next
    select(selected, next)
    onEdit(next)
    return next
  }

  const apply = (edit: TextEdit) => {
    const caret = edit.start + edit.inserted.length
    const next = replace(edit, { start: caret, end: caret, isBackward: false })
    onReveal(next.rowAt(caret), "inSight")
  }

  const replaceSelection = (inserted: string) => {
    const { start, end } = selection.current
    if (start === end && inserted === "") return
    const edit = { start, removed: source.slice(start, end), inserted: inserted.replaceAll("\r\n", "\n") }
    history.add(edit)
    apply(edit)
  }

  const travel = (direction: "undo" | "redo") => {
    const edit = history[direction]()
    if (edit) apply(edit)
  }

  /** What the field itself cannot do: its own history, and edits of what it does not hold. */
  const onBeforeInput = useEffectEvent((event: InputEvent) => {
    const { inputType } = event
    if (inputType === "historyUndo" || inputType === "historyRedo") {
      event.preventDefault()
      travel(inputType === "historyUndo" ? "undo" : "redo")
      return
    }
    const isBreak = inputType === "insertLineBreak" || inputType === "insertParagraph"
    const inserted = event.data ?? event.dataTransfer?.getData("text/plain") ?? (isBreak ? "\n" : "")
    if (event.isComposing || (isInside() && inserted.length < longestPaste)) return
    event.preventDefault()
    replaceSelection(inserted)
  })
  useEffect(() => {
    const element = field.current
    element?.addEventListener("beforeinput", onBeforeInput)
    return () => element?.removeEventListener("beforeinput", onBeforeInput)
  }, [])

  const onChange = ({ target, nativeEvent }: ChangeEvent<HTMLTextAreaElement>) => {
    const local = editBetween(text, target.value, target.selectionEnd)
    let start = toSource(local.start)
    let end = toSource(local.start + local.removed.length)
    if (local.removed !== "" && start === end && local.inserted === "") {
      // What the user deletes is the letter beside the break.
      if (nativeEvent instanceof InputEvent && nativeEvent.inputType.endsWith("Forward")) end++
      else start--
    }
    const edit = { start, removed: source.slice(start, end), inserted: local.inserted }
    const isComposed = nativeEvent instanceof InputEvent && /Composition/.test(nativeEvent.inputType)
    history.add(isComposed ? { ...edit, composition: composition.current } : edit)
    shown.current = { start: target.selectionStart, end: target.selectionEnd }
    replace(edit, {
      start: start + target.selectionStart - local.start,
      end: start + target.selectionEnd - local.start,
      isBackward: target.selectionDirection === "backward",
    })
  }

  const moveCaret = (offset: number, isExtending: boolean) => {
    const { start, end, isBackward } = selection.current
    const anchor = isExtending ? (isBackward ? end : start) : offset
    select({ start: Math.min(anchor, offset), end: Math.max(anchor, offset), isBackward: offset < anchor })
    showSelection()
    onReveal(source.rowAt(offset), "inSight")
  }

  const movePage = (direction: 1 | -1, isExtending: boolean) => {
    const caret = selection.current.isBackward ? selection.current.start : selection.current.end
    const row = source.rowAt(caret)
    const column = caret - source.startOfRow(row)
    const next = Math.min(Math.max(row + direction * (rowsInSight - 2), 0), source.rowCount - 1)
    const [text = ""] = source.rows(next, next + 1)
    moveCaret(source.startOfRow(next) + Math.min(column, text.length), isExtending)
  }

  const onKeyDown = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    const key = event.key.toLowerCase()
    const isCommand = event.ctrlKey || event.metaKey
    const run = {
      "command s": onSave,
      "command z": () => travel(event.shiftKey ? "redo" : "undo"),
      "command y": () => travel("redo"),
      "command home": () => moveCaret(0, event.shiftKey),
      "command end": () => moveCaret(source.length, event.shiftKey),
      tab: () => replaceSelection("    "),
      // Tab writes blanks: this is the way out for the keyboard.
      escape: onLeave,
      pagedown: () => movePage(1, event.shiftKey),
      pageup: () => movePage(-1, event.shiftKey),
    }[isCommand ? `command ${key}` : key]
    if (run) {
      event.preventDefault()
      run()
    } else if (!keysThatStay.includes(isCommand ? `command ${key}` : key) && isCaretAtEdge()) {
      // The user has scrolled away from the caret: the key is meant for where that is.
      flushSync(() => onReveal(source.rowAt(selection.current.start), "inSight"))
    }
  }

  const onCopy = (event: ClipboardEvent) => {
    if (isInside() && breaks.length === 0) return
    event.preventDefault()
    const { start, end } = selection.current
    if (start === end) return
    event.clipboardData.setData("text/plain", source.slice(start, end))
    if (event.type === "cut") replaceSelection("")
  }

  const hold = () => {
    isHeld.current = true
  }
  const release = useEffectEvent(() => {
    if (!isHeld.current) return
    isHeld.current = false
    readSelection()
    onRelease()
  })
  useEffect(() => {
    // The pointer may have left the field by then, and a context menu may keep its end to itself.
    const ends = ["pointerup", "pointercancel", "contextmenu"]
    for (const event of ends) window.addEventListener(event, release)
    return () => {
      for (const event of ends) window.removeEventListener(event, release)
    }
  }, [])

  useImperativeHandle(handle, () => ({
    focus(firstInSight, row) {
      const current = source.rowAt(selection.current.start)
      const start = source.startOfRow(row ?? firstInSight)
      if (row !== null || current < firstInSight || current >= firstInSight + rowsInSight)
        select({ start, end: start, isBackward: false })
      showSelection()
      field.current?.focus({ preventScroll: true })
    },
    selectInLine(line, column, length) {
      const start = source.startOf(line) + column
      select({ start, end: start + length, isBackward: false })
      showSelection()
    },
    selectLine(line) {
      const start = source.startOf(line)
      select({ start, end: start + source.line(line).length, isBackward: false })
      showSelection()
      field.current?.focus({ preventScroll: true })
      onReveal(source.rowOfLine(line), "middle")
    },
    readSelection,
    selectionIn: node => (node === field.current ? selection.current : undefined),
  }))

  return (
    <textarea
      ref={field}
      aria-label="Source text"
      aria-description="Escape leads out of the text."
      data-unsaved={isUnsaved || undefined}
      data-focus-home
      className="code-field"
      value={text}
      wrap="off"
      spellCheck={false}
      autoComplete="off"
      autoCapitalize="off"
      tabIndex={isLeft ? -1 : 0}
      onFocus={onEnter}
      onChange={onChange}
      onSelect={readSelection}
      onKeyDown={onKeyDown}
      onCopy={onCopy}
      onCut={onCopy}
      onCompositionStart={() => {
        composition.current++
        hold()
      }}
      onCompositionEnd={release}
      onPointerDown={hold}
      // The field shows all it holds; the lines around it scroll.
      onScroll={({ currentTarget }) => currentTarget.scrollTo(0, 0)}
    />
  )
}

function breaksIn(source: SourceText, first: number, end: number): readonly number[] {
  const breaks: number[] = []
  let at = -1
  for (const [index, row] of source.rows(first, end).entries()) {
    if (index > 0 && source.isContinued(first + index)) breaks.push(at)
    at += row.length + 1
  }
  return breaks
}
