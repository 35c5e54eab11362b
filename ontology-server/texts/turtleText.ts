import type { Iri } from "../owl/axioms.ts"
import { flatTriples } from "../owl/flatTriples.ts"
import type { Ontology } from "../owl/Ontology.ts"
import type { RdfResource } from "../owl/rdfResources.ts"
import { readTurtle } from "../owl/readTurtle.ts"
import { tripleLine } from "../owl/writeNTriples.ts"
import { changeTurtle } from "./changeTurtle.ts"
import { type CommentStyle, ownCommentStart } from "./comments.ts"
import { rdfDifference } from "./rdfStatements.ts"
import { readPlaces } from "./readPlaces.ts"
import type { BlockText, LineRange, TextBlock, TextDifference, TextPatcher } from "./TextBlock.ts"
import type { TextEdit } from "./TextEdit.ts"
import { bytesOf, TurtleLayout } from "./TurtleLayout.ts"
import type { TurtleScope } from "./TurtleScope.ts"
import { parseSentence, type TurtleSentence } from "./TurtleSentence.ts"
import { eachName, findStatements, type TurtleStatements } from "./turtleStatements.ts"

/** Turtle, and N-Triples, which are Turtle written out in full. */
export const openTurtle: TextPatcher = function* (bytes) {
  return new TurtleText(bytes, yield* findStatements(bytes), false)
}
export const openNTriples: TextPatcher = function* (bytes) {
  return new TurtleText(bytes, yield* findStatements(bytes), true)
}

export interface ReadSentence extends TurtleSentence {
  readonly index: number
  readonly iri: Iri
  readonly scope: TurtleScope
  /** What each of its values tells. When the subject is no name, all stands in the first place. */
  readonly told: readonly (readonly number[])[]
}

export class TurtleText implements BlockText {
  /** Each triple stands in a statement of its own. */
  readonly isFlat: boolean
  readonly bytes: Buffer
  readonly #statements: TurtleStatements
  readonly #lineEnd: string

  constructor(bytes: Buffer, statements: TurtleStatements, isFlat: boolean) {
    this.isFlat = isFlat
    this.bytes = bytes
    this.#statements = statements
    this.#lineEnd = bytes[bytes.indexOf(10) - 1] === 13 ? "\r\n" : "\n"
  }

  /** With a letter for each byte. */
  between(start: number, end: number): string {
    return this.bytes.toString("latin1", start, end)
  }

  blocksAbout(which: ReadonlySet<Iri> | LineRange, ontology: Ontology): TextBlock[] {
    const wanted = "has" in which ? this.#findAbout(which) : this.#findAtLines(which)
    return this.#read(wanted, ontology).map(({ start, end, iri, verbs, told }) => {
      const values = verbs.flatMap(verb => verb.values)
      const isNamed = iri !== ""
      const pieces = isNamed
        ? values.map((value, index) => ({ start: value.start, end: value.end, axioms: told[index]! }))
        : [{ start, end, axioms: told[0]! }]
      return { start, end, subject: iri, pieces }
    })
  }

  edit(difference: TextDifference, which: ReadonlySet<Iri>, ontology: Ontology): TextEdit[] {
    const sentences = this.#read(this.#findAbout(which), ontology)
    return changeTurtle(this, sentences, ontology, rdfDifference(ontology, difference))
  }

  rename(names: ReadonlyMap<Iri, Iri>): TextEdit[] {
    return this.#mentioning([...names.keys()]).flatMap(index => {
      const { nameOf } = this.scopeAt(this.#statements.starts[index]!)
      return this.#namesIn(index).flatMap(({ start, end, iri }) => {
        const renamed = names.get(iri)
        return renamed === undefined
          ? []
          : [{ at: start, removed: this.bytes.toString("utf8", start, end), added: nameOf(renamed) }]
      })
    })
  }

  /** The statements that hold the last part of one of these names, which nearly every way to write them has. */
  #mentioning(names: readonly Iri[]): number[] {
    const { starts, ends } = this.#statements
    const found = new Set<number>()
    for (const name of names) {
      const ending = Buffer.from(/[^#/:]*$/.exec(name)![0])
      if (ending.length === 0) return [...starts.keys()]
      for (let place = this.bytes.indexOf(ending); place >= 0; ) {
        const index = lastUpTo(starts, place)
        if (place < ends[index]!) found.add(index)
        place = this.bytes.indexOf(ending, Math.max(place + 1, place < ends[index]! ? ends[index]! : 0))
      }
    }
    return [...found].sort((one, other) => one - other)
  }

  scopeAt(place: number): TurtleScope {
    const { scopes } = this.#statements
    return scopes.findLast(({ end }) => end <= place) ?? scopes[0]!
  }

  get count(): number {
    return this.#statements.starts.length
  }

  sentence(index: number): TurtleSentence {
    return parseSentence(this.bytes, this.#statements.starts[index]!, this.#statements.ends[index]!)
  }

  /** The space in front of a statement, with the comments there. */
  spaceBefore(index: number): string {
    const { starts, ends, scopes } = this.#statements
    const start = starts[index]!
    const directive = scopes.findLast(({ end }) => end <= start)?.end ?? 0
    return this.bytes.toString("latin1", Math.max(ends[index - 1] ?? 0, directive), start)
  }

  subjectOf(index: number): Iri {
    const start = this.#statements.starts[index]!
    const code = this.bytes[start]
    if (code === 91 || code === 40) return ""
    let end = start + 1
    if (code === 60) end = this.bytes.indexOf(62, start) + 1
    else while (this.bytes[end]! > 32 && this.bytes[end] !== 60) end++
    const token = this.bytes.toString("latin1", start, end)
    return this.scopeAt(start).resolve(token) ?? ""
  }

  /** -1 when there is none. */
  lastAbout(isWanted: (name: Iri) => boolean): number {
    for (let index = this.count - 1; index >= 0; index--) if (isWanted(this.subjectOf(index))) return index
    return -1
  }

  commentStyle(subject: Iri): CommentStyle {
    const isComment = (line: string) => line.trimStart().startsWith("#")
    const bare = (line: string) => line.trim().replace(/^#+\s*/, "")
    return {
      isComment,
      names: line =>
        isComment(line) && subject !== "" && [subject, `<${subject}>`].map(bytesOf).includes(bare(line)),
    }
  }

  /** Learned from a statement, or from the nearest one that is long enough to show something. */
  layoutLike(index: number): TurtleLayout {
    const place = Math.max(index, 0)
    const near = Array.from({ length: furthestExample }, (_, distance) => [
      place - distance,
      place + distance,
    ])
    const example = near
      .flat()
      .find(each => each >= 0 && each < this.count && this.sentence(each).verbs.length > 1)
    const scope = this.scopeAt(this.#statements.starts[place] ?? this.bytes.length)
    return new TurtleLayout(
      this.count > 0 ? this.sentence(example ?? place) : undefined,
      scope,
      this.#lineEnd,
    )
  }

  /** A statement to stand behind another one, with the space and the kind of title that are usual there. */
  newStatement({ name, properties }: RdfResource, index: number): string {
    const neighbour = this.subjectOf(index)
    const style = this.commentStyle(neighbour)
    const space = this.spaceBefore(index)
    const own = ownCommentStart(space, style)
    const lineEnds = /\s*$/.exec(space.slice(0, own))![0].split("\n").length - 1
    const title = space
      .slice(own)
      .split("\n")
      .find(style.names)
      ?.replace(bytesOf(neighbour), () => bytesOf(name))
    return [
      this.#lineEnd.repeat(Math.max(lineEnds, 1)),
      title === undefined || name === "" ? "" : `${title}\n`,
      this.layoutLike(index).sentence(name, properties),
    ].join("")
  }

  flatStatement(resource: RdfResource): string {
    return [...flatTriples(resource)].map(triple => this.#lineEnd + bytesOf(tripleLine(triple))).join("")
  }

  #findAtLines({ first, last }: LineRange): number[] {
    const place = (line: number) => {
      let start = 0
      for (let count = 0; count < line && start >= 0; count++) start = this.bytes.indexOf(10, start) + 1 || -1
      return start < 0 ? this.bytes.length : start
    }
    const [from, to] = [place(first), place(last + 1)]
    const { starts, ends } = this.#statements
    return [...starts.keys()].filter(index => starts[index]! < to && ends[index]! > from)
  }

  /** Statements about the names, those without a subject of their own that mention them, and the nodes that these name. */
  #findAbout(names: ReadonlySet<Iri>): number[] {
    const found = new Set<number>()
    const nameless = new Map<string, number[]>()
    const waiting: string[] = []
    for (let index = 0; index < this.count; index++) {
      const subject = this.subjectOf(index)
      if (subject.startsWith("_:")) {
        const known = nameless.get(subject)
        if (known) known.push(index)
        else nameless.set(subject, [index])
      }
      const isNameless = subject === "" || subject.startsWith("_:")
      if (names.has(subject) || (isNameless && this.#mentions(index, names))) {
        found.add(index)
        if (subject.startsWith("_:")) waiting.push(subject)
      }
    }
    for (const index of found) waiting.push(...this.#labelsIn(index))
    const seen = new Set<string>()
    for (let label = waiting.pop(); label !== undefined; label = waiting.pop()) {
      if (seen.has(label)) continue
      seen.add(label)
      for (const index of nameless.get(label) ?? []) {
        if (!found.has(index)) waiting.push(...this.#labelsIn(index))
        found.add(index)
      }
    }
    return [...found].sort((one, other) => one - other)
  }

  #mentions(index: number, names: ReadonlySet<Iri>): boolean {
    return this.#namesIn(index).some(({ iri }) => names.has(iri))
  }

  #labelsIn(index: number): Iri[] {
    return this.#namesIn(index).flatMap(({ iri }) => (iri.startsWith("_:") ? [iri] : []))
  }

  #namesIn(index: number): { readonly start: number; readonly end: number; readonly iri: Iri }[] {
    const start = this.#statements.starts[index]!
    const scope = this.scopeAt(start)
    const names: { start: number; end: number; iri: Iri }[] = []
    eachName(this.bytes, start, this.#statements.ends[index]!, (start, end) =>
      names.push({ start, end, iri: scope.resolve(this.between(start, end)) ?? "" }),
    )
    return names
  }

  #read(indexes: readonly number[], ontology: Ontology): ReadSentence[] {
    const sentences = indexes.map(index => {
      const sentence = this.sentence(index)
      return { ...sentence, index, iri: this.subjectOf(index), scope: this.scopeAt(sentence.start) }
    })
    const parts: Buffer[] = []
    const starts: number[] = []
    let length = 0
    let scope: TurtleScope | undefined
    const add = (part: Buffer) => {
      parts.push(part)
      length += part.length
    }
    for (const sentence of sentences) {
      if (sentence.scope !== scope) add(Buffer.from(sentence.scope.directives))
      scope = sentence.scope
      starts.push(length)
      add(this.bytes.subarray(sentence.start, sentence.end))
      add(lineEnd)
    }
    const told = sentences.map(({ iri, verbs }) =>
      iri === "" ? [[]] : verbs.flatMap(verb => verb.values.map((): number[] => [])),
    )
    for (const { axiom, place } of readPlaces(ontology, graph => readTurtle(Buffer.concat(parts), graph))) {
      const index = lastUpTo(starts, place)
      const { start, verbs, iri } = sentences[index]!
      const at = place - starts[index]! + start
      const value = iri === "" ? 0 : verbs.flatMap(verb => verb.values).findIndex(({ end }) => at < end)
      told[index]![value]?.push(axiom)
    }
    return sentences.map((sentence, index) => ({ ...sentence, told: told[index]! }))
  }
}

/** So many statements are looked at for an example of the layout. */
const furthestExample = 30
const lineEnd = Buffer.from("\n")
/** The last of the rising numbers that is not above the wanted one. */
function lastUpTo(numbers: readonly number[], wanted: number): number {
  let low = 0
  let high = numbers.length - 1
  while (low < high) {
    const middle = (low + high + 1) >> 1
    if (numbers[middle]! <= wanted) low = middle
    else high = middle - 1
  }
  return low
}
