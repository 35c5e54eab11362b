/*
 * Works out which shown lines to mark as changed. Ranges given for the shown format decide alone;
 * only when there are none are the edit's texts searched for in the lines. Both ways count from 0
 * inside and add 1 for the keys of the map.
 */
import type { ApplyResult } from "../../protocol/routes/assistant.ts"
import { type CodeFormat, sameCodeFormat } from "./codeFormats.ts"
import type { ChangedLineMark } from "./lineMarks.ts"

/** Lines that an applied edit has changed, counted from 0 in the whole text. */
export type AppliedRange = ApplyResult["appliedRanges"][number]

/** The changed lines of a shown text, counted from 1: where the assistant says, else where its texts stand. */
export function changedLinesFor(
  { texts, ranges }: { readonly texts: readonly string[]; readonly ranges: readonly AppliedRange[] },
  lines: readonly string[],
  format: CodeFormat,
  pageStartLine: number,
): ReadonlyMap<number, ChangedLineMark> {
  const own = ranges.filter(range => sameCodeFormat(range.format, format))
  // Ranges that all lie outside the page give an empty map; the texts are not searched then.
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
    // An empty string is included in every line and would mark the first one.
    const index = first === "" ? -1 : lines.findIndex(line => line.includes(first))
    if (index < 0) continue
    const startCol = lines[index]!.indexOf(first)
    marks.set(index + 1, { startCol, endCol: startCol + first.length })
    // The lines that follow are marked by their number, without being compared.
    for (const offset of others.keys()) marks.set(index + 2 + offset, "full")
  }
  return marks
}
