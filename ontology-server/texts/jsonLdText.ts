/*
 * Lets a JSON-LD text be patched through the same interface as texts with blocks, though it
 * reports no blocks and no comments of its own. The work is left to a `JsonDocument`, which is
 * made once from the bytes and then shared by excerpts, renames and edits. That document counts in
 * letters of the decoded string, so its ranges are turned into byte places before they touch
 * `bytes`.
 */
import type { Iri } from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"
import type { TextRange } from "./comments.ts"
import { JsonDocument, type JsonEdit } from "./JsonDocument.ts"
import { lineEndOf } from "./lineEndOf.ts"
import type { BlockText, Outline, TextBlock, TextDifference, TextExcerpt, TextPatcher } from "./TextBlock.ts"
import { applyEdits, rangesWith, type TextEdit } from "./TextEdit.ts"

export const openJsonLd: TextPatcher = function* (bytes) {
  yield
  return new JsonLdText(bytes)
}

const none = () => []

/** JSON has no comments, so its blocks are nobody's business but its own. */
class JsonLdText implements BlockText {
  readonly bytes: Buffer
  readonly outline: Outline
  /** Texts may look like names. */
  readonly hidesNames = true
  /**
   * Made by `#read` when first needed, so opening a text does not parse it yet.
   */
  #document?: JsonDocument

  constructor(bytes: Buffer) {
    this.bytes = bytes
    this.outline = {
      signs: { mayHave: () => false, find: none, write: () => "", isFree: () => false },
      starts: [],
      ends: [],
      spaceStart: () => 0,
      subjectsOf: none,
      about: none,
      isTitle: () => false,
      top: 0,
      head: 0,
      end: bytes.length,
    }
  }

  blocksAbout(): TextBlock[] {
    return []
  }

  excerpt(
    edits: readonly TextEdit[],
    which: ReadonlySet<Iri>,
    others: ReadonlySet<Iri>,
    ontology: Ontology,
  ): TextExcerpt {
    const document = this.#read()
    const objects = document.objectsAbout(new Set([...which, ...others]), ontology)
    // Each range is taken twice, as it stands and with the edits inside it applied, so both
    // excerpts hold the same objects in the same order.
    const parts = rangesWith(edits, this.#inBytes(objects)).map(({ start, end, inside }) => {
      const part = this.bytes.subarray(start, end)
      return [part.toString(), applyEdits(part, inside).toString()] as const
    })
    const [before, after] = [0, 1].map(side =>
      Buffer.from(document.withObjects(parts.map(part => part[side]!))),
    )
    return { before: before!, after: after! }
  }

  rename(names: ReadonlyMap<Iri, Iri>): TextEdit[] {
    return this.#textEdits(this.#read().rename(names))
  }

  edit(difference: TextDifference, which: ReadonlySet<Iri>, ontology: Ontology): TextEdit[] {
    return this.#textEdits(this.#read().edit(difference, which, ontology))
  }

  #read(): JsonDocument {
    this.#document ??= new JsonDocument(this.bytes.toString())
    return this.#document
  }

  #textEdits(edits: readonly JsonEdit[]): TextEdit[] {
    // New parts may come with either line end. The pattern takes "\r\n" as a whole, so no "\r" is
    // doubled.
    const lineEnd = lineEndOf(this.bytes)
    return this.#inBytes(edits).map(({ start, end, added }) => ({
      at: start,
      removed: this.bytes.toString("utf8", start, end),
      added: added.replace(/\r?\n/g, lineEnd),
    }))
  }

  /** In the order of the text, with places in its bytes. */
  #inBytes<Range extends TextRange>(ranges: readonly Range[]): Range[] {
    const { text } = this.#read()
    let [place, at] = [0, 0]
    // Counts on from the last place instead of from the beginning, so it must be asked for rising
    // places: hence the sorting, and ranges that do not overlap. In `é{}` the letter 1 is byte 2.
    const byteOf = (letter: number) => {
      at += Buffer.byteLength(text.slice(place, letter))
      place = letter
      return at
    }
    return ranges
      .toSorted((one, other) => one.start - other.start || one.end - other.end)
      .map(range => ({ ...range, start: byteOf(range.start), end: byteOf(range.end) }))
  }
}
