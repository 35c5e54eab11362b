import type { EntityName } from "../../../../protocol/entities.ts"
import { forgetTypedNotes, hasTypedNotes } from "../../../entities/typedNotes.ts"
import type { EntityKind } from "../../../ontology/entityItem.ts"
import type { EditorScreenModel } from "../types.ts"
import { heldEntity } from "./heldEntities.ts"

/** Whoever turns away from an entity is asked about what they have typed about it. */
export function askAboutNotes(
  model: EditorScreenModel,
  kind: EntityKind,
  left: EntityName,
  goBack: () => void,
): void {
  const typed = [model.currentProjectId ?? "", left.id]
  // What was deleted or has another name cannot be shown again.
  if (!hasTypedNotes(typed) || !heldEntity(model, kind, left.id)) return
  model.openDialog("confirm", {
    title: "Discard what you typed?",
    message: `Your note on an axiom of ${left.label} has not been saved.`,
    confirmLabel: "Discard",
    cancelLabel: "Keep editing",
    onConfirm: () => forgetTypedNotes(typed),
    onCancel: goBack,
  })
}
