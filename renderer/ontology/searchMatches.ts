/*
 * Prepares search matches for display, as segments to highlight and as a word for where each was
 * found.
 */
import type { SearchMatch } from "../../protocol/routes/search.ts"
import { iriLocalName } from "../core/iriNames.ts"

interface TextSegment {
  readonly text: string
  readonly isHit: boolean
}

/** Cuts a text where its matches begin and end; matches that overlap count once. */
export function splitByMatchRanges(
  text: string,
  ranges: readonly (readonly [start: number, end: number])[],
): readonly TextSegment[] {
  const segments: TextSegment[] = []
  let cursor = 0
  // The cursor never moves back, so text already covered is not given out twice: [0, 5] and [3, 8]
  // yield 0 to 5 and then 5 to 8.
  const cutAt = (end: number, isHit: boolean) => {
    if (end > cursor) segments.push({ text: text.slice(cursor, end), isHit })
    cursor = Math.max(cursor, end)
  }
  for (const [start, end] of ranges.toSorted(([a], [b]) => a - b)) {
    if (end <= start) continue
    cutAt(Math.min(start, text.length), false)
    cutAt(Math.min(end, text.length), true)
  }
  cutAt(text.length, false)
  // An empty text yields no segment above, yet callers get at least one.
  return segments.length > 0 ? segments : [{ text, isHit: false }]
}

/** Where a match was found. */
export function matchKindLabel({ kind, property, propertyLabel }: SearchMatch): string {
  if (kind === "label") return "label"
  if (kind === "iri") return "IRI"
  return propertyLabel || iriLocalName(property) || "annotation"
}
