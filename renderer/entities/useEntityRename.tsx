/*
 * Provides the rename dialog of one entity together with the function that opens it. Opening is
 * refused in view-only mode and while somebody else holds the lock on the entity. Saving makes one
 * of two service calls, depending on whether the IRI has changed, and then tells the editor
 * through `onUpdate`.
 */
import { useState } from "react"
import { useCollaboration } from "../collaboration/CollaborationContext.tsx"
import { lockOfOther } from "../collaboration/collaborationState.ts"
import { useEditLock } from "../collaboration/useEditLock.ts"
import { useAuth } from "../core/AuthContext.tsx"
import { notificationService } from "../core/notificationService.ts"
import { RenameEntityDialog } from "../dialogs/RenameEntityDialog.tsx"
import { mutationService } from "../editing/mutationService.ts"
import type { EntityKind } from "../ontology/entityItem.ts"
import type { EntityEditorProps } from "./entityEditorProps.ts"

type RenameInputs = Pick<
  EntityEditorProps,
  "item" | "copy" | "onUpdate" | "isViewOnly" | "onViewOnlyAction"
> & {
  readonly kind: EntityKind
}

/** The dialog for an entity's IRI and label. While it is open, nobody else can rename the entity. */
export function useEntityRename(inputs: RenameInputs) {
  const { copy, item, kind, onUpdate } = inputs
  const { user } = useAuth()
  const { locks } = useCollaboration().state
  const [isOpen, setOpen] = useState(false)
  // The id is passed only while the dialog is open, so the claim ends with it and not with the
  // component.
  useEditLock(isOpen ? item.id : null)

  const openIriAndLabelEditor = () => {
    if (inputs.isViewOnly) return inputs.onViewOnlyAction?.()
    const lock = lockOfOther(locks, item.id, user?.userId || user?.username)
    // An empty `userId` counts as none here, and the username stands in for it.
    if (lock) {
      const holder = lock.username ?? lock.userId
      return notificationService.warning("Locked", `${holder} is currently editing this — try again shortly.`)
    }
    setOpen(true)
  }

  const saveIriAndLabel = async (iri: string, label: string) => {
    // `undefined` means that the label stays. If only the IRI changes, the rename gets no label
    // and `onUpdate` receives an object without that key.
    const newLabel = label === item.label ? undefined : label
    if (iri === item.id) {
      if (newLabel === undefined) return
      await mutationService.applyMutations(copy, [{ type: "updateClassLabel", iri, label }])
      // No former id is passed, since the IRI is the same; the rename below passes `item.id`
      // there.
      return onUpdate({ id: iri, label }, true, undefined, kind)
    }
    await mutationService.renameEntity(copy, item.id, iri, newLabel)
    // An entity without a label goes by its local name: the editor reads that anew.
    onUpdate({ id: iri, iri, ...(newLabel !== undefined && { label }) }, true, item.id, kind)
  }

  const dialog = (
    <RenameEntityDialog
      isOpen={isOpen}
      onClose={() => setOpen(false)}
      currentIRI={item.id}
      currentLabel={item.label}
      copy={copy}
      kind={kind}
      onSave={saveIriAndLabel}
    />
  )
  return { openIriAndLabelEditor, dialog }
}
