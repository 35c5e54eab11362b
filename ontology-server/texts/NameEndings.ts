import type { Iri } from "../owl/axioms.ts"
import { IntList } from "../owl/IntList.ts"

const [QUOTE, HASH, APOSTROPHE, SLASH, COLON, SEMICOLON, LESS, BACKSLASH] = [
  34, 35, 39, 47, 58, 59, 60, 92,
] as const
/** What stands before a name depends on how it is written. */
const variable: ReadonlySet<number | undefined> = new Set([
  undefined,
  QUOTE,
  HASH,
  APOSTROPHE,
  SLASH,
  COLON,
  SEMICOLON,
  LESS,
  BACKSLASH,
])

/** The last two letters of the name that ends here, as a number; 0 when they differ between the ways to write it. */
export function endingOf(bytes: Buffer, end: number): number {
  const last = bytes[end - 1]
  const before = bytes[end - 2]
  return variable.has(last) || variable.has(before) ? 0 : (before! << 8) | last!
}

/** Tells which blocks of a large text are worth a closer look for some names. */
export class NameEndings {
  /** By block: that of its subject, -1 when this is no name. */
  readonly #subjects = new IntList()
  /** The blocks whose subject is no name, and the endings of the names in them, one behind the other. */
  readonly #nameless: number[] = []
  readonly #named = new IntList()
  readonly #namedEnds: number[] = []
  /** Names are written in ways that may hide their endings. */
  readonly #isUseless: boolean

  constructor(isUseless = false) {
    this.#isUseless = isUseless
  }

  /** The next block, about a name with this ending. */
  add(subject: number): void {
    this.#subjects.push(subject)
  }

  /** The next block, about no name; `names` are the endings of those in it. */
  addNameless(names: Iterable<number>): void {
    this.#nameless.push(this.#subjects.length)
    this.#subjects.push(-1)
    for (const name of names) this.#named.push(name)
    this.#namedEnds.push(this.#named.length)
  }

  get nameless(): readonly number[] {
    return this.#nameless
  }

  /** Blocks that may be about one of the names. */
  about(names: ReadonlySet<Iri>): number[] {
    const isLikely = this.of(names)
    const { items, length } = this.#subjects
    const found: number[] = []
    for (let index = 0; index < length; index++)
      if (items[index]! >= 0 && isLikely[items[index]!] === 1) found.push(index)
    return found
  }

  /** Blocks about no name that may mention one of these. */
  namelessWith(names: ReadonlySet<Iri>): number[] {
    const isLikely = this.of(names)
    const { items } = this.#named
    let place = 0
    return this.#nameless.filter((_, count) => {
      const end = this.#namedEnds[count]!
      while (place < end && isLikely[items[place]!] === 0) place++
      const isFound = place < end
      place = end
      return isFound
    })
  }

  /** 1 for each ending that one of the names can have. */
  of(names: ReadonlySet<Iri>): Uint8Array {
    const endings = new Uint8Array(1 << 16)
    if (names.size > 0 && this.#isUseless) return endings.fill(1)
    if (names.size > 0) endings[0] = 1
    for (const name of names) {
      const bytes = Buffer.from(name)
      endings[endingOf(bytes, bytes.length)] = 1
    }
    return endings
  }
}
