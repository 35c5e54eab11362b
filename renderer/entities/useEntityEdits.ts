import { useEffect, useEffectEvent, useRef, useState } from "react"
import { onPageEvent } from "../../protocol/pageEvents.ts"
import { notificationService } from "../core/notificationService.ts"
import { everyDirection, useCommittedChangeRefresh } from "../editing/useCommittedChangeRefresh.ts"
import type { EntitySubject } from "../ontology/entityItem.ts"
import type { EntityReadings } from "./EntityReadings.ts"
import { entityReaders } from "./entityReaders.ts"
import { untilEditShows } from "./readWhenReady.ts"

export interface EntityEdits {
  readonly isSaving: boolean
  /**
   * Runs an edit when those before it have ended, then reads the entity again. A failure is passed on, so that a
   * dialog can stay open and say why.
   */
  edit(action: () => Promise<unknown>): Promise<void>
  /** The same for what has no dialog: a failure becomes a notice, such as "Delete Failed: Failed to delete axiom: …". */
  editOrTell(
    failure: { readonly title: string; readonly text: string },
    action: () => Promise<unknown>,
  ): Promise<void>
}

/** Runs the edits of an entity's editor, and reads the entity again after every change, whoever made it. */
export function useEntityEdits(
  { projectId, kind, iri }: EntitySubject,
  readings: EntityReadings,
): EntityEdits {
  const [running, setRunning] = useState(0)
  const runningNow = useRef(0)
  const lastEdit = useRef<Promise<unknown>>(Promise.resolve())
  const isOutdated = useRef(false)

  const onChange = async () => {
    // An edit reads the entity when it has ended.
    if (runningNow.current > 0) isOutdated.current = true
    else await readings.again()
  }
  useCommittedChangeRefresh(projectId, onChange, everyDirection, iri)
  const onRemoteEdit = useEffectEvent(async (type: string, nodeId: string | undefined) => {
    if (nodeId !== iri || !entityReaders[kind].remoteEdits.has(type) || runningNow.current > 0) return
    await untilEditShows(projectId)
    await readings.again()
  })
  useEffect(() => onPageEvent("remoteEditReceived", ({ type, nodeId }) => onRemoteEdit(type, nodeId)), [])

  const edit: EntityEdits["edit"] = async action => {
    setRunning(++runningNow.current)
    const own = lastEdit.current.then(action)
    lastEdit.current = own.catch(() => undefined)
    try {
      await own
      await untilEditShows(projectId)
      isOutdated.current = false
      await readings.again()
    } finally {
      setRunning(--runningNow.current)
      if (runningNow.current === 0 && isOutdated.current) {
        isOutdated.current = false
        void readings.again()
      }
    }
  }
  const editOrTell: EntityEdits["editOrTell"] = ({ title, text }, action) =>
    edit(action).catch(error => {
      const reason = error instanceof Error && error.message ? error.message : "Unknown error"
      notificationService.error(title, `${text}: ${reason}`)
    })
  return { isSaving: running > 0, edit, editOrTell }
}
