import type { Iri, Literal } from "../axioms.ts"
import { hashText } from "../blankName.ts"
import { rdf } from "../vocabulary.ts"
import { isList } from "./NestedNodes.ts"
import type { RdfProperty, RdfValue } from "./rdfOfAxiom.ts"
import type { RdfResource } from "./rdfResources.ts"

export interface FlatTriple {
  readonly subject: Iri
  readonly predicate: Iri
  readonly value: Iri | Literal
}

/**
 * A resource without nesting. Blank nodes are named after their content and place, not counted, so that an edit leaves
 * the names of all others alone.
 */
export function* flatTriples({ name, properties }: RdfResource): Generator<FlatTriple> {
  yield* flatProperties(name || madeName("", properties), properties)
}

function* flatProperties(subject: Iri, properties: readonly RdfProperty[]): Generator<FlatTriple> {
  for (const [predicate, value] of properties) yield* flatValue(subject, predicate, value)
}

function* flatValue(subject: Iri, predicate: Iri, value: RdfValue): Generator<FlatTriple> {
  if (typeof value === "string" || "value" in value) yield { subject, predicate, value }
  else if (isList(value)) yield* flatList(subject, predicate, value)
  else if ("properties" in value) {
    const name = madeName(`${subject} ${predicate}`, value)
    yield { subject, predicate, value: name }
    yield* flatProperties(name, value.properties)
  }
}

function* flatList(subject: Iri, predicate: Iri, members: readonly RdfValue[]): Generator<FlatTriple> {
  // Named after the whole list: others at this place may begin or end with the same members.
  const name = madeName(`${subject} ${predicate}`, members)
  const cells = members.map((_, index) => `${name}-${index + 1}`)
  yield { subject, predicate, value: cells[0] ?? rdf("nil") }
  for (const [index, member] of members.entries()) {
    yield* flatValue(cells[index]!, rdf("first"), member)
    yield { subject: cells[index]!, predicate: rdf("rest"), value: cells[index + 1] ?? rdf("nil") }
  }
}

function madeName(place: string, content: unknown): Iri {
  return `_:e${hashText(`${place} ${JSON.stringify(content)}`)}`
}
