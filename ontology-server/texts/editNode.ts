/*
 * Rewrites the Turtle text of a value to say something new while unchanged parts keep their
 * layout. editNode compares old and new statements by key, pairs what is left under the same
 * predicate, and cuts or appends the rest, changing the sentence it is given. editValue treats a
 * single value and calls editNode again for a node in brackets, so nesting is handled level by
 * level. When editNode finds nothing in common it returns undefined, and editValue writes the
 * value anew.
 */
import type { RdfProperty, RdfValue } from "../owl/rdf/rdfOfAxiom.ts"
import { editWords } from "./editWords.ts"
import { type Sentence, type SentenceValue, type Signs, sentenceText, without } from "./Sentence.ts"
import type { TurtleLayout } from "./TurtleLayout.ts"
import { nodeIn } from "./turtleKeys.ts"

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
  const wanted: NodeValue[] = properties.map(property => ({ key: layout.keys.of(property), property }))
  const values = sentence.verbs.flatMap(verb => verb.values.map(value => ({ verb, value })))
  const last = values.at(-1)?.value
  const cut = new Set<SentenceValue>()
  // A wanted property is used up by the first old value with its key. Of two equal old values and
  // one wanted, the second stays open.
  const open = values.filter(({ verb, value }) => {
    const index = wanted.findIndex(({ key }) => key === layout.keys.ofText(verb.text, value.text))
    if (index >= 0) wanted.splice(index, 1)
    return index < 0
  })
  if (!last || open.length === values.length) return undefined
  const { gap: endGap } = last
  const usualGap =
    values.find(({ value }) => value !== last && value.sign === last.sign)?.value.gap ?? signs.gap
  // Another value may come to stand behind the last one, so it takes an inner gap for now. The
  // value that ends the result gets endGap back below.
  if (sentence.rest === "") last.gap = usualGap
  const predicateOf = ({ verb }: (typeof open)[number]) => layout.keys.predicateOf(verb.text)
  for (const predicate of new Set(open.map(predicateOf))) {
    const old = open.filter(each => predicateOf(each) === predicate)
    const alike = wanted.filter(({ property }) => property[0] === predicate)
    const texts = old.map(({ value }) => value.text)
    const matches = matchValues(
      texts,
      alike.map(({ property }) => property[1]),
      layout,
    )
    for (const [place, { verb, value }] of old.entries()) {
      const now = matches[place]
      if (now === undefined) cut.add(value)
      else value.text = editValue(value.text, now, layout, verb.lead)
    }
    for (const each of alike) if (matches.includes(each.property[1])) wanted.splice(wanted.indexOf(each), 1)
  }
  const lead = sentence.verbs.find(each => each !== sentence.verbs[0] && each.lead.trim() === "")?.lead ?? " "
  // What is still wanted found no old value to replace, so it gets verbs of its own at the end.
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
  if (edited !== undefined) return `[${edited.slice(2, -1)}]`
  const now = layout.value(value, lead)
  return /^[[(]/.test(text) ? editWords(text, now, layout.lineEnd) : now
}

/** For each old text the new value that is most like it, as far as there are enough. */
export function matchValues(
  texts: readonly string[],
  values: readonly RdfValue[],
  layout: TurtleLayout,
): readonly (RdfValue | undefined)[] {
  // Here order alone decides, and an old text beyond the number of new values gets undefined,
  // which makes editNode cut it.
  const isSimple = texts.length < 2 || texts.length > mostCompared || !values.every(isNode)
  if (isSimple) return texts.map((_, place) => values[place])
  const keys = values.map(value => new Set(value.properties.map(each => layout.keys.of(each))))
  const pairs = texts.flatMap((text, place) => {
    const verbs = nodeIn(text)?.verbs ?? []
    const old = verbs.flatMap(verb => verb.values.map(value => layout.keys.ofText(verb.text, value.text)))
    return keys.map((now, index) => ({ place, index, likeness: old.filter(key => now.has(key)).length }))
  })
  const matches = new Map<number, number>()
  const taken = new Set<number>()
  // Greedy, the best likeness first. If A shares 1 key with X and 2 with Y, and B shares none with
  // X and 3 with Y, B takes Y and A is left with X.
  for (const { place, index } of pairs.sort((one, other) => other.likeness - one.likeness)) {
    if (matches.has(place) || taken.has(index)) continue
    matches.set(place, index)
    taken.add(index)
  }
  return texts.map((_, place) => values[matches.get(place) ?? -1])
}

const nodeSigns: Signs = { between: ",", last: ";", end: ".", gap: " " }

function isNode(value: RdfValue): value is Extract<RdfValue, { properties: unknown }> {
  return typeof value === "object" && "properties" in value
}
