/*
 * Edits Turtle and N-Triples texts in place, so that what a change doesn't touch keeps its bytes.
 * A TurtleIndex tells where statements stand, what they are about and which prefixes hold there.
 * The wanted statements are parsed and also read together as a small text, which shows the axioms
 * that each value tells. From these, planRdf makes a plan and changeTurtle the edits, whose places
 * count bytes of the unchanged text. An excerpt then gives the affected stretches before and after
 * the edits, each readable by itself.
 */
import type { Iri } from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { flatTriples } from "../owl/rdf/flatTriples.ts"
import type { RdfResource } from "../owl/rdf/rdfResources.ts"
import { readTurtle } from "../owl/rdf/readTurtle.ts"
import { tripleLine } from "../owl/rdf/writeNTriples.ts"
import { owl, rdf } from "../owl/vocabulary.ts"
import { changeTurtle } from "./changeTurtle.ts"
import { nTriplesSigns, turtleSigns } from "./commentSigns.ts"
import { type CommentStyle, ownCommentStart, renameTitle, type TextRange } from "./comments.ts"
import { prefixesAmong } from "./isDeclared.ts"
import { lineEndOf } from "./lineEndOf.ts"
import { firstAbove, lastUpTo } from "./mentioning.ts"
import type { NameScope } from "./NameScope.ts"
import { parseSentence } from "./parseSentence.ts"
import { planRdf, type RdfStatement } from "./planRdf.ts"
import { blockOf, findAbout, rdfDifference, renamedHeader, tellAll, withLeading } from "./rdfStatements.ts"
import { readPlaces } from "./readPlaces.ts"
import type { Sentence } from "./Sentence.ts"
import type { BlockText, Outline, TextBlock, TextDifference, TextExcerpt, TextPatcher } from "./TextBlock.ts"
import { applyEdits, rangesWith, type TextEdit } from "./TextEdit.ts"
import { TurtleIndex } from "./TurtleIndex.ts"
import { bytesOf, TurtleLayout } from "./TurtleLayout.ts"
import { changePrefixes } from "./turtlePrefixes.ts"

/** Turtle, and N-Triples, which are Turtle written out in full. */
export const openTurtle: TextPatcher = function* (bytes) {
  return new TurtleText(yield* TurtleIndex.of(bytes), false)
}
export const openNTriples: TextPatcher = function* (bytes) {
  return new TurtleText(yield* TurtleIndex.of(bytes), true)
}

export interface ReadSentence extends Sentence, RdfStatement {}

export class TurtleText implements BlockText {
  /** Each triple stands in a statement of its own. */
  readonly isFlat: boolean
  readonly index: TurtleIndex
  readonly #lineEnd: string
  readonly outline: Outline
  /** An edit and its proof look for the same names. */
  readonly #found = new WeakMap<ReadonlySet<Iri>, readonly number[]>()

  constructor(index: TurtleIndex, isFlat: boolean) {
    const { bytes } = index
    this.isFlat = isFlat
    this.index = index
    this.#lineEnd = lineEndOf(bytes)
    // This comes last, since the outline is built from the index and the flag set above.
    this.outline = this.#outlined()
  }

  get bytes(): Buffer {
    return this.index.bytes
  }

  /** With a letter for each byte. */
  between(start: number, end: number): string {
    return this.bytes.toString("latin1", start, end)
  }

  /**
   * The head ends at the first statement or directive, whichever comes first, and the top lies
   * behind a byte order mark, which takes three bytes.
   */
  #outlined(): Outline {
    const { bytes, index } = this
    return {
      signs: this.isFlat ? nTriplesSigns : turtleSigns,
      starts: index.starts,
      ends: index.ends,
      spaceStart: each => index.spaceStart(each),
      subjectsOf: indexes => indexes.map(each => index.subjectOf(each)),
      about: names => index.about(names),
      isTitle: namesOnly,
      top: bytes[0] === 0xef ? 3 : 0,
      head: Math.min(index.startOf(0), index.directives[0]?.start ?? bytes.length),
      end: bytes.length,
    }
  }

  /**
   * Results are kept by the identity of the set, not by its content: an equal set is searched for
   * anew, and a set that changed after its first use would still get its old result.
   */
  #findAbout(names: ReadonlySet<Iri>, ontology: Ontology): readonly number[] {
    const found = this.#found.get(names) ?? findAbout(this.index, names, ontology)
    this.#found.set(names, found)
    return found
  }

  blocksAbout(which: ReadonlySet<Iri> | TextRange, ontology: Ontology): TextBlock[] {
    // A set of names is told from a range by its method "has".
    const wanted = "has" in which ? this.#findAbout(which, ontology) : this.index.touching(which)
    return this.#read(wanted, ontology).map(sentence =>
      blockOf(
        sentence,
        sentence.verbs.flatMap(({ values }) => values),
      ),
    )
  }

  edit(difference: TextDifference, which: ReadonlySet<Iri>, ontology: Ontology): TextEdit[] {
    const header = this.#renameHeader(difference, ontology)
    // If the header can be renamed, these edits are the whole answer, and the rest of the
    // difference is not looked at.
    if (header.length > 0) return header
    const { isFlat, index } = this
    const change = rdfDifference(ontology, difference)
    const found = this.#findAbout(which, ontology)
    const near = this.#read(found, ontology)
    // The wider choice of statements is read only if the first does not tell all of the change,
    // because each reading parses and reads its statements again.
    const sentences = tellAll(near, change) ? near : this.#read(withLeading(index, found), ontology)
    const plan = planRdf(sentences, ontology, change, {
      isFlat,
      count: index.count,
      lastAbout: isWanted => index.lastAbout(isWanted),
    })
    // Prefixes that went and those that came are passed on together, as changePrefixes asks the
    // ontology which of them it has.
    const prefixes = prefixesAmong([...difference.surplus, ...difference.missing], ontology)
    return [
      ...changePrefixes(this.bytes, index.directives, isFlat, prefixes, ontology),
      ...changeTurtle(this, sentences, plan),
    ].sort((one, other) => one.at - other.at)
  }

  /** Others may go on naming the ontology as before, so that it was not renamed everywhere: its header stays all the same. */
  #renameHeader(difference: TextDifference, ontology: Ontology): TextEdit[] {
    const names = renamedHeader(ontology, difference)
    if (!names) return []
    const { index } = this
    // An ontology without a name is found by its type, and only where the statement begins with an
    // empty pair of brackets. One with a label, such as _:a, is left alone.
    const about =
      names.from === ""
        ? index
            .namelessWith(new Set([owl("Ontology")]))
            .filter(each => this.between(index.startOf(each), index.startOf(each) + 2) === "[]")
        : index.about(new Set([names.from]))
    return index.renameSubjects(about, names.to)
  }

  /**
   * Changes the comments that hold nothing but an old name as well as the names in the statements.
   * Each place asks its own scope how to write the new name, since the prefixes may differ from
   * one place to another.
   */
  rename(names: ReadonlyMap<Iri, Iri>): TextEdit[] {
    const wanted = new Set(names.keys())
    const titles = this.index.about(wanted).flatMap(index => {
      const name = this.index.subjectOf(index)
      const style = this.commentStyle(name)
      // A function gives the new name, because a dollar sign in an IRI could have a special
      // meaning in a plain replacement string.
      return renameTitle(this.index.startOf(index), this.spaceBefore(index), style.names, title =>
        title.replace(name, () => names.get(name)!),
      )
    })
    const places = this.index.places(wanted).map(({ start, end, scope, iri }) => ({
      at: start,
      removed: this.bytes.toString("utf8", start, end),
      added: scope.nameOf(names.get(iri)!),
    }))
    return [...titles, ...places].sort((one, other) => one.at - other.at)
  }

  excerpt(
    edits: readonly TextEdit[],
    which: ReadonlySet<Iri>,
    others: ReadonlySet<Iri>,
    ontology: Ontology,
  ): TextExcerpt {
    const { index, bytes } = this
    // A statement may be found for both groups of names, and the set keeps it from being taken
    // twice.
    const statements = new Set([...this.#findAbout(which, ontology), ...index.about(others)])
    const ranges = [...statements].map(each => ({ start: index.startOf(each), end: index.endOf(each) }))
    ranges.push(...index.spacesWith(edits))
    const before: Buffer[] = []
    const after: Buffer[] = []
    let scope: NameScope | undefined
    // The directives are repeated whenever the scope changes, as a prefix may mean something else
    // further down. With two ranges in one scope and a third in another, the parts are directives,
    // first, line break, second, directives, third. Both sides get the same heads, so that they
    // differ only by the edits.
    for (const { start, end, inside } of rangesWith(edits, ranges)) {
      const here = index.scopeAt(start)
      const head = Buffer.from(here === scope ? "\n" : `\n${here.directives}`)
      scope = here
      const part = bytes.subarray(start, end)
      before.push(head, part)
      after.push(head, applyEdits(part, inside))
    }
    return { before: Buffer.concat(before), after: Buffer.concat(after) }
  }

  sentence(index: number): Sentence {
    return parseSentence(this.bytes, this.index.startOf(index), this.index.endOf(index))
  }

  /** The space in front of a statement, with the comments there. */
  spaceBefore(index: number): string {
    return this.bytes.toString("utf8", this.index.spaceStart(index), this.index.startOf(index))
  }

  commentStyle(subject: Iri): CommentStyle {
    const isComment = (line: string) => line.trimStart().startsWith("#")
    return { isComment, names: line => isComment(line) && namesOnly(line, subject) }
  }

  /** Learned from a statement, or from the nearest one that is long enough to show something. */
  layoutLike(index: number): TurtleLayout {
    const place = Math.max(index, 0)
    // The search goes outwards in pairs, the statement above first: from 5 it looks at 5, 5, 4, 6,
    // 3, 7 and so on, up to 29 statements away. Places outside the text are passed over below.
    const near = Array.from({ length: furthestExample }, (_, distance) => [
      place - distance,
      place + distance,
    ])
    // It takes two verbs to show how they are set apart. If no statement nearby has them, the one
    // at the place itself serves as the example.
    const example = near
      .flat()
      .find(each => each >= 0 && each < this.index.count && this.sentence(each).verbs.length > 1)
    const scope = this.index.scopeAt(this.index.startOf(place))
    return new TurtleLayout(
      this.index.count > 0 ? this.sentence(example ?? place) : undefined,
      scope,
      this.#lineEnd,
      this.isFlat,
    )
  }

  /** A statement to stand behind another one, with the space and the kind of title that are usual there. */
  newStatement({ name, properties }: RdfResource, index: number): string {
    const neighbour = this.index.subjectOf(index)
    const style = this.commentStyle(neighbour)
    const space = this.spaceBefore(index)
    const own = ownCommentStart(space, style)
    // Only the line breaks right before the neighbour's own comments are counted. If two stand
    // there, splitting gives three parts, less one is 2, and the new statement gets two as well.
    const lineEnds = /\s*$/.exec(space.slice(0, own))![0].split("\n").length - 1
    // The neighbour's title serves as the pattern, with the new name in place of the old. Without
    // such a title, or without a name to put in it, the new statement gets none.
    const title = space
      .slice(own)
      .split("\n")
      .find(style.names)
      ?.replace(neighbour, () => name)
    return [
      this.#lineEnd.repeat(Math.max(lineEnds, 1)),
      title === undefined || name === "" ? "" : bytesOf(`${title}\n`),
      this.layoutLike(index).sentence(name, properties),
    ].join("")
  }

  flatStatement(resource: RdfResource): string {
    // A line break stands before each triple and not behind it, so the lines can follow directly
    // on the dot of another statement.
    return [...flatTriples(resource)].map(triple => this.#lineEnd + bytesOf(tripleLine(triple))).join("")
  }

  /**
   * Joins the statements to one text with the directives that they need, has it read as a part of
   * the whole ontology, and leads each axiom back to the value that tells it. The result keeps the
   * order of the indexes.
   */
  #read(indexes: readonly number[], ontology: Ontology): ReadSentence[] {
    const parts: Buffer[] = []
    const starts: number[] = []
    let length = 0
    let scope: NameScope | undefined
    const add = (part: Buffer) => {
      parts.push(part)
      length += part.length
    }
    const sentences = indexes.map(index => {
      const sentence = this.sentence(index)
      const here = this.index.scopeAt(sentence.start)
      if (here !== scope) add(Buffer.from(here.directives))
      scope = here
      // This is the start in the joined text, behind any directives just added. The sentence keeps
      // its start in the file, and the two together translate a place from one into the other.
      starts.push(length)
      add(this.bytes.subarray(sentence.start, sentence.end))
      add(lineEnd)
      const iri = this.index.subjectOf(index)
      const told = () => ({ told: [] as number[] })
      // A statement about a nameless subject is a single piece. Otherwise each value has its own
      // piece, in the same order as in the ends below, so that one number fits both.
      const pieces =
        iri === ""
          ? [{ predicate: "", ...told() }]
          : sentence.verbs.flatMap(({ text, values }) => {
              const predicate = here.resolve(text === "a" ? `<${rdf("type")}>` : text) ?? ""
              return values.map(() => ({ predicate, ...told() }))
            })
      return { ...sentence, index, iri, pieces }
    })
    const ends = sentences.map(({ verbs }) => verbs.flatMap(({ values }) => values.map(({ end }) => end)))
    for (const { axiom, place } of readPlaces(ontology, graph => readTurtle(Buffer.concat(parts), graph))) {
      // With starts of 40 and 100, place 112 lies in the second statement. If that begins at 900
      // in the file, the place there is 912, and with values that end at 910 and 930 it belongs to
      // the second value.
      const number = lastUpTo(starts, place)
      const { start, iri, pieces } = sentences[number]!
      const value = iri === "" ? 0 : firstAbove(ends[number]!, place - starts[number]! + start)
      pieces[value]?.told.push(axiom)
    }
    return sentences
  }
}

/** Whether a comment holds nothing but this name. */
export function namesOnly(comment: string, name: Iri): boolean {
  // Number signs and space in front don't count, nor do angle brackets around the name. With a
  // further word beside it, the comment is no title.
  const words = comment.replace(/^\s*#*\s*/, "").trimEnd()
  // Without the check for an empty name, an empty comment would be a title of every nameless
  // subject.
  return name !== "" && (words === name || words === `<${name}>`)
}

/** So many statements are looked at for an example of the layout. */
const furthestExample = 30
/**
 * The joined text is only read and never written to the file, so the file's own kind of line end
 * doesn't matter here.
 */
const lineEnd = Buffer.from("\n")
