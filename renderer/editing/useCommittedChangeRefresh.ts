import { useEffect, useEffectEvent } from "react"
import type { CommittedChange } from "../../protocol/pageEvents.ts"
import { subscribeCommittedChanges } from "../core/committedChanges.ts"

const settleTime = 250

const undoAndRedo: readonly CommittedChange["direction"][] = ["UNDO", "REDO"]

/** Calls back shortly after the last of the project's changes in one of the directions. */
export function useCommittedChangeRefresh(
  projectId: string | undefined | null,
  callback: () => void,
  directions = undoAndRedo,
): void {
  const refresh = useEffectEvent(callback)
  const counts = useEffectEvent((change: CommittedChange) => directions.includes(change.direction))
  useEffect(() => {
    if (!projectId) return
    let timer: ReturnType<typeof setTimeout> | undefined
    const unsubscribe = subscribeCommittedChanges(change => {
      if (change.projectId !== projectId || !counts(change)) return
      clearTimeout(timer)
      timer = setTimeout(() => refresh(), settleTime)
    })
    return () => {
      clearTimeout(timer)
      unsubscribe()
    }
  }, [projectId])
}
