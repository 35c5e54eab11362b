/*
 * Cuts one Turtle statement into subject, verbs and values, and keeps the blanks, comments and
 * signs between them in neighbouring fields. Whether the next term is a verb or a value depends on
 * the variable verb, which is undefined at the start and behind the last value of a verb. Places
 * count bytes, and the latin1 strings have one letter for each.
 */
import type { Sentence, SentenceVerb } from "./Sentence.ts"
import { endOfToken, endOfWord, skipSpace } from "./turtleStatements.ts"

const [SEMICOLON, COMMA, DOT, CARET, AT, OPEN_SQUARE, OPEN, CLOSE_SQUARE, CLOSE] = [
  59, 44, 46, 94, 64, 91, 40, 93, 41,
] as const

/** Takes a statement apart so that putting it together gives the same text. */
export function parseSentence(bytes: Buffer, start: number, end: number): Sentence {
  let place = start
  const text = (from: number, to: number) => bytes.toString("latin1", from, to)
  const subjectEnd = endOfTerm(start)
  const verbs: SentenceVerb[] = []
  place = subjectEnd
  let verb: SentenceVerb | undefined
  // Signs that follow no value, as the second semicolon in a row, wait here for the lead of the
  // next verb, or end up in rest.
  let surplus = ""
  while (place < end) {
    const from = place
    place = skipSpace(bytes, place)
    const lead = text(from, place)
    const code = bytes[place]
    if (code === DOT || code === SEMICOLON) {
      // Behind the last sign, or one sign too many.
      surplus += lead + text(place, place + 1)
      place++
      if (code === DOT) break
      continue
    }
    if (!verb) {
      const verbEnd = endOfTerm(place)
      verb = { lead: surplus + lead, text: text(place, verbEnd), values: [] }
      surplus = ""
      verbs.push(verb)
      place = verbEnd
      continue
    }
    const valueEnd = endOfTerm(place)
    const sign = skipSpace(bytes, valueEnd)
    // A later value starts at the end of the one before, so that its range takes in the trail of
    // that one.
    const last = verb.values.at(-1)
    const trailEnd = endOfTrail(bytes, sign + 1)
    verb.values.push({
      lead,
      text: text(place, valueEnd),
      gap: text(valueEnd, sign),
      sign: text(sign, sign + 1),
      trail: text(sign + 1, trailEnd),
      start: last ? last.end : from,
      end: sign + 1,
    })
    place = trailEnd
    // Only a comma lets the same verb go on to another value.
    if (bytes[sign] !== COMMA) verb = undefined
    if (bytes[sign] === DOT) break
  }
  return { start, end: place, subject: text(start, subjectEnd), verbs, rest: surplus }

  function endOfTerm(from: number): number {
    let next = endOfPart(from)
    // Language and datatype.
    if (bytes[next] === AT) next = endOfWord(bytes, next + 1)
    else if (bytes[next] === CARET && bytes[next + 1] === CARET) next = endOfPart(skipSpace(bytes, next + 2))
    return next
  }

  function endOfPart(from: number): number {
    const code = bytes[from]
    if (code === OPEN_SQUARE || code === OPEN) {
      let depth = 0
      for (let next = from; next < end; ) {
        const sign = bytes[next]
        if (sign === OPEN_SQUARE || sign === OPEN) depth++
        if ((sign === CLOSE_SQUARE || sign === CLOSE) && --depth === 0) return next + 1
        // Quoted texts and comments are jumped over as a whole, so that a bracket within them does
        // not change the depth.
        next = isQuotedOrComment(sign) ? endOfToken(bytes, next) : next + (sign === 92 ? 2 : 1)
      }
      return end
    }
    return isQuotedOrComment(code) ? endOfToken(bytes, from) : endOfWord(bytes, from)
  }
}

function isQuotedOrComment(code: number | undefined): boolean {
  return code === 34 || code === 39 || code === 60 || code === 35
}

/** A comment on the same line belongs to what stands before it. */
export function endOfTrail(bytes: Buffer, start: number): number {
  let place = start
  while (bytes[place] === 32 || bytes[place] === 9) place++
  // Without a comment, the blanks are left for the lead of what follows.
  if (bytes[place] !== 35) return start
  while (place < bytes.length && bytes[place] !== 10 && bytes[place] !== 13) place++
  return place
}
