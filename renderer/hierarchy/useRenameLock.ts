import { useEffect, useRef, useState } from "react"
import { flushSync } from "react-dom"
import { onPageEvent } from "../../protocol/pageEvents.ts"
import { useEditLock } from "../collaboration/useEditLock.ts"
import { prefixedName } from "../core/iriNames.ts"
import { notificationService } from "../core/notificationService.ts"
import { isBuiltin } from "../ontology/builtinEntities.ts"
import { useRowPresence } from "./useRowPresence.ts"

/** Which row is being renamed. Its entity is locked for others meanwhile, where people work together. */
export function useRenameLock() {
  const { heldByOther } = useRowPresence()
  const [nodeId, setNodeId] = useState<string | null>(null)
  useEditLock(nodeId)

  /** Renaming waits for whoever else is editing the entity. */
  const isFree = (id: string): boolean => {
    const holder = heldByOther(id)
    if (holder !== undefined)
      notificationService.warning("Locked", `${holder} is currently editing this — try again shortly.`)
    return holder === undefined
  }
  const start = (id: string) => {
    if (isBuiltin(id))
      return notificationService.warning(
        "Not Renamed",
        `"${prefixedName(id)}" is built into OWL and keeps its name.`,
      )
    // The field must be there for the next key.
    if (isFree(id)) flushSync(() => setNodeId(id))
  }
  const latestStart = useRef(start)
  latestStart.current = start
  useEffect(() => onPageEvent("triggerRename", ({ itemId }) => itemId && latestStart.current(itemId)), [])

  return { nodeId, isFree, start, end: () => setNodeId(null) }
}
