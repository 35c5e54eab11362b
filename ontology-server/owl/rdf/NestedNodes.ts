/*
 * Decides which blank nodes need no name of their own and builds the nested values to show in
 * their place. A decision takes the entity block of the node and the one axiom that refers to it,
 * and tests whether the name can be worked out again from content and place. Decisions are kept
 * for later questions, and nodes referred to are decided before those that refer to them, except
 * in circles. `expand` then replaces names by members or properties as far as the decisions allow.
 */
import type { Axiom, Iri } from "../axioms.ts"
import { blankName, contentKey, deepestCompared, isMadeName } from "../blankName.ts"
import type { EntityBlock } from "../entityBlocks.ts"
import type { Ontology } from "../Ontology.ts"
import { rdf } from "../vocabulary.ts"
import { type RdfProperty, type RdfValue, rdfOfAxiom } from "./rdfOfAxiom.ts"

/**
 * Blank nodes that a text can show inside the one statement that refers to them, without a name:
 * reading the text again must find the same name (see `blankName`).
 */
export class NestedNodes {
  readonly #ontology: Ontology
  readonly #blocks = new Map<Iri, EntityBlock>()
  /**
   * A name that maps to undefined has been decided and must stay written; one without an entry is
   * still open, hence the tests with `has`.
   */
  readonly #decisions = new Map<Iri, readonly RdfProperty[] | undefined>()

  constructor(ontology: Ontology, blocks: readonly EntityBlock[]) {
    this.#ontology = ontology
    for (const block of blocks) if (isMadeName(block.name)) this.#blocks.set(block.name, block)
  }

  has(name: Iri): boolean {
    return this.#propertiesOf(name) !== undefined
  }

  /** The value with nodes in place of the names that need not be written. */
  expand(value: RdfValue): RdfValue {
    if (typeof value !== "string") return value
    const properties = this.#propertiesOf(value)
    if (!properties) return value
    const members: RdfValue[] = []
    let rest: RdfValue = value
    // A proper list is followed in a loop, so its length does not deepen the recursion. Members
    // collected from a chain that does not end in nil are dropped, and the value is shown as a
    // node instead.
    for (let cell = cellOf(properties); cell; ) {
      members.push(this.expand(cell.first))
      rest = cell.rest
      const next = typeof rest === "string" ? this.#propertiesOf(rest) : undefined
      cell = next && cellOf(next)
    }
    if (rest === rdf("nil")) return members
    return { properties: properties.map(([predicate, each]) => [predicate, this.expand(each)]) }
  }

  /** The statements of a node that may stay without a name. */
  #propertiesOf(name: Iri): readonly RdfProperty[] | undefined {
    if (!this.#blocks.has(name)) return undefined
    if (!this.#decisions.has(name)) this.#decideFrom(name)
    return this.#decisions.get(name)
  }

  /** What a node refers to comes first: in long lists one cell after another. */
  #decideFrom(name: Iri): void {
    // A name is entered first, which adds what it refers to, and decided when it comes to the top
    // again. For a to b to c the stack grows to a, b, c, and c is decided first.
    const waiting = [name]
    const isEntered = new Set<Iri>()
    for (let next = waiting.at(-1); next !== undefined; next = waiting.at(-1)) {
      const block = this.#blocks.get(next)!
      if (isEntered.has(next)) {
        waiting.pop()
        this.#decisions.set(next, this.#decide(next, block))
        continue
      }
      isEntered.add(next)
      // Until this is decided, a circle that leads back here finds a node with a name.
      this.#decisions.set(next, undefined)
      for (const axiom of block.axioms()) {
        const value = targetOf(axiom)
        if (value !== undefined && this.#blocks.has(value) && !this.#decisions.has(value)) waiting.push(value)
      }
    }
  }

  #decide(name: Iri, block: EntityBlock): readonly RdfProperty[] | undefined {
    const axioms = block.axioms()
    // Axioms with the node as their subject do not count as references. With two references from
    // elsewhere the name has to stay, as both must point to the same node.
    const references = this.#ontology.naming(name).filter(axiom => subjectOf(axiom) !== name)
    const [reference] = references
    if (references.length !== 1 || !reference || axioms.some(isAnnotated) || isAnnotated(reference))
      return undefined
    const place = placeOf(reference, name)
    const properties: RdfProperty[] = []
    for (const axiom of axioms) {
      const triples = rdfOfAxiom(axiom)
      if (!Array.isArray(triples)) return undefined
      for (const { subject, predicate, value } of triples) {
        if (subject !== name || value === name) return undefined
        properties.push([predicate, value])
      }
    }
    // The name is worked out again from content and place and must agree. A number at its end is
    // ignored: a name ending in "-2" is compared without that ending.
    if (
      place === undefined ||
      `_:${blankName(this.#statements(properties, 0), place)}` !== name.replace(/-\d+$/, "")
    )
      return undefined
    return properties
  }

  #statements(properties: readonly RdfProperty[], depth: number): string[] {
    return properties.map(([predicate, value]) => `${predicate} ${this.#keyOf(value, depth + 1)}`)
  }

  #keyOf(value: RdfValue, depth: number): string {
    if (typeof value === "string") {
      const properties = this.#propertiesOf(value)
      return properties ? this.#keyOfNode(properties, depth) : value
    }
    // An array counts as the cells it stands for: [a, b] is first a with rest [b], then first b
    // with rest [], which is nil.
    if (isList(value)) {
      const [first, ...others] = value
      if (first === undefined) return rdf("nil")
      return this.#keyOfNode(
        [
          [rdf("first"), first],
          [rdf("rest"), others],
        ],
        depth,
      )
    }
    if ("properties" in value) return this.#keyOfNode(value.properties, depth)
    const tag = value.language ? `@${value.language}` : value.datatype ? `^^${value.datatype}` : ""
    return `"${value.value}"${tag}`
  }

  #keyOfNode(properties: readonly RdfProperty[], depth: number): string {
    // Below this depth content no longer tells nodes apart, which also bounds the recursion.
    return depth > deepestCompared ? "" : contentKey(this.#statements(properties, depth))
  }
}

/** What a cell of a list holds, in whichever order it says so. */
function cellOf(
  properties: readonly RdfProperty[],
): { readonly first: RdfValue; readonly rest: RdfValue } | undefined {
  const [first, rest] = ["first", "rest"].map(name => properties.find(([each]) => each === rdf(name))?.[1])
  // Exactly these two: a cell with a further statement, such as a type, is no plain cell and is
  // shown as a node, so that the statement is not lost.
  return properties.length === 2 && first !== undefined && rest !== undefined ? { first, rest } : undefined
}

export function isList(value: RdfValue): value is readonly RdfValue[] {
  return Array.isArray(value)
}

function isAnnotated(axiom: Axiom): boolean {
  return "annotations" in axiom && axiom.annotations !== undefined
}

function subjectOf(axiom: Axiom): Iri | undefined {
  if ("subject" in axiom) return axiom.subject
  return axiom.type === "ClassAssertion" ? axiom.individual : undefined
}

function targetOf(axiom: Axiom): Iri | undefined {
  const value = "object" in axiom ? axiom.object : "value" in axiom ? axiom.value : undefined
  return typeof value === "string" ? value : "target" in axiom ? axiom.target : undefined
}

/** Subject and predicate of the one statement that has this name as its value. */
function placeOf(axiom: Axiom, name: Iri): string | undefined {
  if (axiom.type === "Triple" && axiom.object === name) return `${axiom.subject} ${axiom.predicate}`
  if (axiom.type === "AnnotationAssertion" && axiom.value === name)
    return `${axiom.subject} ${axiom.property}`
  // A property that is an expression and not a name gives no place, so the node keeps its name.
  if (axiom.type === "ObjectPropertyAssertion" && axiom.target === name && typeof axiom.property === "string")
    return `${axiom.subject} ${axiom.property}`
  return undefined
}
