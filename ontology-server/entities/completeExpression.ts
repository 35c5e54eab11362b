import { nameToIriLocalPart } from "../../protocol/ontologyNames.ts"
import type { ExpressionOffer, ReadName } from "../../protocol/routes/edits.ts"
import { localName } from "../indexes/EntityIndex.ts"
import type { EntityKind } from "../owl/axioms.ts"
import { entityKinds } from "../owl/Ontology.ts"
import { plainSpellings, withPlainBlanks } from "../owl/plainSigns.ts"
import { ExpressionReader, type NameSource } from "../owl/readExpression.ts"
import { SyntaxFault } from "../owl/SyntaxFault.ts"
import { TokenReader } from "../owl/TokenReader.ts"
import { Refusal } from "../Refusal.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"
import { longestExpression } from "./readClassExpression.ts"
import { entityWords } from "./writeWithNames.ts"

/** Enough to see whether to go on typing. */
const mostOfAKind = 12

function namesBeginningWith(
  open: NamedOntology,
  typed: string,
  kinds: readonly EntityKind[],
): Omit<ExpressionOffer, "start">[] {
  return open.names.beginningWith(typed, kinds, mostOfAKind).map(({ iri, otherLabel }) => {
    const kind = open.names.kindsOf(iri).find(known => kinds.includes(known))
    const type = kind && entityWords[kind]
    return { text: open.names.write(iri), label: open.names.label(iri), iri, type, otherLabel }
  })
}

/** What somebody has typed of the name of one entity. */
export function readEntityName(open: NamedOntology, name: string, kind: EntityKind): ReadName {
  open.names.prepareSearch()
  const plain = withPlainBlanks(name).trim()
  const offers = namesBeginningWith(open, plain, [kind]).map(found => ({ start: 0, ...found }))
  try {
    // Without a label the IRI has to do, which holds no blanks.
    const local = nameToIriLocalPart(plain)
    const iri = [...plainSpellings(name), local].map(text => open.names.find(text, [kind])).find(Boolean)
    if (!iri && open.names.labelledOtherwise(plain, [kind]).length > 0) return { offers, isShared: true }
    const other = iri ? undefined : open.names.find(local, entityKinds)
    // A new entity may be called like one of another kind, but it needs an IRI of its own.
    const [otherKind] = other !== undefined && localName(other) === local ? open.names.kindsOf(other) : []
    return { offers, iri, ...(otherKind && { otherType: entityWords[otherKind] }) }
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
    return { offers, isShared: true }
  }
}

/**
 * How a class expression can go on that somebody is typing. The reader itself tells: wherever it looks for a word or a
 * name, one that begins like the rest of the text is offered.
 */
export function completeExpression(open: NamedOntology, typed: string): ExpressionOffer[] {
  if (typed.length > longestExpression) return []
  // A field asks as soon as somebody enters it, so that no key waits for this.
  open.names.prepareSearch()
  // Places are counted in the text as it stands in the field.
  const text = typed.replace(/\u00a0/g, " ")
  const offers = new Map<string, ExpressionOffer>()
  const offer = (found: ExpressionOffer) => {
    const key = `${found.start} ${found.text}`
    if (!offers.has(key)) offers.set(key, found)
  }
  /** What was typed of the word at this place; undefined where the word before has not ended. */
  const typedFrom = (start: number) =>
    start === text.length && /[^\s()[\]{},]$/.test(text) ? undefined : text.slice(start)

  const offerWords = (start: number, words: readonly string[]) => {
    const typed = typedFrom(start)?.toLowerCase()
    if (typed === undefined) return
    for (const word of words)
      if (word !== "that" && word.toLowerCase().startsWith(typed)) offer({ start, text: word, label: word })
  }
  const offerNames = (start: number, kinds: readonly EntityKind[]) => {
    const typed = typedFrom(start)
    if (typed === undefined) return
    for (const found of namesBeginningWith(open, typed, kinds)) offer({ start, ...found })
  }
  const names: NameSource = {
    match(source, position, kinds) {
      offerNames(position, kinds)
      return open.names.match(source, position, kinds)
    },
  }

  try {
    new ExpressionReader(new TokenReader(text), names, { onWords: offerWords }).readClass()
  } catch (error) {
    // An unfinished text ends somewhere; what was offered until then counts.
    if (!(error instanceof SyntaxFault || error instanceof Refusal)) throw error
  }
  // Behind these words people mostly name a class.
  const isLate = ({ start, type }: ExpressionOffer) =>
    type !== "class" && /\b(some|only|not|(min|max|exactly)\s+\d+)[\s(]*$/i.test(text.slice(0, start))
  // Whoever has typed a whole name means that one, not a longer one that begins like it.
  const isLonger = ({ start, text: offered, label }: ExpressionOffer) =>
    ![offered, label].includes(text.slice(start))
  // A long name can hold words that mean something by themselves: the shorter reading comes first.
  return [...offers.values()].sort(
    (one, other) =>
      other.start - one.start ||
      Number(isLonger(one)) - Number(isLonger(other)) ||
      Number(isLate(one)) - Number(isLate(other)),
  )
}
