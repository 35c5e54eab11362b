import type { TextTable } from "../owl/TextTable.ts"
import { findRanges, type Pattern, patternFor, type QueryOptions, type Range } from "./findRanges.ts"

/** What a search looks for. */
export interface TextQuery {
  /** The places in each text. */
  find(texts: readonly string[]): Promise<readonly (readonly Range[])[]>
  /** By number of a text: not 0 when it may hold what is looked for. */
  textsWith(table: TextTable): Promise<Uint8Array>
  /** When lower-case texts can be searched for this without more ado. */
  readonly lowerCase?: string
}

/** Words as the user has typed them. */
export class PlainQuery implements TextQuery {
  readonly #pattern: Pattern
  readonly #inWords: Pattern
  readonly lowerCase?: string

  constructor(text: string, options: QueryOptions) {
    const { pattern, inWords } = patternFor(text, options)
    this.#pattern = pattern
    this.#inWords = inWords
    if (!options.caseSensitive && !options.ignoreWhitespace && !options.wholeWords)
      this.lowerCase = text.toLowerCase()
  }

  async find(texts: readonly string[]): Promise<readonly (readonly Range[])[]> {
    return findRanges(this.#pattern, texts)
  }

  async textsWith(table: TextTable): Promise<Uint8Array> {
    return table.textsWith(new RegExp(this.#inWords.source, this.#inWords.flags))
  }
}
