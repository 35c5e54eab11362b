import { useEffect, useEffectEvent, useState } from "react"
import type { CommittedChange } from "../../protocol/pageEvents.ts"
import { subscribeCommittedChanges } from "../core/committedChanges.ts"

/** Changes that come so close together are followed as one. */
const settleTime = 50

/**
 * Hands over the project's changes, whoever made them, shortly after the last of them. `take` gives those that still
 * wait, which are not handed over any more.
 */
export function useCommittedChangeRefresh(
  projectId: string | undefined | null,
  callback: (changes: readonly CommittedChange[]) => void,
): { take(): readonly CommittedChange[] } {
  const follow = useEffectEvent(callback)
  const [waiting] = useState<CommittedChange[]>([])
  const [take] = useState(() => () => waiting.splice(0))
  useEffect(() => {
    if (!projectId) return
    let timer: ReturnType<typeof setTimeout> | undefined
    const unsubscribe = subscribeCommittedChanges(change => {
      if (change.projectId !== projectId) return
      waiting.push(change)
      clearTimeout(timer)
      timer = setTimeout(() => {
        const changes = take()
        if (changes.length > 0) follow(changes)
      }, settleTime)
    })
    return () => {
      clearTimeout(timer)
      take()
      unsubscribe()
    }
  }, [projectId, waiting, take])
  return { take }
}
