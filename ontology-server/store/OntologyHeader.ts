/*
 * Answers what an ontology states about itself and how large it is from maps and sums that one
 * pass over its axioms fills. `of` makes one header for each open ontology and subscribes it to
 * changes, so later edits touch only the axioms that they add or remove. The first pass and the
 * edits both go through `#place`, which sorts an axiom into the statements, the general axioms or
 * the check for hidden ones. That check asks the ontology itself, so a change must already be made
 * there when the header hears of it. Entity and axiom counts are not kept here but read from the
 * index and the ontology on request.
 */
import type { EntityCounts } from "../../protocol/routes/opening.ts"
import { kindOf, nodeKinds } from "../owl/AxiomTable.ts"
import {
  type Axiom,
  type AxiomOf,
  type AxiomType,
  axiomFields,
  type EntityKind,
  type GeneralAxiom,
  type Iri,
} from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { countTriples } from "./countTriples.ts"
import type { EntityIndex } from "./EntityIndex.ts"
import type { OpenOntology } from "./OpenOntology.ts"

export type HeaderType = "OntologyIri" | "VersionIri" | "Import" | "Prefix" | "OntologyAnnotation"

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
/**
 * Whatever `axiomFields` has beyond these counts as an axiom, and as a logical one unless
 * `nonLogicalTypes` has it too: a new type belongs in one of these lists if it is neither.
 */
const otherTypes: ReadonlySet<string> = new Set([...headerTypes, "HeadComment", "Triple"])
/** What OWL calls axioms. */
const owlTypes = Object.keys(axiomFields).filter((type): type is AxiomType => !otherTypes.has(type))

/**
 * Weak, so that a header does not keep a closed ontology in memory.
 */
const headers = new WeakMap<OpenOntology, OntologyHeader>()

/**
 * What an ontology says about itself, its general class axioms and its counts, kept up to date with every edit,
 * so that none of them needs a look at all axioms.
 */
export class OntologyHeader {
  readonly #ontology: Ontology
  readonly #entities: EntityIndex
  /** By their numbers in the ontology, which follow the order of the file. */
  readonly #statements = new Map<number, AxiomOf<HeaderType>>()
  readonly #general = new Map<number, GeneralAxiom>()
  #tripleCount = 0
  /** Classes whose definition and further axioms together say something about other classes. */
  readonly #hidden = new Set<Iri>()

  static of(open: OpenOntology): OntologyHeader {
    const known = headers.get(open)
    if (known) return known
    const header = new OntologyHeader(open)
    open.onChange(({ added, removed }) => {
      // Removed ones go first: an axiom that is on both sides of a change ends up as stated.
      for (const axiom of removed) header.#follow(axiom, false)
      for (const axiom of added) header.#follow(axiom, true)
    })
    headers.set(open, header)
    return header
  }

  private constructor({ ontology, entities }: OpenOntology) {
    this.#ontology = ontology
    this.#entities = entities
    const { table } = ontology
    const { nodes } = table
    const isName = (node: number) => nodes.kind(node) === nodeKinds.NAME
    for (const node of ontology.nodes()) {
      const kind = nodes.kind(table.bare(node))
      this.#tripleCount += countTriples(table, node)
      if (headerKinds.has(kind)) this.#place(table.read(node) as AxiomOf<HeaderType>, true)
      else if (generalKinds.has(kind)) {
        // Only axioms with something other than a name here are read in full. The others can still
        // make a class hidden, but only one with a complex definition, and that definition passes
        // this test itself and has its named classes checked against the whole ontology.
        const first = nodes.operand(table.bare(node), 0)
        if (kind === SUBCLASS ? !isName(first) : !members(first).every(isName))
          this.#place(table.read(node) as GeneralAxiom, true)
      }
    }

    function members(set: number): number[] {
      return Array.from({ length: nodes.size(set) }, (_, index) => nodes.operand(set, index))
    }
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
    const count = (kind: EntityKind) => this.#entities.entities(kind).length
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
    // With 10 axioms, 3 of them declarations and 2 annotation assertions, this gives 10 and 5.
    const total = (types: readonly AxiomType[]) =>
      types.reduce((sum, type) => sum + this.#ontology.count(type), 0)
    const axiomCount = total(owlTypes)
    return { axiomCount, logicalAxiomCount: axiomCount - total(nonLogicalTypes) }
  }

  get tripleCount(): number {
    return this.#tripleCount
  }

  #follow(axiom: Axiom, isStated: boolean): void {
    const { table } = this.#ontology
    // A removed axiom must still have its number in the table, since its triples are counted again
    // to be subtracted.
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
        if (typeof axiom.subClass === "string") this.#checkHidden(axiom.subClass)
        else this.#keep(this.#general, axiom, isStated)
        break
      case "EquivalentClasses":
      case "DisjointClasses": {
        // One named member is enough to make it an axiom about that class, so only a set of
        // nothing but expressions is general.
        const named = axiom.classes.filter(member => typeof member === "string")
        if (named.length === 0) this.#keep(this.#general, axiom, isStated)
        for (const iri of named) this.#checkHidden(iri)
        break
      }
      case "DisjointUnion":
        this.#checkHidden(axiom.class)
    }
  }

  #keep<Kept extends Axiom>(where: Map<number, Kept>, axiom: Kept, isStated: boolean): void {
    const number = this.#ontology.table.find(axiom)
    if (isStated) where.set(number, axiom)
    else where.delete(number)
  }

  /**
   * Works out the answer anew instead of counting up and down, so additions and removals need no
   * distinction. If A is equivalent to "B and C", that alone is a plain definition; with A also a
   * subclass of D, it follows that "B and C" is a subclass of D, and A is hidden.
   */
  #checkHidden(iri: Iri): void {
    const definitions = this.#ontology.find("EquivalentClasses", "classes", iri)
    const isDefined = definitions.some(({ classes }) => classes.some(member => typeof member !== "string"))
    const isHidden =
      isDefined &&
      (definitions.length > 1 ||
        this.#ontology.hasAny("SubClassOf", "subClass", iri) ||
        this.#ontology.hasAny("DisjointClasses", "classes", iri) ||
        this.#ontology.hasAny("DisjointUnion", "class", iri))
    if (isHidden) this.#hidden.add(iri)
    else this.#hidden.delete(iri)
  }

  #inOrder<Kept>(axioms: ReadonlyMap<number, Kept>): Kept[] {
    const { table } = this.#ontology
    // The number of the bare axiom decides, and its own number only between equals: one numbered
    // 90 whose bare number is 12 comes before one whose bare number is 40.
    return [...axioms]
      .sort(([one], [other]) => table.bare(one) - table.bare(other) || one - other)
      .map(([, axiom]) => axiom)
  }
}
