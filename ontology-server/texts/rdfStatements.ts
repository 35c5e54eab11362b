import { type AxiomTable, kindOf, nodeKinds } from "../owl/AxiomTable.ts"
import { type AxiomOf, type Iri, isOwlAxiom } from "../owl/axioms.ts"
import { Ontology } from "../owl/Ontology.ts"
import { rdfOfAxiom } from "../owl/rdf/rdfOfAxiom.ts"
import { type RdfResource, rdfResources } from "../owl/rdf/rdfResources.ts"
import { owl, rdf, swrl } from "../owl/vocabulary.ts"
import type { TextRange } from "./comments.ts"
import type { RdfStatement } from "./planRdf.ts"
import type { TextBlock, TextDifference } from "./TextBlock.ts"
import type { TurtleIndex } from "./TurtleIndex.ts"

/**
 * RDF tells an axiom with annotations in two places: by its own statement, for which the number without annotations stands
 * here, and by a node that annotates it. So a statement stays while any variant of its axiom does.
 */
export interface RdfDifference {
  readonly gone: ReadonlySet<number>
  readonly needed: readonly number[]
}

export function rdfDifference(ontology: Ontology, { surplus, missing }: TextDifference): RdfDifference {
  const { table } = ontology
  const gone = new Set<number>()
  for (const axiom of surplus) {
    const bare = table.bare(axiom)
    if (!ontology.isStated(axiom) && (axiom !== bare || isNode(ontology, bare))) gone.add(axiom)
    if (!ontology.states(bare)) gone.add(bare)
  }
  const needed = missing.flatMap(axiom => {
    const bare = table.bare(axiom)
    return bare === axiom || isNode(ontology, bare) ? [axiom] : [bare, axiom]
  })
  return { gone, needed }
}

/** Whether RDF has no statement for an axiom, only a node of its own. */
function isNode(ontology: Ontology, bare: number): boolean {
  const axiom = ontology.read(bare)
  return (isOwlAxiom(axiom) || axiom.type === "Triple") && !Array.isArray(rdfOfAxiom(axiom))
}

const notes: ReadonlySet<unknown> = new Set([
  owl("Axiom"),
  owl("Annotation"),
  owl("AllDisjointClasses"),
  owl("AllDisjointProperties"),
  owl("AllDifferent"),
  owl("NegativePropertyAssertion"),
  swrl("Imp"),
])

/** What tells an axiom by a node of its own, and not by a statement about something. */
export function isNote({ properties: [first] }: RdfResource): boolean {
  return first?.[0] === rdf("type") && notes.has(first[1])
}

const ONTOLOGY_IRI = kindOf("OntologyIri")
const ONTOLOGY_ANNOTATION = kindOf("OntologyAnnotation")
const headerKinds: ReadonlySet<number> = new Set(
  (["OntologyIri", "VersionIri", "Import"] as const).map(kindOf).concat(ONTOLOGY_ANNOTATION),
)

export function isOfHeader({ table }: Ontology, axiom: number): boolean {
  return headerKinds.has(table.nodes.kind(table.bare(axiom)))
}

/** Without looking through a large ontology that has none. */
export function headerOf(ontology: Ontology): AxiomOf<"OntologyIri"> | undefined {
  const count = ontology.count("OntologyIri")
  if (count === 0) return undefined
  let header = headers.get(ontology.table)
  if (header === undefined || count > 1 || !ontology.isStated(header)) {
    header = ontology.nodes("OntologyIri").next().value as number
    headers.set(ontology.table, header)
  }
  return ontology.read(header)
}

/** By its number, which drafts share: looking for one takes long among millions of axioms. */
const headers = new WeakMap<AxiomTable, number>()

/**
 * The numbers of what a text says about names, some of it about nameless nodes. The header is always read: it is no entity.
 */
export function findAbout(
  index: Pick<TurtleIndex, "about" | "namelessWith" | "withNodes">,
  names: ReadonlySet<Iri>,
  ontology: Ontology,
): number[] {
  const header = headerOf(ontology)
  const subjects = index.about(header ? new Set([...names, header.iri]) : names)
  const nameless = index.namelessWith(header ? names : new Set([...names, owl("Ontology")]))
  return index.withNodes([...subjects, ...nameless])
}

/** The same and the nameless nodes from which a way leads to them: some programs give a statement to each node of an axiom. */
export function withLeading(
  index: Pick<TurtleIndex, "subjectOf" | "leadingTo" | "withNodes">,
  found: readonly number[],
): readonly number[] {
  const all = new Set(found)
  // It grows while it is gone through.
  for (const each of all) {
    const subject = index.subjectOf(each)
    if (subject.startsWith("_:")) for (const other of index.leadingTo(subject)) all.add(other)
  }
  return all.size > found.length ? index.withNodes([...all]) : found
}

/** A statement whose pieces stand at these places, unless it goes as a whole. */
export function blockOf(
  { start, end, iri, pieces }: RdfStatement & TextRange,
  places: readonly TextRange[],
): TextBlock {
  const ranges = iri === "" ? [{ start, end }] : places
  return {
    start,
    end,
    subject: iri,
    pieces: ranges.map((range, index) => ({
      start: range.start,
      end: range.end,
      axioms: pieces[index]!.told,
    })),
  }
}

/** Whether some statements tell all that has to go. */
export function tellAll(statements: readonly RdfStatement[], { gone }: RdfDifference): boolean {
  const told = new Set(statements.flatMap(({ pieces }) => pieces.flatMap(piece => piece.told)))
  return [...gone].every(axiom => told.has(axiom))
}

/** What an ontology was called, "" without a name, and what it is called now; undefined when that is the same. */
export function renamedHeader(
  { table }: Ontology,
  { surplus, missing }: TextDifference,
): { readonly from: Iri; readonly to: Iri } | undefined {
  const nameIn = (axioms: readonly number[]) => {
    const found = axioms.find(axiom => table.nodes.kind(axiom) === ONTOLOGY_IRI)
    return found === undefined ? "" : table.nameAt(table.nodes.operand(found, 0))
  }
  const to = nameIn(missing)
  return to === "" ? undefined : { from: nameIn(surplus), to }
}

/** The RDF for what a text lacks, by subject. */
export function resourcesFor(ontology: Ontology, needed: Iterable<number>, nested: boolean): RdfResource[] {
  const { table } = ontology
  const statements = Ontology.of()
  const annotated = Ontology.of()
  const needsHeader = new Set<number>()
  for (const axiom of needed) {
    const isAnnotated = table.nodes.kind(axiom) === nodeKinds.ANNOTATED
    const kind = table.nodes.kind(table.bare(axiom))
    if (headerKinds.has(kind)) needsHeader.add(kind)
    ;(isAnnotated ? annotated : statements).add(ontology.read(axiom))
  }
  // The header is about the ontology's name, and says what it is only when that is missing.
  const isNamed = needsHeader.has(kindOf("OntologyIri"))
  const header = headerOf(ontology)
  if (needsHeader.size > 0 && header) {
    statements.add(header)
    annotated.add(header)
  }
  return [
    ...[...rdfResources(statements, { nested })].flatMap(resource =>
      withoutType(resource, isNamed, header?.iri),
    ),
    ...[...rdfResources(annotated, { nested })].filter(isNote),
  ]
}

function withoutType(
  { name, properties }: RdfResource,
  isNamed: boolean,
  header: Iri | undefined,
): RdfResource[] {
  if (isNamed || name !== header) return [{ name, properties }]
  const others = properties.filter(
    ([predicate, value]) => predicate !== rdf("type") || value !== owl("Ontology"),
  )
  return others.length > 0 ? [{ name, properties: others }] : []
}
