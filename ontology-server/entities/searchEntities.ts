import { kindOf, nodeKinds } from "../owl/AxiomTable.ts"
import type { EntityKind, Iri } from "../owl/axioms.ts"
import { isStandardIri, owl, rdfs } from "../owl/vocabulary.ts"
import { EntityIndex, localName } from "../store/EntityIndex.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { ClassTree, type Scope } from "./ClassTree.ts"
import type { Range } from "./findRanges.ts"

export const searchTypes = {
  CLASS: "Class",
  OBJECT_PROPERTY: "ObjectProperty",
  DATA_PROPERTY: "DataProperty",
  ANNOTATION_PROPERTY: "AnnotationProperty",
  DATATYPE: "Datatype",
  INDIVIDUAL: "NamedIndividual",
} as const satisfies Record<string, EntityKind>

export type SearchType = keyof typeof searchTypes

/** Finds the places of the query in many texts at once. */
export type TextMatcher = (texts: readonly string[]) => Promise<readonly (readonly Range[])[]>

export interface SearchOptions {
  readonly types: readonly SearchType[]
  /** The most hits of each type. */
  readonly limit: number
  readonly scope: Scope
  readonly inAnnotations: boolean
  readonly inIris: boolean
  /** Also finds entities by the namespace of their IRIs, which many share. */
  readonly inNamespaces: boolean
  readonly hideDeprecated: boolean
  readonly hideBuiltins: boolean
}

export interface SearchMatch {
  readonly kind: "label" | "iri" | "annotation"
  readonly property?: Iri
  readonly propertyLabel?: string
  readonly value: string
  readonly ranges: readonly Range[]
}

export interface SearchHit {
  readonly id: Iri
  readonly label: string
  readonly matches: readonly SearchMatch[]
}

export interface SearchResult {
  readonly groups: Partial<Record<SearchType, SearchHit[]>>
  /** Some type has more hits than were asked for. */
  readonly truncated: boolean
  readonly classAncestors: readonly { readonly id: Iri; readonly depth: number }[]
}

interface Candidate {
  readonly index: EntityIndex
  readonly name: number
  readonly label: string
}

const ANNOTATION = kindOf("AnnotationAssertion")

export async function searchEntities(
  open: OpenOntology,
  match: TextMatcher,
  options: SearchOptions,
): Promise<SearchResult> {
  const imports = options.scope === "closure" ? open.imports : []
  const indexes = [open.entities, ...imports.map(({ ontology }) => EntityIndex.of(ontology))]
  const groups: SearchResult["groups"] = {}
  let truncated = false
  for (const type of options.types) {
    const candidates = candidatesOf(indexes, searchTypes[type], options)
    const found = await find(open, candidates, match, options)
    if (found.length > options.limit) truncated = true
    groups[type] = found.slice(0, options.limit)
  }
  const classes = (groups.CLASS ?? []).map(({ id }) => id)
  return {
    groups,
    truncated,
    classAncestors: ancestorsWithDepth(new ClassTree(open, options.scope), classes),
  }
}

/** In the order of their labels. */
function candidatesOf(
  indexes: readonly EntityIndex[],
  kind: EntityKind,
  options: SearchOptions,
): Candidate[] {
  const deprecated = new Set(options.hideDeprecated ? indexes.flatMap(deprecatedIn) : [])
  const isHidden = (iri: Iri) => deprecated.has(iri) || (options.hideBuiltins && isStandardIri(iri))
  const mayHide = options.hideBuiltins || deprecated.size > 0
  const [own, ...imported] = indexes.map(index =>
    index
      .entities(kind)
      .filter(name => !mayHide || !isHidden(index.iriOf(name)))
      .map(name => ({ index, name, label: index.labelOf(name) })),
  )
  if (imported.length === 0) return own!
  const byIri = new Map<Iri, Candidate>()
  for (const candidate of [own!, ...imported].flat()) {
    const iri = candidate.index.iriOf(candidate.name)
    if (!byIri.has(iri)) byIri.set(iri, candidate)
  }
  const key = ({ index, name }: Candidate) => index.keyOf(name)
  return [...byIri.values()].sort((one, other) =>
    key(one) < key(other) ? -1 : key(one) > key(other) ? 1 : 0,
  )
}

function deprecatedIn({ ontology }: EntityIndex): Iri[] {
  return ontology
    .find("AnnotationAssertion", "property", owl("deprecated"))
    .filter(({ value }) => typeof value !== "string" && (value.value === "true" || value.value === "1"))
    .map(({ subject }) => subject)
}

/** Whole label, beginning of the label, inside the label, IRI, annotation; one hit more than the limit tells of others. */
async function find(
  open: OpenOntology,
  candidates: readonly Candidate[],
  match: TextMatcher,
  options: SearchOptions,
): Promise<SearchHit[]> {
  const ranked: Candidate[][] = [[], [], [], [], []]
  const labelRanges = await match(candidates.map(({ label }) => label))
  const others: Candidate[] = []
  candidates.forEach((candidate, place) => {
    const [first] = labelRanges[place]!
    if (!first) others.push(candidate)
    else if (first[0] > 0) ranked[2]!.push(candidate)
    else ranked[first[1] === candidate.label.length ? 0 : 1]!.push(candidate)
  })
  const isEnough = () => ranked.flat().length > options.limit
  if (options.inIris && !isEnough()) {
    const iris = others.map(({ index, name }) => index.iriOf(name))
    const ranges = await match(iris)
    ranked[3] = others.filter((_, place) => iriRanges(iris[place]!, ranges[place]!, options).length > 0)
  }
  if (options.inAnnotations && !isEnough()) {
    const byIri = new Set(ranked[3])
    const rest = others.filter(candidate => !byIri.has(candidate))
    const values = rest.flatMap(candidate =>
      annotationsOf(candidate).map(({ value }) => ({ candidate, value })),
    )
    const ranges = await match(values.map(({ value }) => value))
    ranked[4] = [
      ...new Set(values.filter((_, place) => ranges[place]!.length > 0).map(({ candidate }) => candidate)),
    ]
  }
  return Promise.all(
    ranked
      .flat()
      .slice(0, options.limit + 1)
      .map(candidate => hitOf(open, candidate, match, options)),
  )
}

async function hitOf(
  open: OpenOntology,
  candidate: Candidate,
  match: TextMatcher,
  options: SearchOptions,
): Promise<SearchHit> {
  const { index, name, label } = candidate
  const id = index.iriOf(name)
  const annotations = options.inAnnotations ? annotationsOf(candidate) : []
  const [labelRanges = [], ownIriRanges = [], ...annotationRanges] = await match([
    label,
    id,
    ...annotations.map(({ value }) => value),
  ])
  const matches: SearchMatch[] = [
    { kind: "label", value: label, ranges: labelRanges },
    { kind: "iri", value: id, ranges: options.inIris ? iriRanges(id, ownIriRanges, options) : [] },
    ...annotations.map(({ property, value }, place) => ({
      kind: "annotation" as const,
      property,
      propertyLabel: open.names.label(property),
      value,
      ranges: annotationRanges[place]!,
    })),
  ]
  return { id, label, matches: matches.filter(({ ranges }) => ranges.length > 0) }
}

function iriRanges(iri: Iri, ranges: readonly Range[], { inNamespaces }: SearchOptions): readonly Range[] {
  const start = iri.length - localName(iri).length
  return inNamespaces ? ranges : ranges.filter(([, end]) => end > start)
}

/** Texts said about an entity, without the label that is shown. */
function annotationsOf({ index, name, label }: Candidate): { property: Iri; value: string }[] {
  const { ontology } = index
  const { nodes } = ontology.table
  const found: { property: Iri; value: string }[] = []
  nodes.eachUse(name, (owner, place) => {
    if (place !== 1 || nodes.kind(owner) !== ANNOTATION) return
    const value = nodes.operand(owner, 2)
    if (nodes.kind(value) === nodeKinds.NAME || !ontology.states(owner)) return
    const property = index.iriOf(nodes.operand(owner, 0))
    const text = ontology.table.textAt(value)
    if (property !== rdfs("label") || text !== label) found.push({ property, value: text })
  })
  return found.reverse()
}

/** Every class above these; the depth is the shortest way from the top, where the top level has 1. */
function ancestorsWithDepth(tree: ClassTree, classes: readonly Iri[]): { id: Iri; depth: number }[] {
  const children = new Map<Iri, Iri[]>()
  const seen = new Set(classes)
  const ancestors = new Set<Iri>()
  for (const iri of seen)
    for (const parent of tree.superclasses(iri)) {
      children.set(parent, [...(children.get(parent) ?? []), iri])
      seen.add(parent)
      ancestors.add(parent)
    }
  const depths = new Map([...seen].filter(iri => tree.isTopLevel(iri)).map(iri => [iri, 1]))
  for (const [iri, depth] of depths)
    for (const child of children.get(iri) ?? []) if (!depths.has(child)) depths.set(child, depth + 1)
  return [...depths].filter(([iri]) => ancestors.has(iri)).map(([id, depth]) => ({ id, depth }))
}
