/*
 * Turns what an ontology and its imports state about a class into plain records: the full details
 * of one class for an editor, and short nodes for the rows of a tree. For the details, rows and
 * stated axioms are collected by kind of axiom, and each becomes an entry with an id, a text
 * written with the names of the ontology and marks taken from its axiom. Expressions also pass
 * through shapeOf, which decides whether an entry can be edited in separate fields or only as
 * text. Nothing is kept here between calls: each record is built anew from the open ontology.
 */
import type { AxiomEntry, ClassDetails, ClassNode } from "../../protocol/entities.ts"
import { EntityIndex } from "../indexes/EntityIndex.ts"
import type { ClassExpression, Iri, OwlAxiom } from "../owl/axioms.ts"
import { quantifiers } from "../owl/expressionText.ts"
import { type Ontology, whileUnchanged } from "../owl/Ontology.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { annotationsOf } from "./annotationsOf.ts"
import { axiomId } from "./axiomId.ts"
import type { ClassTree } from "./ClassTree.ts"
import {
  type AncestorRow,
  ancestorRows,
  type ClassRow,
  disjointRows,
  equivalentRows,
  isDefinedClass,
  superclassRows,
} from "./classRows.ts"
import { findStated } from "./findStated.ts"
import { generalAxiomsNaming, generalAxiomText } from "./generalAxiomsNaming.ts"
import { KeptInferences } from "./KeptInferences.ts"
import { writeWithNames } from "./writeWithNames.ts"

/** Undefined for an entity that exists neither here nor in an import. */
export function classDetails(open: OpenOntology, iri: Iri): ClassDetails | undefined {
  // Any kind will do here, not just that of a class, so an IRI known only as a property gets a
  // record too.
  if (open.names.kindsOf(iri).length === 0) return undefined
  const entries = (rows: readonly ClassRow[]) => rows.map(row => entryOf(open, row))
  return {
    id: iri,
    iri,
    label: open.names.label(iri),
    ...annotationsOf(open, iri),
    subClassOfAxioms: entries(superclassRows(open, iri)),
    equivalentClassesAxioms: entries(equivalentRows(open, iri)),
    disjointClassesAxioms: entries(disjointRows(open, iri)),
    disjointUnionAxioms: disjointUnions(open, iri),
    hasKeyAxioms: keys(open, iri),
    generalClassAxioms: generalAxioms(open, iri),
    anonymousAncestorAxioms: inheritedConditions(open, ancestorRows(open, iri)),
    isUnsatisfiable: new KeptInferences(open).isUnsatisfiable(iri),
  }
}

/** A class as its row in a tree shows it. */
export function classNode(open: OpenOntology, tree: ClassTree, iri: Iri): ClassNode {
  // The two flags turn false into undefined, which JSON leaves out, so that a long list of nodes
  // stays small; hasChildren is passed on as it is.
  return {
    id: iri,
    label: open.names.label(iri),
    hasChildren: tree.hasChildren(iri),
    isUnsatisfiable: new KeptInferences(open).isUnsatisfiable(iri) || undefined,
    isDefined: isDefined(open, iri) || undefined,
  }
}

/** The same for all children of a class: some have very many. */
export function classNodes(
  open: OpenOntology,
  tree: ClassTree,
  find: () => Iterable<Iri>,
): Promise<ClassNode[]> {
  // The generator calls find itself and starts its own list, so that a further run would begin
  // from nothing and not add to half a result.
  return whileUnchanged([open.ontology], function* () {
    const nodes: ClassNode[] = []
    for (const iri of find()) {
      nodes.push(classNode(open, tree, iri))
      // Control goes back after each node, so that a class with very many children need not be
      // worked through in one go.
      yield
    }
    return nodes
  })
}

function isDefined(open: OpenOntology, iri: Iri): boolean {
  // Most classes have none, and some of these are named by very many axioms.
  const indexes = [open.entities, ...open.imports.map(({ ontology }) => EntityIndex.of(ontology))]
  // The quick question to the indexes comes first and spares most classes the search through
  // axioms. It does not suffice alone: where A is equivalent only to the named class B,
  // isDefinedClass finds no expression and the answer is false.
  return indexes.some(index => index.hasEquivalents(iri)) && isDefinedClass(open, iri)
}

function entryOf(open: OpenOntology, { type, id, other, axiom, ontologyIri }: ClassRow): AxiomEntry {
  // One axiom gives a row for each other class in it. DisjointClasses of A, B and C gives A the
  // rows B and C, both marked as shared, since a change to that axiom concerns more than the one
  // row; a plain pair has no mark.
  const isShared = axiom.type === "DisjointClasses" && axiom.classes.length > 2
  return {
    id,
    type,
    ...(typeof other === "string"
      ? { definition: open.names.distinct(other) }
      : writeWithNames(open, write => write(other))),
    ...shapeOf(other),
    isAllDisjointClasses: isShared || undefined,
    ...marksOf(axiom, ontologyIri),
  }
}

function marksOf(
  { annotations }: OwlAxiom,
  ontologyIri: Iri | undefined,
): Pick<AxiomEntry, "isAnnotated" | "ontologyIri"> {
  // A missing list of annotations and an empty one count the same: the field stays undefined.
  return {
    isAnnotated: Boolean(annotations?.length) || undefined,
    ontologyIri,
  }
}

/** The parts of a restriction that the editor offers in fields of their own. */
function shapeOf(
  expression: ClassExpression,
): Pick<
  AxiomEntry,
  | "isRestriction"
  | "propertyIri"
  | "restrictionType"
  | "fillerIri"
  | "cardinality"
  | "isComplex"
  | "expressionType"
> {
  // A named class adds no fields at all to its entry, not even isComplex.
  if (typeof expression === "string") return {}
  const restrictionType = restrictionTypes[expression.type]
  const restricted = "property" in expression ? expression.property : undefined
  // The property may itself be an expression around a property. Its IRI is still reported, but the
  // check below then treats the whole as complex.
  const propertyIri = typeof restricted === "object" ? restricted.property : restricted
  if (restrictionType && typeof restricted === "string") {
    const filler =
      "filler" in expression ? expression.filler : "value" in expression ? expression.value : undefined
    // Only a filler with an IRI fits into a field. An ObjectHasValue on p with the value i gives
    // restrictionType "value" and fillerIri i; with the blank node "_:b1" it falls through to
    // isComplex, as does a nested expression or a missing filler.
    if (typeof filler === "string" && !filler.startsWith("_:"))
      return {
        isRestriction: true,
        propertyIri,
        restrictionType,
        fillerIri: filler,
        cardinality: "cardinality" in expression ? expression.cardinality : undefined,
      }
  }
  return { isComplex: true, expressionType: expression.type, propertyIri }
}

/**
 * A type without an entry here is never offered in fields, since shapeOf then reports it as
 * complex.
 */
const restrictionTypes: Partial<Record<Exclude<ClassExpression, string>["type"], string>> = {
  ...quantifiers,
  ObjectHasValue: "value",
  DataHasValue: "value",
}

/**
 * The text names all parts of the union, but members holds only the named classes. With A, B and
 * one expression the text has three parts, members two, and isComplex tells of the difference.
 */
function disjointUnions(open: OpenOntology, iri: Iri): AxiomEntry[] {
  return findStated(open, "DisjointUnion", "class", iri).map(
    ({ axiom, ontologyIri }): AxiomEntry => ({
      id: axiomId(axiom),
      type: "DisjointUnion",
      ...writeWithNames(open, write => axiom.classes.map(write).join(", ")),
      members: axiom.classes.filter(member => typeof member === "string"),
      isComplex: axiom.classes.some(member => typeof member !== "string") || undefined,
      ...marksOf(axiom, ontologyIri),
    }),
  )
}

function keys(open: OpenOntology, iri: Iri): AxiomEntry[] {
  return findStated(open, "HasKey", "class", iri).map(({ axiom, ontologyIri }): AxiomEntry => {
    // Object properties come before data properties, and the text and the list of IRIs both keep
    // this order. Unlike the members of a union, a property expression is not dropped from the
    // list but stands there as the property inside it.
    const properties = [...axiom.objectProperties, ...axiom.dataProperties]
    return {
      id: axiomId(axiom),
      type: "HasKey",
      ...writeWithNames(open, write => properties.map(write).join(", ")),
      properties: properties.map(property => (typeof property === "string" ? property : property.property)),
      isComplex: properties.some(property => typeof property !== "string") || undefined,
      ...marksOf(axiom, ontologyIri),
    }
  })
}

/** Axioms between expressions that name the class on either side. */
function generalAxioms(open: OpenOntology, iri: Iri): AxiomEntry[] {
  const entries = (ontology: Ontology, ontologyIri?: Iri): AxiomEntry[] =>
    generalAxiomsNaming(ontology, iri).map(
      (axiom): AxiomEntry => ({
        id: axiomId(axiom),
        type: "SubClassOf",
        ...writeWithNames(open, write => generalAxiomText(axiom, write)),
        ...marksOf(axiom, ontologyIri),
      }),
    )
  // The ontology's own axioms come first and carry no ontologyIri. Nothing is merged: an axiom
  // that stands here and in an import gives an entry for each.
  return [...entries(open.ontology), ...open.imports.flatMap(({ iri, ontology }) => entries(ontology, iri))]
}

function inheritedConditions(open: OpenOntology, rows: readonly AncestorRow[]): AxiomEntry[] {
  return rows.map(({ id, ancestor, condition, isFromDefinition, ontologyIri }): AxiomEntry => {
    // A condition can be a named class when it is one part of an ancestor's definition: "B and (p
    // some C)" gives one row for B, which can be navigated to, and one for the restriction, which
    // has a Manchester text instead. The class itself counts as the first of its ancestors, so its
    // own conditions are among the rows.
    const isNamed = typeof condition === "string"
    const text = isNamed
      ? { definition: open.names.distinct(condition) }
      : writeWithNames(open, write => write(condition))
    return {
      id,
      type: "SubClassOf",
      ...text,
      ...shapeOf(condition),
      manchester: isNamed ? undefined : text.definition,
      ancestorIri: ancestor,
      ancestorLabel: open.names.distinct(ancestor),
      fromDefinition: isFromDefinition,
      navigable: isNamed,
      ontologyIri,
    }
  })
}
