import { itemOf } from "../comparing/itemOf.ts"
import { kindOf, nodeKinds, UNKNOWN } from "../owl/AxiomTable.ts"
import { type AxiomType, axiomFields, type EntityKind, type Iri } from "../owl/axioms.ts"
import { isSubjectAt, subjectsOf } from "../owl/entityBlocks.ts"
import { entityKinds, type Ontology } from "../owl/Ontology.ts"
import { isStandardIri } from "../owl/vocabulary.ts"
import type { Steps } from "../timeSlices.ts"

/** An IRI can name a class and an individual at once; a property is only of one kind. */
type Sort = "Class" | "Property" | "Datatype" | "Individual"

const sortOfKind: Readonly<Record<EntityKind, Sort>> = {
  Class: "Class",
  ObjectProperty: "Property",
  DataProperty: "Property",
  AnnotationProperty: "Property",
  Datatype: "Datatype",
  NamedIndividual: "Individual",
}

/** As what an axiom speaks of its subject; annotations speak of whatever has the name. */
function sortOfType(type: AxiomType): Sort | undefined {
  if (type === "AnnotationAssertion") return undefined
  if (/Assertion$|Individual/.test(type)) return "Individual"
  if (type === "DatatypeDefinition") return "Datatype"
  if (/Propert/.test(type)) return "Property"
  return /Class|DisjointUnion|HasKey/.test(type) ? "Class" : undefined
}

const sorts = new Map(
  Object.keys(axiomFields).map(type => [kindOf(type), sortOfType(type as AxiomType)] as const),
)
const DECLARATION = kindOf("Declaration")
const ANNOTATION_ASSERTION = kindOf("AnnotationAssertion")

const axiomsAtOnce = 100

/** An entity about which two ontologies say something, with the numbers of these axioms in each one's table. */
export interface SharedEntity {
  readonly iri: Iri
  /** In the source. */
  readonly kind: EntityKind
  readonly source: readonly number[]
  readonly target: readonly number[]
  readonly isSame: boolean
  /** But for annotations. */
  readonly isSameLogic: boolean
}

/** What two ontologies have in common. `known` gives the target's number for an axiom of the source. */
export interface Overlap {
  readonly known: Int32Array
  readonly entities: readonly SharedEntity[]
  /** They say the same, but for what each says of itself. */
  readonly isSame: boolean
}

/** An ontology keeps its own, whatever is merged into it. */
const ownTypes = ["Prefix", "OntologyIri", "VersionIri", "OntologyAnnotation"] as const

/**
 * The entities that both ontologies describe. One that is only declared, or only named, in either of them has nothing that the other one's
 * description could stand against.
 */
export function* findOverlap(source: Ontology, target: Ontology): Steps<Overlap> {
  const known = target.table.numbersOf(source.table)
  const isKnown = (axiom: number) => known[axiom]! >= 0 && target.isStated(known[axiom]!)
  const isKnownBare = (axiom: number) => {
    const bare = known[source.table.bare(axiom)]!
    return bare >= 0 && target.states(bare)
  }
  const described = yield* describedIn(source, source.nodes())
  const names = [...described.values()].filter(({ isDescribed }) => isDescribed).map(({ iri }) => iri)
  const ofTarget = yield* describedIn(target, yield* axiomsAbout(target, new Set(names)))
  const entities: SharedEntity[] = []
  for (const [key, entity] of described) {
    const theirs = ofTarget.get(key)
    if (!entity.isDescribed || !theirs?.isDescribed) continue
    const { iri, sort, axioms } = entity
    const isSame = axioms.length === theirs.axioms.length && axioms.every(isKnown)
    const kind = source.kindsOf(iri).find(each => sortOfKind[each] === sort)
    const logic = [
      axioms.filter(axiom => isLogical(source, axiom)),
      theirs.axioms.filter(axiom => isLogical(target, axiom)),
    ]
    const isSameLogic = isSame || (logic[0]!.length === logic[1]!.length && logic[0]!.every(isKnownBare))
    if (kind) entities.push({ iri, kind, source: axioms, target: theirs.axioms, isSame, isSameLogic })
  }
  return { known, entities, isSame: saysTheSame(source, target, isKnown) }
}

function saysTheSame(source: Ontology, target: Ontology, isKnown: (axiom: number) => boolean): boolean {
  const countOwn = (ontology: Ontology) => ownTypes.reduce((count, type) => count + ontology.count(type), 0)
  const own = new Set(ownTypes.map(kindOf))
  if (source.size - countOwn(source) !== target.size - countOwn(target)) return false
  for (const axiom of source.nodes())
    if (!isKnown(axiom) && !own.has(source.table.nodes.kind(source.table.bare(axiom)))) return false
  return true
}

function isLogical({ table }: Ontology, axiom: number): boolean {
  const type = table.nodes.kind(table.bare(axiom))
  return type !== ANNOTATION_ASSERTION && type !== DECLARATION
}

interface Described {
  readonly iri: Iri
  readonly sort: Sort
  readonly axioms: number[]
  isDescribed: boolean
}

function countUses(ontology: Ontology, names: Iterable<Iri>): number {
  let uses = 0
  for (const name of names) for (const kind of entityKinds) uses += ontology.countUses(name, kind)
  return uses
}

/** The axioms about some entities, in order; all when looking for them would take longer. */
function* axiomsAbout(ontology: Ontology, names: ReadonlySet<Iri>): Steps<Iterable<number>> {
  if (countUses(ontology, names) > ontology.size) return ontology.nodes()
  const { nodes } = ontology.table
  const found = new Set<number>()
  const look = (part: number) =>
    nodes.eachUse(part, (owner, field) => {
      const kind = nodes.kind(owner)
      const isAnnotated = kind === nodeKinds.ANNOTATED && field === 0
      if (isAnnotated || isSubjectAt(kind, field)) {
        if (ontology.isStated(owner)) found.add(owner)
        if (!isAnnotated) look(owner)
      } else if (kind === nodeKinds.SET) look(owner)
    })
  for (const name of names) {
    const node = ontology.table.findName(name)
    if (node !== UNKNOWN) look(node)
    yield
  }
  return [...found].sort(ontology.order.compare)
}

/** By sort and IRI, those about whom some of the axioms are. */
function* describedIn(ontology: Ontology, axioms: Iterable<number>): Steps<ReadonlyMap<string, Described>> {
  const { table } = ontology
  /** By the number of the name, for each sort; the main one is that of which annotations speak. */
  const byName = new Map<number, { readonly main: Sort; readonly found: Map<Sort, Described> } | undefined>()
  const entryOf = (name: number) => {
    if (byName.has(name)) return byName.get(name)
    const iri = table.nameAt(name)
    const [kind] = isStandardIri(iri) || iri.startsWith("_:") ? [] : ontology.kindsOf(iri)
    const entry = kind && { main: sortOfKind[kind], found: new Map<Sort, Described>() }
    byName.set(name, entry)
    return entry
  }
  const described = new Map<string, Described>()
  for (const axiom of axioms) {
    if (axiom % axiomsAtOnce === 0) yield
    const bare = table.bare(axiom)
    const subjects = subjectsOf(table, bare)
    const name = subjects.length > 1 ? table.findName(itemOf(table, axiom)) : subjects[0]
    const entry = name === undefined || name < 0 ? undefined : entryOf(name)
    if (!entry) continue
    const type = table.nodes.kind(bare)
    const isDeclaration = type === DECLARATION
    const sort = isDeclaration
      ? sortOfKind[table.textAt(bare) as EntityKind]
      : (sorts.get(type) ?? entry.main)
    let entity = entry.found.get(sort)
    if (!entity) {
      const iri = table.nameAt(name!)
      entity = { iri, sort, axioms: [], isDescribed: false }
      entry.found.set(sort, entity)
      described.set(`${sort} ${iri}`, entity)
    }
    entity.axioms.push(axiom)
    entity.isDescribed ||= !isDeclaration || table.nodes.kind(axiom) === nodeKinds.ANNOTATED
  }
  return described
}
