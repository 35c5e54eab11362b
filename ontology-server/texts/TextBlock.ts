import type { Iri } from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"
import type { Steps } from "../timeSlices.ts"
import type { CommentSigns } from "./commentSigns.ts"
import type { TextRange } from "./comments.ts"
import type { TextEdit } from "./TextEdit.ts"

/** The smallest part of a text that says something by itself. All places are counted in bytes. */
interface TextPiece {
  readonly start: number
  readonly end: number
  /** What the format's own reader finds in it, by the numbers of the axioms: one axiom can be written in many ways. */
  readonly axioms: readonly number[]
}

/** A statement, element, frame or stanza. A name may have several. */
export interface TextBlock {
  readonly start: number
  readonly end: number
  /** Empty when the block is about something without a name. */
  readonly subject: Iri
  readonly pieces: readonly TextPiece[]
}

/** What an ontology says otherwise than its text, by the numbers of the axioms. */
export interface TextDifference {
  /** The text says them, the ontology does not. */
  readonly surplus: readonly number[]
  /** The ontology says them, the text does not. */
  readonly missing: readonly number[]
}

export interface TextExcerpt {
  readonly before: Buffer
  readonly after: Buffer
}

/** What comments can belong to: the blocks of a text, told by their numbers. */
export interface Outline {
  readonly signs: CommentSigns
  readonly starts: ArrayLike<number>
  readonly ends: ArrayLike<number>
  /** Where the space in front of a block begins. */
  readonly spaceStart: (index: number) => number
  /** Whom blocks are about; "" for nobody with a name. */
  readonly subjectsOf: (indexes: readonly number[], ontology: Ontology) => readonly Iri[]
  /** All blocks about some names, and maybe others. */
  readonly about: (names: ReadonlySet<Iri>) => readonly number[]
  /** Whether a line of comment does nothing but name this subject, with its signs or without. */
  readonly isTitle: (line: string, subject: Iri) => boolean
  /** Where a first comment can stand, where the first word does, and where the last comment can stand. */
  readonly top: number
  readonly head: number
  readonly end: number
}

/** A text whose blocks were found by their signs alone. */
export interface BlockText {
  readonly bytes: Buffer
  readonly outline: Outline
  /** Whether `rename` may miss names, so that the text has to be read again after it. */
  readonly hidesNames?: boolean
  /** The blocks about these names or in this part of the text, read as the ontology understands their words. */
  blocksAbout(which: ReadonlySet<Iri> | TextRange, ontology: Ontology): TextBlock[]
  /** Puts new names in the place of old ones, wherever these stand. */
  rename(names: ReadonlyMap<Iri, Iri>): TextEdit[]
  /** The blocks that `edit` looks at, and those about `others`, as a text of its own, without some edits and with them. */
  excerpt(
    edits: readonly TextEdit[],
    which: ReadonlySet<Iri>,
    others: ReadonlySet<Iri>,
    ontology: Ontology,
  ): TextExcerpt
  /** Cuts out what is gone and puts in what is missing; `which` are the names that the difference is about. */
  edit(difference: TextDifference, which: ReadonlySet<Iri>, ontology: Ontology): TextEdit[]
}

/** One for each format whose texts are changed piece by piece. */
export type TextPatcher = (text: Buffer) => Steps<BlockText>
