import { useEffect, useRef, useState } from "react"
import { flushSync } from "react-dom"
import { onPageEvent } from "../../protocol/pageEvents.ts"
import { useEditLock } from "../collaboration/useEditLock.ts"
import { notificationService } from "../core/notificationService.ts"
import { useRowPresence } from "./useRowPresence.ts"

/** Which row is being renamed. Its entity is locked for others meanwhile, where people work together. */
export function useRenameLock() {
  const { heldByOther } = useRowPresence()
  const [nodeId, setNodeId] = useState<string | null>(null)
  useEditLock(nodeId)

  const start = (id: string) => {
    const holder = heldByOther(id)
    // The field must be there for the next key.
    if (holder === undefined) return flushSync(() => setNodeId(id))
    notificationService.warning("Locked", `${holder} is currently editing this — try again shortly.`)
  }
  const latestStart = useRef(start)
  latestStart.current = start
  useEffect(() => onPageEvent("triggerRename", ({ itemId }) => itemId && latestStart.current(itemId)), [])

  return { nodeId, start, end: () => setNodeId(null) }
}
