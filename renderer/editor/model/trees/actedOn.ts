import type { EntityName } from "../../../../protocol/entities.ts"
import type { EntityKind } from "../../../ontology/entityItem.ts"
import { findNode, findParentNode } from "../../../ontology/entityTree.ts"
import type { EditorScreenModel } from "../types.ts"
import { heldEntities } from "./heldEntities.ts"

/** What the user acts on. */
interface ActedOn {
  readonly kind: EntityKind
  readonly entity: EntityName
  /** The entity above the chosen row: of several parents the one that the user sees. Null at the top and in lists. */
  readonly parentIri: string | null
}

export function actedOn(model: EditorScreenModel): ActedOn | null {
  const { selectedItem: entity, entitiesTab: kind } = model
  return entity && { kind, entity, parentIri: chosenParentIri(model, kind, entity.id) }
}

/** The parent under which an entity is selected, or else the first one. */
export function chosenParentIri(model: EditorScreenModel, kind: EntityKind, id: string): string | null {
  const tree = heldEntities(model, kind)
  // The row may be gone by now, or stand where only a reasoner puts it.
  const isParent = (iri: string) => findNode(tree, iri)?.children?.some(child => child.id === id)
  const chosen = model.selectedItem?.id === id ? model.selectedItem.parentIri : null
  return chosen && isParent(chosen) ? chosen : (findParentNode(tree, id)?.id ?? null)
}
