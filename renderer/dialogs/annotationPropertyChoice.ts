/*
 * Supplies the names, the search test and the sorted list with which dialogs offer annotation
 * properties.
 */
import { hasWords } from "../../protocol/searchWords.ts"
import { compareAsRead } from "../../protocol/sortKeyOf.ts"
import { fragmentOf } from "../core/iriNames.ts"
import { builtinAnnotationProperties } from "../ontology/datatypes.ts"

/** An entity as the dialogs list it. */
export interface NamedEntity {
  readonly id: string
  readonly label?: string | undefined
}

export function nameOf({ id, label }: NamedEntity): string {
  // An empty label falls back to the fragment as well, not just a missing one.
  return label || fragmentOf(id)
}

export function matches(entity: NamedEntity, search: string): boolean {
  // The line break keeps the end of the name from running into the start of the id.
  return hasWords(`${nameOf(entity)}\n${entity.id}`, search.trim())
}

/** The built-in annotation properties and the ontology's own, by name. */
export function annotationPropertyChoice(
  available: readonly NamedEntity[],
  search: string,
): readonly Required<NamedEntity>[] {
  const byId = new Map(builtinAnnotationProperties.map(builtin => [builtin.id, builtin]))
  for (const property of available) {
    // The first entry for an id wins, so built-in properties keep their own label.
    if (!byId.has(property.id)) byId.set(property.id, { id: property.id, label: nameOf(property) })
  }
  return [...byId.values()]
    .filter(property => matches(property, search))
    .sort((a, b) => compareAsRead(a.label, b.label))
}
