import { type AxiomTable, kindCount, kindOf, nodeKinds } from "./AxiomTable.ts"
import {
  type AxiomOf,
  type AxiomType,
  axiomFields,
  type EntityKind,
  type Iri,
  type OwlAxiom,
  type TripleStatement,
} from "./axioms.ts"
import { boundaries, type Ontology } from "./Ontology.ts"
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

/** By the number of the axiom's type. */
const places: (Place | undefined)[] = Array.from({ length: kindCount })
Object.entries(subjectFields).forEach(([type, subject], rank) => {
  const fields = axiomFields[type as AxiomType].map(([name]) => name)
  places[kindOf(type)] = {
    rank,
    field: subject === undefined ? -1 : fields.indexOf(subject),
    property: subject === "subject" ? fields.indexOf("property") : -1,
    general: type.startsWith("Disjoint") || type.startsWith("Different"),
  }
})

/** Axioms of one type and with one property. */
interface Group {
  readonly place: Place
  readonly property: number
  /** The one that came last. */
  last: number
}

/**
 * All but the header of an ontology: entities by kind and IRI, so that a text changes only where the ontology did.
 * The names of `more` get a block even when nothing is said about them, and count as what is declared there.
 */
export function entityBlocks(
  ontology: Ontology,
  more: ReadonlyMap<Iri, readonly { readonly kind: EntityKind }[]> = new Map(),
): EntityBlock[] {
  const { table } = ontology
  const { nodes } = table
  const names: number[] = []
  const general: number[] = []
  /** The first axiom about each name, by its number, + 1. */
  const first = new Int32Array(table.nameCount)
  /** By number of an axiom: the one before it in its group, and then the next about the same name; + 1. */
  const links = new Int32Array(nodes.length)
  for (const { place, last } of groupsOf(ontology, links).reverse())
    for (let axiom = last, earlier = 0; axiom >= 0; axiom = earlier) {
      earlier = links[axiom]! - 1
      const subject = subjectOf(ontology, table.bare(axiom), place)
      if (subject < 0) general.push(axiom)
      else {
        const name = table.nameNumber(subject)
        if (first[name] === 0) names.push(subject)
        links[axiom] = first[name]!
        first[name] = axiom + 1
      }
    }
  for (const name of more.keys()) {
    const node = table.findName(name)
    if (first[table.nameNumber(node)] === 0) names.push(node)
  }

  const read = (axiom: number) => table.read(axiom) as OwlAxiom | TripleStatement
  const readerOf = (name: number) => () => {
    const axioms: (OwlAxiom | TripleStatement)[] = []
    for (let axiom = first[table.nameNumber(name)]! - 1; axiom >= 0; axiom = links[axiom]! - 1)
      axioms.push(read(axiom))
    return axioms
  }
  const blocks = names.map(node => {
    const name = table.nameAt(node)
    const isKind = (each: EntityKind) =>
      ontology.isUsedAs(node, each) || more.get(name)?.some(({ kind }) => kind === each)
    const kind = boundaries.has(name) ? undefined : kindOrder.find(isKind)
    return {
      name,
      ...(kind && { kind }),
      order: name.startsWith("_:") ? kindOrder.length + 1 : kind ? kindOrder.indexOf(kind) : kindOrder.length,
      axioms: readerOf(node),
    }
  })
  blocks.sort((one, other) => one.order - other.order || compare(one.name, other.name))
  // Without a name to go by, these keep the order in which they came.
  return [...blocks, ...general.reverse().map(axiom => ({ name: "", axioms: () => [read(axiom)] }))]
}

/** What is said about the ontology itself, ordered like that about an entity: a new value stands where the old one did. */
export function headerAnnotations(ontology: Ontology): AxiomOf<"OntologyAnnotation">[] {
  const rank = (property: Iri) => (property === rdfs("label") ? "" : property)
  return [...ontology.axioms("OntologyAnnotation")].sort((one, other) =>
    compare(rank(one.property), rank(other.property)),
  )
}

/** By type, then by property: labels first, then by IRI. Each axiom gets a link to the one before it in its group. */
function groupsOf(ontology: Ontology, links: Int32Array): Group[] {
  const { table } = ontology
  const { nodes } = table
  const groups = new Map<number, Group>()
  for (const node of ontology.nodes()) {
    const bare = table.bare(node)
    const place = places[nodes.kind(bare)]
    if (!place || saysNothing(table, bare)) continue
    const property = place.property < 0 ? -1 : nodes.operand(bare, place.property)
    const key = (property + 1) * places.length + place.rank
    const group = groups.get(key)
    if (group) {
      links[node] = group.last + 1
      group.last = node
    } else groups.set(key, { place, property, last: node })
  }
  const label = table.findName(rdfs("label"))
  const sorted = [...groups.values()].map(group => ({
    ...group,
    iri: group.property < 0 || group.property === label ? "" : JSON.stringify(table.read(group.property)),
  }))
  return sorted.sort((one, other) => one.place.rank - other.place.rank || compare(one.iri, other.iri))
}

const HAS_KEY = kindOf("HasKey")
/** They say that their members are the same or differ. */
const relating: ReadonlySet<number> = new Set(
  (
    "EquivalentClasses DisjointClasses EquivalentObjectProperties DisjointObjectProperties EquivalentDataProperties " +
    "DisjointDataProperties SameIndividual DifferentIndividuals"
  )
    .split(" ")
    .map(kindOf),
)

/** That a thing is the same as or differs from no other, or a key of nothing: many programs refuse a text with that. */
export function saysNothing({ nodes }: AxiomTable, axiom: number): boolean {
  const kind = nodes.kind(axiom)
  if (kind === HAS_KEY) return nodes.size(nodes.operand(axiom, 1)) + nodes.size(nodes.operand(axiom, 2)) === 0
  return relating.has(kind) && nodes.size(nodes.operand(axiom, 0)) < 2
}

/** The same for axioms of one kind about one thing and with one property. */
export function topicOf(ontology: Ontology, axiom: number): string {
  const { nodes } = ontology.table
  const bare = ontology.table.bare(axiom)
  const kind = nodes.kind(bare)
  const place = places[kind]
  const property = place && place.property >= 0 ? nodes.operand(bare, place.property) : -1
  return [kind, subjectIn(ontology, axiom), property].join()
}

/** The number of the name that an axiom is about; -1 when it is about none, or about several alike. */
export function subjectIn(ontology: Ontology, axiom: number): number {
  const bare = ontology.table.bare(axiom)
  const place = places[ontology.table.nodes.kind(bare)]
  return place ? subjectOf(ontology, bare, place) : -1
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

/** The names that an axiom is about, several where it says the same of each; none for a rule or an expression. */
export function subjectsOf({ nodes }: AxiomTable, axiom: number): readonly number[] {
  const place = places[nodes.kind(axiom)]
  if (!place || place.field < 0) return []
  const subject = nodes.operand(axiom, place.field)
  if (nodes.kind(subject) === nodeKinds.NAME) return [subject]
  if (nodes.kind(subject) !== nodeKinds.SET) return []
  const members = Array.from({ length: nodes.size(subject) }, (_, index) => nodes.operand(subject, index))
  return members.filter(member => nodes.kind(member) === nodeKinds.NAME)
}

/** Whether an axiom of this kind is about what stands in this field. */
export function isSubjectAt(kind: number, field: number): boolean {
  return places[kind]?.field === field
}

export function compare(one: string, other: string): number {
  return one < other ? -1 : one > other ? 1 : 0
}
