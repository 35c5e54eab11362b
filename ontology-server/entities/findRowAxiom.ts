/*
 * Finds the axioms behind a row that an editor shows, given the row's id or text and perhaps the
 * title of its section. Each title leads to a function that builds the rows of that section anew,
 * each with its axiom and the names it may be asked for by. The first row with a matching name
 * wins, and the ontology is then asked for all variants of its axiom. The rows come largely from
 * the same functions that fill the editors, so ids made there are found again here.
 */
import { type Axiom, type Iri, isOwlAxiom, type OwlAxiom } from "../owl/axioms.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"
import { axiomId } from "./axiomId.ts"
import { ancestorRows, type ClassAxiomType, classAxiom, classRows } from "./classRows.ts"
import { findStated, type Stated } from "./findStated.ts"
import { generalAxiomsNaming, generalAxiomText } from "./generalAxiomsNaming.ts"
import { dataAssertions, objectAssertions } from "./individualItem.ts"
import { chainText, targetText } from "./propertyItem.ts"
import { type PropertyRelationName, propertyKindOf, propertyRelations } from "./propertyRelations.ts"

/** An axiom as an editor's section shows it: by an id or a text. */
interface Row {
  /**
   * A row is found when any one of these equals the wanted text exactly, including upper and lower
   * case.
   */
  readonly names: readonly string[]
  readonly axiom: Axiom
}

type RowsOf = (open: NamedOntology, iri: Iri) => readonly Row[]

/**
 * These two have to stand above the table, which reads them as soon as the module loads; the
 * functions that build them are hoisted and may follow further down.
 */
const equivalents = classOrProperty("EquivalentTo", "equivalent")
const disjoints = classOrProperty("DisjointWith", "disjoint")

/** The sections of the editors by their titles. */
const sections: Readonly<Record<string, RowsOf>> = {
  "Equivalent To": equivalents,
  "Disjoint With": disjoints,
  "SubClass Of": rowsOfClass("SubClassOf"),
  "General class axioms": (open, iri) =>
    generalAxiomsNaming(open.ontology, iri).map(axiom => ({
      names: [axiomId(axiom), generalAxiomText(axiom, expression => open.names.expression(expression))],
      axiom,
    })),
  "SubClass Of (Anonymous Ancestor)": (open, iri) =>
    ancestorRows(open, iri)
      .filter(({ isFromDefinition }) => !isFromDefinition)
      .map(({ id, ancestor, condition }) => ({
        names: [id, open.names.expression(condition)],
        axiom: classAxiom("SubClassOf", ancestor, condition),
      })),
  Instances: (open, iri) =>
    findStated(open, "ClassAssertion", "class", iri).map(({ axiom }) => ({
      names: [axiom.individual],
      axiom,
    })),
  Types: (open, iri) =>
    findStated(open, "ClassAssertion", "individual", iri).map(({ axiom }) => ({
      names: [targetText(open, axiom.class)],
      axiom,
    })),
  "Property assertions": (open, iri) =>
    [...objectAssertions, ...dataAssertions].flatMap(type => byId(findStated(open, type, "subject", iri))),
  "Target for Key": (open, iri) => byId(findStated(open, "HasKey", "class", iri)),
  "Disjoint Union Of": (open, iri) => byId(findStated(open, "DisjointUnion", "class", iri)),
  "SubProperty Of": related("subProperty"),
  Superproperties: related("subProperty"),
  "Inverse Of": related("inverse"),
  "Domains (Intersection)": related("domain"),
  "Domains (intersection)": related("domain"),
  "Ranges (Intersection)": related("range"),
  "Range (intersection)": related("range"),
  "SuperProperty Of (Chain)": (open, iri) =>
    findStated(open, "SubPropertyChainOf", "superProperty", iri).map(({ axiom }) => ({
      names: [chainText(axiom)],
      axiom,
    })),
  "Same Individual As": individuals("SameIndividual"),
  "Different Individual From": individuals("DifferentIndividuals"),
}

/**
 * The axioms behind a row of an editor, one for each set of annotations with which it is stated. `row` is the row's
 * id or text, `section` the title above it; without one all sections are searched.
 */
export function findRowAxiom(open: NamedOntology, iri: Iri, row: string, section = ""): readonly OwlAxiom[] {
  // An unknown title is treated like none. Object.hasOwn keeps a title such as "constructor" from
  // reaching what every object inherits.
  const searched = Object.hasOwn(sections, section) ? [sections[section]!] : Object.values(sections)
  for (const rowsOf of searched) {
    // Without a section the order of the table decides. If B is both equivalent to A and a
    // superclass of A, the row B leads to the equivalence; only the title "SubClass Of" leads to
    // the other axiom.
    const found = rowsOf(open, iri).find(({ names }) => names.includes(row.trim()))
    // The variants are asked of the open ontology alone, even where the row was taken from an
    // import.
    if (found) return open.ontology.variants(found.axiom).filter(isOwlAxiom)
  }
  return []
}

/**
 * An expression can be asked for by its id or its text, a named class also by its bare label.
 */
function rowsOfClass(type: ClassAxiomType): RowsOf {
  return (open, iri) =>
    classRows(open, iri, type).map(({ id, other, axiom }) => ({
      names: [
        id,
        open.names.expression(other),
        ...(typeof other === "string" ? [open.names.label(other)] : []),
      ],
      axiom,
    }))
}

function related(name: PropertyRelationName): RowsOf {
  return (open, iri) => {
    // A class has no property kind and so gets no rows here, which lets classOrProperty ask both
    // sides without knowing what the IRI is.
    const kind = propertyKindOf(open.names.kindsOf(iri))
    const relation = kind && propertyRelations[name][kind]
    return (relation?.stated(open, iri) ?? []).map(({ target, axiom }) => ({
      names: [targetText(open, target), open.names.expression(target)],
      axiom,
    }))
  }
}

/** Some sections stand in the editors of classes and of properties. */
function classOrProperty(type: ClassAxiomType, name: PropertyRelationName): RowsOf {
  return (open, iri) => [...rowsOfClass(type)(open, iri), ...related(name)(open, iri)]
}

/**
 * An axiom about a, b and c, asked for from a, is found by b or by c, and either leads to the
 * whole axiom.
 */
function individuals(type: "SameIndividual" | "DifferentIndividuals"): RowsOf {
  return (open, iri) =>
    findStated(open, type, "individuals", iri).map(({ axiom }) => ({
      names: axiom.individuals.filter(other => other !== iri),
      axiom,
    }))
}

/**
 * For sections whose rows are known by their axiom id alone; a text finds nothing in them.
 */
function byId(stated: readonly Stated[]): readonly Row[] {
  return stated.map(({ axiom }) => ({ names: [axiomId(axiom)], axiom }))
}
