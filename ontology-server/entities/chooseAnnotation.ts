import type { Annotation, Iri } from "../owl/axioms.ts"
import { xsd } from "../owl/vocabulary.ts"
import { annotationRecord, annotationText } from "./annotationsOf.ts"

/**
 * The annotation that a request means: without a language and datatype the one with this text that has no tag, else
 * the first.
 */
export function chooseAnnotation<Kind extends Annotation>(
  stated: readonly Kind[],
  property: Iri,
  text: string,
  { language, datatype }: { readonly language?: string; readonly datatype?: Iri } = {},
): Kind | undefined {
  const found = stated.filter(old => old.property === property && annotationText(old.value) === text)
  const exact = found.find(old => {
    const record = annotationRecord(old)
    return (
      record.language?.toLowerCase() === language?.toLowerCase() &&
      (record.datatype ?? xsd("string")) === (datatype ?? xsd("string"))
    )
  })
  return exact ?? (language || datatype ? undefined : found[0])
}
