/*
 * Finds the statements about a name, or mentioning it, without first resolving every name of the
 * text. `of` has the bytes split into statements, then goes through these once to note where each
 * subject ends and to hand the endings of names to NameEndings. Queries take likely statements
 * from there or from a search of the bytes, then resolve the words in the scope at their place and
 * keep those that match. Two maps for nameless nodes are built when first asked for.
 */
import type { Iri } from "../owl/axioms.ts"
import type { Steps } from "../timeSlices.ts"
import type { TextRange } from "./comments.ts"
import { addTo, mentioning, spacesWith, touching } from "./mentioning.ts"
import { endingOf, NameEndings } from "./NameEndings.ts"
import type { NameScope } from "./NameScope.ts"
import type { TextEdit } from "./TextEdit.ts"
import { eachName, findStatements, type TurtleStatements } from "./turtleStatements.ts"

const statementsAtOnce = 2000

/**
 * The place takes in the "<" and ">" of a full name, and `iri` is empty where the scope cannot
 * resolve the word.
 */
interface NamePlace {
  readonly start: number
  readonly end: number
  readonly scope: NameScope
  readonly iri: Iri
}

/** Finds statements of a Turtle text by what they are about and what they name. All are told by their numbers. */
export class TurtleIndex {
  readonly bytes: Buffer
  readonly #statements: TurtleStatements
  /**
   * Behind the last byte of each subject, or equal to the statement's start when this opens with
   * "(" or "[".
   */
  readonly #subjectEnds: Int32Array
  readonly #endings: NameEndings
  /** Letters of names may be written by their numbers. */
  readonly #hasEscapes: boolean
  /**
   * This map and the next are kept once built, so they hold only while the bytes stay as they are.
   */
  #byLabel: ReadonlyMap<Iri, readonly number[]> | undefined
  #byMentioned: Map<Iri, number[]> | undefined

  static *of(bytes: Buffer): Steps<TurtleIndex> {
    const index = new TurtleIndex(bytes, yield* findStatements(bytes))
    yield* index.#findSubjects()
    return index
  }

  private constructor(bytes: Buffer, statements: TurtleStatements) {
    this.bytes = bytes
    this.#statements = statements
    // This looks at the whole text, so an escape inside a string counts as well and only makes
    // `places` read more.
    this.#hasEscapes = bytes.includes("\\u") || bytes.includes("\\U")
    this.#endings = new NameEndings(this.#hasEscapes)
    this.#subjectEnds = new Int32Array(statements.starts.length)
  }

  *#findSubjects(): Steps<void> {
    const { bytes } = this
    for (const [index, start] of this.#statements.starts.entries()) {
      const first = bytes[start]!
      // A "<a:b>" at 10 ends at 15, behind its ">". Other words end before space or a "<", which
      // may follow without space.
      let end = start + 1
      if (first === OPEN || first === OPEN_SQUARE) end = start
      else if (first === LESS) while (bytes[end - 1] !== GREATER) end++
      else while (bytes[end]! > 32 && bytes[end] !== LESS) end++
      this.#subjectEnds[index] = end
      // Each statement gets exactly one call of `addNameless` or `add`, in order: neither is told
      // the number, so skipping one would shift all later ones. Nameless statements hand over all
      // their names, since they are sought by what they mention.
      if (end === start || (first === UNDERSCORE && bytes[start + 1] === COLON)) {
        const names: number[] = []
        eachName(bytes, start, this.endOf(index), (from, to) =>
          names.push(endingOf(bytes, bytes[from] === LESS ? to - 1 : to)),
        )
        this.#endings.addNameless(names)
      } else this.#endings.add(endingOf(bytes, first === LESS ? end - 1 : end))
      if (index % statementsAtOnce === 0) yield
    }
  }

  get count(): number {
    return this.#statements.starts.length
  }

  get starts(): readonly number[] {
    return this.#statements.starts
  }

  get ends(): readonly number[] {
    return this.#statements.ends
  }

  get directives(): readonly TextRange[] {
    return this.#statements.directives
  }

  startOf(index: number): number {
    // One past the last statement gives the end of the text, and `endOf(-1)` gives 0, so
    // `spaceStart` works at both ends.
    return this.#statements.starts[index] ?? this.bytes.length
  }

  endOf(index: number): number {
    return this.#statements.ends[index] ?? 0
  }

  /** Where the space in front of a statement begins. */
  spaceStart(index: number): number {
    const start = this.startOf(index)
    // With the statement before ending at 120 and a directive at 150, the space in front of a
    // statement at 200 begins at 150.
    const directive = this.#statements.directives.findLast(({ end }) => end <= start)?.end ?? 0
    return Math.max(this.endOf(index - 1), directive)
  }

  spacesWith(edits: readonly TextEdit[]): TextRange[] {
    return spacesWith(edits, this.#statements.starts, index => this.spaceStart(index))
  }

  scopeAt(place: number): NameScope {
    const { scopes } = this.#statements
    // A scope counts from its `end` on; in front of them all, the first one is taken.
    return scopes.findLast(({ end }) => end <= place) ?? scopes[0]!
  }

  /** Empty when it is no name. */
  subjectOf(index: number): Iri {
    const start = this.startOf(index)
    const token = this.bytes.toString("latin1", start, this.#subjectEnds[index])
    return token === "" ? "" : (this.scopeAt(start).resolve(token) ?? "")
  }

  /** Edits that give another name to what some statements are about: one without a name is "[]". */
  renameSubjects(indexes: readonly number[], iri: Iri): TextEdit[] {
    return indexes.map(index => {
      const at = this.startOf(index)
      const end = Math.max(this.#subjectEnds[index]!, this.bytes[at] === OPEN_SQUARE ? at + 2 : at)
      // `removed` has to be read as UTF-8, because edits measure it by its byte length: "é" read
      // as latin1 would count four bytes instead of two.
      return { at, removed: this.bytes.toString("utf8", at, end), added: this.scopeAt(at).nameOf(iri) }
    })
  }

  /** The statements about some names. */
  about(names: ReadonlySet<Iri>): number[] {
    return this.#endings.about(names).filter(index => names.has(this.subjectOf(index)))
  }

  /** -1 when there is none. */
  lastAbout(isWanted: (name: Iri) => boolean): number {
    let index = this.count - 1
    while (index >= 0 && !isWanted(this.subjectOf(index))) index--
    return index
  }

  /** Statements without a subject of their own that mention one of the names. */
  namelessWith(names: ReadonlySet<Iri>): number[] {
    const likely = this.#endings.namelessWith(names)
    return likely.filter(index => this.namesIn(index).some(({ iri }) => names.has(iri)))
  }

  /** All that is said about the nameless nodes of some statements, and about those that are named there. */
  withNodes(indexes: readonly number[]): number[] {
    // If statement 4 mentions _:a, 7 is about _:a and mentions _:b, and 9 is about _:b, then [4]
    // gives [4, 7, 9]. Nodes that lead back to each other end the search, as a statement is
    // collected only once.
    const found = new Set(indexes)
    const labels = new Set<Iri>()
    const collect = (index: number) => {
      for (const { iri } of this.namesIn(index)) if (iri.startsWith("_:")) labels.add(iri)
    }
    for (const index of indexes) collect(index)
    // It grows while it is gone through.
    for (const label of labels)
      for (const index of this.#nodes.get(label) ?? [])
        if (!found.has(index)) {
          found.add(index)
          collect(index)
        }
    return [...found].sort((one, other) => one - other)
  }

  /** The statements about each nameless node, by its label. */
  get #nodes(): ReadonlyMap<Iri, readonly number[]> {
    if (this.#byLabel) return this.#byLabel
    const byLabel = new Map<Iri, number[]>()
    // Statements that open with a bracket all come under "", which no label starting with "_:" can
    // reach.
    for (const index of this.#endings.nameless) addTo(byLabel, this.subjectOf(index), index)
    this.#byLabel = byLabel
    return byLabel
  }

  /** The statements about nameless nodes that mention this one. */
  leadingTo(label: Iri): readonly number[] {
    if (!this.#byMentioned) {
      this.#byMentioned = new Map()
      for (const index of this.#endings.nameless)
        for (const { iri, start } of this.namesIn(index))
          if (iri.startsWith("_:") && start !== this.startOf(index)) addTo(this.#byMentioned, iri, index)
    }
    return this.#byMentioned.get(label) ?? []
  }

  touching(range: TextRange): number[] {
    const { starts, ends } = this.#statements
    return touching(starts, ends, range)
  }

  /** Where these names stand, however they are written. */
  places(names: ReadonlySet<Iri>): NamePlace[] {
    const isLikely = this.#endings.of(names)
    const { starts, ends, scopes } = this.#statements
    const shortened = scopes.flatMap(({ declared }) => [...declared.values()])
    // An escaped name does not have the bytes that are searched for, so with escapes all
    // statements are gone through.
    const likely = this.#hasEscapes
      ? [...starts.keys()]
      : mentioning(this.bytes, starts, ends, names, shortened)
    return likely.flatMap(index => this.namesIn(index, isLikely)).filter(({ iri }) => names.has(iri))
  }

  namesIn(index: number, isLikely?: Uint8Array): NamePlace[] {
    const { bytes } = this
    const scope = this.scopeAt(this.startOf(index))
    const names: NamePlace[] = []
    eachName(bytes, this.startOf(index), this.endOf(index), (start, end) => {
      // Only an explicit 0 skips a name before the costlier resolving; without a table, all are
      // kept.
      if (isLikely?.[endingOf(bytes, bytes[start] === LESS ? end - 1 : end)] === 0) return
      names.push({ start, end, scope, iri: scope.resolve(bytes.toString("latin1", start, end)) ?? "" })
    })
    return names
  }
}

/**
 * ASCII bytes, which in UTF-8 never occur inside a longer letter, so single bytes can be compared.
 */
const [OPEN, COLON, LESS, GREATER, OPEN_SQUARE, UNDERSCORE] = [40, 58, 60, 62, 91, 95] as const
