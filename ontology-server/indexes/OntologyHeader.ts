import type { EntityCounts } from "../../protocol/routes/opening.ts"
import { kindOf, nodeKinds } from "../owl/AxiomTable.ts"
import {
  type Axiom,
  type AxiomChanges,
  type AxiomOf,
  type AxiomType,
  axiomFields,
  type EntityKind,
  type GeneralAxiom,
  type Iri,
} from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { areMany } from "../owl/PackedChanges.ts"
import { atOnce, inSlices, type Steps } from "../timeSlices.ts"
import { countTriples } from "./countTriples.ts"
import { EntityIndex } from "./EntityIndex.ts"

type HeaderType = "OntologyIri" | "VersionIri" | "Import" | "Prefix" | "OntologyAnnotation"

const headerTypes: readonly HeaderType[] = [
  "OntologyIri",
  "VersionIri",
  "Import",
  "Prefix",
  "OntologyAnnotation",
]
const headerKinds = new Set(headerTypes.map(kindOf))
const generalKinds = new Set(["SubClassOf", "EquivalentClasses", "DisjointClasses"].map(kindOf))
const SUBCLASS = kindOf("SubClassOf")

const nonLogicalTypes: readonly AxiomType[] = [
  "Declaration",
  "AnnotationAssertion",
  "SubAnnotationPropertyOf",
  "AnnotationPropertyDomain",
  "AnnotationPropertyRange",
]
const otherTypes: ReadonlySet<string> = new Set([...headerTypes, "Comment", "Triple"])
/** What OWL calls axioms. */
const owlTypes = Object.keys(axiomFields).filter((type): type is AxiomType => !otherTypes.has(type))

/** So many axioms are looked through in no time. */
const stepSize = 1_000
const mostEqual = 1_000

const headers = new WeakMap<Ontology, OntologyHeader>()

/**
 * What an ontology says about itself, its general class axioms and its counts, kept up to date with every edit,
 * so that none of them needs a look at all axioms.
 */
export class OntologyHeader {
  readonly #ontology: Ontology
  /** By their numbers in the ontology, which follow the order of the file. */
  #statements = new Map<number, AxiomOf<HeaderType>>()
  #general = new Map<number, GeneralAxiom>()
  #tripleCount = 0
  /** Classes whose definition and further axioms together say something about other classes. */
  #hidden = new Set<Iri>()
  /** Something was said of them that may have changed that. Many axioms may be about one class. */
  readonly #unchecked = new Set<Iri>()

  /** Kept up to date by whoever changes the ontology: see `follow`. */
  static of({ ontology }: { readonly ontology: Ontology }): OntologyHeader {
    const known = headers.get(ontology)
    if (known) return known
    const header = new OntologyHeader(ontology)
    atOnce(header.#read())
    headers.set(ontology, header)
    return header
  }

  /** Has it ready, with the `EntityIndex`, for an ontology that nobody changes yet; others have their turn meanwhile. */
  static async prepare(ontology: Ontology): Promise<void> {
    await EntityIndex.prepare(ontology)
    const header = new OntologyHeader(ontology)
    await inSlices(header.#read())
    headers.set(ontology, header)
  }

  /** The same, with the `EntityIndex`, for one that nobody uses yet, after changes of these axioms. */
  static async renew(ontology: Ontology, changed: ReadonlySet<number>): Promise<void> {
    const changes = changesOf(ontology, changed)
    if (areMany(changes)) return OntologyHeader.prepare(ontology)
    EntityIndex.of(ontology).follow(changes)
    OntologyHeader.of({ ontology }).follow(changes)
  }

  /** Another ontology that says the same, and shares the table, with all that is known of it. */
  static copyOf(ontology: Ontology): Ontology {
    const copy = ontology.copy()
    EntityIndex.copy(ontology, copy)
    const old = OntologyHeader.of({ ontology })
    const header = new OntologyHeader(copy)
    header.#statements = new Map(old.#statements)
    header.#general = new Map(old.#general)
    header.#tripleCount = old.#tripleCount
    header.#hidden = new Set(old.#hidden)
    headers.set(copy, header)
    return copy
  }

  private constructor(ontology: Ontology) {
    this.#ontology = ontology
  }

  *#read(): Steps<void> {
    const { table } = this.#ontology
    const { nodes } = table
    const isName = (node: number) => nodes.kind(node) === nodeKinds.NAME
    const members = (set: number) =>
      Array.from({ length: nodes.size(set) }, (_, index) => nodes.operand(set, index))
    for (let node = 0; node < nodes.length; node++) {
      if (node % stepSize === 0) yield
      if (!this.#ontology.isStated(node)) continue
      const kind = nodes.kind(table.bare(node))
      this.#tripleCount += countTriples(table, node)
      if (headerKinds.has(kind)) this.#place(table.read(node) as AxiomOf<HeaderType>, true)
      else if (generalKinds.has(kind)) {
        const first = nodes.operand(table.bare(node), 0)
        if (kind === SUBCLASS ? !isName(first) : !members(first).every(isName))
          this.#place(table.read(node) as GeneralAxiom, true)
      }
    }
    yield* this.#checkHidden()
  }

  /** Goes with `Ontology.exchange`. */
  exchange(other: OntologyHeader): void {
    ;[this.#statements, other.#statements] = [other.#statements, this.#statements]
    ;[this.#general, other.#general] = [other.#general, this.#general]
    ;[this.#tripleCount, other.#tripleCount] = [other.#tripleCount, this.#tripleCount]
    ;[this.#hidden, other.#hidden] = [other.#hidden, this.#hidden]
  }

  /** In the order of the file, new ones last. */
  statements<Type extends HeaderType>(type: Type): AxiomOf<Type>[] {
    const isWanted = (axiom: AxiomOf<HeaderType>): axiom is AxiomOf<Type> => axiom.type === type
    return this.#inOrder(this.#statements).filter(isWanted)
  }

  /** Class axioms that are about no named class. */
  get generalAxioms(): GeneralAxiom[] {
    return this.#inOrder(this.#general)
  }

  get counts(): EntityCounts {
    const index = EntityIndex.of(this.#ontology)
    const count = (kind: EntityKind) => index.entities(kind).length
    return {
      classCount: count("Class"),
      objectPropertyCount: count("ObjectProperty"),
      dataPropertyCount: count("DataProperty"),
      individualCount: count("NamedIndividual"),
      annotationPropertyCount: count("AnnotationProperty"),
      gciCount: this.#general.size,
      hiddenGciCount: this.#hidden.size,
    }
  }

  get axiomCounts(): { readonly axiomCount: number; readonly logicalAxiomCount: number } {
    const total = (types: readonly AxiomType[]) =>
      types.reduce((sum, type) => sum + this.#ontology.count(type), 0)
    const axiomCount = total(owlTypes)
    return { axiomCount, logicalAxiomCount: axiomCount - total(nonLogicalTypes) }
  }

  get tripleCount(): number {
    return this.#tripleCount
  }

  /** Follows changes that were just made to the ontology. */
  follow({ added, removed }: AxiomChanges): void {
    for (const axiom of removed) this.#follow(axiom, false)
    for (const axiom of added) this.#follow(axiom, true)
    atOnce(this.#checkHidden())
  }

  #follow(axiom: Axiom, isStated: boolean): void {
    const { table } = this.#ontology
    this.#tripleCount += (isStated ? 1 : -1) * countTriples(table, table.find(axiom))
    this.#place(axiom, isStated)
  }

  #place(axiom: Axiom, isStated: boolean): void {
    switch (axiom.type) {
      case "OntologyIri":
      case "VersionIri":
      case "Import":
      case "Prefix":
      case "OntologyAnnotation":
        this.#keep(this.#statements, axiom, isStated)
        break
      case "SubClassOf":
        if (typeof axiom.subClass === "string") this.#unchecked.add(axiom.subClass)
        else this.#keep(this.#general, axiom, isStated)
        break
      case "EquivalentClasses":
      case "DisjointClasses": {
        const named = axiom.classes.filter(member => typeof member === "string")
        if (named.length === 0) this.#keep(this.#general, axiom, isStated)
        // Thousands of equal classes would each be compared with all others.
        if (axiom.type === "EquivalentClasses" && named.length > mostEqual) break
        for (const iri of named) this.#unchecked.add(iri)
        break
      }
      case "DisjointUnion":
        this.#unchecked.add(axiom.class)
    }
  }

  #keep<Kept extends Axiom>(where: Map<number, Kept>, axiom: Kept, isStated: boolean): void {
    const number = this.#ontology.table.find(axiom)
    if (isStated) where.set(number, axiom)
    else where.delete(number)
  }

  *#checkHidden(): Steps<void> {
    for (const iri of this.#unchecked) {
      if (this.#isHidden(iri)) this.#hidden.add(iri)
      else this.#hidden.delete(iri)
      yield
    }
    this.#unchecked.clear()
  }

  #isHidden(iri: Iri): boolean {
    const definitions = this.#ontology.find("EquivalentClasses", "classes", iri)
    const isDefined = definitions.some(({ classes }) => classes.some(member => typeof member !== "string"))
    return (
      isDefined &&
      (definitions.length > 1 ||
        this.#ontology.hasAny("SubClassOf", "subClass", iri) ||
        this.#ontology.hasAny("DisjointClasses", "classes", iri) ||
        this.#ontology.hasAny("DisjointUnion", "class", iri))
    )
  }

  #inOrder<Kept>(axioms: ReadonlyMap<number, Kept>): Kept[] {
    const { compare } = this.#ontology.order
    return [...axioms].sort(([one], [other]) => compare(one, other)).map(([, axiom]) => axiom)
  }
}

/** What changes of these axioms have made of the ontology, as far as it is about itself. */
export function headerChanges(ontology: Ontology, changes: Int32Array): AxiomChanges {
  const { table } = ontology
  return changesOf(
    ontology,
    new Set(changes.filter(node => headerKinds.has(table.nodes.kind(table.bare(node))))),
  )
}

/** What has come and gone, of axioms with these numbers that did one or the other. */
export function changesOf(ontology: Ontology, changed: Iterable<number>): AxiomChanges {
  const added: Axiom[] = []
  const removed: Axiom[] = []
  for (const node of changed) (ontology.isStated(node) ? added : removed).push(ontology.read(node))
  return { added, removed }
}
