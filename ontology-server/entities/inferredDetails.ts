/*
 * Works out what a reasoner's conclusions add to the stated axioms about a class, a property or an
 * individual. Conclusions are kept in numbered groups of names that mean the same, so each
 * function turns an IRI into its number, walks to neighbouring groups and spreads those into
 * members again. What is already stated is then taken away, which leaves only news for the editor.
 * An IRI that the conclusions do not know gives empty lists.
 */
import type { InferredClassAxiom, NamedEntity } from "../../protocol/routes/reasoning.ts"
import type { Iri } from "../owl/axioms.ts"
import { boundaries } from "../owl/Ontology.ts"
import { owl } from "../owl/vocabulary.ts"
import type { Reasoned } from "../reasoning/ReasonedOntology.ts"
import { BOTTOM, TOP } from "../reasoning/Taxonomy.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"
import { disjointRows, equivalentRows, superclassRows } from "./classRows.ts"
import { findStated } from "./findStated.ts"
import { hierarchiesOf } from "./reasoningRecords.ts"

/** Tells of a class that it can have no members, or that everything is one. */
const equals = (name: "Nothing" | "Thing"): InferredClassAxiom => ({
  id: owl(name),
  type: "EquivalentTo",
  definition: `owl:${name}`,
  isInferred: true,
})

/** What a reasoner adds to the class editor. */
export function inferredClassDetails(open: NamedOntology, reasoned: Reasoned, iri: Iri) {
  const { classes } = reasoned.conclusions
  const group = classes.groupOf(iri)
  // Membership of the bottom group is reported only for a consistent ontology. Otherwise the flag
  // is false and the ordinary rows are made.
  const isUnsatisfiable = reasoned.conclusions.isConsistent && group === BOTTOM
  const isKnown = group !== undefined
  // Turns IRIs into rows, without the class itself and without those whose id a stated row has. If
  // the parents are B and C and B is stated, only C is left.
  const rows = (
    type: InferredClassAxiom["type"],
    inferred: Iterable<Iri>,
    stated: readonly { readonly id: string }[],
  ): InferredClassAxiom[] => {
    // The class has to be in here because the members of its own group include it, and it would be
    // listed as its own equivalent.
    const known = new Set([iri, ...stated.map(({ id }) => id)])
    return hierarchiesOf(open, reasoned.conclusions)
      .classes.named([...new Set(inferred)].filter(other => !known.has(other)))
      .map(({ iri: id, label }) => ({ id, type, definition: label, isInferred: true }))
  }
  // Only the groups directly above are asked. A parent group with two equivalent names gives both.
  const superclasses = isKnown ? [...classes.parents(group)].flatMap(parent => classes.members(parent)) : []
  const statedEquivalents = equivalentRows(open, iri)
  // Gives a list of one or none, so that the result can be spread or used as it stands.
  const unlessStated = (row: InferredClassAxiom) =>
    statedEquivalents.some(({ id }) => id === row.id) ? [] : [row]
  // A class without possible members is below every class and disjoint with every class, so the
  // one row that says so replaces all the others.
  if (isUnsatisfiable) {
    return {
      inferredSubClassOfAxioms: [],
      inferredEquivalentClassesAxioms: unlessStated(equals("Nothing")),
      inferredDisjointClassesAxioms: [],
      isUnsatisfiable,
    }
  }
  // A class in the top group is told to equal owl:Thing, except owl:Thing itself. The other
  // members of its group follow as rows of their own.
  return {
    inferredSubClassOfAxioms: rows("SubClassOf", superclasses, superclassRows(open, iri)),
    inferredEquivalentClassesAxioms: [
      ...(group === TOP && iri !== owl("Thing") ? unlessStated(equals("Thing")) : []),
      ...rows("EquivalentTo", isKnown ? classes.members(group) : [], statedEquivalents),
    ],
    inferredDisjointClassesAxioms: rows(
      "DisjointWith",
      isKnown ? excludedAbove(open, reasoned, group) : [],
      disjointRows(open, iri),
    ),
    isUnsatisfiable,
  }
}

/** What a class may not share members with, because it or a class above it is said not to. */
function excludedAbove(open: NamedOntology, { conclusions }: Reasoned, group: number): Iri[] {
  // Disjointness is inherited: if A is below B, and B is said to be disjoint with C, then C is
  // returned for A. The class's own group comes first, so what is said of an equivalent name
  // counts too. In a disjoint union each part excludes the other parts. Anonymous expressions are
  // dropped because the rows need names, and repeated names are left for the caller to merge.
  const { classes } = conclusions
  return [group, ...classes.ancestors(group)]
    .flatMap(each => classes.members(each))
    .flatMap(above => [
      ...disjointRows(open, above).map(({ other }) => other),
      ...findStated(open, "DisjointUnion", "classes", above).flatMap(({ axiom }) =>
        axiom.classes.filter(other => other !== above),
      ),
    ])
    .filter(other => typeof other === "string")
}

/** Properties that mean the same, and the next ones above. */
export function inferredPropertyDetails(open: NamedOntology, { conclusions }: Reasoned, iri: Iri) {
  // An IRI that is used as both kinds of property is treated as a data property.
  const isData = open.names.kindsOf(iri).includes("DataProperty")
  const properties = isData ? conclusions.dataProperties : conclusions.objectProperties
  const group = properties.groupOf(iri)
  // The stated sides can be expressions as well as IRIs, hence the set of unknown. An expression
  // is an object and never equals an IRI, so it hides nothing.
  const unstated = (others: readonly Iri[], stated: ReadonlySet<unknown>) =>
    others.filter(other => other !== iri && !boundaries.has(other) && !stated.has(other))
  // Nothing is listed for a property in the bottom group either, since it would equal and imply
  // far too much to be of use.
  if (group === undefined || group === BOTTOM)
    return { inferredEquivalentPropertiesAxioms: [], inferredSubPropertyOfAxioms: [] }
  const kind = isData ? "Data" : "Object"
  // The kind completes the axiom type: "Data" gives EquivalentDataProperties here and
  // SubDataPropertyOf below.
  const equivalents = findStated(open, `Equivalent${kind}Properties`, "properties", iri)
  const supers = findStated(open, `Sub${kind}PropertyOf`, "subProperty", iri)
  return {
    inferredEquivalentPropertiesAxioms: unstated(
      properties.members(group),
      new Set(equivalents.flatMap<unknown>(({ axiom }) => axiom.properties)),
    ),
    inferredSubPropertyOfAxioms: unstated(
      [...properties.parents(group)].flatMap(parent => properties.members(parent)),
      new Set(supers.map(({ axiom }) => axiom.superProperty)),
    ),
  }
}

/** The closest classes that an individual belongs to, without those it is said to. */
export function inferredTypes(open: NamedOntology, reasoned: Reasoned, individual: Iri): NamedEntity[] {
  const { classes, individuals } = reasoned.conclusions
  const number = individuals.numberOf(individual)
  // Compared with undefined, because 0 may be a number like the others.
  if (number === undefined) return []
  const stated = new Set<unknown>(
    findStated(open, "ClassAssertion", "individual", individual).map(({ axiom }) => axiom.class),
  )
  // Each direct type is a group, so equivalent classes all appear, and those already stated are
  // taken out by name afterwards.
  const types = [...individuals.directTypes(number)].flatMap(group => classes.members(group))
  return hierarchiesOf(open, reasoned.conclusions).classes.named(types.filter(type => !stated.has(type)))
}
