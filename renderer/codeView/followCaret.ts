import type { SourceText } from "./SourceText.ts"

/** Lines above and below the caret's among which it is looked for. */
const nearby = 2000

/** Where a caret belongs when another text takes the place of its own: in the same line, wherever that stands now. */
export function followCaret(before: SourceText, after: SourceText, offset: number): number {
  const line = before.lineAt(offset)
  const first = Math.max(0, line - nearby)
  const letters = (text: string) => text.replace(/\s/g, "")
  const wanted = letters(before.line(line))
  const found = after
    .lines(first, Math.min(after.lineCount, line + nearby))
    .flatMap((text, index) => (letters(text) === wanted ? [first + index] : []))
    .reduce((best, next) => (Math.abs(next - line) < Math.abs(best - line) ? next : best), Infinity)
  const target = Math.min(found === Infinity ? line : found, after.lineCount - 1)
  return after.startOf(target) + Math.min(offset - before.startOf(line), after.line(target).length)
}
