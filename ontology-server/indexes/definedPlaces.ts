import { kindOf, nodeKinds } from "../owl/AxiomTable.ts"
import type { Axiom, ClassExpression, Iri } from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"

/**
 * A class that is defined as "HeartValve and …" stands below HeartValve in the class tree, whether that is stated as well or not.
 * Names are the numbers that they have in the ontology's table.
 */

const EQUIVALENT = kindOf("EquivalentClasses")
const INTERSECTION = kindOf("ObjectIntersectionOf")
const { NAME, SET } = nodeKinds

/** The classes that the definitions of a class name as what it is. */
export function* definedAbove(ontology: Ontology, name: number): Generator<number> {
  for (const { owner, set } of setsWith(ontology, name))
    if (isDefinition(ontology, owner))
      for (const member of membersOf(ontology, set)) yield* namedParts(ontology, member)
}

/** The classes whose definitions name this one as what they are. */
export function* definedBelow(ontology: Ontology, part: number): Generator<number> {
  const { nodes } = ontology.table
  for (const { owner, set } of setsWith(ontology, part))
    if (nodes.kind(owner) === INTERSECTION) yield* definedBelow(ontology, owner)
    else if (nodes.kind(part) === INTERSECTION && isDefinition(ontology, owner))
      for (const member of membersOf(ontology, set)) if (nodes.kind(member) === NAME) yield member
}

/** The classes that an axiom of the table defines, each with one that stands above it. */
export function* definedIn(ontology: Ontology, axiom: number): Generator<readonly [number, number]> {
  const { nodes } = ontology.table
  const members = membersOf(ontology, nodes.operand(axiom, 0))
  for (const member of members)
    for (const above of namedParts(ontology, member))
      for (const name of members) if (nodes.kind(name) === NAME) yield [name, above]
}

/** What an axiom says of the class tree: a class and one above it. */
export function* placesIn(axiom: Axiom): Generator<readonly [Iri, Iri]> {
  if (axiom.type === "SubClassOf") {
    const { subClass, superClass } = axiom
    if (typeof subClass === "string" && typeof superClass === "string") yield [subClass, superClass]
  }
  if (axiom.type === "EquivalentClasses")
    for (const above of axiom.classes.flatMap(namesIn))
      for (const member of axiom.classes) if (typeof member === "string") yield [member, above]
}

function namesIn(definition: ClassExpression): Iri[] {
  if (typeof definition === "string" || definition.type !== "ObjectIntersectionOf") return []
  return definition.operands.flatMap(part => (typeof part === "string" ? [part] : namesIn(part)))
}

function isDefinition(ontology: Ontology, axiom: number): boolean {
  return ontology.table.nodes.kind(axiom) === EQUIVALENT && ontology.states(axiom)
}

function* namedParts(ontology: Ontology, node: number): Generator<number> {
  const { nodes } = ontology.table
  if (nodes.kind(node) !== INTERSECTION) return
  for (const part of membersOf(ontology, nodes.operand(node, 0)))
    if (nodes.kind(part) === NAME) yield part
    else yield* namedParts(ontology, part)
}

function membersOf({ table: { nodes } }: Ontology, set: number): number[] {
  return Array.from({ length: nodes.size(set) }, (_, index) => nodes.operand(set, index))
}

/** The sets that have a member, and who has them. */
function setsWith({ table: { nodes } }: Ontology, member: number): { owner: number; set: number }[] {
  const found: { owner: number; set: number }[] = []
  nodes.eachUse(member, set => {
    if (nodes.kind(set) === SET) nodes.eachUse(set, owner => found.push({ owner, set }))
  })
  return found
}
