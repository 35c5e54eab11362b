import { searchKey } from "../../protocol/searchWords.ts"
import type { TextTable } from "../owl/TextTable.ts"
import { inSlices } from "../timeSlices.ts"
import { findRanges, type Pattern, patternFor, type QueryOptions, type Range } from "./findRanges.ts"

/** What a search looks for. */
export interface TextQuery {
  /** The places in each text. */
  find(texts: readonly string[]): Promise<readonly (readonly Range[])[]>
  /** By number of a text: not 0 when it may hold what is looked for. */
  textsWith(table: TextTable): Promise<Uint8Array>
  /** When the `searchKey` of a text can be searched for this without more ado. */
  readonly key?: string
}

/** Words as the user has typed them. */
export class PlainQuery implements TextQuery {
  readonly #pattern: Pattern
  readonly #inWords: Pattern
  readonly key?: string

  constructor(text: string, options: QueryOptions) {
    const { pattern, inWords } = patternFor(text, options)
    this.#pattern = pattern
    this.#inWords = inWords
    if (!options.caseSensitive && !options.ignoreWhitespace && !options.wholeWords) this.key = searchKey(text)
  }

  async find(texts: readonly string[]): Promise<readonly (readonly Range[])[]> {
    return findRanges(this.#pattern, texts)
  }

  textsWith(table: TextTable): Promise<Uint8Array> {
    return inSlices(table.textsWith(new RegExp(this.#inWords.source, this.#inWords.flags)))
  }
}
