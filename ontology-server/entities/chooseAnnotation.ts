import type { Annotation, Iri } from "../owl/axioms.ts"
import { xsd } from "../owl/vocabulary.ts"
import { annotationRecord, annotationText } from "./annotationsOf.ts"
import type { SentTags } from "./readAnnotationValue.ts"

/**
 * The annotation that a request means: without a language and datatype the one with this text that has no tag, else
 * the first.
 */
export function chooseAnnotation<Kind extends Annotation>(
  stated: readonly Kind[],
  property: Iri,
  text: string,
  { language, datatype, isText = false }: SentTags = {},
): Kind | undefined {
  const found = stated.filter(old => old.property === property && annotationText(old.value) === text)
  const tagged = found.filter(old => {
    const record = annotationRecord(old)
    return (
      record.language?.toLowerCase() === language?.toLowerCase() &&
      (record.datatype ?? xsd("string")) === (datatype ?? xsd("string"))
    )
  })
  // An IRI and a text that looks like it may stand side by side.
  const exact = tagged.find(old => (annotationRecord(old).valueType === "literal") === isText) ?? tagged[0]
  return exact ?? (language || datatype ? undefined : found[0])
}
