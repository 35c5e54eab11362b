import { type RefObject, useEffect, useEffectEvent } from "react"
import type { SourceFieldHandle } from "./SourceField.tsx"
import type { SourceText } from "./SourceText.ts"

/** What the user has selected. The lines are counted from 0 within the shown text. */
export interface CodeViewSelection {
  readonly startLine: number
  readonly endLine: number
  readonly text: string
}

/** Reports the selection after every key and press of the pointer in the source. */
export function useCodeViewSelection(
  lines: RefObject<HTMLElement | null>,
  field: RefObject<SourceFieldHandle | null>,
  source: SourceText,
  onSelectionChange: (selection: CodeViewSelection | null) => void,
): void {
  const report = useEffectEvent(({ target }: Event) => {
    if (!(target instanceof Node)) return
    const selected = field.current?.selectionIn(target)
    if (selected) onSelectionChange(textareaSelection(source, selected.start, selected.end))
    else if (lines.current?.contains(target))
      onSelectionChange(renderedSelection(getSelection(), lines.current))
  })
  useEffect(() => {
    document.addEventListener("mouseup", report)
    document.addEventListener("keyup", report)
    return () => {
      document.removeEventListener("mouseup", report)
      document.removeEventListener("keyup", report)
    }
  }, [])
}

/** Who selects whole lines ends at the start of the next one, of which nothing is selected. */
export function textareaSelection(source: SourceText, a: number, b: number): CodeViewSelection | null {
  const start = Math.min(a, b)
  const end = Math.max(a, b)
  const text = source.slice(start, end)
  if (text.trim() === "") return null
  const last = text.endsWith("\n") ? end - 1 : end
  return { startLine: source.lineAt(start), endLine: source.lineAt(last), text }
}

/** The selection among the lines of the read view; null when it is empty or reaches out of them. */
export function renderedSelection(selection: Selection | null, view: HTMLElement): CodeViewSelection | null {
  if (!selection || selection.isCollapsed) return null
  const range = selection.getRangeAt(0)
  const first = lineOf(range.startContainer, view)
  const end = lineOf(range.endContainer, view)
  const text = shownText(selection)
  if (!first || !end || text.trim() === "") return null
  const last = end === first || holdsText(end, range) ? end : end.previousElementSibling
  return { startLine: indexOf(first), endLine: indexOf(last ?? first), text }
}

/** Begins a row that goes on with the line before it. Nobody sees it. */
export const continuation = "\u2060"

/** What is selected in the read view. An empty line is shown as a blank that no format knows. */
export function shownText(selection: Selection): string {
  return selection
    .toString()
    .replaceAll(`\n${continuation}`, "")
    .replace(/^\u00A0$/gm, "")
}

function holdsText(line: Element, range: Range): boolean {
  const content = line.querySelector(".line-content")
  if (!content) return false
  const inside = range.cloneRange()
  // A range whose start is put behind its end is empty.
  inside.setStart(content, 0)
  return inside.toString() !== ""
}

function lineOf(node: Node, view: HTMLElement): Element | null {
  const element = node instanceof Element ? node : node.parentElement
  return element && view.contains(element) ? element.closest(".code-line") : null
}

function indexOf(line: Element): number {
  return Number(line.getAttribute("data-line-idx"))
}
