/*
 * Translates between the lines of the shown page and those of the whole text, in both directions.
 * A selection on the page becomes a request text and a JSON context with whole-text lines; the
 * ranges of an applied edit come back as marks on page lines. Where no range fits the shown
 * format, the marks are found by looking for the edit's texts in the page.
 */
import { type CodeFormat, sameCodeFormat } from "./codeFormats.ts"
import type { ChangedLineMark } from "./lineMarks.ts"
import type { CodeViewSelection } from "./selection.ts"

/** What the user has selected, as the assistant is told of it. */
export interface EditorSelection extends CodeViewSelection {
  readonly format: CodeFormat
  /** The first line of the shown page in the whole text, counted from 0. */
  readonly pageStartLine: number
}

/** Lines that an applied edit has changed, counted from 0 in the whole text. */
export interface AppliedRange {
  readonly format: string
  readonly startLine: number
  readonly lineCount: number
}

const SELECTION_CONTEXT_MAX_CHARS = 4000

/** Adds the selection to a request to the assistant. */
export function withCodeSelectionContext(
  text: string,
  selection: EditorSelection | null,
): { readonly loopText: string; readonly actionContext: string } {
  // Without a selection the request stays as it is, and the context is still valid JSON.
  if (!selection) return { loopText: text, actionContext: "{}" }
  const { format, startLine, endLine, pageStartLine } = selection
  return {
    loopText: `${text}\n\n${buildSelectionContext(selection, format, pageStartLine)}`,
    actionContext: JSON.stringify({
      selection: { format, startLine: startLine + pageStartLine, endLine: endLine + pageStartLine },
    }),
  }
}

export function buildSelectionContext(
  { startLine, endLine, text }: CodeViewSelection,
  format: CodeFormat,
  pageStartLine: number,
): string {
  const first = startLine + pageStartLine
  const last = endLine + pageStartLine
  const where = first === last ? `line ${first + 1}` : `lines ${first + 1}-${last + 1}`
  const range = `"${format}:${first}-${last - first + 1}"`
  const note =
    text.length > SELECTION_CONTEXT_MAX_CHARS
      ? ` The selection is longer than ${SELECTION_CONTEXT_MAX_CHARS} characters, so only the start is shown; use read_context with range ${range} for the rest.`
      : ""
  return `The user has selected ${where} of the ${format} Code View (zero-based range ${range}).${note}\nSelected text:\n${text.slice(0, SELECTION_CONTEXT_MAX_CHARS)}`
}

/** The changed lines of a shown text, counted from 1: where the assistant says, else where its texts stand. */
export function changedLinesFor(
  { texts, ranges }: { readonly texts: readonly string[]; readonly ranges: readonly AppliedRange[] },
  lines: readonly string[],
  format: CodeFormat,
  pageStartLine: number,
): ReadonlyMap<number, ChangedLineMark> {
  // Ranges for other formats do not count, so an edit that has only those falls back to its texts.
  const own = ranges.filter(range => sameCodeFormat(range.format, format))
  return own.length > 0 ? linesFromRanges(own, pageStartLine, lines.length) : linesFromTexts(texts, lines)
}

function linesFromRanges(ranges: readonly AppliedRange[], pageStartLine: number, lineCount: number) {
  const marks = new Map<number, ChangedLineMark>()
  for (const range of ranges) {
    const first = Math.max(0, range.startLine - pageStartLine)
    const end = Math.min(lineCount, range.startLine - pageStartLine + range.lineCount)
    for (let line = first; line < end; line++) marks.set(line + 1, "full")
  }
  return marks
}

function linesFromTexts(texts: readonly string[], lines: readonly string[]) {
  const marks = new Map<number, ChangedLineMark>()
  for (const text of texts) {
    const [start = "", ...others] = text.split("\n")
    const first = start.trim()
    const index = first === "" ? -1 : lines.findIndex(line => line.includes(first))
    if (index < 0) continue
    const startCol = lines[index]!.indexOf(first)
    marks.set(index + 1, { startCol, endCol: startCol + first.length })
    for (const offset of others.keys()) marks.set(index + 2 + offset, "full")
  }
  return marks
}
