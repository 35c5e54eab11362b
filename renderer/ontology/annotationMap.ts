/** An entity's annotations by the IRI of their property; a list when the property has several values. */
export type AnnotationMap = Readonly<Record<string, string | readonly string[]>>

export const rdfsLabel = "http://www.w3.org/2000/01/rdf-schema#label"
export const rdfsComment = "http://www.w3.org/2000/01/rdf-schema#comment"

export function annotationValues(
  annotations: AnnotationMap | undefined,
  property: string,
): readonly string[] {
  const value = annotations?.[property]
  if (value === undefined) return []
  return typeof value === "string" ? [value] : value
}
