import { kindOf, nodeKinds } from "../owl/AxiomTable.ts"
import type { AxiomChanges, EntityKind, Iri } from "../owl/axioms.ts"
import { entityKinds, type Ontology } from "../owl/Ontology.ts"
import { isStandardIri, rdfs } from "../owl/vocabulary.ts"
import { findRoots } from "./findRoots.ts"

const SUBCLASS = kindOf("SubClassOf")
const ANNOTATION = kindOf("AnnotationAssertion")
/** From here on it is quicker to build the index anew. */
const manyChanges = 5_000

const indexes = new WeakMap<Ontology, EntityIndex>()

/**
 * Labels, entities in the order of their labels, and the class tree of one ontology. Names are the numbers that
 * they have in the ontology's table.
 */
export class EntityIndex {
  readonly ontology: Ontology
  /** By number of the name: the label, when it has one, and that by which it is sorted and found. */
  #labels: (string | undefined)[] = []
  #keys: string[] = []
  readonly #sorted = new Map<EntityKind, number[]>()
  #topLevel = new Set<number>()
  /** Names of the standard vocabulary. */
  readonly #standard = new Set<number>()
  /** What stands before the local names. */
  readonly #namespaces = new Set<string>()

  /** Kept up to date by whoever changes the ontology: see `follow`. */
  static of(ontology: Ontology): EntityIndex {
    const known = indexes.get(ontology)
    if (known) return known
    const index = new EntityIndex(ontology)
    indexes.set(ontology, index)
    return index
  }

  private constructor(ontology: Ontology) {
    this.ontology = ontology
    this.#build()
  }

  #build(): void {
    const { ontology } = this
    const { table } = ontology
    this.#labels = []
    this.#keys = []
    const label = table.findName(rdfs("label"))
    if (label >= 0)
      table.nodes.eachUse(label, (owner, place) => {
        if (place === 0 && table.nodes.kind(owner) === ANNOTATION)
          this.#readLabel(table.nodes.operand(owner, 1))
      })
    for (const kind of entityKinds) this.#sorted.set(kind, [])
    for (const name of table.names()) {
      this.#learn(name)
      for (const [kind, names] of this.#sorted) {
        if (!this.#isListed(name, kind)) continue
        this.#keys[table.nameNumber(name)] = this.#keyOf(name)
        names.push(name)
      }
    }
    for (const names of this.#sorted.values()) names.sort((one, other) => this.#compare(one, other))
    this.#topLevel = new Set()
    this.#placeClasses(this.#findUnrooted())
  }

  /** Notes the classes without superclasses, and gives those that do not lead up to one by the first way tried. */
  #findUnrooted(): number[] {
    const rooted = new Set<number>()
    const unrooted: number[] = []
    for (const start of this.entities("Class")) {
      const path: number[] = []
      for (let name: number | undefined = start; name !== undefined && !rooted.has(name); ) {
        if (path.includes(name)) {
          unrooted.push(start)
          break
        }
        path.push(name)
        const [parent]: number[] = this.#neighbours(name, 0)
        if (parent === undefined) this.#topLevel.add(name)
        name = parent
      }
      if (unrooted.at(-1) !== start) for (const name of path) rooted.add(name)
    }
    return unrooted
  }

  /** Follows changes that were just made to the ontology. */
  follow({ added, removed }: AxiomChanges): void {
    if (added.length + removed.length > manyChanges) {
      this.#build()
      return
    }
    const { table } = this.ontology
    const names = new Set<number>()
    const labelled = new Set<number>()
    const moved = new Set<number>()
    for (const axiom of [...removed, ...added]) {
      const node = table.find(axiom)
      this.#collectNames(node, names)
      if (axiom.type === "AnnotationAssertion" && axiom.property === rdfs("label"))
        labelled.add(table.nodes.operand(table.bare(node), 1))
      if (axiom.type === "SubClassOf") for (const side of this.#namedSides(table.bare(node))) moved.add(side)
    }
    for (const name of names) this.#learn(name)
    for (const name of labelled) {
      for (const kind of entityKinds) this.#list(name, kind, false)
      this.#labels[table.nameNumber(name)] = undefined
      this.#readLabel(name)
      this.#keys[table.nameNumber(name)] = this.#keyOf(name)
    }
    for (const name of names) {
      for (const kind of entityKinds)
        if (this.#list(name, kind, this.#isListed(name, kind)) && kind === "Class") moved.add(name)
    }
    this.#placeClasses(moved)
  }

  #learn(name: number): void {
    const iri = this.iriOf(name)
    if (isStandardIri(iri)) this.#standard.add(name)
    else this.#namespaces.add(namespaceOfIri(iri))
  }

  /** Entities of the standard vocabulary are shown only where an ontology would be incomplete without them. */
  #isListed(name: number, kind: EntityKind): boolean {
    if (!this.ontology.isUsedAs(name, kind)) return false
    if (!this.#standard.has(name)) return true
    return (kind === "AnnotationProperty" || kind === "Datatype") && this.iriOf(name) !== rdfs("Literal")
  }

  /** Puts a name on the list of a kind or takes it off; false when nothing was to be done. */
  #list(name: number, kind: EntityKind, isListed: boolean): boolean {
    const names = this.#sorted.get(kind)!
    const place = firstPlace(names, other => this.#compare(other, name) >= 0)
    if ((names[place] === name) === isListed) return false
    if (isListed) names.splice(place, 0, name)
    else names.splice(place, 1)
    return true
  }

  /** Entities of a kind, by label without regard to case, then by IRI. */
  entities(kind: EntityKind): readonly number[] {
    return this.#sorted.get(kind)!
  }

  iriOf(name: number): Iri {
    return this.ontology.table.textAt(name)
  }

  /** Undefined for a name that the ontology never had. */
  find(iri: Iri): number | undefined {
    const name = this.ontology.table.findName(iri)
    return name < 0 ? undefined : name
  }

  /** The rdfs:label without a language, else the English one, else the first. */
  ownLabel(iri: Iri): string | undefined {
    const name = this.find(iri)
    return name === undefined ? undefined : this.#labels[this.ontology.table.nameNumber(name)]
  }

  /** The label, else the local name. */
  labelOf(name: number): string {
    return this.#labels[this.ontology.table.nameNumber(name)] ?? localName(this.iriOf(name))
  }

  /** The same in lower case. */
  keyOf(name: number): string {
    return this.#keys[this.ontology.table.nameNumber(name)] ?? this.#keyOf(name)
  }

  /** Entities of any kind whose label (else whose local name) is this, whatever the case. */
  labelled(label: string): number[] {
    const key = label.toLowerCase()
    const found = new Set<number>()
    for (const names of this.#sorted.values()) {
      let place = firstPlace(names, name => this.keyOf(name) >= key)
      for (; place < names.length && this.keyOf(names[place]!) === key; place++) found.add(names[place]!)
    }
    return [...found]
  }

  /** Entities whose IRI ends in this name. */
  withLocalName(local: string): number[] {
    return [...this.#namespaces]
      .map(namespace => this.find(namespace + local))
      .filter(name => name !== undefined)
  }

  /** The same whatever the case; this one looks at every entity of these kinds. */
  withLocalNameInAnyCase(local: string, kinds: readonly EntityKind[]): number[] {
    const wanted = local.toLowerCase()
    return [...new Set(kinds.flatMap(kind => this.entities(kind)))].filter(
      name => localName(this.iriOf(name)).toLowerCase() === wanted,
    )
  }

  /** Classes with which the tree begins. */
  get topLevel(): number[] {
    return this.inOrder(this.#topLevel)
  }

  get topLevelCount(): number {
    return this.#topLevel.size
  }

  isTopLevel(name: number): boolean {
    return this.#topLevel.has(name)
  }

  /** Directly stated subclasses. */
  subclasses(name: number): number[] {
    return this.inOrder(new Set(this.#neighbours(name, 1)))
  }

  hasSubclasses(name: number): boolean {
    return this.#neighbours(name, 1).length > 0
  }

  superclasses(name: number): readonly number[] {
    return this.#neighbours(name, 0)
  }

  inOrder(names: Iterable<number>): number[] {
    return [...names].sort((one, other) => this.#compare(one, other))
  }

  /** The other named class of every SubClassOf that has this one at `place`, without owl:Thing and its like. */
  #neighbours(name: number, place: 0 | 1): number[] {
    const { nodes } = this.ontology.table
    const found: number[] = []
    nodes.eachUse(name, (owner, ownPlace) => {
      if (ownPlace !== place || nodes.kind(owner) !== SUBCLASS) return
      const other = nodes.operand(owner, 1 - place)
      if (other === name || nodes.kind(other) !== nodeKinds.NAME || this.#standard.has(other)) return
      if (this.ontology.states(owner)) found.push(other)
    })
    return found.reverse()
  }

  #namedSides(node: number): number[] {
    const { nodes } = this.ontology.table
    const sides = [nodes.operand(node, 0), nodes.operand(node, 1)]
    return sides.every(side => nodes.kind(side) === nodeKinds.NAME) ? sides : []
  }

  #placeClasses(names: Iterable<number>): void {
    for (const [name, isRoot] of findRoots(names, node => this.superclasses(node))) {
      if (isRoot && this.#isListed(name, "Class")) this.#topLevel.add(name)
      else this.#topLevel.delete(name)
    }
  }

  #collectNames(node: number, names: Set<number>): void {
    const { nodes } = this.ontology.table
    if (node < 0) return
    if (nodes.kind(node) === nodeKinds.NAME) names.add(node)
    else
      for (let index = 0; index < nodes.size(node); index++)
        this.#collectNames(nodes.operand(node, index), names)
  }

  /** Looks through the stated labels of a name for the one to show. */
  #readLabel(name: number): void {
    const { ontology } = this
    const { nodes } = ontology.table
    const label = ontology.table.findName(rdfs("label"))
    let best = 3
    nodes.eachUse(name, (owner, place) => {
      if (place !== 1 || nodes.kind(owner) !== ANNOTATION || nodes.operand(owner, 0) !== label) return
      const value = nodes.operand(owner, 2)
      if (nodes.kind(value) === nodeKinds.NAME) return
      const language =
        nodes.kind(value) === nodeKinds.LITERAL && nodes.size(value) > 1
          ? ontology.table.textAt(value, 1)
          : ""
      const rank = language === "" ? 0 : language.toLowerCase() === "en" ? 1 : 2
      // The uses come latest first; of several equal labels the first counts.
      if (rank > best || !ontology.states(owner)) return
      best = rank
      this.#labels[ontology.table.nameNumber(name)] = ontology.table.textAt(value)
    })
  }

  #keyOf(name: number): string {
    return this.labelOf(name).toLowerCase()
  }

  #compare(one: number, other: number): number {
    const a = this.keyOf(one)
    const b = this.keyOf(other)
    if (a !== b) return a < b ? -1 : 1
    return one === other ? 0 : this.iriOf(one) < this.iriOf(other) ? -1 : 1
  }
}

export function localName(iri: Iri): string {
  return iri.slice(localNameStart(iri)).replace(/[/#]$/, "")
}

/** What stands before the local name. */
export function namespaceOfIri(iri: Iri): string {
  return iri.slice(0, localNameStart(iri))
}

function localNameStart(iri: Iri): number {
  const last = iri.length - 2
  return Math.max(iri.lastIndexOf("#", last), iri.lastIndexOf("/", last), iri.lastIndexOf(":", last)) + 1
}

/** Where the items for which `isBehind` holds begin. */
function firstPlace(names: readonly number[], isBehind: (name: number) => boolean): number {
  let low = 0
  let high = names.length
  while (low < high) {
    const middle = (low + high) >>> 1
    if (isBehind(names[middle]!)) high = middle
    else low = middle + 1
  }
  return low
}
