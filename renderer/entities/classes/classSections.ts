import { mutationService } from "../../editing/mutationService.ts"
import type { AxiomEntry, ClassDetails, ClassItem } from "../../ontology/classItem.ts"
import {
  type ClassRow,
  deleteAncestorCondition,
  handleDeleteAxiom,
  handleDeleteGca,
} from "./deleteClassRow.ts"
import type { WriteAxiom } from "./WriteAxiom.ts"
import { writeAncestorCondition, writeGeneralAxiom, writeRelation } from "./writeClassExpressions.tsx"
import { writeDisjointClass, writeDisjointUnion, writeInstance, writeKey } from "./writeClassSelections.tsx"

/** What the sections show: the class's own lists and its instances. */
export type ClassLists = Partial<ClassItem & ClassDetails> & {
  readonly instances?: readonly AxiomEntry[] | undefined
  readonly inferredInstances?: readonly AxiomEntry[] | undefined
}

type ListName = {
  [Field in keyof ClassLists]-?: readonly AxiomEntry[] extends ClassLists[Field] ? Field : never
}[keyof ClassLists]

/** One kind of axiom in the class editor. */
interface ClassSection {
  /** By which requests about annotations on axioms name the section, too. */
  readonly title: string
  /** For whoever does not know the word yet; `{name}` is the class. */
  readonly meaning: string
  readonly field: ListName
  /** What a reasoner adds in the inferred view. */
  readonly inferredField?: ListName
  /** Rows are marked when they make the class unsatisfiable. */
  readonly marksConflicts?: boolean
  /** Says that there is nothing; the others are only their heading then. */
  readonly tellsEmpty?: boolean
  /** What a row is called in the notice about a deletion that failed. */
  readonly rowName: string
  readonly remove: (row: ClassRow) => Promise<void>
  readonly write?: WriteAxiom
  /** The others have a button for new axioms. */
  readonly isOnlyEdited?: boolean
  /** Stands in the second column, where there is room for two. */
  readonly isAside?: boolean
}

export const classSections: readonly ClassSection[] = [
  {
    title: "Equivalent To",
    meaning: "what makes something a {name}",
    field: "equivalentClassesAxioms",
    inferredField: "inferredEquivalentClassesAxioms",
    marksConflicts: true,
    tellsEmpty: true,
    rowName: "axiom",
    remove: row => handleDeleteAxiom("EquivalentTo", row),
    write: writeRelation("EquivalentTo", "Equivalent Class Expression"),
  },
  {
    title: "SubClass Of",
    meaning: "what every {name} also is",
    field: "subClassOfAxioms",
    inferredField: "inferredSubClassOfAxioms",
    marksConflicts: true,
    tellsEmpty: true,
    rowName: "axiom",
    remove: row => handleDeleteAxiom("SubClassOf", row),
    write: writeRelation("SubClassOf", "SubClass Expression"),
  },
  {
    title: "General class axioms",
    meaning: "conditions that begin with an expression and lead to {name}",
    field: "generalClassAxioms",
    marksConflicts: true,
    rowName: "general class axiom",
    remove: handleDeleteGca,
    write: writeGeneralAxiom,
  },
  {
    title: "SubClass Of (Anonymous Ancestor)",
    meaning: "what {name} takes over from the classes above it",
    field: "anonymousAncestorAxioms",
    tellsEmpty: true,
    rowName: "axiom",
    remove: deleteAncestorCondition,
    write: writeAncestorCondition,
    isOnlyEdited: true,
  },
  {
    title: "Instances",
    meaning: "single things that are a {name}",
    isAside: true,
    field: "instances",
    inferredField: "inferredInstances",
    rowName: "instance",
    remove: ({ copy, classIri, axiom }) =>
      mutationService.applyMutations(copy, [{ type: "removeClassAssertion", iri: axiom.id, classIri }]),
    write: writeInstance,
  },
  {
    title: "Target for Key",
    meaning: "properties by whose values one {name} is told from another",
    isAside: true,
    field: "hasKeyAxioms",
    rowName: "has key",
    remove: ({ copy, classIri, axiom }) =>
      mutationService.applyMutations(copy, [{ type: "deleteHasKey", iri: classIri, target: axiom.id }]),
    write: writeKey,
  },
  {
    title: "Disjoint With",
    meaning: "what no {name} can be",
    isAside: true,
    field: "disjointClassesAxioms",
    inferredField: "inferredDisjointClassesAxioms",
    marksConflicts: true,
    rowName: "axiom",
    remove: row => handleDeleteAxiom("DisjointWith", row),
    write: writeDisjointClass,
  },
  {
    title: "Disjoint Union Of",
    meaning: "classes that divide {name} up completely, without overlap",
    isAside: true,
    field: "disjointUnionAxioms",
    marksConflicts: true,
    rowName: "disjoint union",
    remove: ({ copy, classIri, axiom }) =>
      mutationService.applyMutations(copy, [
        { type: "deleteDisjointUnion", iri: classIri, target: axiom.id },
      ]),
    write: writeDisjointUnion,
  },
]
