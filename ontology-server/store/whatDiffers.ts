import type { AppliedChange, ListName } from "../../protocol/changes.ts"
import { AxiomDifference } from "../changes/AxiomDifference.ts"
import { placesIn } from "../indexes/definedPlaces.ts"
import { EntityIndex } from "../indexes/EntityIndex.ts"
import type { Axiom, AxiomChanges, AxiomType, EntityKind, Iri } from "../owl/axioms.ts"
import { subjectsOf } from "../owl/entityBlocks.ts"
import { entityKinds, type Ontology } from "../owl/Ontology.ts"
import { isStandardIri, owl, rdfs } from "../owl/vocabulary.ts"
import type { NamedOntology } from "./NamedOntology.ts"

export type Difference = Pick<AppliedChange, "lists" | "iris" | "parents">

/** Nobody follows so many entities one by one. */
const mostIris = 500
const mostAxioms = 3_000

const listOf: Readonly<Record<EntityKind, ListName>> = {
  Class: "classes",
  ObjectProperty: "properties",
  DataProperty: "properties",
  AnnotationProperty: "annotationProperties",
  NamedIndividual: "individuals",
  Datatype: "datatypes",
}

/** The list whose rows or order show what an axiom says; whom it names for the first or last time is seen anyway. */
const shownIn: Readonly<Record<AxiomType, ListName | undefined>> = {
  OntologyIri: "header",
  VersionIri: "header",
  Import: "header",
  Prefix: "header",
  Comment: undefined,
  OntologyAnnotation: "header",
  Declaration: undefined,
  SubClassOf: "classes",
  EquivalentClasses: "classes",
  DisjointClasses: undefined,
  DisjointUnion: undefined,
  HasKey: undefined,
  SubObjectPropertyOf: "properties",
  SubPropertyChainOf: undefined,
  EquivalentObjectProperties: undefined,
  DisjointObjectProperties: undefined,
  InverseObjectProperties: undefined,
  ObjectPropertyDomain: undefined,
  ObjectPropertyRange: undefined,
  FunctionalObjectProperty: undefined,
  InverseFunctionalObjectProperty: undefined,
  TransitiveObjectProperty: undefined,
  SymmetricObjectProperty: undefined,
  AsymmetricObjectProperty: undefined,
  ReflexiveObjectProperty: undefined,
  IrreflexiveObjectProperty: undefined,
  SubDataPropertyOf: "properties",
  EquivalentDataProperties: undefined,
  DisjointDataProperties: undefined,
  DataPropertyDomain: undefined,
  DataPropertyRange: "properties",
  FunctionalDataProperty: undefined,
  DatatypeDefinition: "properties",
  ClassAssertion: "individuals",
  SameIndividual: undefined,
  DifferentIndividuals: undefined,
  ObjectPropertyAssertion: undefined,
  NegativeObjectPropertyAssertion: undefined,
  DataPropertyAssertion: undefined,
  NegativeDataPropertyAssertion: undefined,
  AnnotationAssertion: undefined,
  SubAnnotationPropertyOf: "annotationProperties",
  AnnotationPropertyDomain: undefined,
  AnnotationPropertyRange: undefined,
  Rule: undefined,
  Triple: undefined,
}

/** After a change of so much that it is quicker to read everything anew. */
export const anything: Difference = { lists: [...new Set(Object.values(listOf)), "header"] }

/** What others have to read anew after changes that were just made. `movesTopLevel`: the class tree begins otherwise. */
export function whatDiffers(
  open: NamedOntology,
  made: readonly AxiomChanges[],
  movesTopLevel: boolean,
): Difference {
  const axioms = made.flatMap(({ added, removed }) => [...removed, ...added])
  // What an import brings along may be named anywhere.
  if (axioms.length > mostAxioms || axioms.some(({ type }) => type === "Import")) return anything
  const difference = AxiomDifference.of(made)
  const iris = [...new Set(namedIn(open, difference, axioms))]
  const parents = [...new Set(parentsOfChanged(open, difference, movesTopLevel))]
  const lists = new Set([
    ...axioms.flatMap(axiom => listsShowing(open, axiom)),
    ...comingAndGoing(open, difference),
  ])
  if (parents.length === 0) lists.delete("classes")
  // A prefix stands in the texts of expressions.
  const isAnywhere = iris.length > mostIris || axioms.some(({ type }) => type === "Prefix")
  return { lists: [...lists], parents, ...(!isAnywhere && { iris }) }
}

/** The entities that axioms name, and those that are written otherwise since. Standard words only mark what is said, unless something is said about one. */
function* namedIn({ names }: NamedOntology, { added, removed }: AxiomDifference, axioms: readonly Axiom[]) {
  for (const changed of [added, removed]) {
    const subjects = subjectsIn(changed)
    for (const name of changed.table.names()) {
      const iri = changed.table.nameAt(name)
      const isEntity = changed.kindsOf(iri).length > 0 || names.kindsOf(iri).length > 0
      if (isEntity && (!isStandardIri(iri) || subjects.has(name))) yield iri
    }
  }
  // Expressions write a label only while no other entity has it.
  for (const axiom of axioms)
    if (axiom.type === "AnnotationAssertion" && axiom.property === rdfs("label"))
      if (typeof axiom.value !== "string") yield* names.labelled(axiom.value.value)
}

/** The names that something is said about. */
function subjectsIn(ontology: Ontology): ReadonlySet<number> {
  const { table } = ontology
  return new Set([...ontology.nodes()].flatMap(node => subjectsOf(table, table.bare(node))))
}

/** The lists that have an entity more or less than before. */
function* comingAndGoing({ ontology }: NamedOntology, { added, removed }: AxiomDifference) {
  for (const changed of [added, removed])
    for (const kind of entityKinds)
      for (const iri of changed.entities(kind)) {
        const uses = ontology.countUses(iri, kind)
        const formerUses = uses - added.countUses(iri, kind) + removed.countUses(iri, kind)
        if (uses > 0 !== formerUses > 0) yield listOf[kind]
      }
}

function listsShowing({ names }: NamedOntology, axiom: Axiom): readonly ListName[] {
  if (axiom.type === "AnnotationAssertion" && axiom.property === rdfs("label"))
    return names.kindsOf(axiom.subject).map(kind => listOf[kind])
  // Class axioms that are about no named class stand with the header.
  const isGeneral =
    axiom.type === "SubClassOf"
      ? typeof axiom.subClass !== "string"
      : (axiom.type === "EquivalentClasses" || axiom.type === "DisjointClasses") &&
        axiom.classes.every(member => typeof member !== "string")
  const list = isGeneral ? "header" : shownIn[axiom.type]
  return list ? [list] : []
}

/** The classes whose subclasses are others now, or look otherwise in the tree. */
function* parentsOfChanged(
  { entities, imports }: NamedOntology,
  { added, removed }: AxiomDifference,
  movesTopLevel: boolean,
): Generator<Iri> {
  const indexes = [entities, ...imports.map(({ ontology }) => EntityIndex.of(ontology))]
  const changedRows = new Set<Iri>()
  if (movesTopLevel) yield owl("Thing")
  for (const axiom of [...removed.axioms(), ...added.axioms()]) {
    if (axiom.type === "AnnotationAssertion" && axiom.property === rdfs("label"))
      changedRows.add(axiom.subject)
    if (axiom.type === "EquivalentClasses" && axiom.classes.some(member => typeof member !== "string"))
      for (const member of axiom.classes) if (typeof member === "string") changedRows.add(member)
    for (const [subClass, superClass] of placesIn(axiom)) {
      yield superClass
      // An import may have had it at the top.
      if (indexes.some(index => parentsIn(index, subClass).includes(owl("Thing")))) yield owl("Thing")
      const gained = countSubclasses(EntityIndex.of(added), superClass)
      const lost = countSubclasses(EntityIndex.of(removed), superClass)
      const count = countSubclasses(entities, superClass, gained + 1)
      // Its row shows whether it has any.
      if (count > 0 !== count - gained + lost > 0) changedRows.add(superClass)
    }
  }
  for (const iri of changedRows) for (const index of indexes) yield* parentsIn(index, iri)
}

function countSubclasses(index: EntityIndex, iri: Iri, most?: number): number {
  const name = index.find(iri)
  return name === undefined ? 0 : index.countSubclasses(name, most)
}

function parentsIn(index: EntityIndex, iri: Iri): Iri[] {
  const name = index.find(iri)
  if (name === undefined) return []
  const above = index.superclasses(name).map(each => index.iriOf(each))
  return index.isTopLevel(name) ? [owl("Thing"), ...above] : above
}
