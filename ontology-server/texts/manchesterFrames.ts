/*
 * Finds the frames of a Manchester text and takes single frames apart into a sentence of subject,
 * verbs and values. `findFrames` goes through the whole text once and notes only where frames lie,
 * with their keyword and name; `parseFrame` then works on the range of one of them. Both rely on
 * `endOfToken`, so keywords within strings, IRIs or comments are not mistaken for real ones. All
 * places are bytes, and text is cut out as latin1, so that no byte is changed or shifted.
 */
import type { EntityKind } from "../owl/axioms.ts"
import { frames } from "../owl/readManchester.ts"
import type { Steps } from "../timeSlices.ts"
import { endOfTrail } from "./parseSentence.ts"
import type { Sentence, SentenceVerb } from "./Sentence.ts"

export const kindByKeyword: Readonly<Record<string, EntityKind | undefined>> = frames
const keywords: ReadonlySet<string> = new Set([
  ...Object.keys(kindByKeyword),
  ...(
    "Prefix: Ontology: Rule: EquivalentClasses: DisjointClasses: EquivalentProperties: DisjointProperties: " +
    "SameIndividual: DifferentIndividuals:"
  ).split(" "),
])
const sections: ReadonlySet<string> = new Set(
  (
    "Import: Annotations: Declaration: SubClassOf: EquivalentTo: DisjointWith: DisjointUnionOf: HasKey: Domain: Range: " +
    "Characteristics: SubPropertyOf: InverseOf: SubPropertyChain: Types: Facts: SameAs: DifferentFrom:"
  ).split(" "),
)
/** All that stands in these says one thing. */
export const wholeSections: ReadonlySet<string> = new Set(["DisjointUnionOf:", "HasKey:"])

/** In front of lines that are comments to other programs. */
const mark = "#| "
const framesAtOnce = 2000
const [QUOTE, HASH, LESS, BACKSLASH, LINE] = [34, 35, 60, 92, 10] as const

/**
 * The four lists run in step: one index means the same frame in each.
 */
export interface ManchesterFrames {
  readonly starts: readonly number[]
  /** With the comment on the last line. */
  readonly ends: readonly number[]
  readonly keywords: readonly string[]
  /** Behind the keyword. */
  readonly names: readonly string[]
}

/** Also prefixes and the header, which are frames of their own here. */
export function* findFrames(bytes: Buffer): Steps<ManchesterFrames> {
  const starts: number[] = []
  const ends: number[] = []
  const found: string[] = []
  const names: string[] = []
  // The end of the last token that belongs to the current frame. A frame is closed only when the
  // next one begins, or at the end of the text.
  let lastEnd = 0
  // Set from an `Undeclared:` until the keyword of its frame comes, else -1.
  let frameStart = -1
  let markStart = -1
  // A byte order mark takes three bytes.
  for (let place = bytes[0] === 0xef ? 3 : 0; place < bytes.length; ) {
    const code = bytes[place]!
    if (code <= 32) {
      place++
      continue
    }
    if (code === HASH) {
      if (bytes.toString("latin1", place, place + 3) === mark) {
        markStart = place
        // Only the mark is skipped: what stands behind it is read like any other text.
        place += 3
      } else place = endOfLine(place)
      continue
    }
    const end = endOfToken(bytes, place)
    // Keywords are the only words with a capital in front and a colon at the end.
    const word = code >= 65 && code <= 90 && bytes[end - 1] === 58 ? bytes.toString("latin1", place, end) : ""
    // The mark holds for its own line only, so a line feed after it makes it void.
    const isMarked = markStart >= 0 && !bytes.subarray(markStart, place).includes(LINE)
    const start = isMarked ? markStart : place
    if (word === "Undeclared:") frameStart = start
    else if (keywords.has(word)) {
      if (starts.length > 0) ends.push(endOfTrail(bytes, lastEnd))
      // `#| Undeclared:` and the keyword that follows it make one frame, which begins at the mark.
      starts.push(frameStart >= 0 ? frameStart : start)
      frameStart = -1
      found.push(word)
      let name = end
      while (bytes[name]! <= 32) name++
      // Nothing is noted as a name when a parenthesis opens here.
      names.push(bytes[name] === 40 ? "" : bytes.toString("latin1", name, endOfToken(bytes, name)))
      if (starts.length % framesAtOnce === 0) yield
    }
    // While an `Undeclared:` waits for its keyword, its words must not lengthen the frame before
    // it.
    if (frameStart < 0) lastEnd = end
    place = end
  }
  if (starts.length > 0) ends.push(endOfTrail(bytes, lastEnd))
  return { starts, ends, keywords: found, names }

  function endOfLine(place: number): number {
    const end = bytes.indexOf(LINE, place)
    return end < 0 ? bytes.length : end
  }
}

const iri = /<[^ \t\r\n<>"{}|^`\\]*>/y

function endOfToken(bytes: Buffer, start: number): number {
  const code = bytes[start]!
  let place = start + 1
  if (code === QUOTE) {
    // A backslash takes the next byte along, so `\"` does not end the string. An unclosed string
    // runs to the end of the bytes.
    for (; place < bytes.length && bytes[place] !== QUOTE; place++) if (bytes[place] === BACKSLASH) place++
    return Math.min(place + 1, bytes.length)
  }
  if (code === LESS) {
    iri.lastIndex = 0
    const end = bytes.indexOf(62, start) + 1
    // `<` may also be a comparison: in `[< 5, > 2]` the piece up to `>` has spaces, so it is no
    // IRI and `<` stands alone. The limit on length keeps a stray sign from having a long stretch
    // decoded.
    return end > 0 && end - start < 10_000 && iri.test(bytes.toString("latin1", start, end)) ? end : place
  }
  if (isSign(code)) return place
  while (place < bytes.length && !isSign(bytes[place]!)) place++
  return place
}

/** Signs and space end a word. */
function isSign(code: number): boolean {
  return code <= 32 || '()[]{},"<>=^@#'.includes(String.fromCharCode(code))
}

interface Token {
  readonly text: string
  readonly start: number
  readonly end: number
}

/** Takes a frame apart so that putting it together gives the same text. */
export function parseFrame(bytes: Buffer, start: number, end: number): Sentence {
  const tokens = tokensIn(bytes, start, end)
  const text = (from: number, to: number) => bytes.toString("latin1", from, to)
  const isAt = (index: number, word: string) => tokens[index]?.text === word
  const isSection = (index: number) => sections.has(tokens[index]?.text ?? "")
  const verbs: SentenceVerb[] = []
  let index = 0
  while (index < tokens.length && !isSection(index)) index++
  // Everything before the first section is the subject, along with what trails it. It is empty
  // when the frame begins with a section.
  const subjectEnd = index === 0 ? start : endOfTrail(bytes, tokens[index - 1]!.end)
  let place = subjectEnd
  while (index < tokens.length) {
    const keyword = tokens[index++]!
    const verb: SentenceVerb = { lead: text(place, keyword.start), text: keyword.text, values: [] }
    verbs.push(verb)
    place = keyword.end
    for (let hasMore = true; hasMore; ) {
      const first = tokens[index]
      if (!first) break
      // Commas between annotations do not part values, and this `Annotations:` must not be taken
      // for a new section.
      if (isAt(index, "Annotations:")) index = behindAnnotations(index)
      let depth = 0
      for (; index < tokens.length && !isSection(index); index++) {
        // A comma parts values only outside of brackets: `{a, b}, C` is two values. In whole
        // sections `HasKey: p, q` stays one.
        if (depth === 0 && isAt(index, ",") && !wholeSections.has(keyword.text)) break
        if (/^[([{]$/.test(tokens[index]!.text)) depth++
        else if (/^[)\]}]$/.test(tokens[index]!.text)) depth--
      }
      const valueEnd = tokens[index - 1]!.end
      hasMore = isAt(index, ",")
      const signEnd = hasMore ? tokens[index++]!.end : valueEnd
      const trailEnd = endOfTrail(bytes, signEnd)
      verb.values.push({
        lead: text(place, first.start),
        text: text(first.start, valueEnd),
        gap: hasMore ? text(valueEnd, signEnd - 1) : "",
        sign: hasMore ? "," : "",
        trail: text(signEnd, trailEnd),
        start: first.start,
        end: signEnd,
      })
      place = trailEnd
    }
  }
  // What trails the last value may reach beyond the given end, so the larger one counts.
  return { start, end: Math.max(place, end), subject: text(start, subjectEnd), verbs, rest: "" }

  /** Annotations of an item stand in front of it. */
  function behindAnnotations(from: number): number {
    let next = from + 1
    for (;;) {
      if (isAt(next, "Annotations:")) next = behindAnnotations(next)
      // Passes a property and its value, then a language or a datatype, whose `^^` is two tokens.
      // In `Annotations: p "a", q "b" C` it stops at `C`.
      next += 2
      if (tokens[next]?.text.startsWith("@")) next++
      else if (isAt(next, "^")) next += 3
      if (!isAt(next, ",")) return next
      next++
    }
  }
}

/** Without comments; "^^" are two. */
export function tokensIn(bytes: Buffer, start: number, end: number): Token[] {
  const tokens: Token[] = []
  for (let place = start; place < end; ) {
    const code = bytes[place]!
    if (code <= 32) place++
    else if (code === HASH) {
      if (bytes.toString("latin1", place, place + 3) === mark) place += 3
      else while (place < end && bytes[place] !== LINE) place++
    } else {
      let next = endOfToken(bytes, place)
      if (code === 64) next = endOfToken(bytes, next)
      tokens.push({ text: bytes.toString("latin1", place, next), start: place, end: next })
      place = next
    }
  }
  return tokens
}

/** Other programs want a frame for each name: this one is there for them. */
export function isUndeclared({ subject }: Sentence): boolean {
  // Such a frame begins at its mark, so the subject does too.
  return subject.startsWith("#| Undeclared:")
}
