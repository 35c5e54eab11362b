/*
 * Gathers what annotation assertions say about an entity, for display in an editor and for picking
 * one text out of several. Both ways begin with findStated on the subject: annotationsOf shapes
 * the resulting axioms in three ways, while preferredText narrows them to one property and chooses
 * by language.
 */
import type { AnnotationLiteral, Annotations } from "../../protocol/entities.ts"
import type { Annotation, AnnotationValue, Iri } from "../owl/axioms.ts"
import { xsd } from "../owl/vocabulary.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"
import { findStated } from "./findStated.ts"

/** What is said about an entity, here and in imports, as its editor shows it. */
export function annotationsOf(open: NamedOntology, iri: Iri): Annotations {
  const stated = findStated(open, "AnnotationAssertion", "subject", iri).map(({ axiom }) => axiom)
  // Only the bare text is grouped here: a lone value comes out as the string "a", two as ["a",
  // "b"], so readers must take both shapes. Language and datatype survive in annotationLiterals.
  const texts = new Map<Iri, string[]>()
  for (const { property, value } of stated) {
    const known = texts.get(property)
    if (known) known.push(annotationText(value))
    else texts.set(property, [annotationText(value)])
  }
  return {
    annotations: Object.fromEntries(
      [...texts].map(([property, values]) => [property, values.length === 1 ? values[0]! : values]),
    ),
    annotationLiterals: stated.map(annotationRecord),
    annotationNames: Object.fromEntries(
      [...texts.keys()].flatMap(property => {
        const label = open.names.statedLabel(property)
        return label === undefined ? [] : [[property, label]]
      }),
    ),
  }
}

export function annotationText(value: AnnotationValue): string {
  return typeof value === "string" ? value : value.value
}

/** An IRI as value has the datatype that stands for IRIs. */
export function annotationRecord({ property, value }: Annotation): AnnotationLiteral {
  if (typeof value === "string") return { property, value, datatype: xsd("anyURI") }
  const { language, datatype } = value
  // valueType tells a literal typed xsd:anyURI from a real IRI, since both records carry that
  // datatype. An empty language or datatype becomes undefined.
  return {
    property,
    value: value.value,
    language: language || undefined,
    datatype: datatype || undefined,
    valueType: datatype === xsd("anyURI") ? "literal" : undefined,
  }
}

/** One text of several: without a language, else the English one, else the first. */
export function preferredText(open: NamedOntology, iri: Iri, property: Iri): string | undefined {
  const literals = findStated(open, "AnnotationAssertion", "subject", iri)
    .map(({ axiom }) => axiom)
    .filter(axiom => axiom.property === property)
    .map(({ value }) => (typeof value === "string" ? { value } : value))
  const chosen =
    literals.find(({ language }) => !language) ??
    literals.find(({ language }) => language?.toLowerCase() === "en") ??
    literals[0]
  return chosen?.value
}
