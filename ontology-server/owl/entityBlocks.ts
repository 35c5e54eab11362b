import { kindOf, nodeKinds } from "./AxiomTable.ts"
import {
  type AxiomType,
  axiomFields,
  type EntityKind,
  type Iri,
  type OwlAxiom,
  type TripleStatement,
} from "./axioms.ts"
import type { Ontology } from "./Ontology.ts"
import { rdfs } from "./vocabulary.ts"

/** All that an ontology says about one name, in the order in which texts tell it. */
export interface EntityBlock {
  /** Empty for an axiom that is about no single name. Those come last, one to a block. */
  readonly name: Iri
  readonly kind?: EntityKind
  /** Made on each call. */
  axioms(): (OwlAxiom | TripleStatement)[]
}

const kindOrder: readonly EntityKind[] = [
  "AnnotationProperty",
  "Datatype",
  "ObjectProperty",
  "DataProperty",
  "Class",
  "NamedIndividual",
]

/** The order of axioms in a block, and which field names what they are about (in a list: its first name). */
const subjectFields: Record<(OwlAxiom | TripleStatement)["type"], string | undefined> = {
  Declaration: "entity",
  ClassAssertion: "individual",
  FunctionalObjectProperty: "property",
  InverseFunctionalObjectProperty: "property",
  TransitiveObjectProperty: "property",
  SymmetricObjectProperty: "property",
  AsymmetricObjectProperty: "property",
  ReflexiveObjectProperty: "property",
  IrreflexiveObjectProperty: "property",
  FunctionalDataProperty: "property",
  AnnotationAssertion: "subject",
  DatatypeDefinition: "datatype",
  EquivalentClasses: "classes",
  EquivalentObjectProperties: "properties",
  EquivalentDataProperties: "properties",
  SubClassOf: "subClass",
  SubObjectPropertyOf: "subProperty",
  SubDataPropertyOf: "subProperty",
  SubAnnotationPropertyOf: "subProperty",
  SubPropertyChainOf: "superProperty",
  InverseObjectProperties: "properties",
  ObjectPropertyDomain: "property",
  DataPropertyDomain: "property",
  AnnotationPropertyDomain: "property",
  ObjectPropertyRange: "property",
  DataPropertyRange: "property",
  AnnotationPropertyRange: "property",
  DisjointUnion: "class",
  DisjointClasses: "classes",
  DisjointObjectProperties: "properties",
  DisjointDataProperties: "properties",
  HasKey: "class",
  SameIndividual: "individuals",
  DifferentIndividuals: "individuals",
  ObjectPropertyAssertion: "subject",
  DataPropertyAssertion: "subject",
  NegativeObjectPropertyAssertion: "subject",
  NegativeDataPropertyAssertion: "subject",
  Rule: undefined,
  Triple: "subject",
}

interface Place {
  readonly rank: number
  readonly field: number
  /** The field by which axioms of one type are ordered within a block. */
  readonly property: number
  /** An axiom of more than two members is about all of them. */
  readonly general: boolean
}

const places = new Map<number, Place>()
for (const [type, subject] of Object.entries(subjectFields)) {
  const fields = axiomFields[type as AxiomType].map(([name]) => name)
  places.set(kindOf(type), {
    rank: places.size,
    field: subject === undefined ? -1 : fields.indexOf(subject),
    property: subject === "subject" ? fields.indexOf("property") : -1,
    general: type.startsWith("Disjoint") || type.startsWith("Different"),
  })
}

/** All but the header of an ontology: entities by kind and IRI, so that a text changes only where the ontology did. */
export function entityBlocks(ontology: Ontology): EntityBlock[] {
  const { table } = ontology
  const { nodes } = table
  const blocks = new Map<number, number[]>()
  const general: number[] = []
  const properties = new Set<number>()
  for (const node of ontology.nodes()) {
    const bare = table.bare(node)
    const place = places.get(nodes.kind(bare))
    if (!place) continue
    if (place.property >= 0) properties.add(nodes.operand(bare, place.property))
    const subject = subjectOf(ontology, bare, place)
    const block = blocks.get(subject)
    if (subject < 0) general.push(node)
    else if (block) block.push(node)
    else blocks.set(subject, [node])
  }

  const propertyRanks = rankOf(ontology, properties)
  /** By type, then by property. */
  const orderOf = (node: number): number => {
    const bare = table.bare(node)
    const { rank, property } = places.get(nodes.kind(bare))!
    const propertyRank = property < 0 ? 0 : propertyRanks.get(nodes.operand(bare, property))!
    return rank * (properties.size + 1) + propertyRank
  }
  const inOrder = (axioms: readonly number[]): (OwlAxiom | TripleStatement)[] =>
    axioms
      .map(node => ({ node, bare: table.bare(node), order: orderOf(node) }))
      .sort((one, other) => one.order - other.order || one.bare - other.bare || one.node - other.node)
      .map(({ node }) => table.read(node) as OwlAxiom | TripleStatement)

  const sorted = [...blocks].map(([subject, axioms]) => {
    const name = table.nameAt(subject)
    const kinds = ontology.kindsOf(name)
    const kind = kindOrder.find(known => kinds.includes(known))
    const order = name.startsWith("_:")
      ? kindOrder.length + 1
      : kind
        ? kindOrder.indexOf(kind)
        : kindOrder.length
    return { name, kind, order, axioms }
  })
  sorted.sort((one, other) => one.order - other.order || compare(one.name, other.name))
  return [
    ...sorted.map(({ name, kind, axioms }) => ({
      name,
      ...(kind && { kind }),
      axioms: () => inOrder(axioms),
    })),
    // Without a name to go by, these keep the order in which they came.
    ...inOrder(general).map(axiom => ({ name: "", axioms: () => [axiom] })),
  ]
}

/** The name that an axiom is about; -1 when it is about none, or about several alike. */
function subjectOf({ table: { nodes } }: Ontology, axiom: number, { field, general }: Place): number {
  if (field < 0) return -1
  const subject = nodes.operand(axiom, field)
  if (nodes.kind(subject) === nodeKinds.NAME) return subject
  if (nodes.kind(subject) !== nodeKinds.SET || (general && nodes.size(subject) > 2)) return -1
  for (let index = 0; index < nodes.size(subject); index++)
    if (nodes.kind(nodes.operand(subject, index)) === nodeKinds.NAME) return nodes.operand(subject, index)
  return -1
}

/** Labels first, then by IRI. */
function rankOf({ table }: Ontology, properties: ReadonlySet<number>): Map<number, number> {
  const label = table.findName(rdfs("label"))
  const sorted = [...properties].map(property => ({
    property,
    iri: property === label ? "" : JSON.stringify(table.read(property)),
  }))
  sorted.sort((one, other) => compare(one.iri, other.iri))
  return new Map(sorted.map(({ property }, rank) => [property, rank]))
}

export function compare(one: string, other: string): number {
  return one < other ? -1 : one > other ? 1 : 0
}
