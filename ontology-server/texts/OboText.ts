/*
 * Presents an OBO text as a header and stanzas, and turns changes of axioms into edits of as few
 * lines as it can. What a line says is found by reading it behind a small context and taking away
 * what that context tells alone. Editing goes the other way: lines that tell an unwanted axiom are
 * cut, then the ontology's surroundings are written with and without the lacking axioms, and the
 * lines that differ are put in. Axioms are compared by their numbers in the ontology's table
 * throughout.
 */
import type { Axiom, Iri } from "../owl/axioms.ts"
import { subjectIn } from "../owl/entityBlocks.ts"
import { Ontology } from "../owl/Ontology.ts"
import type { OboNames } from "../owl/obo/OboNames.ts"
import { escaped, unescaped } from "../owl/obo/oboEscapes.ts"
import { alternativeIdProperty, xrefProperty } from "../owl/obo/oboTags.ts"
import { readObo } from "../owl/obo/readObo.ts"
import { tagOrder, writeObo } from "../owl/obo/writeObo.ts"
import { TextBuilder } from "../owl/TextBuilder.ts"
import { oboInOwl, rdfs } from "../owl/vocabulary.ts"
import { atOnce } from "../timeSlices.ts"
import { oboSigns } from "./commentSigns.ts"
import { type CommentStyle, rangeWithComments, type TextRange } from "./comments.ts"
import { openFunctional } from "./functionalText.ts"
import { lineEndOf } from "./lineEndOf.ts"
import { addTo, touching } from "./mentioning.ts"
import { areTooMany, neighboursOf } from "./neighboursOf.ts"
import {
  findStanzas,
  isNaming,
  lastSign,
  linesOf,
  namesIn,
  type OboLine,
  type OboStanzas,
  relationsIn,
} from "./oboStanzas.ts"
import type { BlockText, Outline, TextBlock, TextDifference, TextExcerpt, TextPatcher } from "./TextBlock.ts"
import { applyEdits, rangesWith, type TextEdit, textEdit } from "./TextEdit.ts"

/**
 * Finding the stanzas may pause at each yield of `findStanzas`; the constructor then runs without
 * a pause.
 */
export const openObo: TextPatcher = function* (bytes) {
  return new OboText(bytes, yield* findStanzas(bytes))
}

/** Lines that say something together, such as the parts of a definition. */
interface ReadLines {
  readonly lines: readonly OboLine[]
  /**
   * Only what these lines add to the text read before them, as numbers in the ontology's table.
   */
  readonly axioms: readonly number[]
}

interface Stanza {
  /** -1 is the header. */
  readonly index: number
  readonly iri: Iri
  /**
   * The first piece holds the lines that name the thing. `edit` relies on this: when an axiom of
   * that piece goes, so does the whole stanza.
   */
  readonly pieces: readonly ReadLines[]
}

const commentStyle: CommentStyle = { isComment: line => line.trimStart().startsWith("!"), names: () => false }
/**
 * Lines with this tag are treated apart: they stay out of the context, are searched for full IRIs,
 * and can lose some of their axioms while the rest stay.
 */
const wholeAxiomTag = "owl-axioms"
const metadataLine = "is_metadata_tag: true"
/** Lines of the header that may be about entities. */
const inHeader: readonly string[] = ["subsetdef", "synonymtypedef"]
/** "[Instance]" is the only title with this sign. */
const INSTANCE = 73
const nothing: ReadonlySet<number> = new Set()
/** The tags whose lines belong together. */
const together: readonly string[] = ["intersection_of", "union_of"]
/** Ids stand in these as names of things. */
const naming = new Set(
  (
    "id is_a relationship intersection_of union_of equivalent_to disjoint_from domain range inverse_of transitive_over " +
    "holds_over_chain equivalent_to_chain instance_of subset replaced_by consider property_value subsetdef synonymtypedef"
  ).split(" "),
)

class OboText implements BlockText {
  readonly bytes: Buffer
  readonly #stanzas: OboStanzas
  readonly #ids: ReadonlySet<string>
  readonly #headerLines: readonly OboLine[]
  /** Without the axioms there, which may be very many. */
  readonly #header: string
  /**
   * By the index of the stanza, so that a stanza can be read in a context that does not yet
   * contain its own definition.
   */
  readonly #relations: ReadonlyMap<number, string>
  readonly #names: OboNames
  readonly #lineEnd: string
  /** Names of the ontology's own stand without it, where most programs would write them in full. */
  readonly #hasShortIds: boolean
  readonly #hasInstances: boolean
  readonly outline: Outline

  /**
   * The order of these steps matters: `#contextOf` needs the header and the relations, `#names` is
   * made from that context, and the test for short ids asks `#names`.
   */
  constructor(bytes: Buffer, stanzas: OboStanzas) {
    this.bytes = bytes
    this.#stanzas = stanzas
    this.#ids = new Set(stanzas.ids)
    this.#headerLines = linesOf(bytes, 0, stanzas.headerEnd)
    this.#header = this.#textOf(this.#headerLines.filter(({ tag }) => tag !== wholeAxiomTag))
    this.#relations = relationsIn(bytes, stanzas)
    this.#names = namesIn(this.#contextOf(-1))
    this.#lineEnd = lineEndOf(bytes)
    // One id without a colon that does not come back unchanged from `iriOf` and `idOf` is enough
    // to have new lines use short ids.
    this.#hasShortIds = stanzas.ids.some(
      id => id !== "" && !id.includes(":") && this.#names.idOf(this.#names.iriOf(id)) !== id,
    )
    // A stanza starts at its bracket, so the byte behind it is the first letter of the title.
    this.#hasInstances = stanzas.starts.some(start => bytes[start + 1] === INSTANCE)
    this.outline = this.#outlined()
  }

  #outlined(): Outline {
    const { starts, ends, headerEnd, ids } = this.#stanzas
    return {
      signs: oboSigns,
      starts,
      ends,
      // The first stanza has no other before it, so its space begins where the header ends.
      spaceStart: index => ends[index - 1] ?? headerEnd,
      subjectsOf: indexes => indexes.map(index => (ids[index] ? this.#names.iriOf(ids[index]) : "")),
      about: names => this.#about(names),
      isTitle: () => false,
      top: this.bytes[0] === 0xef ? 3 : 0,
      head: this.#headerLines[0]?.start ?? starts[0] ?? this.bytes.length,
      end: this.bytes.length,
    }
  }

  blocksAbout(which: ReadonlySet<Iri> | TextRange, ontology: Ontology): TextBlock[] {
    const { starts, ends } = this.#stanzas
    const indexes = "has" in which ? this.#about(which) : touching(starts, ends, which)
    // A piece reaches from its first line to its last. Grouped lines need not be neighbours, so
    // its range may enclose lines that belong to other pieces.
    return indexes.map(index => {
      const { iri, pieces } = this.#read(index, ontology)
      return {
        start: starts[index]!,
        end: ends[index]!,
        subject: iri,
        pieces: pieces.map(({ lines, axioms }) => ({
          start: lines[0]!.start,
          end: lines.at(-1)!.end,
          axioms,
        })),
      }
    })
  }

  /**
   * Looks for each way in which a name may be written: its id, its short id, its full IRI, and the
   * IRI in angle brackets within the functional axioms of the header.
   */
  rename(names: ReadonlyMap<Iri, Iri>): TextEdit[] {
    const edits: TextEdit[] = []
    for (const [name, now] of names) {
      const [old, id] = [this.#names.idOf(name), this.#names.idOf(now)]
      // A single name without an id gives up the whole renaming, including the edits already
      // collected, so the text is not left half renamed.
      if (old === undefined || id === undefined) return []
      edits.push(...this.#respell(old, id))
      // A spelling equal to the id has been replaced above; searching for it again would give two
      // edits at one place.
      const short = this.#names.shortIdOf(name)
      if (short !== undefined && short !== old)
        edits.push(...this.#respell(short, this.#names.shortIdOf(now) ?? id))
      if (name !== old) edits.push(...this.#respell(name, now))
      const lines = this.#headerLines.filter(({ tag }) => tag === wholeAxiomTag)
      for (const { start, end } of lines)
        for (
          let place = this.bytes.indexOf(`<${name}>`, start);
          place >= 0 && place < end;
          place = this.bytes.indexOf(`<${name}>`, place + 1)
        )
          edits.push({ at: place + 1, removed: name, added: now })
    }
    // The edits were collected name by name and spelling by spelling, so they are not yet in the
    // order of the text.
    return edits.sort((one, other) => one.at - other.at)
  }

  /**
   * Searches all bytes and then judges each hit by its line. For `X:1`, the hit in `is_a: X:1 ! a`
   * counts. Those in `is_a: X:12`, `name: X:1` and `is_a: X:2 ! X:1` do not: the first is part of
   * a longer id, the second has a tag that names nothing, the third stands in a comment.
   */
  *#respell(old: string, id: string): Generator<TextEdit> {
    for (let place = this.bytes.indexOf(old); place >= 0; place = this.bytes.indexOf(old, place + 1)) {
      const start = this.bytes.lastIndexOf(10, place) + 1
      const line = this.bytes.toString("latin1", start, place)
      // Counted in bytes, since an id may have letters that take more than one.
      const end = place + Buffer.byteLength(old)
      const tag = /^([\w-]+):/.exec(line)?.[1] ?? ""
      const isWhole =
        /[ \t]$/.test(line) && /^(?:[ \t\r\n]|$)/.test(this.bytes.toString("latin1", end, end + 1))
      // Neither in a comment nor in a text.
      const isOpen = !/\s!/.test(line) && (line.match(/"/g)?.length ?? 0) % 2 === 0
      if (naming.has(tag) && isWhole && isOpen) yield { at: place, removed: old, added: id }
    }
  }

  excerpt(edits: readonly TextEdit[], which: ReadonlySet<Iri>): TextExcerpt {
    const { starts, ends, headerEnd } = this.#stanzas
    const axiomLines = this.#headerLines.filter(({ tag }) => tag === wholeAxiomTag)
    // What else stands in the header may concern every stanza.
    const isLocal = ({ at, removed }: TextEdit) =>
      at > headerEnd || removed === "" || axiomLines.some(({ start, end }) => start <= at && at <= end)
    // Such an edit could change the meaning of stanzas that are not among the chosen ones, so no
    // choice of parts would show its effect, and both sides stay empty.
    if (!edits.every(isLocal)) return { before: Buffer.alloc(0), after: Buffer.alloc(0) }
    const ranges = [
      ...axiomLines.filter(line => this.#mentions(line, which)),
      ...this.#about(which).map(index => ({ start: starts[index]!, end: ends[index]! })),
    ]
    // Both sides begin with the header and the relations, without which ids and relationships in
    // the stanzas could be understood differently.
    const context = this.#contextOf(-1)
    const before = [context]
    const after = [context]
    const parts = rangesWith(edits, ranges).map(({ start, end, inside }) => {
      const part = this.bytes.subarray(start, end)
      return {
        isHeader: start < headerEnd,
        before: part.toString(),
        after: applyEdits(part, inside).toString(),
      }
    })
    for (const part of parts) {
      // Axioms of the header come first.
      if (part.isHeader) {
        // Each line goes in front of those before it, so several of them end up in reverse order,
        // but equally on both sides.
        before[0] = `${part.before}\n${before[0]}`
        after[0] = `${part.after}\n${after[0]}`
      } else {
        before.push(part.before)
        after.push(part.after)
      }
    }
    return { before: Buffer.from(before.join("\n\n")), after: Buffer.from(after.join("\n\n")) }
  }

  #mentions({ start, end }: OboLine, names: ReadonlySet<Iri>): boolean {
    const line = this.bytes.toString("utf8", start, end)
    // The brackets belong to the search, or a name that is the beginning of a longer one would be
    // found too.
    return [...names].some(name => line.includes(`<${name}>`))
  }

  /**
   * Works in three steps: decide for each piece whether it stays, find out which axioms then lack
   * a line, and place the lines written for them. The header counts as a stanza with index -1 and
   * comes first.
   */
  edit({ surplus, missing }: TextDifference, which: ReadonlySet<Iri>, ontology: Ontology): TextEdit[] {
    const gone = new Set(surplus)
    const stanzas = [
      this.#readHeader([...surplus, ...missing], which, ontology),
      ...this.#about(which).map(index => this.#read(index, ontology)),
    ]
    const edits: TextEdit[] = []
    const cut = new Set<ReadLines>()
    // Axioms that a remaining line still tells. They need no new line, even if a line that is cut
    // told them as well.
    const kept = new Set<number>()
    // Axioms that go down with a line although nobody asked for it. If a line tells 7 and 8 and
    // only 7 is surplus, the line is cut and 8 lands here to be written anew.
    const lost: number[] = []
    const isGone = (piece: ReadLines) => piece.axioms.some(axiom => gone.has(axiom))
    for (const { index, pieces } of stanzas) {
      // Whatever else is said of a thing that changes its kind stands in a stanza of another kind.
      const isOver = index >= 0 && isGone(pieces[0]!)
      for (const piece of pieces) {
        const others = piece.axioms.filter(axiom => !gone.has(axiom))
        // Only a line of functional axioms can be changed in part; any other line is cut as soon
        // as one of its axioms is gone.
        const hasMore = piece.lines[0]!.tag === wholeAxiomTag && others.length > 0
        if (isOver || (isGone(piece) && !hasMore)) {
          cut.add(piece)
          // What one line says by itself, such as the usual namespace, another one may change.
          lost.push(...others.filter(axiom => ontology.isStated(axiom)))
        } else {
          if (isGone(piece)) edits.push(this.#changeAxioms(piece, gone, which, ontology))
          for (const axiom of others) kept.add(axiom)
        }
      }
    }
    // A term that so far has only been an alternative id of another gets a stanza of its own, so
    // all that the ontology says about it has to be written, not just the change.
    for (const subject of new Set([...surplus, ...missing].map(axiom => subjectIn(ontology, axiom))))
      if (subject >= 0 && this.#isMerged(subject, ontology))
        lost.push(...ontology.nodesNaming(subject).filter(axiom => subjectIn(ontology, axiom) === subject))
    // This has to wait until all stanzas have been looked at, because a later one may keep an
    // axiom that an earlier one lost.
    const lacking = [...new Set([...missing, ...lost])].filter(axiom => !kept.has(axiom))
    const written = this.#write(lacking, ontology)
    for (const stanza of stanzas) {
      const id = stanza.index < 0 ? "" : this.#stanzas.ids[stanza.index]!
      // The writer may call a thing by another id than the text does, so the id that belongs to
      // the stanza's IRI is tried as well.
      const key = written.has(id) ? id : (this.#names.idOf(stanza.iri) ?? id)
      const now = written.get(key)
      // What is left in `written` after this loop has no stanza yet and is added below. Taking the
      // entry out also keeps a second stanza with the same id from getting the lines again.
      written.delete(key)
      // A stanza that keeps a piece is changed line by line. One that loses all is replaced as a
      // whole if there is something new to say, and otherwise removed.
      if (stanza.index < 0 || !stanza.pieces.every(piece => cut.has(piece)))
        edits.push(...this.#change(stanza, cut, now?.lines ?? []))
      else if (now) {
        const [start, end] = [this.#stanzas.starts[stanza.index]!, this.#stanzas.ends[stanza.index]!]
        edits.push(textEdit(start, this.bytes.toString("utf8", start, end), this.#stanzaText(id, now)))
      } else edits.push(this.#cutStanza(stanza.index))
    }
    const added = new Map<number, string[]>()
    const last = this.#stanzas.ids.length - 1
    // With many new stanzas all go to the end, since looking for a neighbour goes through the ids
    // of the text again for each one.
    const isLast = areTooMany(written.size, last)
    for (const [id, stanza] of written) {
      if (id === "") continue
      const index = isLast ? last : this.#placeFor(this.#names.iriOf(id), ontology)
      const text = this.#lineEnd.repeat(2) + this.#stanzaText(id, stanza)
      addTo(added, index, text)
    }
    for (const [index, texts] of added) {
      // Without any stanzas the index is -1, and the new ones follow the header.
      const at = index < 0 ? this.#stanzas.headerEnd : this.#stanzas.ends[index]!
      edits.push({ at, removed: "", added: texts.join("") })
    }
    // Where an insertion and a removal meet at the same place, the insertion comes first, as it
    // removes nothing.
    return edits.sort((one, other) => one.at - other.at || one.removed.length - other.removed.length)
  }

  /** Edits of single lines: a new one stands where one of its kind stood, else where other programs would put it. */
  #change(stanza: Stanza, cut: ReadonlySet<ReadLines>, added: readonly string[]): TextEdit[] {
    const edits: TextEdit[] = []
    // Lines that are cut leave places for new ones with the same tag. If two `is_a` lines go and
    // one comes, the first is overwritten and the second is removed at the end.
    const vacant = stanza.pieces.filter(piece => cut.has(piece)).flatMap(({ lines }) => lines)
    const kept = stanza.pieces.filter(piece => !cut.has(piece)).flatMap(({ lines }) => lines)
    // Grouped lines are read after the single ones, so the pieces are not in the order of the
    // text, on which the searches from the end below depend.
    kept.sort((one, other) => one.start - other.start)
    const behind = new Map<number, string[]>()
    for (const line of added) {
      const tag = /^[\w-]+/.exec(line)![0]
      const old = vacant.findIndex(each => each.tag === tag)
      if (old >= 0) {
        // Taking the line out of `vacant` makes sure that it is reused once and not removed as
        // well.
        const [{ start, end }] = vacant.splice(old, 1) as [OboLine]
        const former = this.bytes.toString("utf8", start, end)
        // Comments name the thing that a line leads to; all others stay.
        edits.push(textEdit(start, former, commentIn(line) === "" ? line + commentIn(former) : line))
        continue
      }
      const rank = tagOrder.indexOf(tag)
      // Behind the last line with the same tag, or else behind the last one whose tag does not
      // come later in the usual order. The header does without this second choice.
      const last =
        kept.findLast(each => each.tag === tag) ??
        (stanza.index < 0 ? undefined : kept.findLast(each => tagOrder.indexOf(each.tag) <= rank))
      // Outside the header something is always kept, because `edit` replaces or removes a stanza
      // that loses all its pieces without coming here.
      const place = last?.end ?? (stanza.index < 0 ? this.#stanzas.headerEnd : kept.at(-1)!.end)
      // New lines for the same place are collected into one edit, which keeps them in the order in
      // which they were written.
      behind.set(place, [...(behind.get(place) ?? []), this.#lineEnd + line])
    }
    for (const [at, lines] of behind) {
      const added = lines.join("")
      // Behind nothing at all, the line end comes last, and a blank line.
      const isFirst = at === 0 && this.bytes.length > 0
      edits.push({
        at,
        removed: "",
        added: isFirst ? added.slice(this.#lineEnd.length) + this.#lineEnd.repeat(2) : added,
      })
    }
    for (const { start, end } of vacant) {
      const space = this.#spaceBefore(start)
      const range = rangeWithComments(this.bytes, { start, end }, space, commentStyle)
      edits.push({
        at: range.start,
        removed: this.bytes.toString("utf8", range.start, range.end),
        added: "",
      })
    }
    return edits
  }

  /** A line of the header may hold many axioms in functional syntax. */
  #changeAxioms(
    { lines }: ReadLines,
    gone: ReadonlySet<number>,
    which: ReadonlySet<Iri>,
    ontology: Ontology,
  ): TextEdit {
    const [{ start, end }] = lines as [OboLine]
    const line = this.bytes.toString("utf8", start, end)
    // The text behind the tag and its colon is unescaped first, so that it can be opened as a
    // functional text of its own. The places in `changes` count from the start of this text and
    // not of the file, so they are applied here and the whole line is replaced.
    const axioms = Buffer.from(unescaped(line.slice(wholeAxiomTag.length + 1).trim()))
    // Nothing is passed as missing, since `#write` takes care of the axioms that come.
    const changes = atOnce(openFunctional(axioms)).edit({ surplus: [...gone], missing: [] }, which, ontology)
    return textEdit(
      start,
      line,
      `${wholeAxiomTag}: ${escaped(applyEdits(axioms, changes).toString(), /["\\!{]/g)}`,
    )
  }

  #stanzaText(id: string, { title, lines }: WrittenStanza): string {
    // The lines have been through `#inOwnIds` in `#write` already; only the id is still as the
    // writer spells it. No line end follows the last line, so whoever inserts this has to bring
    // the space around it.
    return [title, this.#inOwnIds(`id: ${id}`), ...lines].join(this.#lineEnd)
  }

  #cutStanza(index: number): TextEdit {
    const { starts, ends } = this.#stanzas
    const [start, end] = [starts[index]!, ends[index]!]
    // Comments and space that belong to the stanza go with it, counted from the last line before
    // it that says something.
    const range = rangeWithComments(this.bytes, { start, end }, this.#spaceBefore(start), commentStyle)
    return { at: range.start, removed: this.bytes.toString("utf8", range.start, range.end), added: "" }
  }

  /** From the end of the last line that says something. */
  #spaceBefore(start: number): string {
    return this.bytes.toString("utf8", lastSign(this.bytes, start), start)
  }

  #placeFor(name: Iri, ontology: Ontology): number {
    const { ids } = this.#stanzas
    // The tests are tried in turn, each from the last stanza backwards, so the new stanza goes
    // behind the last one that passes the earliest successful test. If none passes, it goes to the
    // end.
    for (const isNeighbour of neighboursOf(name, ontology))
      for (let index = ids.length - 1; index >= 0; index--)
        if (isNeighbour(this.#names.iriOf(ids[index]!))) return index
    return ids.length - 1
  }

  /** A line with the ids that the text uses. */
  #inOwnIds(line: string): string {
    if (!this.#hasShortIds || !naming.has(/^[\w-]*/.exec(line)![0])) return line
    // Ids are replaced only up to a comment, a quoted text or a qualifier block; what stands there
    // is copied unchanged.
    const end = line.search(/\s[!"{]/)
    const ids = end < 0 ? line : line.slice(0, end)
    // Only words behind a space are looked up, so the tag stays, and a word without a short id
    // stays too.
    return ids.replace(/(?<=\s)\S+/g, id => this.#names.shortIdOf(id) ?? id) + line.slice(ids.length)
  }

  #hasStanza(id: string): boolean {
    return this.#ids.has(id) || this.#ids.has(this.#names.shortIdOf(this.#names.iriOf(id)) ?? id)
  }

  /** Whether only an alternative id tells of a term: if that says too much, it needs a stanza. */
  #isMerged(subject: number, ontology: Ontology): boolean {
    const id = this.#names.idOf(ontology.table.nameAt(subject))
    return (
      id !== undefined &&
      !this.#hasStanza(id) &&
      ontology
        .find("AnnotationAssertion", "value", { value: id })
        .some(({ property }) => property === alternativeIdProperty)
    )
  }

  #about(names: ReadonlySet<Iri>): number[] {
    // Compared by id and by IRI, since a stanza may spell its id differently from what `idOf`
    // gives. The result is in the order of the text.
    const wanted = new Set([...names].map(name => this.#names.idOf(name)))
    return [...this.#stanzas.ids.keys()].filter(index => {
      const id = this.#stanzas.ids[index]!
      return wanted.has(id) || names.has(this.#names.iriOf(id))
    })
  }

  /** The header, and the relations but for one. */
  #contextOf(except: number): string {
    // No stanza has the index -1, so passing it leaves no relation out.
    const relations = [...this.#relations].flatMap(([index, relation]) =>
      index === except ? [] : [relation],
    )
    return [this.#header, ...relations].join("\n\n")
  }

  #read(index: number, ontology: Ontology): Stanza {
    const { starts, ends, ids } = this.#stanzas
    // Were the definition of this very relation in the context, what its naming lines say would
    // count as known and be missing from the first piece.
    const context = this.#contextOf(index)
    const title = this.bytes.toString("latin1", starts[index], this.bytes.indexOf(10, starts[index])).trim()
    const lines = linesOf(this.bytes, starts[index]!, ends[index]!)
    const isFirst = (line: OboLine) => (this.#relations.has(index) ? isNaming(line) : line.tag === "id")
    const firstLines = lines.filter(isFirst)
    // Every other line is read behind this text, as it has a meaning only within a stanza that has
    // a title and an id.
    const first = `${context}\n\n${title}\n${this.#textOf(firstLines)}\n`
    const known = told(context, ontology)
    const bare = told(first, ontology)
    // What the stanza says by its mere presence: all that is told with title and id, less what the
    // context tells without them.
    const pieces: ReadLines[] = [{ lines: firstLines, axioms: [...bare].filter(axiom => !known.has(axiom)) }]
    const groups = new Map<string, OboLine[]>()
    // Lines such as two of `intersection_of` make one axiom only together, so they are gathered
    // and read at once. Every other line is read by itself, which ties its axioms to it alone.
    for (const line of lines)
      if (together.includes(line.tag)) groups.set(line.tag, [...(groups.get(line.tag) ?? []), line])
      else if (!isFirst(line)) pieces.push(this.#readLines([line], first, bare, ontology))
    for (const group of groups.values()) pieces.push(this.#readLines(group, first, bare, ontology))
    return { index, iri: this.#names.iriOf(ids[index]!), pieces }
  }

  #textOf(lines: readonly OboLine[]): string {
    return lines.map(({ start, end }) => this.bytes.toString("utf8", start, end)).join("\n")
  }

  /** Only the lines that may tell some of these axioms. */
  #readHeader(axioms: readonly number[], which: ReadonlySet<Iri>, ontology: Ontology): Stanza {
    // An axiom without a subject may come from any line of the header, so then all of them are
    // read.
    const isGeneral = axioms.some(axiom => subjectIn(ontology, axiom) < 0)
    const linesWith = (tags: string) =>
      `${(this.#header.match(new RegExp(`^(?:${tags}):.*$`, "gm")) ?? []).join("\n")}\n`
    // The lines that decide which IRI an id stands for; without them the others would tell axioms
    // about other names.
    const spaces = linesWith("ontology|idspace")
    const names = linesWith("ontology|idspace|subsetdef|synonymtypedef")
    const [known, knownOfSpaces] = [told(names, ontology), told(spaces, ontology)]
    const lines = this.#headerLines.filter(line =>
      line.tag === wholeAxiomTag ? this.#mentions(line, which) : isGeneral || inHeader.includes(line.tag),
    )
    // A line must not be read behind a context that contains it, or its axioms would be known
    // already and it would seem to say nothing. So definitions of subsets and synonym types are
    // read behind the id spaces only, and the lines about the ontology and its id spaces behind
    // nothing.
    const pieces = lines.map(line => {
      if (inHeader.includes(line.tag)) return this.#readLines([line], spaces, knownOfSpaces, ontology)
      return /^(?:ontology|idspace|owl-axioms)$/.test(line.tag)
        ? this.#readLines([line], "", nothing, ontology)
        : this.#readLines([line], names, known, ontology)
    })
    return { index: -1, iri: "", pieces }
  }

  #readLines(
    lines: readonly OboLine[],
    first: string,
    known: ReadonlySet<number>,
    ontology: Ontology,
  ): ReadLines {
    const text = this.#textOf(lines)
    // What the lines tell is the difference between two readings: the text with them, less the
    // axioms known without them.
    const axioms = [...told(`${first}${text}\n`, ontology)].filter(axiom => !known.has(axiom))
    // An alternative id tells of another term, unless that speaks for itself.
    const isOther = (axiom: number) => {
      const subject = subjectIn(ontology, axiom)
      const id = subject < 0 ? undefined : this.#names.idOf(ontology.table.nameAt(subject))
      return id !== undefined && text.startsWith(`alt_id: ${id}`) && this.#ids.has(id)
    }
    return { lines, axioms: lines[0]!.tag === "alt_id" ? axioms.filter(axiom => !isOther(axiom)) : axioms }
  }

  /** The lines that come when some axioms do, by the id of their stanza; those of the header by "". */
  #write(axioms: readonly number[], ontology: Ontology): Map<string, WrittenStanza> {
    // Holds what is needed to write the axioms properly. It is written twice, without and then
    // with them, and the lines that only the second writing has are the result.
    const surroundings = Ontology.of()
    const wanted = new Set(axioms)
    const add = (axiom: Axiom) => {
      // A wanted axiom must not slip in with the surroundings, or its line would be in both
      // writings and drop out.
      if (!wanted.has(ontology.table.find(axiom))) surroundings.add(axiom)
    }
    for (const type of ["OntologyIri", "Prefix", "OntologyAnnotation"] as const)
      for (const axiom of ontology.axioms(type)) add(axiom)
    const subjects = new Set(axioms.map(axiom => subjectIn(ontology, axiom)).filter(subject => subject >= 0))
    // All else that is said about the same subjects goes in, because one line may unite several
    // axioms and can be written correctly only when they are all there.
    for (const subject of subjects)
      for (const axiom of ontology.nodesNaming(subject))
        if (subjectIn(ontology, axiom) === subject) add(ontology.read(axiom))
    // Relations are written by their short names, and links with the label of what they lead to.
    const helpful: ReadonlySet<Iri> = new Set([rdfs("label"), oboInOwl("shorthand"), xrefProperty])
    const shorthands = ontology.find("AnnotationAssertion", "property", oboInOwl("shorthand"))
    const names = new Set(shorthands.map(({ subject }) => subject))
    for (const axiom of axioms)
      ontology.table.eachNameIn(axiom, name => {
        names.add(ontology.table.nameAt(name))
      })
    for (const name of names) {
      for (const kind of ontology.kindsOf(name)) {
        const declaration: Axiom = { type: "Declaration", kind, entity: name }
        // A kind may be known without being declared; only declarations that the ontology really
        // has are added.
        if (ontology.has(declaration)) add(declaration)
      }
      for (const axiom of ontology.find("AnnotationAssertion", "subject", name))
        if (helpful.has(axiom.property)) add(axiom)
    }
    const written = () => {
      const body = new TextBuilder()
      return body.behind(writeObo(surroundings, body, this.#hasInstances)).toString()
    }
    // Has to be taken before the wanted axioms are added in the next step.
    const before = stanzasIn(written())
    for (const axiom of axioms) surroundings.add(ontology.read(axiom))
    const after = stanzasIn(written())
    for (const [id, stanza] of after) {
      // The comment behind a link has the label of what it leads to, which may be new.
      const known = before.has(id) && new Set(before.get(id)!.lines.map(withoutComment))
      // If a stanza had `name` and one `is_a` before and has a second `is_a` now, just that second
      // line remains. A stanza that was not there before keeps all its lines.
      const lines = known ? stanza.lines.filter(line => !known.has(withoutComment(line))) : stanza.lines
      if (known && lines.length === 0) {
        after.delete(id)
        continue
      }
      // A new stanza has to say by itself what kind of relation it is about.
      const isNew = id !== "" && !this.#hasStanza(id)
      // Added only if the line is in the stanza but was dropped above as already known.
      const kind = isNew ? stanza.lines.filter(line => line === metadataLine && !lines.includes(line)) : []
      after.set(id, { ...stanza, lines: [...lines, ...kind].map(line => this.#inOwnIds(line)) })
    }
    return after
  }
}

/**
 * The id is not among the lines, as it is the key of the map. The header has an empty title.
 */
interface WrittenStanza {
  readonly title: string
  readonly lines: readonly string[]
}

/** With the space in front of it. */
function commentIn(line: string): string {
  // A comment begins at the first exclamation mark that has space before it and an even number of
  // quotes in front, escaped ones not counted. In `def: "a ! b" ! c` the first mark follows one
  // quote and is part of the text; the second follows two, so the result is ` ! c`.
  for (const { index } of line.matchAll(/(?<!\s)\s+!/g))
    if ((line.slice(0, index).replace(/\\./g, "").match(/"/g)?.length ?? 0) % 2 === 0)
      return line.slice(index)
  return ""
}

function withoutComment(line: string): string {
  return line.slice(0, line.length - commentIn(line).length)
}

/**
 * Interning gives the same axiom the same number whichever text it was read from, so sets of
 * numbers can be compared. It does not make the ontology state the axiom, which is why `edit` asks
 * for that separately.
 */
function told(text: string, ontology: Ontology): ReadonlySet<number> {
  return new Set([...readObo(text).axioms()].map(axiom => ontology.table.intern(axiom)))
}

function stanzasIn(text: string): Map<string, WrittenStanza> {
  // Meant for text from `writeObo`, where each stanza has its title in the first line and its id
  // in the second. What comes before the first bracket is the header, kept under "".
  const [header = "", ...stanzas] = text.split(/\n(?=\[)/)
  const all = new Map<string, WrittenStanza>([["", { title: "", lines: header.split("\n").filter(Boolean) }]])
  for (const stanza of stanzas) {
    const [title = "", id = "", ...lines] = stanza.split("\n").filter(Boolean)
    all.set(id.replace(/^id: /, ""), { title, lines })
  }
  return all
}
