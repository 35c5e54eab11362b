import type { Iri } from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"
import type { RdfProperty } from "../owl/rdfOfAxiom.ts"
import type { RdfResource } from "../owl/rdfResources.ts"
import { owl, rdf } from "../owl/vocabulary.ts"
import { type CommentStyle, ownCommentStart, rangeWithComments } from "./comments.ts"
import { neighboursOf } from "./neighboursOf.ts"
import { isNote, type RdfDifference, resourcesFor } from "./rdfStatements.ts"
import { type TextEdit, textEdit } from "./TextEdit.ts"
import { sentenceText, type TurtleSentence, type TurtleValue, type TurtleVerb } from "./TurtleSentence.ts"
import type { ReadSentence, TurtleText } from "./turtleText.ts"

interface Change {
  readonly at: number
  readonly removed: string
  readonly added: string
}

/** The edits that make some statements of a text say what the ontology says. */
export function changeTurtle(
  text: TurtleText,
  sentences: readonly ReadSentence[],
  ontology: Ontology,
  { gone, needed }: RdfDifference,
): TextEdit[] {
  const cut = new Set<TurtleValue>()
  /** Statements without a subject of their own go as a whole. */
  const cutWhole = new Set<ReadSentence>()
  const changed = new Set<ReadSentence>()
  /** New statements by the one behind which they come. */
  const added = new Map<number, string[]>()
  /** Behind which statement those about a new subject stand. */
  const places = new Map<Iri, number>()
  const changes: Change[] = []

  for (const resource of resourcesFor(ontology, markAndFindLacking(), !text.isFlat)) {
    const { name, properties } = resource
    if (name === "" || isNote(resource)) addNote(resource)
    else if (sentences.some(({ iri }) => iri === name))
      for (const property of properties) addProperty(name, property)
    else addStatement(resource, places.get(name) ?? placeFor(name))
  }
  for (const sentence of changed) {
    const isCut =
      cutWhole.has(sentence) || sentence.verbs.every(({ values }) => values.every(each => cut.has(each)))
    if (isCut) cutSentence(sentence)
    else {
      const { start, end } = sentence
      changes.push({
        at: start,
        removed: text.between(start, end),
        added: sentenceText(without(sentence, cut)),
      })
    }
  }
  for (const [index, statements] of added) {
    const at = index < 0 ? text.bytes.length : text.sentence(index).end
    changes.push({ at, removed: "", added: statements.join("") })
  }
  return changes
    .sort((one, other) => one.at - other.at || one.removed.length - other.removed.length)
    .map(({ at, removed, added }) => textEdit(at, textOf(removed), textOf(added)))

  /** Marks what has to go, and tells what is then missing. */
  function markAndFindLacking(): number[] {
    const kept = new Set<number>()
    const lost: number[] = []
    for (const sentence of sentences) {
      const values = valuesOf(sentence)
      for (const [index, told] of sentence.told.entries()) {
        if (!told.some(axiom => gone.has(axiom))) {
          for (const axiom of told) kept.add(axiom)
          continue
        }
        lost.push(...told.filter(axiom => !gone.has(axiom)))
        if (sentence.iri === "") cutWhole.add(sentence)
        else cut.add(values[index]!)
        changed.add(sentence)
      }
    }
    return [...new Set([...needed, ...lost])].filter(axiom => !kept.has(axiom))
  }

  /** A new value stands where the old one stood, else behind its like, else at the end. */
  function addProperty(name: Iri, property: RdfProperty): void {
    const [predicate, value] = property
    const homes = sentences.filter(({ iri }) => iri === name)
    let like: { readonly home: ReadSentence; readonly verb: TurtleVerb } | undefined
    for (const home of homes)
      for (const verb of home.verbs) {
        if (home.scope.resolve(verb.text === "a" ? `<${rdf("type")}>` : verb.text) !== predicate) continue
        like = { home, verb }
        const old = verb.values.find(each => cut.has(each))
        if (!old || (text.isFlat && typeof value === "object" && !("value" in value))) continue
        cut.delete(old)
        changed.add(home)
        old.text = text.layoutLike(home.index).value(value, verb.lead)
        return
      }
    const home = like?.home ?? homes.at(-1)!
    if (text.isFlat) {
      addStatement({ name, properties: [property] }, home.index)
      return
    }
    changed.add(home)
    const layout = text.layoutLike(home.index)
    const last = like?.verb.values.at(-1)
    if (like && last && (like.verb.values.length > 1 || predicate === rdf("type")))
      like.verb.values.push(layout.newValue(value, last.lead, like.verb.lead))
    else
      home.verbs.splice(
        like ? home.verbs.indexOf(like.verb) + 1 : home.verbs.length,
        0,
        layout.newVerb(property),
      )
  }

  /** An edited note stands where it stood, a new one behind what it is about. */
  function addNote(resource: RdfResource): void {
    const old = text.isFlat ? undefined : [...cutWhole][0]
    if (old) {
      cutWhole.delete(old)
      changed.delete(old)
      const { start, end, index } = old
      const now = text.layoutLike(index).sentence(resource.name, resource.properties)
      changes.push({ at: start, removed: text.between(start, end), added: now })
      return
    }
    const source = resource.properties.find(([predicate]) => predicate === owl("annotatedSource"))?.[1]
    const about = typeof source === "string" ? source : ""
    const home = sentences.findLast(({ iri }) => iri === about)
    addStatement(resource, places.get(about) ?? home?.index ?? text.index.count - 1)
  }

  function addStatement(resource: RdfResource, index: number): void {
    places.set(resource.name, index)
    const statement = text.isFlat ? text.flatStatement(resource) : text.newStatement(resource, index)
    const known = added.get(index)
    if (known) known.push(statement)
    else added.set(index, [statement])
  }

  function placeFor(name: Iri): number {
    for (const isNeighbour of neighboursOf(name, ontology)) {
      const index = text.index.lastAbout(isNeighbour)
      if (index >= 0) return index
    }
    return text.index.count - 1
  }

  function cutSentence(sentence: ReadSentence): void {
    const { index, iri } = sentence
    const range = rangeWithComments(text.bytes, sentence, text.spaceBefore(index), text.commentStyle(iri))
    changes.push({ at: range.start, removed: text.between(range.start, range.end), added: "" })
  }
}

function valuesOf({ verbs }: TurtleSentence): TurtleValue[] {
  return verbs.flatMap(verb => verb.values)
}

function textOf(bytes: string): string {
  return Buffer.from(bytes, "latin1").toString()
}

const anyComment: CommentStyle = { isComment: line => line.trimStart().startsWith("#"), names: () => false }

/** The statement without some of its values. Comments go with what they stand above or behind, all others stay. */
function without(sentence: TurtleSentence, cut: ReadonlySet<TurtleValue>): TurtleSentence {
  const verbs: TurtleVerb[] = []
  let stray = ""
  let firstLead = ""
  for (const verb of sentence.verbs) {
    const values = verb.values.filter(value => !cut.has(value))
    if (values.length === 0) {
      if (verbs.length === 0) firstLead ||= verb.lead
      const others = verb.lead.slice(0, ownCommentStart(verb.lead, anyComment))
      if (others.includes("#")) stray += others.trimEnd()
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
      first === formerFirst || first!.lead.trim() !== "" ? first! : { ...first!, lead: formerFirst!.lead }
    verbs.push({ ...verb, lead, values: [moved, ...values.slice(1)].map(value => ({ ...value })) })
  }
  const isDotted = sentence.rest === ""
  for (const [place, verb] of verbs.entries())
    for (const [index, value] of verb.values.entries()) {
      const isLast = index === verb.values.length - 1
      const sign = !isLast ? "," : place < verbs.length - 1 || !isDotted ? ";" : "."
      if (sign === "," && value.sign !== ",")
        value.gap = verb.values.find(each => each.sign === ",")?.gap ?? " "
      value.sign = sign
    }
  const last = verbs.at(-1)?.values.at(-1)
  if (last && stray !== "") last.trail += stray
  return { ...sentence, verbs }
}
