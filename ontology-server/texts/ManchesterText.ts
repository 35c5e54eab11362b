/*
 * Presents a Manchester syntax text as a row of frames and turns changes of axioms or names into
 * edits of its bytes. The constructor gathers the declared prefixes into one name scope, which
 * later resolves and writes the names. To learn what some frames say, they are copied with the
 * prefixes and the kinds of the names in them into a small document, which is read as a whole; the
 * axioms told are then dealt out to the frames in order. Renaming works on single tokens instead,
 * whose letters stand for bytes until they are decoded.
 */
import type { EntityKind, Iri } from "../owl/axioms.ts"
import { boundaries, type Ontology } from "../owl/Ontology.ts"
import { readManchester } from "../owl/readManchester.ts"
import { owl } from "../owl/vocabulary.ts"
import { changeFrames } from "./changeFrames.ts"
import { manchesterSigns } from "./commentSigns.ts"
import type { TextRange } from "./comments.ts"
import { lineEndOf } from "./lineEndOf.ts"
import {
  findFrames,
  isUndeclared,
  kindByKeyword,
  type ManchesterFrames,
  parseFrame,
  tokensIn,
} from "./manchesterFrames.ts"
import { addTo, mentioning, touching } from "./mentioning.ts"
import { NameScope } from "./NameScope.ts"
import { readInOrder } from "./readInOrder.ts"
import type { Sentence, SentenceValue } from "./Sentence.ts"
import type { BlockText, Outline, TextBlock, TextDifference, TextExcerpt, TextPatcher } from "./TextBlock.ts"
import { applyEdits, rangesWith, type TextEdit } from "./TextEdit.ts"
import { namesOnly } from "./turtleText.ts"

/**
 * Finding the frames may pause at each yield of `findFrames`; the constructor then runs in one go.
 */
export const openManchester: TextPatcher = function* (bytes) {
  return new ManchesterText(bytes, yield* findFrames(bytes))
}

/**
 * A parsed frame joined with the numbers of the axioms that it tells, so that an axiom can be
 * traced back to the letters that say it.
 */
export interface ReadFrame extends Sentence {
  readonly index: number
  readonly keyword: string
  /** The name that it is about; empty for all others. */
  readonly iri: Iri
  /** What its first line says by itself: a declaration, or all of an axiom about several things. */
  readonly axiom: number | undefined
  /**
   * The keys are the very value objects in `verbs`, so a lookup needs the same object and not an
   * equal one.
   */
  readonly axioms: ReadonlyMap<SentenceValue, number>
}

/** Words that are no names in expressions. */
const reserved =
  /^(?:and|or|not|some|only|value|min|max|exactly|that|o|inverse|Self|Thing|Nothing|true|false|integer|decimal|float|string|[\d+-].*)$/i
/**
 * Put before each frame that `#document` adds only to make the kind of a name known. To Manchester
 * syntax the line is a comment.
 */
const frameless = "#| Undeclared:\n"

export class ManchesterText implements BlockText {
  readonly bytes: Buffer
  readonly frames: ManchesterFrames
  readonly lineEnd: string
  readonly #scope: NameScope
  /** Whether names in the default namespace have no colon. */
  readonly #isBare: boolean
  /**
   * Built at the first question by name and kept, as neither the bytes nor the frames are replaced
   * later.
   */
  #byName?: ReadonlyMap<Iri, readonly number[]>
  readonly outline: Outline

  constructor(bytes: Buffer, frames: ManchesterFrames) {
    this.bytes = bytes
    this.frames = frames
    this.lineEnd = lineEndOf(bytes)
    // This can run before the scope exists because `prefixAt` needs only the bytes and the frames,
    // while `resolve` needs the scope.
    const declared = this.#withKeyword("Prefix:").flatMap(index => {
      const prefix = this.prefixAt(index)
      return prefix ? [prefix] : []
    })
    this.#scope = new NameScope(() => bytes.includes("<file:///"), 0, "", new Map(declared))
    // One frame with a plain word for its name decides for the whole text: after `Class: Person`
    // new names are written bare too, while `Class: ex:Person` alone changes nothing.
    this.#isBare = frames.names.some(
      (name, index) => /^\w+$/.test(name) && frames.keywords[index] !== "Rule:",
    )
    this.outline = this.#outlined()
  }

  #outlined(): Outline {
    const { bytes, frames } = this
    return {
      signs: manchesterSigns,
      starts: frames.starts,
      ends: frames.ends,
      spaceStart: index => frames.ends[index - 1] ?? 0,
      subjectsOf: indexes => indexes.map(index => this.nameAt(index)),
      about: names => [...names].flatMap(name => this.framesOf(name)),
      isTitle: namesOnly,
      top: bytes[0] === 0xef ? 3 : 0,
      head: frames.starts[0] ?? bytes.length,
      end: bytes.length,
    }
  }

  /**
   * A set of names is told from a range by its `has` method. Each frame gives one piece for its
   * subject, if that tells an axiom, and one for each value, so a change can be shown at the exact
   * words.
   */
  blocksAbout(which: ReadonlySet<Iri> | TextRange, ontology: Ontology): TextBlock[] {
    const { starts, ends } = this.frames
    const indexes = "has" in which ? this.about(which) : touching(starts, ends, which)
    return this.read(indexes, ontology).map(({ start, end, iri, subject, axiom, axioms }) => {
      const first = { start, end: start + subject.length, axioms: axiom === undefined ? [] : [axiom] }
      const others = [...axioms].map(([value, each]) => ({
        start: value.start,
        end: value.start + value.text.length,
        axioms: [each],
      }))
      return { start, end, subject: iri, pieces: axiom === undefined ? others : [first, ...others] }
    })
  }

  /**
   * Tokens are compared by the IRI that they resolve to, so full, prefixed and bare spellings of a
   * name are all found. `Prefix:` frames are left out, since the IRI in them is a namespace and
   * not a name.
   */
  rename(names: ReadonlyMap<Iri, Iri>): TextEdit[] {
    const { starts, ends, keywords } = this.frames
    return this.#mentioning(new Set(names.keys()))
      .filter(index => keywords[index] !== "Prefix:")
      .flatMap(index => tokensIn(this.bytes, starts[index]!, ends[index]!))
      .flatMap(({ text, start }) => {
        const now = names.get(this.resolve(text) ?? "")
        if (now === undefined) return []
        // Some places take a full name only.
        return [
          { at: start, removed: utf8(text), added: text.startsWith("<") ? `<${now}>` : this.nameOf(now) },
        ]
      })
  }

  /**
   * Both sides are built from the same ranges, once as they stand and once with the edits inside
   * them applied, so they differ only by the edits.
   */
  excerpt(edits: readonly TextEdit[], which: ReadonlySet<Iri>): TextExcerpt {
    const ranges = this.about(which).map(index => this.rangeOf(index))
    const before: Buffer[] = []
    const after: Buffer[] = []
    for (const { start, end, inside } of rangesWith(edits, ranges)) {
      const part = this.bytes.subarray(start, end)
      before.push(part)
      after.push(applyEdits(part, inside))
    }
    return { before: this.#document(before), after: this.#document(after) }
  }

  edit(difference: TextDifference, which: ReadonlySet<Iri>, ontology: Ontology): TextEdit[] {
    return changeFrames(this, this.read(this.about(which), ontology), difference, ontology)
  }

  rangeOf(index: number): TextRange {
    return { start: this.frames.starts[index]!, end: this.frames.ends[index]! }
  }

  prefixAt(index: number): readonly [prefix: string, namespace: string] | undefined {
    const { start, end } = this.rangeOf(index)
    // `Prefix: ex: <urn:x:>` gives `ex` and `urn:x:`; `Prefix: : <urn:x:>` gives the empty prefix,
    // which is the default namespace. The colon behind the prefix may be absent, and an equals
    // sign may follow.
    const found = /^Prefix:\s*([^\s:]*):?\s*=?\s*<([^>]*)>/.exec(this.bytes.toString("utf8", start, end))
    return found ? [found[1]!, found[2]!] : undefined
  }

  spaceBefore(index: number): string {
    return this.bytes.toString("utf8", this.frames.ends[index - 1] ?? 0, this.frames.starts[index])
  }

  /** The frames of the ontology itself and all that name one of these. */
  about(names: ReadonlySet<Iri>): number[] {
    // The set keeps an `Ontology:` frame that also mentions one of the names from being read, and
    // edited, twice.
    const all = [...this.#withKeyword("Ontology:"), ...this.#mentioning(names)]
    return [...new Set(all)].filter(index => this.frames.keywords[index] !== "Prefix:")
  }

  /** The frames about a name. */
  framesOf(name: Iri, kind?: EntityKind): readonly number[] {
    const indexes = this.#framesByName().get(name) ?? []
    return kind === undefined ? indexes : indexes.filter(index => this.kindOf(index) === kind)
  }

  kindOf(index: number): EntityKind | undefined {
    return kindByKeyword[this.frames.keywords[index] ?? ""]
  }

  nameAt(index: number): Iri {
    const name = this.frames.names[index] ?? ""
    // A frame that begins with `inverse` or `not` is about an expression, so it counts as
    // nameless, like one whose keyword stands for no kind of entity.
    return name === "" || this.kindOf(index) === undefined || /^(?:inverse|not)$/.test(name)
      ? ""
      : (this.resolve(name) ?? "")
  }

  /** Of a word or an IRI, whose letters are the bytes of the text. */
  resolve(token: string): Iri | undefined {
    if (token === "Thing" || token === "Nothing") return owl(token)
    // Punctuation, literals and language tags are no names. A lone `<` is a comparison, while `<`
    // with more behind it goes on as a full IRI.
    if (/^["@(){}[\],=>]|^<$/.test(token)) return undefined
    // A bare word belongs to the default namespace: `Person` is looked up as `:Person`.
    return this.#scope.resolve(token.startsWith("<") || token.includes(":") ? token : `:${token}`)
  }

  nameOf = (iri: Iri): string => {
    const name = this.#scope.nameOf(iri)
    // The colon goes only if the rest cannot be taken for something else: `:Person` becomes
    // `Person`, but `:some` and `:3d` keep theirs.
    return this.#isBare && name.startsWith(":") && !reserved.test(name.slice(1)) ? name.slice(1) : name
  }

  /** All frames are read as one text, in which all that they name is known. */
  read(indexes: readonly number[], ontology: Ontology): ReadFrame[] {
    const parts = indexes.map(index =>
      this.bytes.subarray(this.frames.starts[index], this.frames.ends[index]),
    )
    const document = this.#document(parts)
    const told = readInOrder(ontology, part => readManchester(document, "", part))
    // Walks through `told` across all frames. Each frame must take exactly as many entries as it
    // tells, or all later ones get the wrong axioms. A declared class with two superclasses takes
    // three: its declaration, then one for each value.
    let next = 0
    return indexes.map(index => {
      const { start, end } = this.rangeOf(index)
      const keyword = this.frames.keywords[index]!
      const sentence = parseFrame(this.bytes, start, end)
      const iri = this.nameAt(index)
      // Blank nodes, built-in names and frames marked as undeclared tell no declaration, so they
      // must not take an entry for one.
      const isDeclared =
        iri !== "" && !iri.startsWith("_:") && !boundaries.has(iri) && !isUndeclared(sentence)
      // Such a frame, for instance one about several disjoint classes, is a single axiom, so its
      // values take no entries of their own.
      const isGeneral = keyword !== "Ontology:" && this.kindOf(index) === undefined
      const axiom = isDeclared || isGeneral ? told[next++] : undefined
      const axioms = new Map<SentenceValue, number>()
      if (!isGeneral)
        for (const { values } of sentence.verbs) for (const value of values) axioms.set(value, told[next++]!)
      return { ...sentence, index, keyword, iri, axiom, axioms }
    })
  }

  #document(parts: readonly Buffer[]): Buffer {
    const prefixes = [...this.#scope.declared].map(([prefix, iri]) => `Prefix: ${prefix}: <${iri}>\n`)
    const text = Buffer.concat(parts.flatMap(part => [part, Buffer.from("\n\n")]))
    const names = new Set<Iri>()
    for (const token of tokensIn(text, 0, text.length)) names.add(this.resolve(token.text) ?? "")
    // For a part with `hasPart some Wheel`, this adds a marked frame for each of the two names
    // that has a frame in the text. Tokens that are no names come in as "", for which there are no
    // frames.
    const known = [...names].flatMap(name =>
      name.startsWith("_:")
        ? []
        : this.framesOf(name).map(index => `${frameless}${this.frames.keywords[index]} <${name}>\n`),
    )
    // The added frames must stay last, because `read` counts what is told from the front.
    return Buffer.concat([Buffer.from(prefixes.join("")), text, Buffer.from(known.join(""))])
  }

  #framesByName(): ReadonlyMap<Iri, readonly number[]> {
    if (this.#byName) return this.#byName
    const byName = new Map<Iri, number[]>()
    for (const index of this.frames.names.keys()) {
      const name = this.nameAt(index)
      if (name !== "") addTo(byName, name, index)
    }
    this.#byName = byName
    return byName
  }

  #mentioning(names: ReadonlySet<Iri>): number[] {
    const { starts, ends } = this.frames
    const shortened = [...this.#scope.declared.values()]
    // The search through the bytes only proposes frames; resolving their tokens decides, since the
    // same letters may belong to another name.
    return mentioning(this.bytes, starts, ends, names, shortened).filter(index =>
      tokensIn(this.bytes, starts[index]!, ends[index]!).some(({ text }) =>
        names.has(this.resolve(text) ?? ""),
      ),
    )
  }

  #withKeyword(keyword: string): number[] {
    return [...this.frames.keywords.keys()].filter(index => this.frames.keywords[index] === keyword)
  }
}

/**
 * Tokens have one letter for each byte, so `é` arrives as two letters. Edits need the real text
 * and get it from here.
 */
function utf8(letters: string): string {
  return Buffer.from(letters, "latin1").toString()
}
