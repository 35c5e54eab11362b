import type { RdfProperty, RdfValue } from "../owl/rdfOfAxiom.ts"
import { parseSentence } from "./parseSentence.ts"
import { type Sentence, type SentenceValue, type Signs, sentenceText, without } from "./Sentence.ts"
import type { TurtleLayout } from "./TurtleLayout.ts"

/** Nodes in brackets that many others resemble are not compared with each. */
const mostCompared = 300

interface NodeValue {
  readonly key: string
  readonly property: RdfProperty
}

/** What a text says about a thing without a name becomes this, and all that stays the same keeps its layout. */
export function editNode(
  sentence: Sentence,
  properties: readonly RdfProperty[],
  layout: TurtleLayout,
  signs: Signs,
): string | undefined {
  const wanted: NodeValue[] = properties.map(property => ({ key: layout.keyOf(property), property }))
  const values = sentence.verbs.flatMap(verb => verb.values.map(value => ({ verb, value })))
  const last = values.at(-1)?.value
  const cut = new Set<SentenceValue>()
  const open = values.filter(({ verb, value }) => {
    const index = wanted.findIndex(({ key }) => key === layout.keyOfText(verb.text, value.text))
    if (index >= 0) wanted.splice(index, 1)
    return index < 0
  })
  if (!last || open.length === values.length) return undefined
  const { gap: endGap } = last
  const usualGap =
    values.find(({ value }) => value !== last && value.sign === last.sign)?.value.gap ?? signs.gap
  if (sentence.rest === "") last.gap = usualGap
  for (const { verb, value } of open) {
    const index = wanted.findIndex(({ property: [predicate] }) => layout.isVerb(verb.text, predicate))
    const [now] = index < 0 ? [] : wanted.splice(index, 1)
    if (now) value.text = editValue(value.text, now.property[1], layout, verb.lead)
    else cut.add(value)
  }
  const lead = sentence.verbs.find(each => each !== sentence.verbs[0] && each.lead.trim() === "")?.lead ?? " "
  const verbs = [...sentence.verbs, ...wanted.map(({ property }) => layout.newVerb(property, lead))]
  const now = without({ ...sentence, verbs }, cut, signs)
  const end = now.verbs.at(-1)?.values.at(-1)
  if (end && sentence.rest === "") end.gap = endGap
  return sentenceText(now)
}

/** The text of a new value in the place of an old one. */
export function editValue(text: string, value: RdfValue, layout: TurtleLayout, lead: string): string {
  const node = nodeIn(text)
  const edited = node && isNode(value) ? editNode(node, value.properties, layout, nodeSigns) : undefined
  return edited === undefined ? layout.value(value, lead) : `[${edited.slice(2, -1)}]`
}

/** Which of the new values is most like which old text; the others come in their order. */
export function matchValues(
  texts: readonly string[],
  values: readonly RdfValue[],
  layout: TurtleLayout,
): readonly RdfValue[] {
  if (texts.length < 2 || texts.length > mostCompared || !values.every(isNode)) return values
  const keys = texts.map(text => {
    const verbs = nodeIn(text)?.verbs ?? []
    return verbs.flatMap(verb => verb.values.map(value => layout.keyOfText(verb.text, value.text)))
  })
  const left = values.map(value => ({
    value,
    keys: new Set(value.properties.map(each => layout.keyOf(each))),
  }))
  return keys.map(old => {
    const likeness = left.map(each => old.filter(key => each.keys.has(key)).length)
    return left.splice(likeness.indexOf(Math.max(...likeness)), 1)[0]!.value
  })
}

const nodeSigns: Signs = { between: ",", last: ";", end: ".", gap: " " }

function isNode(value: RdfValue): value is Extract<RdfValue, { properties: unknown }> {
  return typeof value === "object" && "properties" in value
}

/** A node in brackets as a sentence of its own. */
function nodeIn(text: string): Sentence | undefined {
  if (!text.startsWith("[")) return undefined
  const bytes = Buffer.from(`[]${text.slice(1, -1)}.`, "latin1")
  return parseSentence(bytes, 0, bytes.length)
}
