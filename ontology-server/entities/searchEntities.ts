import type { ClassNode } from "../../protocol/entities.ts"
import type {
  PlacedClass,
  SearchHit,
  SearchMatch,
  SearchResult,
  SearchType,
} from "../../protocol/routes/search.ts"
import { sortKeyOf } from "../../protocol/sortKeyOf.ts"
import { kindOf, nodeKinds } from "../owl/AxiomTable.ts"
import type { EntityKind, Iri } from "../owl/axioms.ts"
import { isStandardIri, owl, rdfs } from "../owl/vocabulary.ts"
import { EntityIndex, localName } from "../store/EntityIndex.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { timeSlices } from "../timeSlices.ts"
import { ClassTree, type Scope } from "./ClassTree.ts"
import { classNode } from "./classRecords.ts"
import type { Range } from "./findRanges.ts"
import type { TextQuery } from "./TextQuery.ts"

export const searchTypes: Readonly<Record<SearchType, EntityKind>> = {
  CLASS: "Class",
  OBJECT_PROPERTY: "ObjectProperty",
  DATA_PROPERTY: "DataProperty",
  ANNOTATION_PROPERTY: "AnnotationProperty",
  DATATYPE: "Datatype",
  INDIVIDUAL: "NamedIndividual",
}

export interface SearchOptions {
  readonly types: readonly SearchType[]
  /** The most hits of each type. */
  readonly limit: number
  readonly scope: Scope
  readonly inAnnotations: boolean
  readonly inIris: boolean
  /** Also finds entities by the namespace of their IRIs, which many share. */
  readonly inNamespaces: boolean
  /** An entity with this IRI is the only hit of its type. */
  readonly exactly?: Iri | undefined
  readonly hideDeprecated: boolean
  readonly hideBuiltins: boolean
  /** Adds the classes that lead from the root to those found. */
  readonly withWays: boolean
  /** The tree in which they stand; the asserted one unless another is shown. */
  readonly tree?: ShownTree | undefined
}

/** Tells where the classes of a tree stand. */
export interface ShownTree {
  isTopLevel(iri: Iri): boolean
  superclasses(iri: Iri): readonly Iri[]
  node(iri: Iri): ClassNode
}

interface Candidate {
  readonly index: EntityIndex
  readonly name: number
}

function iriOf({ index, name }: Candidate): Iri {
  return index.iriOf(name)
}

/**
 * Shows all entities of a kind in the order of their labels, with the label in lower case. There can be very many, so
 * only those that are met become records.
 */
type Candidates = (look: (index: EntityIndex, name: number, key: string) => void) => void

const ANNOTATION = kindOf("AnnotationAssertion")

export async function searchEntities(
  open: OpenOntology,
  query: TextQuery,
  options: SearchOptions,
): Promise<Omit<SearchResult, "warming">> {
  const imports = options.scope === "closure" ? open.imports : []
  const indexes = [open.entities, ...imports.map(({ ontology }) => EntityIndex.of(ontology))]
  const search = new EntitySearch(open, indexes, query, options)
  const groups: Partial<Record<SearchType, SearchHit[]>> = {}
  let truncated = false
  for (const type of options.types) {
    const kind = searchTypes[type]
    const found =
      (await search.findExactly(kind)) ?? (await search.find(candidatesOf(indexes, kind, options)))
    await search.giveWay()
    if (found.length > options.limit) truncated = true
    groups[type] = found.slice(0, options.limit)
  }
  const classes = new Set(groups.CLASS?.map(({ id }) => id))
  const tree = options.tree ?? assertedTree(open, options.scope)
  const depths = depthsAbove(tree, classes)
  const isAbove = new Set([...depths.keys()].flatMap(iri => tree.superclasses(iri)))
  return {
    groups,
    truncated,
    classAncestors: [...depths].flatMap(([id, depth]) => (isAbove.has(id) ? [{ id, depth }] : [])),
    classWays: options.withWays ? waysTo(tree, classes, depths) : undefined,
  }
}

function candidatesOf(indexes: readonly EntityIndex[], kind: EntityKind, options: SearchOptions): Candidates {
  const deprecated = new Set(options.hideDeprecated ? indexes.flatMap(deprecatedIn) : [])
  const isHidden = (iri: Iri) => deprecated.has(iri) || (options.hideBuiltins && isStandardIri(iri))
  const mayHide = options.hideBuiltins || deprecated.size > 0
  const eachOf = (index: EntityIndex): Candidates => {
    const names = index.entities(kind)
    const keys = index.entityKeys(kind)
    return look => {
      for (let place = 0; place < names.length; place++)
        if (!mayHide || !isHidden(index.iriOf(names[place]!))) look(index, names[place]!, keys[place]!)
    }
  }
  if (indexes.length === 1) return eachOf(indexes[0]!)
  const byIri = new Map<Iri, Candidate & { readonly key: string; readonly place: string }>()
  for (const each of indexes.map(eachOf))
    each((index, name, key) => {
      const iri = index.iriOf(name)
      if (!byIri.has(iri)) byIri.set(iri, { index, name, key, place: sortKeyOf(key) })
    })
  const inOrder = [...byIri.values()].sort((one, other) =>
    one.place < other.place ? -1 : one.place > other.place ? 1 : 0,
  )
  return look => {
    for (const { index, name, key } of inOrder) look(index, name, key)
  }
}

function allOf(
  candidates: Candidates,
  isWanted: (index: EntityIndex, name: number) => boolean = () => true,
): Candidate[] {
  const all: Candidate[] = []
  candidates((index, name) => isWanted(index, name) && all.push({ index, name }))
  return all
}

function deprecatedIn({ ontology }: EntityIndex): Iri[] {
  return ontology
    .find("AnnotationAssertion", "property", owl("deprecated"))
    .filter(({ value }) => typeof value !== "string" && (value.value === "true" || value.value === "1"))
    .map(({ subject }) => subject)
}

class EntitySearch {
  readonly #open: OpenOntology
  readonly #indexes: readonly EntityIndex[]
  readonly #query: TextQuery
  readonly #options: SearchOptions
  readonly #pause = timeSlices()
  /** By ontology and number of a text: not 0 when it may be met. */
  readonly #texts = new Map<EntityIndex, Uint8Array>()
  readonly #annotated = new Map<EntityIndex, ReadonlySet<number>>()

  constructor(open: OpenOntology, indexes: readonly EntityIndex[], query: TextQuery, options: SearchOptions) {
    this.#open = open
    this.#indexes = indexes
    this.#query = query
    this.#options = options
  }

  /** Each look at all texts or names of a large ontology takes a while: others come in between. */
  async giveWay(): Promise<void> {
    if (this.#pause.isDue) await this.#pause.take()
  }

  /**
   * First those whose label is met, then those whose IRI and then those of which an annotation is met. One hit more than
   * the limit tells that there are others.
   */
  async find(candidates: Candidates): Promise<SearchHit[]> {
    const { limit, inIris, inAnnotations } = this.#options
    const wanted = limit + 1
    await this.giveWay()
    const found = await this.#withLabel(candidates, wanted)
    await this.giveWay()
    const notYetFound = () => {
      const known = new Set(found.map(iriOf))
      return (candidate: Candidate) => !known.has(iriOf(candidate))
    }
    if (inIris && found.length < wanted) found.push(...(await this.#withIri(candidates, notYetFound())))
    if (inAnnotations && found.length < wanted)
      found.push(...(await this.#withAnnotation(candidates, notYetFound(), wanted)))
    return Promise.all(found.slice(0, wanted).map(candidate => this.#hit(candidate)))
  }

  async findExactly(kind: EntityKind): Promise<SearchHit[] | undefined> {
    const { exactly } = this.#options
    if (exactly === undefined) return
    for (const index of this.#indexes) {
      const name = index.find(exactly)
      if (name !== undefined && index.entities(kind).includes(name)) return [await this.#hit({ index, name })]
    }
  }

  /** Those whose label is met as a whole, then from its beginning, then inside; of each as many as are wanted. */
  async #withLabel(candidates: Candidates, wanted: number): Promise<Candidate[]> {
    const byRank: [Candidate[], Candidate[], Candidate[]] = [[], [], []]
    const put = (index: EntityIndex, name: number, start: number, isWhole: boolean) => {
      const group = byRank[start > 0 ? 2 : isWhole ? 0 : 1]
      if (group.length < wanted) group.push({ index, name })
    }
    const { lowerCase } = this.#query
    if (lowerCase !== undefined)
      candidates((index, name, key) => {
        const start = key.indexOf(lowerCase)
        if (start >= 0) put(index, name, start, key.length === lowerCase.length)
      })
    else {
      const all = allOf(candidates)
      const labels = all.map(({ index, name }) => index.labelOf(name))
      for (const [place, [first]] of (await this.#query.find(labels)).entries())
        if (first) put(all[place]!.index, all[place]!.name, first[0], first[1] === labels[place]!.length)
    }
    return byRank.flat()
  }

  async #withIri(candidates: Candidates, isWanted: (candidate: Candidate) => boolean): Promise<Candidate[]> {
    const likely = allOf(candidates, await this.#byName())
    const iris = likely.map(iriOf)
    const ranges = await this.#query.find(iris)
    return likely.filter(
      (candidate, place) => this.#inIri(iris[place]!, ranges[place]!).length > 0 && isWanted(candidate),
    )
  }

  /** Tells of which names the query may be part. */
  async #byName(): Promise<(index: EntityIndex, name: number) => boolean> {
    const { lowerCase } = this.#query
    if (lowerCase === undefined || this.#options.inNamespaces) {
      await this.#searchTexts()
      return (index, name) => this.#isMet(index, name)
    }
    // Local names are far less to read than all texts.
    const met = new Map(
      this.#indexes.map(index => {
        const { names, keys } = index.sortLocalNames()
        return [index, new Set(names.filter((_, place) => keys[place]!.includes(lowerCase)))]
      }),
    )
    return (index, name) => met.get(index)!.has(name)
  }

  async #withAnnotation(
    candidates: Candidates,
    isWanted: (candidate: Candidate) => boolean,
    wanted: number,
  ): Promise<Candidate[]> {
    await this.#searchTexts()
    const found: Candidate[] = []
    for (const candidate of allOf(candidates, (index, name) => this.#likelyAnnotated(index).has(name))) {
      const { index } = candidate
      if (!isWanted(candidate)) continue
      const likely = annotationsOf(candidate, value => this.#isMet(index, value))
      if (likely.length === 0) continue
      const ranges = await this.#query.find(likely.map(({ value }) => value))
      if (ranges.some(places => places.length > 0)) found.push(candidate)
      if (found.length === wanted) break
    }
    return found
  }

  /** The subjects of all annotations that may be met. */
  #likelyAnnotated(index: EntityIndex): ReadonlySet<number> {
    const known = this.#annotated.get(index)
    if (known) return known
    const { nodes } = index.ontology.table
    const texts = this.#texts.get(index)!
    const subjects = new Set<number>()
    for (let node = 0; node < nodes.length; node++) {
      const kind = nodes.kind(node)
      if (kind !== nodeKinds.LITERAL && kind !== nodeKinds.TYPED_LITERAL) continue
      if (texts[~nodes.operand(node, 0)] === 0) continue
      nodes.eachUse(node, (owner, place) => {
        if (place === 2 && nodes.kind(owner) === ANNOTATION) subjects.add(nodes.operand(owner, 1))
      })
    }
    this.#annotated.set(index, subjects)
    return subjects
  }

  async #searchTexts(): Promise<void> {
    for (const index of this.#indexes)
      if (!this.#texts.has(index)) {
        await this.giveWay()
        this.#texts.set(index, await this.#query.textsWith(index.ontology.table.texts))
        await this.giveWay()
      }
  }

  /** Whether the text of a name or literal may hold the query. */
  #isMet(index: EntityIndex, node: number): boolean {
    const text = ~index.ontology.table.nodes.operand(node, 0)
    // Texts that came after the search are looked at more closely.
    return this.#texts.get(index)?.[text] !== 0
  }

  async #hit(candidate: Candidate): Promise<SearchHit> {
    const { index, name } = candidate
    const { inAnnotations, inIris } = this.#options
    const id = index.iriOf(name)
    const label = index.labelOf(name)
    const annotations = inAnnotations ? annotationsOf(candidate, value => this.#isMet(index, value)) : []
    const [labelRanges = [], ownIriRanges = [], ...annotationRanges] = await this.#query.find([
      label,
      id,
      ...annotations.map(({ value }) => value),
    ])
    const matches: SearchMatch[] = [
      { kind: "label", value: label, ranges: labelRanges },
      { kind: "iri", value: id, ranges: inIris ? this.#inIri(id, ownIriRanges) : [] },
      ...annotations.map(({ property, value }, place) => ({
        kind: "annotation" as const,
        property,
        propertyLabel: this.#open.names.label(property),
        value,
        ranges: annotationRanges[place]!,
      })),
    ]
    return { id, label, matches: matches.filter(({ ranges }) => ranges.length > 0) }
  }

  #inIri(iri: Iri, ranges: readonly Range[]): readonly Range[] {
    const start = iri.length - localName(iri).length
    return this.#options.inNamespaces ? ranges : ranges.filter(([, end]) => end > start)
  }
}

/** Texts said about an entity, without the label that is shown; only those that `isWanted` by their numbers. */
function annotationsOf(
  { index, name }: Candidate,
  isWanted: (value: number) => boolean,
): { property: Iri; value: string }[] {
  const { ontology } = index
  const { nodes } = ontology.table
  return ontology.having(name, ANNOTATION, 1).flatMap(axiom => {
    const value = nodes.operand(axiom, 2)
    if (nodes.kind(value) === nodeKinds.NAME || !isWanted(value)) return []
    const property = index.iriOf(nodes.operand(axiom, 0))
    const text = ontology.table.textAt(value)
    return property === rdfs("label") && text === index.labelOf(name) ? [] : [{ property, value: text }]
  })
}

function assertedTree(open: OpenOntology, scope: Scope): ShownTree {
  const tree = new ClassTree(open, scope)
  return {
    isTopLevel: iri => tree.isTopLevel(iri),
    superclasses: iri => tree.superclasses(iri),
    node: iri => classNode(open, tree, iri),
  }
}

/** These classes and all above them; the depth is the shortest way from the top, where the top level has 1. */
function depthsAbove(tree: ShownTree, classes: ReadonlySet<Iri>): ReadonlyMap<Iri, number> {
  const children = new Map<Iri, Iri[]>()
  const seen = new Set(classes)
  for (const iri of seen)
    for (const parent of tree.superclasses(iri)) {
      children.set(parent, [...(children.get(parent) ?? []), iri])
      seen.add(parent)
    }
  const depths = new Map([...seen].filter(iri => tree.isTopLevel(iri)).map(iri => [iri, 1]))
  for (const [iri, depth] of depths)
    for (const child of children.get(iri) ?? []) if (!depths.has(child)) depths.set(child, depth + 1)
  return depths
}

/**
 * What was found stands under each of its parents. To those one way each is enough, the shortest: all of them can be
 * thousands.
 */
function waysTo(tree: ShownTree, found: ReadonlySet<Iri>, depths: ReadonlyMap<Iri, number>): PlacedClass[] {
  const depthOf = (iri: Iri) => depths.get(iri) ?? Number.POSITIVE_INFINITY
  const placed = new Map<Iri, readonly Iri[]>()
  const waiting = new Set([...found].filter(iri => depths.has(iri)))
  for (const iri of waiting) {
    const above = tree.superclasses(iri).filter(parent => depths.has(parent))
    const top = depthOf(iri) === 1 ? [owl("Thing")] : []
    const nearest = above.reduce((one, other) => (depthOf(other) < depthOf(one) ? other : one), above[0]!)
    const parents = found.has(iri) ? [...top, ...above] : top.length > 0 ? top : [nearest]
    placed.set(iri, parents)
    for (const parent of parents) if (parent !== owl("Thing")) waiting.add(parent)
  }
  return [...placed].map(([iri, parents]) => ({ ...tree.node(iri), parents }))
}
