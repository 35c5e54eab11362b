import type { Axiom, Iri } from "../owl/axioms.ts"
import { subjectIn } from "../owl/entityBlocks.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { changeRows } from "./changeRows.ts"
import type { CommentSigns } from "./commentSigns.ts"
import { renameTitle, type TextRange, withTrail } from "./comments.ts"
import { lineEndOf } from "./lineEndOf.ts"
import { mentioning, spacesWith, touching } from "./mentioning.ts"
import { readInOrder } from "./readInOrder.ts"
import type { BlockText, Outline, TextBlock, TextDifference, TextExcerpt } from "./TextBlock.ts"
import { applyEdits, rangesWith, type TextEdit } from "./TextEdit.ts"

/** Where the axioms stand in a text that has a place of its own for each. All places are bytes. */
export interface Rows {
  /** Imports, annotations of the ontology, and axioms. */
  readonly starts: readonly number[]
  readonly ends: readonly number[]
  /** How many of them come before the first axiom. */
  readonly headerCount: number
  readonly prefixes: readonly (TextRange & { readonly prefix: string })[]
  /** What tells the names of the ontology. */
  readonly head: TextRange
  /** Where the text closes behind them. */
  readonly end: number
}

export interface NamePlace extends TextRange {
  readonly iri: Iri
  /** How another name would be written in this place. */
  readonly rename: (iri: Iri) => string
}

/** What such a format has to know. */
export interface RowFormat {
  readonly rows: Rows
  readonly namesIn: (start: number, end: number) => NamePlace[]
  /** Some rows as a text of its own. */
  readonly document: (rows: Buffer) => Buffer
  readonly read: (text: Buffer, ontology: Ontology) => void
  /** An axiom or header statement whose first line has this indentation. */
  readonly write: (axiom: Axiom, indent: string) => string
  /** See `editWords`. */
  readonly edit: (old: string, now: string, lineEnd: string) => string
  readonly writeHead: (iri: Iri | undefined, version: Iri | undefined) => string
  /** What the declaration in a row begins with. */
  readonly declaration: string
  readonly signs: CommentSigns
  /** Where a first comment may stand. */
  readonly top: number
  readonly isComment: (line: string) => boolean
  /** Makes comments of several lines look like one, for formats that have such. */
  readonly joinComments?: (space: string) => string
  /** Whom a comment names, when it says nothing else. */
  readonly titleIn: (comment: string) => Iri | undefined
  /** The same comment for a thing with another name, whose label it may show as well. */
  readonly titleLike: (comment: string, name: Iri, label: string | undefined) => string
  /** The same when the thing was only renamed: it keeps its label. */
  readonly renamedTitle: (comment: string, name: Iri) => string
  /** Beginnings of names for which the text has something shorter. */
  readonly shortened: readonly string[]
  /** Where a first prefix may be declared. */
  readonly firstPrefix: number
}

export interface Row extends TextRange {
  readonly index: number
  readonly axiom: number
}

const lineFeed = Buffer.from("\n")
/** In a very large text, nearly all rows may have a comment. */
const readAtOnce = 100_000
const mostSought = 100

/** A text in functional syntax or OWL/XML. */
export class RowText implements BlockText {
  readonly bytes: Buffer
  readonly format: RowFormat
  readonly lineEnd: string
  readonly outline: Outline
  /** An edit and its proof look for the same names. */
  #found: { readonly key: string; readonly rows: readonly number[] } | undefined

  constructor(bytes: Buffer, format: RowFormat) {
    this.bytes = bytes
    this.format = format
    this.lineEnd = lineEndOf(bytes)
    this.outline = this.#outlined()
  }

  #outlined(): Outline {
    const { rows, signs, top, titleIn } = this.format
    return {
      signs,
      starts: rows.starts,
      ends: rows.ends,
      spaceStart: index => this.#spaceStart(index),
      subjectsOf: (indexes, ontology) => {
        const subjects: Iri[] = []
        while (subjects.length < indexes.length)
          for (const { axiom } of this.read(
            indexes.slice(subjects.length, subjects.length + readAtOnce),
            ontology,
          ))
            subjects.push(subjectName(ontology, axiom))
        return subjects
      },
      // To look for each of very many takes longer than to read them all.
      about: names => (names.size > mostSought ? [...rows.starts.keys()] : this.#rowsWith(names)),
      isTitle: (line, subject) => subject !== "" && titleIn(signs.write([line], "", "")) === subject,
      top,
      head: Math.min(rows.head.start, rows.prefixes[0]?.start ?? rows.head.start),
      end: rows.end,
    }
  }

  blocksAbout(which: ReadonlySet<Iri> | TextRange, ontology: Ontology): TextBlock[] {
    const { starts, ends } = this.format.rows
    const indexes = "has" in which ? this.about(which) : touching(starts, ends, which)
    return this.read(indexes, ontology).map(({ start, end, axiom }) => {
      const pieces = [{ start, end, axioms: [axiom] }]
      return { start, end, subject: subjectName(ontology, axiom), pieces }
    })
  }

  rename(names: ReadonlyMap<Iri, Iri>): TextEdit[] {
    const { rows, namesIn, titleIn, renamedTitle } = this.format
    const nameFor = (title: string) => names.get(titleIn(title) ?? "")
    const renameIn = ({ start, end }: TextRange) =>
      namesIn(start, end).flatMap(({ start, end, iri, rename }) => {
        const now = names.get(iri)
        return now === undefined ? [] : [{ at: start, removed: this.text(start, end), added: rename(now) }]
      })
    const edits = this.#rowsWith(new Set(names.keys())).flatMap(index => [
      ...renameTitle(
        rows.starts[index]!,
        this.spaceBefore(index),
        line => nameFor(line) !== undefined,
        title => renamedTitle(title, nameFor(title)!),
      ),
      ...renameIn(this.rangeOf(index)),
    ])
    return [...renameIn(rows.head), ...edits]
  }

  excerpt(edits: readonly TextEdit[], which: ReadonlySet<Iri>, others: ReadonlySet<Iri>): TextExcerpt {
    const declared = this.#rowsWith(others).filter(index => this.isDeclaration(index))
    const ranges = [...new Set([...this.about(which), ...declared])].map(index => this.rangeOf(index))
    ranges.push(...spacesWith(edits, this.format.rows.starts, index => this.#spaceStart(index)))
    const before: Buffer[] = []
    const after: Buffer[] = []
    for (const { start, end, inside } of rangesWith(edits, ranges)) {
      const part = this.bytes.subarray(start, end)
      before.push(part, lineFeed)
      after.push(applyEdits(part, inside), lineFeed)
    }
    const { document } = this.format
    return { before: document(Buffer.concat(before)), after: document(Buffer.concat(after)) }
  }

  edit(difference: TextDifference, which: ReadonlySet<Iri>, ontology: Ontology): TextEdit[] {
    return changeRows(this, this.read(this.about(which), ontology), difference, ontology)
  }

  text(start: number, end: number): string {
    return this.bytes.toString("utf8", start, end)
  }

  rangeOf(index: number): TextRange {
    const { starts, ends } = this.format.rows
    return { start: starts[index]!, end: ends[index]! }
  }

  isDeclaration(index: number): boolean {
    const { rows, declaration } = this.format
    const start = rows.starts[index]
    return (
      start !== undefined && this.bytes.toString("latin1", start, start + declaration.length) === declaration
    )
  }

  /** The name that a declaration is about. */
  declaredIn(index: number): Iri {
    const { start, end } = this.rangeOf(index)
    return this.format.namesIn(start, end).at(-1)?.iri ?? ""
  }

  /** With the comment on the same line. */
  endOf(index: number): number {
    return this.endOfTrail(this.rangeOf(index).end)
  }

  endOfTrail(end: number): number {
    return withTrail(this.bytes, end, this.format.isComment)
  }

  spaceBefore(index: number): string {
    const space = this.text(this.#spaceStart(index), this.format.rows.starts[index]!)
    return this.format.joinComments?.(space) ?? space
  }

  #spaceStart(index: number): number {
    return index === 0 ? this.endOfHead : this.format.rows.ends[index - 1]!
  }

  /** Behind the names of the ontology and its prefixes, in whichever order the format has these. */
  get endOfHead(): number {
    const { head, prefixes } = this.format.rows
    return Math.max(head.end, prefixes.at(-1)?.end ?? 0)
  }

  indentOf(index: number): string {
    const { starts, prefixes } = this.format.rows
    return this.indentAt(starts[index] ?? prefixes.at(-1)?.start ?? 0)
  }

  indentAt(place: number): string {
    const line = this.bytes.lastIndexOf(10, Math.max(place - 1, 0)) + 1
    return /^\s*/.exec(this.text(line, place))![0]
  }

  /** All rows that name one of these, and those about the ontology itself. */
  about(names: ReadonlySet<Iri>): number[] {
    const header = Array.from({ length: this.format.rows.headerCount }, (_, index) => index)
    return [...new Set([...header, ...this.#rowsWith(names)])]
  }

  read(indexes: readonly number[], ontology: Ontology): Row[] {
    if (indexes.length === 0) return []
    const parts = indexes.flatMap(index => {
      const { start, end } = this.rangeOf(index)
      return [this.bytes.subarray(start, end), lineFeed]
    })
    const axioms = readInOrder(ontology, told =>
      this.format.read(this.format.document(Buffer.concat(parts)), told),
    )
    return indexes.map((index, place) => ({ index, ...this.rangeOf(index), axiom: axioms[place]! }))
  }

  #rowsWith(names: ReadonlySet<Iri>): readonly number[] {
    const key = [...names].join(" ")
    if (this.#found?.key === key) return this.#found.rows
    const { shortened } = this.format
    const { starts, ends } = this.format.rows
    const rows = mentioning(this.bytes, starts, ends, names, shortened).filter(index =>
      this.format.namesIn(starts[index]!, ends[index]!).some(({ iri }) => names.has(iri)),
    )
    if (names.size > 0) this.#found = { key, rows }
    return rows
  }
}

function subjectName(ontology: Ontology, axiom: number): Iri {
  const subject = subjectIn(ontology, axiom)
  return subject < 0 ? "" : ontology.table.nameAt(subject)
}
