import type { SourceText } from "./SourceText.ts"
import { type SliceOptions, workInSlices } from "./workInSlices.ts"

/** What can be folded: the last line of a region by its first one, counted from 0. */
export type FoldRegions = ReadonlyMap<number, number>

const closers: Readonly<Record<string, string>> = { "}": "{", "]": "[", ")": "(" }

/** Finds the regions of a text that is read line by line. */
class FoldScan {
  readonly regions = new Map<number, number>()
  readonly #hasTags: boolean
  /** The lines of what is still open, by bracket or element name. */
  readonly #open = new Map<string, number[]>()
  #line = 0

  constructor(format: string) {
    this.#hasTags = format === "rdfxml" || format === "owlxml"
  }

  read(line: string): void {
    this.#readBrackets(line)
    if (this.#hasTags) this.#readTags(line.trim())
    this.#line++
  }

  #readBrackets(line: string): void {
    // Quoted texts and IRIs are passed over; an unclosed quote and a comment end the line.
    const tokens = /"(?:[^"\\]|\\.)*(?:"|$)|'(?:[^'\\]|\\.)*(?:'|$)|<[^\s<>"']*>|#|[{[()}\]]/gs
    for (const [token] of line.matchAll(tokens)) {
      if (token === "#") return
      const opener = closers[token]
      if (opener) this.#close(opener)
      else if (token.length === 1 && "{[(".includes(token)) this.#push(token)
    }
  }

  #readTags(line: string): void {
    if (/^<[^/].*\/>$/.test(line)) return
    const closing = /<\/([\w:-]+)\s*>/.exec(line)
    const opening = /^<([\w:-]+)[\s>]/.exec(line)
    if (closing) this.#close(`<${closing[1]}`)
    else if (opening && !line.includes("/>")) this.#push(`<${opening[1]}`)
  }

  #push(name: string): void {
    const lines = this.#open.get(name)
    if (lines) lines.push(this.#line)
    else this.#open.set(name, [this.#line])
  }

  #close(name: string): void {
    const start = this.#open.get(name)?.pop()
    if (start !== undefined && this.#line > Math.max(start, this.regions.get(start) ?? 0))
      this.regions.set(start, this.#line)
  }
}

const linesAtOnce = 1000

/** Finds what can be folded without holding up the page. */
export function computeFoldRegions(
  source: SourceText,
  format: string,
  onDone: (regions: FoldRegions) => void,
  options?: SliceOptions,
): { cancel(): void } {
  const scan = new FoldScan(format)
  let lines: readonly string[] = []
  let first = 0
  let next = 0
  return workInSlices(
    () => {
      if (next === lines.length) {
        first += next
        next = 0
        lines = source.lines(first, Math.min(first + linesAtOnce, source.lineCount))
      }
      scan.read(lines[next++]!)
      return first + next < source.lineCount
    },
    { onDone: () => onDone(scan.regions) },
    options,
  )
}

/** The lines that closed folds leave to see; a region that begins in a hidden one counts for nothing. */
export function visibleLines(lineCount: number, folded: FoldRegions): readonly number[] {
  const lines: number[] = []
  for (let line = 0; line < lineCount; line = (folded.get(line) ?? line) + 1) lines.push(line)
  return lines
}
