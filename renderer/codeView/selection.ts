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

export function textareaSelection(source: SourceText, a: number, b: number): CodeViewSelection | null {
  const start = Math.min(a, b)
  const end = Math.max(a, b)
  const text = source.slice(start, end)
  return text.trim() === "" ? null : { startLine: source.lineAt(start), endLine: source.lineAt(end), text }
}

/** The selection among the lines of the read view; null when it is empty or reaches out of them. */
export function renderedSelection(selection: Selection | null, view: HTMLElement): CodeViewSelection | null {
  if (!selection || selection.isCollapsed) return null
  const ends = [selection.anchorNode, selection.focusNode].map(node => lineIndexOfNode(node, view))
  const text = selection.toString()
  if (ends.includes(null) || text.trim() === "") return null
  const lines = ends.map(Number)
  return { startLine: Math.min(...lines), endLine: Math.max(...lines), text }
}

function lineIndexOfNode(node: Node | null, view: HTMLElement): number | null {
  const element = node instanceof Element ? node : node?.parentElement
  const line =
    element && view.contains(element) && element.closest("[data-line-idx]")?.getAttribute("data-line-idx")
  return line ? Number(line) : null
}
