import { useContext, useEffect } from "react"
import { useAuth } from "../core/AuthContext.tsx"
import { CollaborationContext } from "./CollaborationContext.tsx"
import { lockOfOther } from "./collaborationState.ts"

const lockRenewal = 15_000

/** How often an entity is held: a dialog opens over a field before the field is left. */
const holds = new Map<string, number>()

/** Lets others see that the user is editing an entity. Where somebody does so already, they go on being named. */
export function useEditLock(entityId: string | null | undefined): void {
  const collaboration = useContext(CollaborationContext)
  const { user } = useAuth()
  const ownId = user?.userId || user?.username

  useEffect(() => {
    if (!entityId || !collaboration) return
    const { store, operations } = collaboration
    const isFree = () => !lockOfOther(store.getState().locks, entityId, ownId)
    const ask = () => {
      if (isFree()) operations.requestLock(entityId)
    }
    holds.set(entityId, (holds.get(entityId) ?? 0) + 1)
    ask()
    const renewal = setInterval(ask, lockRenewal)
    return () => {
      clearInterval(renewal)
      const left = (holds.get(entityId) ?? 1) - 1
      if (left > 0) {
        holds.set(entityId, left)
        return
      }
      holds.delete(entityId)
      if (isFree()) operations.releaseLock(entityId)
    }
  }, [collaboration, entityId, ownId])
}

/** Draws nothing: it stands where an entity is edited, for as long as that lasts. */
export function EditedEntity({ entityId }: { readonly entityId: string }) {
  useEditLock(entityId)
  return null
}
