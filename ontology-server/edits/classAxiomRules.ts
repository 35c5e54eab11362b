/*
 * Adds disjoint unions, keys and general class axioms, and deletes rows by the id computed from
 * their axiom. An id cannot be turned back into its axiom, so each deletion computes the ids of
 * candidates and compares them. Deleting any row starts with the class whose editor shows it, goes
 * on to the general class axioms, and ends with a scan of the ontology and its imports. What is
 * found in an import is refused.
 */
import { axiomId } from "../entities/axiomId.ts"
import { ancestorRows, type ClassAxiomType, classRows } from "../entities/classRows.ts"
import { findStated, type Stated } from "../entities/findStated.ts"
import { generalAxiomsNaming, generalAxiomText } from "../entities/generalAxiomsNaming.ts"
import { OntologyHeader } from "../indexes/OntologyHeader.ts"
import type { AxiomChanges, GeneralAxiom, Iri } from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { Refusal } from "../Refusal.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"
import type { EditRule } from "./EditRule.ts"
import { findClassRow, refuseDefinitionPart } from "./findClassRow.ts"
import { readIriList, refuseOtherKind } from "./naming.ts"
import { retractRow } from "./relatingClasses.ts"
import { nothing, refuseImported, retract, state } from "./stating.ts"

const rowTypes: readonly ClassAxiomType[] = ["SubClassOf", "EquivalentTo", "DisjointWith"]

/** Disjoint unions, keys, general class axioms, and the deletion of any row by its id. */
export const classAxiomRules = {
  addDisjointUnion: {
    title: "Add disjoint union to",
    changes: (open, { iri, value }) => {
      refuseOtherKind(open, iri, ["Class"])
      const classes = readIriList(open, value, ["Class"])
      if (classes.length < 2) throw new Refusal("invalid", "A disjoint union needs at least two classes.")
      if (classes.includes(iri)) throw new Refusal("invalid", "A class cannot be put in relation to itself.")
      return state(open, { type: "DisjointUnion", class: iri, classes })
    },
  },
  deleteDisjointUnion: {
    title: "Delete disjoint union of",
    // Here the target is the id of the row, not an IRI.
    changes: (open, { iri, target }) =>
      retractById(open, findStated(open, "DisjointUnion", "class", iri), target),
  },
  addHasKey: {
    title: "Add key to",
    changes: (open, { iri, value }) => {
      refuseOtherKind(open, iri, ["Class"])
      const properties = readIriList(open, value, ["ObjectProperty", "DataProperty"])
      if (properties.length === 0) throw new Refusal("invalid", "Choose at least one property.")
      // Both lists below use this one test, so each property lands in exactly one of them; one
      // that is declared as both kinds goes to the data properties.
      const isData = (property: Iri) => open.names.kindsOf(property).includes("DataProperty")
      return state(open, {
        type: "HasKey",
        class: iri,
        objectProperties: properties.filter(property => !isData(property)),
        dataProperties: properties.filter(isData),
      })
    },
  },
  deleteHasKey: {
    title: "Delete key of",
    changes: (open, { iri, target }) => retractById(open, findStated(open, "HasKey", "class", iri), target),
  },
  addGCAIntersection: addGeneral("ObjectIntersectionOf"),
  addGCAUnion: addGeneral("ObjectUnionOf"),
  deleteAxiom: {
    title: "Delete axiom of",
    // In this edit the iri field carries the row's id and ancestorIri the class. An empty class or
    // an undefined result leads on to the general search, whereas an empty change is an object and
    // would end it.
    changes: (open, { iri: id, ancestorIri, value }) =>
      (ancestorIri && retractFrom(open, ancestorIri, id, value.trim())) ||
      retractGeneral(open, id, value.trim()),
  },
} as const satisfies Record<string, EditRule>

/**
 * The chosen classes form the subclass side and the edited class is the superclass: A and B added
 * to C as an intersection state that whatever is both A and B is a C.
 */
function addGeneral(type: "ObjectIntersectionOf" | "ObjectUnionOf"): EditRule {
  return {
    title: "Add general class axiom to",
    changes: (open, { iri, value }) => {
      if (!open.names.kindsOf(iri).includes("Class"))
        throw new Refusal("invalid", `${open.names.label(iri)} is no class.`)
      const operands = readIriList(open, value, ["Class"])
      if (operands.length < 2) throw new Refusal("invalid", "Choose at least two classes.")
      return state(open, { type: "SubClassOf", subClass: { type, operands }, superClass: iri })
    },
  }
}

function retractById(
  open: NamedOntology,
  stated: readonly Stated<"DisjointUnion" | "HasKey">[],
  id: string,
): AxiomChanges {
  // A match with an ontologyIri comes from an import; without one it is the ontology's own and can
  // be retracted.
  const found = stated.find(({ axiom }) => axiomId(axiom) === id)
  if (found?.ontologyIri !== undefined) refuseImported(found.ontologyIri)
  return found ? retract(open, found.axiom) : nothing
}

/** Removes the axiom that a row of this class's editor shows; undefined when there is no such row. */
function retractFrom(open: NamedOntology, iri: Iri, id: string, text: string): AxiomChanges | undefined {
  // Exact ids are tried first for each kind of row. The search that is also given the text comes
  // later, so that it cannot win over an exact match elsewhere.
  for (const type of rowTypes) {
    const row = classRows(open, iri, type).find(row => row.id === id)
    if (row) return retractRow(open, iri, row)
  }
  for (const stated of [
    findStated(open, "DisjointUnion", "class", iri),
    findStated(open, "HasKey", "class", iri),
  ]) {
    // Compared by identity: retractById returns this shared constant when no axiom has the id. A
    // freshly built empty change would end the search too early.
    const changes = retractById(open, stated, id)
    if (changes !== nothing) return changes
  }
  const general = generalAxiomsNaming(open.ontology, iri).find(axiom => axiomId(axiom) === id)
  if (general) return retract(open, general)
  for (const type of rowTypes) {
    const row = findClassRow(open, type, iri, id, text)
    if (row) return retractRow(open, iri, row)
  }
  // Asked last, because it ends in a refusal: the row belongs to this class itself, not to an
  // ancestor, but shows part of a definition.
  const isPart = ancestorRows(open, iri).some(
    row => row.id === id && row.ancestor === iri && row.isFromDefinition,
  )
  if (isPart) refuseDefinitionPart(open, iri)
  return undefined
}

function retractGeneral(open: NamedOntology, id: string, text: string): AxiomChanges {
  const write = (axiom: GeneralAxiom) =>
    generalAxiomText(axiom, expression => open.names.expression(expression))
  const axioms = OntologyHeader.of(open).generalAxioms
  // The id is looked for among all general axioms before any text is compared. An empty text
  // matches none.
  const found =
    axioms.find(axiom => axiomId(axiom) === id) ?? axioms.find(axiom => text !== "" && write(axiom) === text)
  if (found) return retract(open, found)
  // Whoever names no class leaves only the long way.
  const own = findById(open.ontology, id)
  if (own) return retract(open, own)
  // Imports come after the ontology itself, so an axiom stated in both is deleted here rather than
  // refused.
  for (const { iri, ontology } of open.imports) if (findById(ontology, id)) refuseImported(iri)
  return nothing
}

/**
 * Computes an id for each axiom of these types until one fits, which is slow in a large ontology;
 * hence the narrower searches before it.
 */
function findById(ontology: Ontology, id: string) {
  for (const type of [
    "SubClassOf",
    "EquivalentClasses",
    "DisjointClasses",
    "DisjointUnion",
    "HasKey",
  ] as const)
    for (const axiom of ontology.axioms(type)) if (axiomId(axiom) === id) return axiom
  return undefined
}
