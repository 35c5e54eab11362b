/*
 * Widens a change to an OBO ontology so that alternative ids and the classes of merged terms come
 * and go together. It works in both directions, from classes to ids and from ids to classes, and
 * returns the additional axioms with the given ones without applying them. The ontology is
 * expected as it was before the change.
 */
import type { Axiom, AxiomChanges, Iri } from "../owl/axioms.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import { mergedTerm } from "../owl/mergedTerm.ts"
import { OboNames } from "../owl/OboNames.ts"
import { Ontology } from "../owl/Ontology.ts"
import { alternativeIdProperty } from "../owl/oboTags.ts"
import { Prefixes } from "../owl/Prefixes.ts"
import { headerOf } from "../texts/rdfStatements.ts"

/**
 * An OBO file tells of a term that has become part of another one by an alternative id there. So one goes with the other, and
 * comes with it.
 */
export function withMergedTerms(
  ontology: Ontology,
  { added, removed }: AxiomChanges,
  format: OntologyFormat,
): AxiomChanges {
  if (format !== "obo") return { added, removed }
  const declared = new Set(classesIn(added))
  // A class whose declaration is removed and added in the same change is not gone.
  const gone = new Set(classesIn(removed).filter(name => !declared.has(name)))
  const oldIds = alternativeIdsIn(removed)
  const newIds = alternativeIdsIn(added)
  if (gone.size + oldIds.length + newIds.length === 0) return { added, removed }
  const names = new OboNames(headerOf(ontology)?.iri, Prefixes.of(ontology))
  const ids = [...gone].flatMap(name =>
    ontology
      .find("AnnotationAssertion", "value", { value: names.idOf(name) ?? name })
      .filter(({ property }) => property === alternativeIdProperty),
  )
  const isLeft = Ontology.of(removed)
  const terms = oldIds.flatMap(({ id, into }) => {
    const term = names.iriOf(id)
    // An id that is also added in this change keeps its term, and a term whose declaration goes
    // already needs no help.
    if (newIds.some(each => each.id === id) || gone.has(term)) return []
    const said = ontology.naming(term).filter(axiom => !isLeft.has(axiom))
    const merged = Ontology.of(mergedTerm(term, into))
    // The term goes only if nothing is left about it beyond what mergedTerm writes. A single other
    // axiom keeps all of it.
    return said.every(axiom => merged.has(axiom)) ? said : []
  })
  const created = newIds.flatMap(({ id, into }) => {
    const term = names.iriOf(id)
    const isKnown = ontology.kindsOf(term).length > 0 || declared.has(term)
    // Only ids with a prefix get a term: "X:1" does, "X1", ":1" and "X: 1" do not.
    return isKnown || !/^[^\s:]+:\S+$/.test(id) ? [] : mergedTerm(term, into)
  })
  return { added: [...added, ...created], removed: [...removed, ...ids, ...terms] }
}

function classesIn(axioms: readonly Axiom[]): Iri[] {
  return axioms.flatMap(axiom =>
    axiom.type === "Declaration" && axiom.kind === "Class" ? [axiom.entity] : [],
  )
}

function alternativeIdsIn(axioms: readonly Axiom[]): { readonly id: string; readonly into: Iri }[] {
  return axioms.flatMap(axiom =>
    axiom.type === "AnnotationAssertion" &&
    axiom.property === alternativeIdProperty &&
    typeof axiom.value === "object"
      ? [{ id: axiom.value.value, into: axiom.subject }]
      : [],
  )
}
