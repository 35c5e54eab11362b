import type { ClassNode } from "../../protocol/entities.ts"
import type {
  PlacedClass,
  SearchHit,
  SearchMatch,
  SearchResult,
  SearchType,
} from "../../protocol/routes/search.ts"
import { sortKeyOf } from "../../protocol/sortKeyOf.ts"
import { EntityIndex, localName } from "../indexes/EntityIndex.ts"
import { kindOf, nodeKinds } from "../owl/AxiomTable.ts"
import type { EntityKind, Iri } from "../owl/axioms.ts"
import { isStandardIri, owl, rdfs } from "../owl/vocabulary.ts"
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

interface SearchOptions {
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
  /** The whole text, when it may be an id: then the entity that has it comes first. */
  readonly id?: string | undefined
  /** An annotation property whose values are names too, because a tree shows them. */
  readonly nameProperty?: Iri | undefined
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
  children(iri: Iri): Iterable<Iri>
  node(iri: Iri): ClassNode
}

/** How an entity is met: the best hits come first. */
const ranks = { wholeLabel: 0, startOfLabel: 1, inLabel: 2, inIri: 3, inAnnotation: 4 } as const
type Rank = (typeof ranks)[keyof typeof ranks]

const ANNOTATION = kindOf("AnnotationAssertion")
/** So many names are looked at in no time. */
const pieceSize = 5_000

export async function searchEntities(
  open: OpenOntology,
  query: TextQuery,
  options: SearchOptions,
): Promise<Omit<SearchResult, "warming">> {
  const search = new EntitySearch(open, query, options)
  const groups: Partial<Record<SearchType, SearchHit[]>> = {}
  let truncated = false
  for (const type of options.types) {
    const kind = searchTypes[type]
    const found = (await search.findExactly(kind)) ?? (await search.find(kind))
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

class EntitySearch {
  readonly #open: OpenOntology
  /** Whose entities, IRIs and annotations are searched. */
  readonly #indexes: readonly EntityIndex[]
  /** Also those that only give labels to entities of the others. */
  readonly #labelling: readonly EntityIndex[]
  readonly #query: TextQuery
  readonly #options: SearchOptions
  readonly #pause = timeSlices()
  /** By ontology and number of a text: not 0 when it may be met. */
  readonly #texts = new Map<EntityIndex, Uint8Array>()
  readonly #annotated = new Map<EntityIndex, ReadonlySet<number>>()

  constructor(open: OpenOntology, query: TextQuery, options: SearchOptions) {
    this.#open = open
    this.#labelling = [open.entities, ...open.imports.map(({ ontology }) => EntityIndex.of(ontology))]
    this.#indexes = options.scope === "closure" ? this.#labelling : [open.entities]
    this.#query = query
    this.#options = options
  }

  /** One hit more than the limit tells that there are others. */
  async find(kind: EntityKind): Promise<SearchHit[]> {
    const found = new FoundEntities(this.#options.limit + 1, iri => this.#isWanted(iri, kind))
    found.add(this.#withId(kind))
    for (const index of this.#labelling) await this.#lookAtLabels(index, kind, found)
    for (const index of this.#labelling)
      if (this.#options.nameProperty)
        await this.#lookAtAnnotations(index, kind, found, this.#options.nameProperty)
    for (const index of this.#indexes)
      if (this.#options.inIris && !found.isFull) await this.#lookAtIris(index, kind, found)
    for (const index of this.#indexes)
      if (this.#options.inAnnotations && !found.isFull) await this.#lookAtAnnotations(index, kind, found)
    return Promise.all(found.inOrder(iri => this.#open.names.label(iri)).map(iri => this.#hit(iri)))
  }

  #withId(kind: EntityKind): readonly Iri[] {
    const { id, inIris } = this.#options
    return id === undefined || !inIris ? [] : this.#open.names.withId(id, [kind])
  }

  async findExactly(kind: EntityKind): Promise<SearchHit[] | undefined> {
    const { exactly } = this.#options
    if (exactly !== undefined && this.#isListed(exactly, kind)) return [await this.#hit(exactly)]
  }

  #isListed(iri: Iri, kind: EntityKind): boolean {
    return this.#indexes.some(index => {
      const name = index.find(iri)
      return name !== undefined && index.isListed(name, kind)
    })
  }

  #isWanted(iri: Iri, kind: EntityKind): boolean {
    const { hideBuiltins, hideDeprecated } = this.#options
    return (
      this.#isListed(iri, kind) &&
      !(hideBuiltins && isStandardIri(iri)) &&
      !(hideDeprecated && this.#indexes.some(index => isDeprecated(index, iri)))
    )
  }

  async #lookAtLabels(index: EntityIndex, kind: EntityKind, found: FoundEntities): Promise<void> {
    const list = index.copyList(kind)
    const { key: wanted } = this.#query
    if (wanted === undefined) {
      const look = found.from(index)
      await this.#inPieces(list.names, async names => {
        const labels = names.map(name => index.labelOf(name))
        for (const [place, [first]] of (await this.#query.find(labels)).entries())
          if (first) look(names[place]!, labelRank(first[0], first[1] === labels[place]!.length))
      })
      return
    }
    for (const { names, keys } of [list, index.copyOtherLabels()]) {
      const look = found.from(index)
      await this.#inPieces(keys, (piece, before) => {
        for (let place = 0; place < piece.length; place++) {
          const start = piece[place]!.indexOf(wanted)
          const name = names[before + place]!
          // The other labels are those of all kinds.
          if (start >= 0 && index.isListed(name, kind))
            look(name, labelRank(start, piece[place]!.length === wanted.length))
        }
      })
    }
  }

  async #lookAtIris(index: EntityIndex, kind: EntityKind, found: FoundEntities): Promise<void> {
    const look = found.from(index)
    const { key: wanted } = this.#query
    if (wanted !== undefined && !this.#options.inNamespaces) {
      // Local names are far less to read than all texts.
      const { names, keys } = index.copyLocalNames()
      await this.#inPieces(keys, (piece, before) => {
        for (let place = 0; place < piece.length; place++)
          if (piece[place]!.includes(wanted) && index.isListed(names[before + place]!, kind))
            look(names[before + place]!, ranks.inIri)
      })
      return
    }
    await this.#searchTexts(index)
    await this.#inPieces(index.entities(kind).slice(), async piece => {
      const likely = piece.filter(name => this.#isMet(index, name))
      if (found.isFull || likely.length === 0) return
      const iris = likely.map(name => index.iriOf(name))
      for (const [place, ranges] of (await this.#query.find(iris)).entries())
        if (this.#inIri(iris[place]!, ranges).length > 0) look(likely[place]!, ranks.inIri)
    })
  }

  /** At all of them, or at those that are `names`. */
  async #lookAtAnnotations(
    index: EntityIndex,
    kind: EntityKind,
    found: FoundEntities,
    names?: Iri,
  ): Promise<void> {
    const look = found.from(index)
    await this.#searchTexts(index)
    const annotated = await this.#likelyAnnotated(index)
    await this.#inPieces(index.entities(kind).slice(), async piece => {
      for (const name of piece) {
        if (!annotated.has(name) || (found.isFull && !names)) continue
        const said = annotationsOf(index, name, value => this.#isMet(index, value))
        const likely = said.filter(({ property }) => !names || property === names)
        const ranges = await this.#query.find(likely.map(({ text }) => text))
        const met = ranges.flatMap(([first], place) => {
          if (!first) return []
          return names ? labelRank(first[0], first[1] === likely[place]!.text.length) : ranks.inAnnotation
        })
        if (met.length > 0) look(name, met.sort()[0]!)
      }
    })
  }

  /** Large ontologies have long lists: others come in between. */
  async #inPieces<Item>(
    items: readonly Item[],
    look: (piece: readonly Item[], before: number) => void | Promise<void>,
  ): Promise<void> {
    for (let start = 0; start < items.length; start += pieceSize) {
      await look(items.slice(start, start + pieceSize), start)
      if (this.#pause.isDue) await this.#pause.take()
    }
  }

  /** The subjects of all annotations that may be met. */
  async #likelyAnnotated(index: EntityIndex): Promise<ReadonlySet<number>> {
    const known = this.#annotated.get(index)
    if (known) return known
    const { nodes } = index.ontology.table
    const texts = this.#texts.get(index)!
    const subjects = new Set<number>()
    for (let node = 0; node < nodes.length; node++) {
      if (node % pieceSize === 0 && this.#pause.isDue) await this.#pause.take()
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

  async #searchTexts(index: EntityIndex): Promise<void> {
    if (!this.#texts.has(index))
      this.#texts.set(index, await this.#query.textsWith(index.ontology.table.texts))
  }

  /** Whether the text of a name or literal may hold the query. */
  #isMet(index: EntityIndex, node: number): boolean {
    const text = ~index.ontology.table.nodes.operand(node, 0)
    // Texts that came after the search are looked at more closely.
    return this.#texts.get(index)?.[text] !== 0
  }

  async #hit(id: Iri): Promise<SearchHit> {
    const { inAnnotations, inIris, nameProperty } = this.#options
    const label = this.#open.names.label(id)
    const isName = (property: Iri) => property === rdfs("label") || property === nameProperty
    const annotations = new Map<string, Annotation>()
    for (const index of this.#labelling) {
      const name = index.find(id)
      const isSearched = inAnnotations && this.#indexes.includes(index)
      if (name === undefined) continue
      // Another label may be the reason why it was found.
      for (const said of annotationsOf(index, name, value => this.#isMet(index, value)))
        if (isName(said.property) ? said.text !== label : isSearched)
          annotations.set(`${said.property} ${said.text}`, said)
    }
    const said = [...annotations.values()]
    const [labelRanges = [], ownIriRanges = [], ...annotationRanges] = await this.#query.find([
      label,
      id,
      ...said.map(({ text }) => text),
    ])
    const matches: SearchMatch[] = [
      { kind: "label", value: label, ranges: labelRanges },
      { kind: "iri", value: id, ranges: inIris ? this.#inIri(id, ownIriRanges) : [] },
      ...said.map(({ property, text }, place) => ({
        kind: "annotation" as const,
        property,
        propertyLabel: this.#open.names.label(property),
        value: text,
        ranges: annotationRanges[place]!,
      })),
    ]
    const met = matches.filter(({ ranges }) => ranges.length > 0)
    // A prefixed name stands nowhere in the texts.
    const byId = { kind: "iri", value: id, ranges: [[id.length - localName(id).length, id.length]] } as const
    return { id, label, matches: met.length > 0 ? met : [byId] }
  }

  #inIri(iri: Iri, ranges: readonly Range[]): readonly Range[] {
    const start = iri.length - localName(iri).length
    return this.#options.inNamespaces ? ranges : ranges.filter(([, end]) => end > start)
  }
}

/** The best of what is met, of each rank as many as are wanted. */
class FoundEntities {
  readonly #wanted: number
  readonly #isWanted: (iri: Iri) => boolean
  readonly #ranks = new Map<Iri, Rank>()

  constructor(wanted: number, isWanted: (iri: Iri) => boolean) {
    this.#wanted = wanted
    this.#isWanted = isWanted
  }

  get isFull(): boolean {
    return this.#ranks.size >= this.#wanted
  }

  /** Takes what comes before all others. */
  add(iris: readonly Iri[]): void {
    for (const iri of iris) if (this.#isWanted(iri)) this.#ranks.set(iri, ranks.wholeLabel)
  }

  /** Takes what is met in one list, in its order. */
  from(index: EntityIndex): (name: number, rank: Rank) => void {
    const counts = new Map<Rank, number>()
    return (name, rank) => {
      const count = counts.get(rank) ?? 0
      // Nearly everything can be met: only those that count are looked at.
      if (count >= this.#wanted) return
      const iri = index.iriOf(name)
      const known = this.#ranks.get(iri)
      if (known === undefined && !this.#isWanted(iri)) return
      if (known === undefined || known > rank) this.#ranks.set(iri, rank)
      counts.set(rank, count + 1)
    }
  }

  inOrder(labelOf: (iri: Iri) => string): Iri[] {
    const entries = [...this.#ranks].map(([iri, rank]) => ({ iri, rank, key: sortKeyOf(labelOf(iri)) }))
    const compare = (one: string, other: string) => (one < other ? -1 : one > other ? 1 : 0)
    return entries
      .sort(
        (one, other) => one.rank - other.rank || compare(one.key, other.key) || compare(one.iri, other.iri),
      )
      .slice(0, this.#wanted)
      .map(({ iri }) => iri)
  }
}

function labelRank(start: number, isWhole: boolean): Rank {
  return start > 0 ? ranks.inLabel : isWhole ? ranks.wholeLabel : ranks.startOfLabel
}

function isDeprecated({ ontology }: EntityIndex, iri: Iri): boolean {
  return ontology
    .find("AnnotationAssertion", "subject", iri)
    .some(
      ({ property, value }) =>
        property === owl("deprecated") &&
        typeof value !== "string" &&
        (value.value === "true" || value.value === "1"),
    )
}

interface Annotation {
  readonly property: Iri
  readonly text: string
}

/** Texts said about an entity; only those that are wanted by the numbers of their literals. */
function annotationsOf(
  index: EntityIndex,
  name: number,
  isWanted: (value: number) => boolean,
): readonly Annotation[] {
  const { table } = index.ontology
  return index.ontology.having(name, ANNOTATION, 1).flatMap(axiom => {
    const value = table.nodes.operand(axiom, 2)
    if (table.nodes.kind(value) === nodeKinds.NAME || !isWanted(value)) return []
    return [{ property: index.iriOf(table.nodes.operand(axiom, 0)), text: table.textAt(value) }]
  })
}

function assertedTree(open: OpenOntology, scope: Scope): ShownTree {
  const tree = new ClassTree(open, scope)
  return {
    isTopLevel: iri => tree.isTopLevel(iri),
    superclasses: iri => tree.superclasses(iri),
    children: iri => tree.children(iri),
    node: iri => classNode(open, tree, iri),
  }
}

/** These classes and all above them; the depth is the shortest way from the top, where the top level has 1. */
function depthsAbove(tree: ShownTree, classes: ReadonlySet<Iri>): ReadonlyMap<Iri, number> {
  const children = new Map<Iri, Iri[]>()
  const seen = new Set(classes)
  for (const iri of seen)
    for (const parent of tree.superclasses(iri)) {
      const known = children.get(parent)
      if (known) known.push(iri)
      else children.set(parent, [iri])
      seen.add(parent)
    }
  const depths = new Map([...seen].filter(iri => tree.isTopLevel(iri)).map(iri => [iri, 1]))
  for (const [iri, depth] of depths)
    for (const child of children.get(iri) ?? []) if (!depths.has(child)) depths.set(child, depth + 1)
  return depths
}

/** So many classes come along only because they stand beside what was found. */
const mostSiblings = 1_000

/**
 * What was found stands under each of its parents. To those one way each is enough, the shortest: all of them can be
 * thousands. Whatever leads on from one hit to another comes with all its subclasses, because a tree shows what stands below a hit.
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
  const leadingOn = new Set([...placed.values()].flat())
  const belowHits = new Set<Iri>()
  const whole = new Set<Iri>()
  let room = mostSiblings
  for (const iri of [...placed.keys()].sort((one, other) => depthOf(one) - depthOf(other))) {
    if (!found.has(iri) && !placed.get(iri)!.some(parent => belowHits.has(parent))) continue
    belowHits.add(iri)
    const children = leadingOn.has(iri) ? [...tree.children(iri)] : []
    if (children.length === 0 || children.length > room) continue
    room -= children.length
    whole.add(iri)
    for (const child of children) placed.set(child, [...new Set([...(placed.get(child) ?? []), iri])])
  }
  return [...placed].map(([iri, parents]) => ({ ...tree.node(iri), parents, isWhole: whole.has(iri) }))
}
