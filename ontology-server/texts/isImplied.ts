import type { Axiom, AxiomChanges, Iri } from "../owl/axioms.ts"
import { axiomFormats, type OntologyFormat } from "../owl/formats.ts"
import { Ontology } from "../owl/Ontology.ts"
import { OboNames } from "../owl/obo/OboNames.ts"
import { defaultNamespaceOf, namespaceProperty, oboLabels } from "../owl/obo/oboTags.ts"
import { Prefixes } from "../owl/Prefixes.ts"
import { oboInOwl, owl, rdf, rdfs } from "../owl/vocabulary.ts"
import { isNeeded } from "./isDeclared.ts"
import { headerOf } from "./rdfStatements.ts"

/** What each stanza of an OBO file says without a line. */
const byStanza: ReadonlySet<string> = new Set([oboInOwl("id"), oboInOwl("shorthand"), namespaceProperty])

/**
 * What OBO's readers say of its own words wherever a text uses one, and in RDF that there is an ontology without a name: no reader
 * says so any more when its header says something.
 */
export function isBuiltIn(axiom: Axiom, format: OntologyFormat): boolean {
  if (axiom.type === "Triple")
    return (
      axiom.subject.startsWith("_:") && axiom.predicate === rdf("type") && axiom.object === owl("Ontology")
    )
  if (format !== "obo") return false
  // OBO wants no stanza for a property by which things are annotated.
  if (axiom.type === "Declaration")
    return oboLabels.has(axiom.entity) || (axiom.kind === "AnnotationProperty" && !axiom.annotations)
  return (
    axiom.type === "AnnotationAssertion" && axiom.property === rdfs("label") && oboLabels.has(axiom.subject)
  )
}

/** Whether one of two texts or ontologies, which says all of `said`, need not say this as well. */
export function isLeftOut(axiom: Axiom, format: OntologyFormat, said: Ontology): boolean {
  if (!isBuiltIn(axiom, format)) return false
  // What nothing uses is only there by its stanza.
  return (
    axiom.type !== "Declaration" ||
    oboLabels.has(axiom.entity) ||
    said.countUses(axiom.entity, axiom.kind) > 0
  )
}

/**
 * What an OBO file says of a term by its stanza, and not without one: the term has it after it was declared for a while. So the
 * text may leave it out.
 */
export function saidByStanzas(ontology: Ontology): (axiom: Axiom) => boolean {
  const names = new OboNames(headerOf(ontology)?.iri, Prefixes.of(ontology))
  const usual = defaultNamespaceOf(ontology)
  return axiom => {
    if (!isByStanza(axiom) || axiom.type !== "AnnotationAssertion" || typeof axiom.value === "string")
      return false
    const { property, subject, value } = axiom
    if (property === namespaceProperty) return usual === value.value
    return value.value === names.idOf(subject)
  }
}

/** Whether a text may say this though the ontology does not: its readers add it by themselves. */
export function isImplied(axiom: Axiom, format: OntologyFormat, ontology: Ontology): boolean {
  if (isLeftOut(axiom, format, ontology)) return true
  if (axiom.type === "Prefix") return isNeeded(axiom, format, ontology)
  if (axiom.type === "Declaration") return ontology.countUses(axiom.entity, axiom.kind) > 0
  return format === "obo" && isByStanza(axiom) && !isOtherNamespace(axiom, ontology)
}

/** Readers add the usual namespace only, and to a term that has none. */
function isOtherNamespace(axiom: Axiom, ontology: Ontology): boolean {
  if (axiom.type !== "AnnotationAssertion" || axiom.property !== namespaceProperty) return false
  const isUsual = typeof axiom.value === "object" && axiom.value.value === defaultNamespaceOf(ontology)
  const said = ontology.find("AnnotationAssertion", "subject", axiom.subject)
  return !isUsual || said.some(({ property }) => property === namespaceProperty)
}

/** RDF has one place for what is said of the ontology and of a thing with the same name: the other way to read an annotation. */
export function otherReading(
  axiom: Axiom,
  format: OntologyFormat,
  header: Iri | undefined,
): Axiom | undefined {
  if (header === undefined || axiomFormats.includes(format)) return undefined
  if (axiom.type === "OntologyAnnotation") return { ...axiom, type: "AnnotationAssertion", subject: header }
  if (axiom.type !== "AnnotationAssertion" || axiom.subject !== header) return undefined
  const { subject, ...annotation } = axiom
  return { ...annotation, type: "OntologyAnnotation" }
}

/** Whether a stanza of an OBO file says this by being there. */
export function isByStanza(axiom: Axiom): boolean {
  return axiom.type === "AnnotationAssertion" && !axiom.annotations && byStanza.has(axiom.property)
}

/** Takes along what only the stanza of an entity has said of it since the file was read again, when nothing else is left of it. */
export function withStanzas(
  { added, removed }: AxiomChanges,
  format: OntologyFormat,
  ontology: Ontology,
): AxiomChanges {
  const entities = format === "obo" ? removed.filter(axiom => axiom.type === "Declaration") : []
  if (entities.length === 0) return { added, removed }
  const gone = Ontology.of(removed)
  const stanzas = entities.flatMap(({ entity }) => {
    const left = ontology.naming(entity).filter(axiom => !gone.has(axiom))
    // It may be the word by which all stanzas say so.
    const isOwn = (axiom: Axiom) => isByStanza(axiom) && "subject" in axiom && axiom.subject === entity
    return left.every(isOwn) ? left : []
  })
  return { added, removed: [...removed, ...stanzas] }
}
