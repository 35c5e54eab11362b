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

export function computeFoldRegions(text: string, format: string): FoldRegions {
  const scan = new FoldScan(format)
  for (const line of text.split("\n")) scan.read(line)
  return scan.regions
}

/** As `computeFoldRegions`, without holding up the page. */
export function findFoldRegions(
  text: string,
  format: string,
  onDone: (regions: FoldRegions) => void,
  options?: SliceOptions,
): { cancel(): void } {
  const scan = new FoldScan(format)
  let start = 0
  return workInSlices(
    () => {
      const end = text.indexOf("\n", start)
      scan.read(text.slice(start, end < 0 ? text.length : end))
      start = end + 1
      return end >= 0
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
