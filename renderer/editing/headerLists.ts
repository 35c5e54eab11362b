import { isRecord } from "../../protocol/checks.ts"
import type { HeaderAnnotation, PrefixMapping } from "../../protocol/routes/header.ts"

/** The lists of an ontology's header, from whatever form a server sends them in. */

/** Takes a list of mappings, whose fields have several names, or a map from prefix to namespace. */
export function normalizePrefixes(prefixes: unknown): PrefixMapping[] {
  const pairs: (readonly [unknown, unknown])[] = Array.isArray(prefixes)
    ? prefixes
        .filter(isRecord)
        .map(entry => [entry.prefix ?? entry.p ?? "", entry.namespace ?? entry.iri ?? entry.uri])
    : Object.entries(isRecord(prefixes) ? prefixes : {})
  return pairs.flatMap(([prefix, namespace]) =>
    typeof prefix === "string" && typeof namespace === "string"
      ? [{ prefix: prefix.endsWith(":") ? prefix : `${prefix}:`, namespace }]
      : [],
  )
}

/** Keeps the annotations that have a property and a value, with the property's IRI under both of its names. */
export function normalizeAnnotationValues(
  annotations: readonly Partial<HeaderAnnotation>[] | null | undefined,
): HeaderAnnotation[] {
  if (!Array.isArray(annotations)) return []
  return annotations.flatMap(annotation => {
    const iri = annotation.propertyIri || annotation.property
    return iri && annotation.value
      ? [{ ...annotation, value: annotation.value, propertyIri: iri, property: iri }]
      : []
  })
}

/** A header's annotations name the language or the datatype in one field: only datatypes have a colon. */
export function literalTags(text = ""): { readonly language?: string; readonly datatype?: string } {
  const tag = text.trim()
  if (!tag) return {}
  return tag.includes(":") ? { datatype: tag } : { language: tag }
}
