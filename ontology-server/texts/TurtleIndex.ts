import type { Iri } from "../owl/axioms.ts"
import { IntList } from "../owl/IntList.ts"
import type { Steps } from "../timeSlices.ts"
import type { TextRange } from "./comments.ts"
import { atLines, mentioning } from "./mentioning.ts"
import type { NameScope } from "./NameScope.ts"
import type { LineRange } from "./TextBlock.ts"
import { eachName, findStatements, type TurtleStatements } from "./turtleStatements.ts"

const statementsAtOnce = 2000

export interface NamePlace {
  readonly start: number
  readonly end: number
  readonly scope: NameScope
  readonly iri: Iri
}

/** Finds statements of a Turtle text by what they are about and what they name. All are told by their numbers. */
export class TurtleIndex {
  readonly bytes: Buffer
  readonly #statements: TurtleStatements
  readonly #subjectEnds: Int32Array
  /** The last two letters of each subject; 0 when these differ between the ways to write it. */
  readonly #endings: Uint16Array
  /** Letters of names may be written by their numbers. */
  readonly #hasEscapes: boolean
  /** Statements whose subject is no name, and the endings of the names in them, one behind the other. */
  readonly #nameless: number[] = []
  readonly #named = new IntList()
  readonly #namedEnds: number[] = []

  static *of(bytes: Buffer): Steps<TurtleIndex> {
    const index = new TurtleIndex(bytes, yield* findStatements(bytes))
    for (const [place, statement] of index.#nameless.entries()) {
      eachName(bytes, index.startOf(statement), index.endOf(statement), (start, end) =>
        index.#named.push(endingOf(bytes, bytes[start] === LESS ? end - 1 : end)),
      )
      index.#namedEnds.push(index.#named.length)
      if (place % statementsAtOnce === 0) yield
    }
    return index
  }

  private constructor(bytes: Buffer, statements: TurtleStatements) {
    this.bytes = bytes
    this.#statements = statements
    const { starts } = statements
    this.#hasEscapes = bytes.includes("\\u") || bytes.includes("\\U")
    this.#subjectEnds = new Int32Array(starts.length)
    this.#endings = new Uint16Array(starts.length)
    for (let index = 0; index < starts.length; index++) {
      const start = starts[index]!
      const first = bytes[start]!
      let end = start + 1
      if (first === OPEN || first === OPEN_SQUARE) end = start
      else if (first === LESS) while (bytes[end - 1] !== GREATER) end++
      else while (bytes[end]! > 32 && bytes[end] !== LESS) end++
      this.#subjectEnds[index] = end
      if (end === start || (first === UNDERSCORE && bytes[start + 1] === COLON)) this.#nameless.push(index)
      else this.#endings[index] = endingOf(bytes, first === LESS ? end - 1 : end)
    }
  }

  get count(): number {
    return this.#statements.starts.length
  }

  get directives(): readonly TextRange[] {
    return this.#statements.directives
  }

  startOf(index: number): number {
    return this.#statements.starts[index] ?? this.bytes.length
  }

  endOf(index: number): number {
    return this.#statements.ends[index] ?? 0
  }

  /** Where the space in front of a statement begins. */
  spaceStart(index: number): number {
    const start = this.startOf(index)
    const directive = this.#statements.directives.findLast(({ end }) => end <= start)?.end ?? 0
    return Math.max(this.endOf(index - 1), directive)
  }

  scopeAt(place: number): NameScope {
    const { scopes } = this.#statements
    return scopes.findLast(({ end }) => end <= place) ?? scopes[0]!
  }

  /** Empty when it is no name. */
  subjectOf(index: number): Iri {
    const start = this.startOf(index)
    const token = this.bytes.toString("latin1", start, this.#subjectEnds[index])
    return token === "" ? "" : (this.scopeAt(start).resolve(token) ?? "")
  }

  /** The statements about some names. */
  about(names: ReadonlySet<Iri>): number[] {
    const isLikely = this.#endingsOf(names)
    const found: number[] = []
    for (let index = 0; index < this.count; index++)
      if (isLikely[this.#endings[index]!] === 1 && names.has(this.subjectOf(index))) found.push(index)
    return found
  }

  /** -1 when there is none. */
  lastAbout(isWanted: (name: Iri) => boolean): number {
    let index = this.count - 1
    while (index >= 0 && !isWanted(this.subjectOf(index))) index--
    return index
  }

  /** Statements without a subject of their own that mention one of the names. */
  namelessWith(names: ReadonlySet<Iri>): number[] {
    const isLikely = this.#endingsOf(names)
    const { items } = this.#named
    let place = 0
    return this.#nameless.filter((index, count) => {
      const end = this.#namedEnds[count]!
      while (place < end && isLikely[items[place]!] === 0) place++
      const isFound = place < end && this.namesIn(index).some(({ iri }) => names.has(iri))
      place = end
      return isFound
    })
  }

  /** All that is said about the nameless nodes of some statements, and about those that are named there. */
  withNodes(indexes: readonly number[]): number[] {
    const found = new Set(indexes)
    const labels = new Set<Iri>()
    const collect = (index: number) => {
      for (const { iri } of this.namesIn(index)) if (iri.startsWith("_:")) labels.add(iri)
    }
    for (const index of indexes) collect(index)
    if (labels.size > 0) {
      const byLabel = new Map<Iri, number[]>()
      for (const index of this.#nameless) {
        const subject = this.subjectOf(index)
        const known = byLabel.get(subject)
        if (known) known.push(index)
        else byLabel.set(subject, [index])
      }
      // It grows while it is gone through.
      for (const label of labels)
        for (const index of byLabel.get(label) ?? [])
          if (!found.has(index)) {
            found.add(index)
            collect(index)
          }
    }
    return [...found].sort((one, other) => one - other)
  }

  /** 1 for each ending that one of the names can have. */
  #endingsOf(names: ReadonlySet<Iri>): Uint8Array {
    const endings = new Uint8Array(1 << 16)
    if (names.size > 0 && this.#hasEscapes) return endings.fill(1)
    if (names.size > 0) endings[0] = 1
    for (const name of names) {
      const bytes = Buffer.from(name)
      endings[endingOf(bytes, bytes.length)] = 1
    }
    return endings
  }

  atLines(lines: LineRange): number[] {
    const { starts, ends } = this.#statements
    return atLines(this.bytes, starts, ends, lines)
  }

  /** Where these names stand, however they are written. */
  places(names: ReadonlySet<Iri>): NamePlace[] {
    const isLikely = this.#endingsOf(names)
    const { starts, ends } = this.#statements
    const likely = this.#hasEscapes ? [...starts.keys()] : mentioning(this.bytes, starts, ends, names)
    return likely.flatMap(index => this.namesIn(index, isLikely)).filter(({ iri }) => names.has(iri))
  }

  namesIn(index: number, isLikely?: Uint8Array): NamePlace[] {
    const { bytes } = this
    const scope = this.scopeAt(this.startOf(index))
    const names: NamePlace[] = []
    eachName(bytes, this.startOf(index), this.endOf(index), (start, end) => {
      if (isLikely?.[endingOf(bytes, bytes[start] === LESS ? end - 1 : end)] === 0) return
      names.push({ start, end, scope, iri: scope.resolve(bytes.toString("latin1", start, end)) ?? "" })
    })
    return names
  }
}

const [OPEN, COLON, LESS, GREATER, OPEN_SQUARE, BACKSLASH, UNDERSCORE] = [40, 58, 60, 62, 91, 92, 95] as const
/** What stands before a name depends on how it is written. */
const variable: ReadonlySet<number | undefined> = new Set([undefined, 35, 47, COLON, LESS, BACKSLASH])

function endingOf(bytes: Buffer, end: number): number {
  const last = bytes[end - 1]
  const before = bytes[end - 2]
  return variable.has(last) || variable.has(before) ? 0 : (before! << 8) | last!
}
