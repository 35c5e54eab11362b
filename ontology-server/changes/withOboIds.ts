/*
 * Extends a set of changes to an OBO ontology with the id, namespace and merged-term axioms that
 * follow from it. Added ids are corrected and new terms described first; the result then goes
 * through the handling of alternative ids, which can extend both lists. The ontology is read as it
 * stands before the changes, so axioms about to be removed are still found in it and have to be
 * filtered out.
 */
import type { Axiom, AxiomChanges, AxiomOf, Iri } from "../owl/axioms.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import { Ontology } from "../owl/Ontology.ts"
import { mergedTerm } from "../owl/obo/mergedTerm.ts"
import { OboNames } from "../owl/obo/OboNames.ts"
import { alternativeIdProperty, defaultNamespaceOf, namespaceProperty } from "../owl/obo/oboTags.ts"
import { Prefixes } from "../owl/Prefixes.ts"
import { obo, oboInOwl } from "../owl/vocabulary.ts"
import { headerOf } from "../texts/rdfStatements.ts"

/**
 * What changes bring with them in an OBO file: a new term has an id, which goes with its name, and a term that has become part of another one
 * is there as long as its alternative id.
 */
export function withOboIds(ontology: Ontology, changes: AxiomChanges, format: OntologyFormat): AxiomChanges {
  // Without a term's declaration, an id or an alternative id on either side, the changes come back
  // as the same object.
  if (format !== "obo" || !changes.removed.concat(changes.added).some(isAboutIds)) return changes
  const names = new OboNames(headerOf(ontology)?.iri, Prefixes.of(ontology))
  const { removed } = changes
  const added = [...withOwnIds(names, changes.added, removed), ...saidOfNew(ontology, names, changes.added)]
  return withMergedTerms(ontology, names, { added, removed })
}

const definitions: readonly Iri[] = [oboInOwl("SubsetProperty"), oboInOwl("SynonymTypeProperty")]

/** Readers give each term its id and the usual namespace. */
function saidOfNew(ontology: Ontology, names: OboNames, added: readonly Axiom[]): Axiom[] {
  const usual = defaultNamespaceOf(ontology)
  const hasOwn = new Set(added.flatMap(axiom => (isTextFor(axiom, namespaceProperty) ? axiom.subject : [])))
  // Subsets and types of synonyms stand in the header, which tells neither.
  const ofHeader = new Set(
    added.flatMap(axiom =>
      axiom.type === "SubAnnotationPropertyOf" && definitions.includes(axiom.superProperty)
        ? [axiom.subProperty]
        : [],
    ),
  )
  return added.flatMap((axiom): Axiom[] => {
    // A declaration that the ontology already has is no new term, so it brings nothing along.
    if (!isTerm(axiom) || ontology.has(axiom) || ofHeader.has(axiom.entity)) return []
    const { entity: subject } = axiom
    const id = subject.startsWith(obo("")) ? names.idOf(subject) : undefined
    const say = (property: Iri, value: string): Axiom => ({
      type: "AnnotationAssertion",
      property,
      subject,
      value: { value },
    })
    return [
      ...(id === undefined || id === subject ? [] : [say(oboInOwl("id"), id)]),
      ...(usual === undefined || hasOwn.has(subject) ? [] : [say(namespaceProperty, usual)]),
    ]
  })
}

function isAboutIds(axiom: Axiom): boolean {
  return isTerm(axiom) || isTextFor(axiom, oboInOwl("id")) || isTextFor(axiom, alternativeIdProperty)
}

/** A renamed term does not keep its old id. */
function withOwnIds(names: OboNames, added: readonly Axiom[], removed: readonly Axiom[]): readonly Axiom[] {
  // An id whose text is both removed and added counts as carried over to a new name, so it is
  // worked out anew from its subject. Ids with any other text stay as given.
  const former = new Set(removed.filter(axiom => isTextFor(axiom, oboInOwl("id"))).map(textOf))
  if (former.size === 0) return added
  return added.flatMap(axiom => {
    if (!isTextFor(axiom, oboInOwl("id")) || !former.has(textOf(axiom))) return [axiom]
    const { subject } = axiom
    const id = names.idOf(subject)
    // Names from elsewhere are ids themselves.
    return id === undefined || id === subject || !subject.startsWith(obo(""))
      ? []
      : [{ ...axiom, value: { value: id } }]
  })
}

function withMergedTerms(
  ontology: Ontology,
  names: OboNames,
  { added, removed }: AxiomChanges,
): AxiomChanges {
  const declared = new Set(added.filter(isClass).map(({ entity }) => entity))
  // A class that is removed and declared again in the same changes stays, so it does not count as
  // gone.
  const gone = new Set(
    removed.filter(isClass).flatMap(({ entity }) => (declared.has(entity) ? [] : [entity])),
  )
  const others = Ontology.of(removed)
  const ids: Axiom[] = []
  const mergedNow: Axiom[] = []
  for (const term of gone) {
    const told = ontology
      .find("AnnotationAssertion", "value", { value: names.idOf(term) ?? term })
      .filter(({ property }) => property === alternativeIdProperty)
    // The term can live on only in a subject that stays itself and keeps the alternative id. If
    // there is none, rest is empty and the alternative ids found for the term are removed as well.
    const into = told.find(axiom => !gone.has(axiom.subject) && !others.has(axiom))
    const rest = into ? mergedTerm(term, into.subject) : []
    // A term that goes after another one has got its id becomes part of that.
    if (rest.some(axiom => !ontology.has(axiom))) mergedNow.push(...rest)
    else ids.push(...told)
  }
  const alternativeIdsIn = (axioms: readonly Axiom[]) =>
    axioms.filter(axiom => isTextFor(axiom, alternativeIdProperty))
  const newIds = alternativeIdsIn(added)
  const kept = new Set(newIds.map(textOf))
  const terms = alternativeIdsIn(removed).flatMap(axiom => {
    const term = names.iriOf(textOf(axiom))
    // An alternative id that merely moves to another subject keeps its term, and gone terms were
    // dealt with in the loop above.
    if (kept.has(textOf(axiom)) || gone.has(term)) return []
    const said = ontology.naming(term).filter(each => !others.has(each))
    const merged = Ontology.of(mergedTerm(term, axiom.subject))
    // One statement beyond those of a merged term is enough to keep the term; otherwise what is
    // left of it goes with its alternative id.
    return said.every(each => merged.has(each)) ? said : []
  })
  const created = newIds.flatMap(axiom => {
    const id = textOf(axiom)
    const term = names.iriOf(id)
    const isKnown = ontology.kindsOf(term).length > 0 || declared.has(term)
    // Text such as A:1 has the form of an id and gets a merged term, while A1 or "A:1 2" gets
    // none, nor does a term that is already known.
    return isKnown || !/^[^\s:]+:\S+$/.test(id) ? [] : mergedTerm(term, axiom.subject)
  })
  return { added: [...added, ...mergedNow, ...created], removed: [...removed, ...ids, ...terms] }
}

type AnnotationAssertion = AxiomOf<"AnnotationAssertion">

/** Whether it declares something with a stanza of its own. */
function isTerm(axiom: Axiom): axiom is AxiomOf<"Declaration"> {
  return (
    axiom.type === "Declaration" && ["Class", "ObjectProperty", "AnnotationProperty"].includes(axiom.kind)
  )
}

function isClass(axiom: Axiom): axiom is AxiomOf<"Declaration"> {
  return axiom.type === "Declaration" && axiom.kind === "Class"
}

/**
 * A value that is a plain string instead of an object does not count as text.
 */
function isTextFor(axiom: Axiom, property: Iri): axiom is AnnotationAssertion {
  return (
    axiom.type === "AnnotationAssertion" && axiom.property === property && typeof axiom.value === "object"
  )
}

function textOf(axiom: Axiom): string {
  return axiom.type === "AnnotationAssertion" && typeof axiom.value === "object" ? axiom.value.value : ""
}
