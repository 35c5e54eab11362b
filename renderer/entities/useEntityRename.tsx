import { useEffect, useRef, useState } from "react"
import { useCollaboration } from "../collaboration/CollaborationContext.tsx"
import { useAuth } from "../core/AuthContext.tsx"
import { notificationService } from "../core/notificationService.ts"
import { RenameEntityDialog } from "../dialogs/RenameEntityDialog.tsx"
import { mutationService } from "../editing/mutationService.ts"
import type { EntityKind } from "../ontology/entityItem.ts"
import { entityKindLooks } from "../ontology/entityKinds.ts"
import type { EntityEditorProps } from "./entityEditorProps.ts"

type RenameInputs = Pick<
  EntityEditorProps,
  "item" | "projectId" | "onUpdate" | "isViewOnly" | "onViewOnlyAction" | "findIris"
> & {
  readonly kind: EntityKind
}

const lockRenewal = 15_000

/** The dialog for an entity's IRI and label. While it is open, nobody else can rename the entity. */
export function useEntityRename(inputs: RenameInputs) {
  const { projectId, item, kind, onUpdate } = inputs
  const { user } = useAuth()
  const { state, requestLock, releaseLock } = useCollaboration()
  const [existingIris, setExistingIris] = useState<readonly string[] | null>(null)
  const isOpen = existingIris !== null

  const locks = useRef({ requestLock, releaseLock })
  locks.current = { requestLock, releaseLock }
  useEffect(() => {
    if (!isOpen) return
    locks.current.requestLock(item.id)
    const renewal = setInterval(() => locks.current.requestLock(item.id), lockRenewal)
    return () => {
      clearInterval(renewal)
      locks.current.releaseLock(item.id)
    }
  }, [isOpen, item.id])

  const openIriAndLabelEditor = () => {
    if (inputs.isViewOnly) return inputs.onViewOnlyAction?.()
    const lock = state.locks.get(item.id)
    const isHeldByOther = lock && lock.userId !== (user?.userId || user?.username)
    if (isHeldByOther && (lock.expiresAt ?? 0) > Date.now()) {
      const holder = lock.username ?? lock.userId
      return notificationService.warning("Locked", `${holder} is currently editing this — try again shortly.`)
    }
    setExistingIris(inputs.findIris().filter(iri => iri !== item.id))
  }

  const saveIriAndLabel = async (iri: string, label: string) => {
    const newLabel = label === item.label ? undefined : label
    if (iri === item.id) {
      if (newLabel === undefined) return
      await mutationService.applyMutations(projectId, [{ type: "updateClassLabel", iri, label }])
      return onUpdate({ id: iri, label }, true, undefined, kind)
    }
    await mutationService.renameEntity(projectId, item.id, iri, newLabel)
    // An entity without a label goes by its local name: the editor reads that anew.
    onUpdate({ id: iri, iri, ...(newLabel !== undefined && { label }) }, true, item.id, kind)
  }

  const dialog = (
    <RenameEntityDialog
      isOpen={isOpen}
      onClose={() => setExistingIris(null)}
      currentIRI={item.id}
      currentLabel={item.label}
      entityType={entityKindLooks[kind].singular}
      existingIris={existingIris ?? []}
      onSave={saveIriAndLabel}
    />
  )
  return { openIriAndLabelEditor, dialog }
}
