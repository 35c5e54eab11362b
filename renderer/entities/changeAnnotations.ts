/*
 * Works out an entity's annotations after one change without touching the record it is given. The
 * map of values and the list of literals are changed separately but by the same rule: a
 * replacement takes the place of what it replaces, otherwise it goes to the end. The label is then
 * chosen from the new state.
 */
import { shortIriName } from "../core/iriNames.ts"
import { type AnnotationLiteral, type AnnotationMap, annotationValues, RDFS_LABEL } from "./annotationMap.ts"
import type { EntityRecord } from "./entityRecord.ts"

/** One annotation taken away, one put in its place, or only one of the two. */
export interface AnnotationChange {
  readonly removed?: AnnotationLiteral | undefined
  readonly added?: AnnotationLiteral | undefined
}

/** What an edit of its annotations changes of an entity's record, its label included. */
export function changeAnnotations(entity: Omit<EntityRecord, "label">, { removed, added }: AnnotationChange) {
  const annotations: Record<string, string | readonly string[]> = {}
  // The added property may occur twice here. That is harmless, since each round starts from the
  // old record and writes the same result.
  const properties = [...Object.keys(entity.annotations ?? {}), ...(added ? [added.property] : [])]
  for (const property of properties) {
    const values = [...annotationValues(entity.annotations, property)]
    const place = removed?.property === property ? values.indexOf(removed.value) : -1
    const replacement = added?.property === property ? [added.value] : []
    // With values a and b, replacing a by c gives c, b. If the new one has another property, a is
    // just removed here.
    if (place >= 0) values.splice(place, 1, ...replacement)
    else values.push(...replacement)
    // A property without values is dropped, and a single value is held as a bare string.
    const [only] = values
    if (only !== undefined) annotations[property] = values.length === 1 ? only : values
  }
  const annotationLiterals = changeLiterals(entity.annotationLiterals ?? [], { removed, added })
  const concernsLabel = removed?.property === RDFS_LABEL || added?.property === RDFS_LABEL
  return {
    id: entity.id,
    annotations,
    annotationLiterals,
    ...(concernsLabel && { label: labelOf(entity.id, annotations, annotationLiterals) }),
  }
}

function changeLiterals(
  literals: readonly AnnotationLiteral[],
  { removed, added }: AnnotationChange,
): readonly AnnotationLiteral[] {
  const alike = literals.filter(
    ({ property, value }) => property === removed?.property && value === removed.value,
  )
  // Texts may be equal but for language or datatype, so an exact match is preferred to the first
  // alike.
  const same = alike.find(
    ({ language, datatype }) => language === removed?.language && datatype === removed?.datatype,
  )
  const place = literals.findIndex(literal => literal === (same ?? alike[0]))
  const replacement = added ? [added] : []
  // Nothing found, or nothing to remove, means adding at the end.
  return place < 0 ? [...literals, ...replacement] : literals.toSpliced(place, 1, ...replacement)
}

/** As the server chooses it: without a language, else in English, else the first. */
function labelOf(id: string, annotations: AnnotationMap, literals: readonly AnnotationLiteral[]): string {
  const labels = literals.filter(({ property }) => property === RDFS_LABEL)
  const chosen =
    labels.find(({ language }) => !language) ?? labels.find(({ language }) => language === "en") ?? labels[0]
  return chosen?.value ?? annotationValues(annotations, RDFS_LABEL)[0] ?? shortIriName(id)
}
