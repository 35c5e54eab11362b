import { useEffect, useEffectEvent, useRef, useState } from "react"
import { onPageEvent } from "../../protocol/pageEvents.ts"
import { notificationService } from "../core/notificationService.ts"
import { useCommittedChangeRefresh } from "../editing/useCommittedChangeRefresh.ts"
import { type ClassSubject, untilEditShows } from "./classRequests.ts"

const everyDirection = ["APPLY", "UNDO", "REDO"] as const

/** What others do to a class that its editor shows. */
const shownChanges: ReadonlySet<string> = new Set([
  "CLASS_MODIFIED",
  "CLASS_RENAMED",
  ...["EQUIVALENT", "SUBCLASS", "DISJOINT"].flatMap(relation => [`${relation}_ADDED`, `${relation}_REMOVED`]),
  "ANNOTATION_ADDED",
  "ANNOTATION_MODIFIED",
  "ANNOTATION_DELETED",
])

/** Runs the edits of a class editor, and reads the class again after every change, whoever made it. */
export function useClassEdits({ projectId, classIri }: ClassSubject, refresh: () => Promise<void>) {
  const [isSaving, setSaving] = useState(false)
  const isMutationInFlight = useRef(false)
  const hasChangedMeanwhile = useRef(false)

  const onChange = () => {
    // The edit reads the class when it has ended.
    if (isMutationInFlight.current) hasChangedMeanwhile.current = true
    else void refresh()
  }
  useCommittedChangeRefresh(projectId, onChange, everyDirection)
  const onRemoteEdit = useEffectEvent(async (type: string, nodeId: string | undefined) => {
    if (nodeId !== classIri || !shownChanges.has(type) || isMutationInFlight.current) return
    await untilEditShows(projectId)
    await refresh()
  })
  useEffect(() => onPageEvent("remoteEditReceived", ({ type, nodeId }) => onRemoteEdit(type, nodeId)), [])

  /** Deletes something and shows the result; ignored while another deletion runs. */
  const remove = async (what: string, action: () => Promise<void>) => {
    if (isMutationInFlight.current) return
    isMutationInFlight.current = true
    setSaving(true)
    try {
      await action()
      await untilEditShows(projectId)
      await refresh()
    } catch (error) {
      const reason = error instanceof Error && error.message ? error.message : "Unknown error"
      notificationService.error("Delete Failed", `Failed to delete ${what}: ${reason}`)
    }
    isMutationInFlight.current = false
    setSaving(false)
    if (hasChangedMeanwhile.current) void refresh()
    hasChangedMeanwhile.current = false
  }
  return { isSaving, remove }
}
