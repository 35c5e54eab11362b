/*
 * Finds and changes parts of an RDF/XML text by byte positions, so that an edit can leave the rest
 * as it was. Opening a text builds an index of its elements, on which the methods rely. For a
 * change, the elements about the names are looked up there, cut out and read again as a small
 * document under the same root tag, which tells what axioms each piece states. A plan made from
 * this and the difference then becomes text edits. The bytes themselves stay unaltered: edits are
 * returned, with positions in the text as it was opened.
 */
import type { Iri } from "../owl/axioms.ts"
import { withLineFeeds } from "../owl/decodeText.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { readRdfXml } from "../owl/rdf/readRdfXml.ts"
import { owl, rdf } from "../owl/vocabulary.ts"
import { isXmlName } from "../owl/xmlText.ts"
import { changeRdfXml } from "./changeRdfXml.ts"
import { xmlSigns } from "./commentSigns.ts"
import { type CommentStyle, renameTitle, type TextRange } from "./comments.ts"
import { prefixesAmong } from "./isDeclared.ts"
import { lineEndOf } from "./lineEndOf.ts"
import { firstAbove, lastUpTo, spacesWith, touching } from "./mentioning.ts"
import { planRdf, type RdfPiece, type RdfStatement } from "./planRdf.ts"
import { type NamedElement, RdfXmlIndex, type XmlNamePlace } from "./RdfXmlIndex.ts"
import { blockOf, findAbout, rdfDifference, renamedHeader, tellAll, withLeading } from "./rdfStatements.ts"
import { readPlaces } from "./readPlaces.ts"
import type { BlockText, Outline, TextBlock, TextDifference, TextExcerpt, TextPatcher } from "./TextBlock.ts"
import { applyEdits, rangesWith, type TextEdit } from "./TextEdit.ts"
import { XmlLayout } from "./XmlLayout.ts"
import { nextTag, topOfXml, type XmlTag, xmlComments } from "./xmlElements.ts"

/**
 * A generator, so that whatever the building of the index yields on the way is passed on to the
 * caller before the text is returned.
 */
export const openRdfXml: TextPatcher = function* (bytes) {
  return new RdfXmlText(yield* RdfXmlIndex.of(bytes))
}

/** An element that describes something. Its first piece is the opening tag, which may tell a type, the others are its children. */
export interface ReadElement extends RdfStatement, TextRange {
  /** It is a value of another one, and stays there as its name. */
  readonly isValue: boolean
  readonly open: XmlTag
  readonly children: readonly TextRange[]
}

const lineFeed = Buffer.from("\n")

export class RdfXmlText implements BlockText {
  readonly index: RdfXmlIndex
  readonly layout: XmlLayout
  readonly lineEnd: string
  readonly outline: Outline

  constructor(index: RdfXmlIndex) {
    const { bytes } = index
    this.index = index
    this.lineEnd = lineEndOf(bytes)
    // Needs the index and the line end, so both are set before.
    this.layout = new XmlLayout(index, this.lineEnd)
    this.outline = this.#outlined()
  }

  get bytes(): Buffer {
    return this.index.bytes
  }

  #outlined(): Outline {
    const { bytes, index } = this
    const { root, starts, ends, end } = index.elements
    return {
      signs: xmlSigns,
      starts,
      ends,
      spaceStart: each => this.#spaceStart(each),
      subjectsOf: indexes => indexes.map(each => index.subjectOf(each)),
      about: names => index.about(names),
      // An element without a name has the subject "", which must not make an empty line its title.
      isTitle: (line, subject) => subject !== "" && line === subject,
      top: topOfXml(bytes),
      head: root.start,
      end,
    }
  }

  /** Only the prefixes that the root declares are known. */
  get hidesNames(): boolean {
    // Looks for the bare word after the root's opening tag, so that a mention in a comment or a
    // value counts too: it may say yes too often, but misses no declaration written there.
    return this.bytes.includes("xmlns", this.index.elements.root.end)
  }

  /**
   * Positions count bytes, not characters, so the bytes are cut first and decoded afterwards.
   */
  text({ start, end }: TextRange): string {
    return this.bytes.toString("utf8", start, end)
  }

  blocksAbout(which: ReadonlySet<Iri> | TextRange, ontology: Ontology): TextBlock[] {
    const { starts, ends } = this.index.elements
    // A set of names has a method "has", a range has not: this tells which of the two was given.
    const wanted = "has" in which ? findAbout(this.index, which, ontology) : touching(starts, ends, which)
    return this.#read(this.#elementsAt(wanted), ontology).map(element =>
      blockOf(element, [element.open, ...element.children]),
    )
  }

  /**
   * Edits attributes, element names and the title comments above elements. If a new name cannot be
   * written as an element name, there are no edits at all, as a rename done in part would split
   * one thing into two.
   */
  rename(names: ReadonlyMap<Iri, Iri>): TextEdit[] {
    const { index, layout } = this
    const edits: TextEdit[] = []
    for (const element of index.mentioning(new Set(names.keys())))
      for (const place of index.namesIn(index.rangeOf(element))) {
        const now = names.get(place.iri)
        if (now === undefined) continue
        if (place.attribute !== "") edits.push(this.#renameIn(place, now))
        else {
          const name = layout.nameFor(now)
          // Such a name has no element in this text.
          if (name === undefined) return []
          edits.push({ at: place.start, removed: this.text(place), added: name })
        }
      }
    for (const element of index.about(new Set(names.keys()))) {
      const name = index.subjectOf(element)
      const { start } = index.rangeOf(element)
      const style = this.commentStyle(name)
      // The new name comes from a function because a "$" in a replacement string would have a
      // special meaning.
      edits.push(
        ...renameTitle(start, this.spaceBefore(element), style.names, title =>
          title.replace(name, () => names.get(name)!),
        ),
      )
    }
    // Names and titles were gathered in two passes, so their edits are not yet in the order of the
    // text.
    return edits.sort((one, other) => one.at - other.at)
  }

  /**
   * Rewrites one attribute and keeps its prefix, its spaces around the equals sign and its kind of
   * quote. The last dot of the pattern takes the closing quote.
   */
  #renameIn(place: XmlNamePlace, now: Iri): TextEdit {
    const { attribute, start } = place
    const removed = this.text(place)
    const added = removed.replace(
      /^([\w.-]+:)?\w+(\s*=\s*)(["'])(.*).$/s,
      (_, prefix = "", equals, quote, other) => {
        const written = this.layout.valueLike(other, now)
        // An ID holds a bare XML name and stands for "#" with that name. So rdf:ID="Pizza" becomes
        // rdf:ID="Pie" when the new value is written "#Pie", but rdf:about with the value as
        // written when that is a full IRI.
        const isLocal = attribute === "ID" && written.startsWith("#") && isXmlName(written.slice(1))
        const tag = attribute === "ID" && !isLocal ? "about" : attribute
        return `${prefix}${tag}${equals}${quote}${isLocal ? written.slice(1) : written}${quote}`
      },
    )
    return { at: start, removed, added }
  }

  /** Others may go on naming the ontology as before, so that it was not renamed everywhere: its header stays all the same. */
  #renameHeader(difference: TextDifference, ontology: Ontology): TextEdit[] {
    const names = renamedHeader(ontology, difference)
    if (!names) return []
    if (names.from === "")
      return this.index.namelessWith(new Set([owl("Ontology")])).flatMap(element => {
        // Only an element whose tag itself is owl:Ontology gets the attribute, right after the
        // tag's name.
        const [name] = this.index.namesIn(this.index.rangeOf(element))
        if (name?.iri !== owl("Ontology")) return []
        const about = `${this.layout.nameFor(rdf("about"))}="${this.layout.valueFor(names.to)}"`
        return [{ at: name.end, removed: "", added: ` ${about}` }]
      })
    return this.index.about(new Set([names.from])).flatMap(element => {
      const places = this.index.namesIn(this.index.rangeOf(element))
      const subject = places.find(({ attribute }) => attribute === "about" || attribute === "ID")
      // The first such attribute may belong to something described further inside, so it must have
      // the old name to be changed.
      return subject?.iri === names.from ? [this.#renameIn(subject, names.to)] : []
    })
  }

  /**
   * Gives the same elements twice, as they are and with the edits applied, each time as a document
   * that can be read by itself. Comparing the two shows what the edits do without reading the
   * whole text.
   */
  excerpt(
    edits: readonly TextEdit[],
    which: ReadonlySet<Iri>,
    others: ReadonlySet<Iri>,
    ontology: Ontology,
  ): TextExcerpt {
    const { starts, ends } = this.index.elements
    // What is described within another element can only be read with that.
    const edited = edits.flatMap(({ at, removed }) =>
      touching(starts, ends, { start: at, end: at + Buffer.byteLength(removed) }),
    )
    const elements = new Set([
      ...findAbout(this.index, which, ontology),
      ...this.index.about(others),
      ...edited,
      // The same may be said there once more, unless that only names it.
      ...this.index
        .describedWithin(which)
        .filter(({ end }) => !this.bytes.toString("latin1", end - 2, end).startsWith("/"))
        .map(({ index }) => index),
    ])
    const before: Buffer[] = []
    const after: Buffer[] = []
    const ranges = [...elements].map(index => this.index.rangeOf(index))
    ranges.push(...spacesWith(edits, starts, index => this.#spaceStart(index)))
    for (const { start, end, inside } of rangesWith(edits, ranges)) {
      const part = this.bytes.subarray(start, end)
      before.push(part, lineFeed)
      after.push(applyEdits(part, inside), lineFeed)
    }
    return { before: this.#document(before), after: this.#document(after) }
  }

  /**
   * A renamed header is returned alone, without edits for the rest of the difference. Otherwise
   * the search is widened only when the elements found first do not tell all that has to go.
   */
  edit(difference: TextDifference, which: ReadonlySet<Iri>, ontology: Ontology): TextEdit[] {
    const header = this.#renameHeader(difference, ontology)
    if (header.length > 0) return header
    const change = rdfDifference(ontology, difference)
    let found: readonly number[] = findAbout(this.index, which, ontology)
    let elements = this.#read(this.#elementsAt(found), ontology)
    if (!tellAll(elements, change)) {
      found = withLeading(this.index, found)
      // Some programs describe a thing where it is first named.
      const within = this.index.describedWithin(which).filter(({ index }) => !found.includes(index))
      elements = this.#read([...this.#elementsAt(found), ...within], ontology)
    }
    const { count } = this.index
    const lastAbout = (isWanted: (name: Iri) => boolean) => this.index.lastAbout(isWanted)
    const plan = planRdf(elements, ontology, change, { count, lastAbout })
    const prefixes = prefixesAmong([...difference.surplus, ...difference.missing], ontology)
    return changeRdfXml(this, elements, plan, prefixes, ontology)
  }

  /** With comments of several lines in one. */
  spaceBefore(index: number): string {
    const end = this.index.elements.starts[index]!
    return xmlComments.joined(this.text({ start: this.#spaceStart(index), end }))
  }

  #spaceStart(index: number): number {
    const { root, ends } = this.index.elements
    // The space above an element reaches back to the end of the one before, or of the root's
    // opening tag for the first.
    return index === 0 ? root.end : ends[index - 1]!
  }

  commentStyle(subject: Iri): CommentStyle {
    const { isComment, textOf } = xmlComments
    return { isComment, names: line => subject !== "" && isComment(line) && textOf(line) === subject }
  }

  #document(parts: readonly Buffer[]): Buffer {
    const { root } = this.index.elements
    // A root that closes itself is opened here, so that elements can follow. Latin1 turns each
    // byte into one character and back, which keeps UTF-8 text in the head intact.
    const head = this.bytes.toString("latin1", 0, root.end).replace(/\s*\/>$/, ">")
    return Buffer.concat([Buffer.from(head, "latin1"), ...parts, Buffer.from(this.rootEnd)])
  }

  get rootEnd(): string {
    // The end tag has to repeat the root's name as written, with whatever prefix the text uses.
    return `</${/^<([^\s/>]+)/.exec(this.text(this.index.elements.root))?.[1] ?? "rdf:RDF"}>`
  }

  #elementsAt(indexes: readonly number[]): NamedElement[] {
    return indexes.map(index => ({
      index,
      iri: this.index.subjectOf(index),
      ...this.index.rangeOf(index),
    }))
  }

  /**
   * Tells which axioms each piece of the elements states, by where the reader of the joined
   * document finds them.
   */
  #read(named: readonly NamedElement[], ontology: Ontology): ReadElement[] {
    const parts = named.flatMap(({ start, end }) => [this.bytes.subarray(start, end), lineFeed])
    // Readers see one kind of line end only.
    const document = withLineFeeds(this.#document(parts))
    const starts: number[] = []
    const ends: number[][] = []
    // Counts places in the joined document, where each CRLF has become one byte, while the ranges
    // returned go on counting in the original bytes. That is why each element is taken apart
    // twice.
    let place = withLineFeeds(this.bytes.subarray(0, this.index.elements.root.end)).length
    const elements = named.map(({ index, iri, ...range }): ReadElement => {
      const { open, children } = partsOf(this.bytes, range)
      const part = withLineFeeds(this.bytes.subarray(range.start, range.end))
      const inner = partsOf(part, { start: 0, end: part.length })
      starts.push(place)
      ends.push([inner.open, ...inner.children].map(({ end }) => place + end))
      // One more for the line feed that follows each element.
      place += part.length + 1
      // What is described within another element begins elsewhere than the indexed element that
      // holds it.
      const isValue = range.start !== this.index.elements.starts[index]
      const predicates = [rdf("type"), ...children.map(child => this.#predicateOf(child))]
      // A nameless element is one piece, as it goes as a whole. The empty lists are replaced at
      // the end.
      const pieces = (iri === "" ? [""] : predicates).map((predicate): RdfPiece => ({ predicate, told: [] }))
      return { index, iri, isValue, pieces, ...range, open, children }
    })
    const told = elements.map(({ pieces }) => pieces.map((): number[] => []))
    for (const { axiom, place } of readPlaces(ontology, graph => readRdfXml(document, graph))) {
      // With elements from 100 and 161, and pieces of the first ending at 120, 140 and 156, place
      // 130 belongs to the first element and its piece 1, the first child.
      const number = lastUpTo(starts, place)
      const piece = elements[number]!.iri === "" ? 0 : firstAbove(ends[number]!, place)
      told[number]![piece]?.push(axiom)
    }
    return elements.map((element, number) => ({
      ...element,
      pieces: element.pieces.map(({ predicate }, piece) => ({ predicate, told: told[number]![piece]! })),
    }))
  }

  #predicateOf({ start, end }: TextRange): Iri {
    // The tag's name stands at the start, so a long child need not be decoded whole. An unknown
    // prefix gives "".
    const name = /^<([^\s/>]+)/.exec(this.text({ start, end: Math.min(end, start + 500) }))?.[1]
    return (name !== undefined && this.index.iriOf(name)) || ""
  }
}

/** The opening tag and the children of an element. */
function partsOf(bytes: Buffer, { start, end }: TextRange): { open: XmlTag; children: TextRange[] } {
  const open = nextTag(bytes, start)!
  const children: TextRange[] = []
  let depth = 0
  let first = 0
  for (
    let tag = open.kind === "open" ? nextTag(bytes, open.end) : undefined;
    tag && tag.start < end;
    tag = nextTag(bytes, tag.end)
  ) {
    // Counted as a tag, something like a comment between two children would become a child itself.
    if (tag.kind === "other") continue
    if (tag.kind !== "close" && depth === 0) first = tag.start
    if (tag.kind === "open") depth++
    else if (tag.kind === "close") depth--
    // A child is complete when the depth is back at 0. In <a><b><c/></b><d/></a> these are 3 to 14
    // and 14 to 18; then </a> makes the depth -1 and ends the search.
    if (depth === 0) children.push({ start: first, end: tag.end })
    if (depth < 0) break
  }
  return { open, children }
}
