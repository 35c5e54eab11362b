import { idInIris, searchPattern } from "../../protocol/searchWords.ts"

/** Places in a text, counted in UTF-16 units: from the first number up to the second, without it. */
export type Range = readonly [start: number, end: number]

export interface Pattern {
  readonly source: string
  readonly flags: string
}

export interface QueryOptions {
  readonly caseSensitive: boolean
  readonly wholeWords: boolean
  /** Runs of white space, and none, are equal. */
  readonly ignoreWhitespace: boolean
}

/** The regular expression that finds what the user has typed; `inWords` also where it is part of a longer word. */
export function patternFor(query: string, options: QueryOptions): { pattern: Pattern; inWords: Pattern } {
  const { caseSensitive, ignoreWhitespace, wholeWords } = options
  const written = (text: string) =>
    ignoreWhitespace
      ? searchPattern(text.replace(/\s+/g, ""), caseSensitive, "\\s*")
      : searchPattern(text, caseSensitive)
  const { source, flags } = written(query)
  const id = idInIris(query)
  const inWords = { source: id ? `${source}|${written(id).source}` : source, flags }
  return { pattern: wholeWords ? asWholeWords(inWords) : inWords, inWords }
}

export function asWholeWords({ source, flags }: Pattern): Pattern {
  return { source: `(?<![\\p{L}\\p{N}_])(?:${source})(?![\\p{L}\\p{N}_])`, flags }
}

/** The places of a pattern in each text; those of length 0 are none. */
export function findRanges({ source, flags }: Pattern, texts: readonly string[]): (readonly Range[])[] {
  const pattern = new RegExp(source, flags)
  return texts.map(text => {
    pattern.lastIndex = 0
    if (!pattern.test(text)) return nowhere
    pattern.lastIndex = 0
    return [...text.matchAll(pattern)]
      .map(({ index, 0: found }): Range => [index, index + found.length])
      .filter(([start, end]) => end > start)
  })
}

const nowhere: readonly Range[] = []
