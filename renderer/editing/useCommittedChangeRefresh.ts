import { useEffect, useEffectEvent } from "react"
import type { CommittedChange } from "../../protocol/pageEvents.ts"
import { subscribeCommittedChanges } from "../core/committedChanges.ts"
import { isDesktopApp } from "../core/hostEnvironment.ts"

const settleTime = 250

export const everyDirection = ["APPLY", "UNDO", "REDO"] as const
const undoAndRedo: readonly CommittedChange["direction"][] = ["UNDO", "REDO"]

/**
 * Calls back shortly after the last of the project's changes in one of the directions. In the desktop application,
 * whose server shows a change at once, changes of `entityIri` are not waited for.
 */
export function useCommittedChangeRefresh(
  projectId: string | undefined | null,
  callback: () => void,
  directions: readonly CommittedChange["direction"][] = undoAndRedo,
  entityIri?: string,
): void {
  const refresh = useEffectEvent(callback)
  const counts = useEffectEvent((change: CommittedChange) => directions.includes(change.direction))
  const waitAfter = useEffectEvent(({ entityIRIs }: CommittedChange) =>
    entityIri && entityIRIs.includes(entityIri) && isDesktopApp() ? 0 : settleTime,
  )
  useEffect(() => {
    if (!projectId) return
    let timer: ReturnType<typeof setTimeout> | undefined
    const unsubscribe = subscribeCommittedChanges(change => {
      if (change.projectId !== projectId || !counts(change)) return
      clearTimeout(timer)
      timer = setTimeout(() => refresh(), waitAfter(change))
    })
    return () => {
      clearTimeout(timer)
      unsubscribe()
    }
  }, [projectId])
}
