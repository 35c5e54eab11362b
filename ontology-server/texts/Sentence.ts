import { type CommentStyle, ownCommentStart, withoutSpaceBehind } from "./comments.ts"

/** A value with all that stands around it. The letters of these texts are the bytes of the file. */
export interface SentenceValue {
  /** Space and comments in front of it. */
  lead: string
  text: string
  /** What stands between it and its sign. */
  gap: string
  /** "," before another value, ";" before another verb, "." at the end. */
  sign: string
  /** The comment behind the sign, on the same line. */
  trail: string
  /** In bytes of the file: from behind the sign before it to its own. 0 when the value is new. */
  readonly start: number
  readonly end: number
}

export interface SentenceVerb {
  lead: string
  text: string
  readonly values: SentenceValue[]
}

export interface Sentence {
  readonly start: number
  readonly end: number
  readonly subject: string
  readonly verbs: SentenceVerb[]
  /** What stands behind a last sign that is no dot. */
  readonly rest: string
}

/** What stands behind values. */
export interface Signs {
  readonly between: string
  /** Behind the last one of a verb. */
  readonly last: string
  readonly end: string
  /** In front of a new sign. */
  readonly gap: string
}

export function sentenceText({ subject, verbs, rest }: Sentence): string {
  let text = subject
  /** A comment moves on to the end of its line, behind all that has come there. */
  let comment = ""
  for (const verb of verbs)
    for (const [index, value] of verb.values.entries()) {
      const lead = (index === 0 ? verb.lead + verb.text : "") + value.lead
      if (/^[^\S\r\n]*[\r\n]/.test(lead)) {
        text += comment
        comment = ""
      }
      text += lead + value.text + value.gap + value.sign
      comment += value.trail
    }
  return text + comment + rest
}

/**
 * Adds a value to those of a verb: in front of the last one if this stands in a line of its own, which then stays as it is, sign
 * and all.
 */
export function addToList(values: SentenceValue[], value: SentenceValue): void {
  const last = values.at(-1)
  if (!last || !/^\s*\n\s*$/.test(last.lead)) values.push(value)
  else if (values.length > 1) values.splice(-1, 0, value)
  else values.splice(0, 1, { ...value, lead: last.lead }, { ...last, lead: value.lead })
}

const anyComment: CommentStyle = { isComment: line => line.trimStart().startsWith("#"), names: () => false }

/** The statement without some of its values. Comments go with what they stand above or behind, all others stay. */
export function without(sentence: Sentence, cut: ReadonlySet<SentenceValue>, signs: Signs): Sentence {
  const verbs: SentenceVerb[] = []
  let stray = ""
  let firstLead = ""
  for (const verb of sentence.verbs) {
    const values = verb.values.filter(value => !cut.has(value))
    if (values.length === 0) {
      if (verbs.length === 0 && verb.lead.trim() === "") firstLead ||= verb.lead
      const others = verb.lead.slice(0, ownCommentStart(verb.lead, anyComment))
      if (others.includes("#")) stray += withoutSpaceBehind(others)
      continue
    }
    const [first] = values
    const [formerFirst] = verb.values
    const lead =
      firstLead !== "" && verbs.length === 0 && verb.lead.trim() === "" && stray === ""
        ? firstLead
        : stray + verb.lead
    stray = ""
    const moved =
      first === formerFirst || first!.lead.trim() !== ""
        ? first!
        : { ...first!, lead: withoutOwnComments(formerFirst!.lead) }
    verbs.push({ ...verb, lead, values: [moved, ...values.slice(1)].map(value => ({ ...value })) })
  }
  const isDotted = sentence.rest === ""
  const formerLast = sentence.verbs.at(-1)?.values.at(-1)
  for (const [place, verb] of verbs.entries())
    for (const [index, value] of verb.values.entries()) {
      const isLast = index === verb.values.length - 1
      const isEnd = isLast && place === verbs.length - 1 && isDotted
      const sign = isEnd ? signs.end : isLast ? signs.last : signs.between
      if (sign === "") value.gap = ""
      else if (isEnd && value.sign !== sign && ![value, formerLast!].some(({ gap }) => gap.includes("#")))
        value.gap = formerLast!.gap
      else if (sign === signs.between && value.sign !== sign && !value.gap.includes("#"))
        value.gap = verb.values.find(each => each.sign === sign && !each.gap.includes("#"))?.gap ?? signs.gap
      value.sign = sign
    }
  const last = verbs.at(-1)?.values.at(-1)
  // Behind a whole statement in one line, a comment is about all of it.
  if (last && formerLast && cut.has(formerLast) && !/[\r\n]/.test(sentenceText(sentence)))
    last.trail += formerLast.trail
  if (last && stray !== "") last.trail += stray
  return { ...sentence, verbs }
}

function withoutOwnComments(lead: string): string {
  return lead.slice(0, ownCommentStart(lead, anyComment)) + /[^\n]*$/.exec(lead)![0]
}
