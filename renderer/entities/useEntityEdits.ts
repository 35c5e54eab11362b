import { useRef, useState } from "react"
import type { CommittedChange } from "../../protocol/pageEvents.ts"
import { notificationService } from "../core/notificationService.ts"
import type { OntologyCopy } from "../core/ontologyCopy.ts"
import { useCommittedChangeRefresh } from "../editing/useCommittedChangeRefresh.ts"
import { editInTurn, noteEditUnderWay } from "../ui/unfinishedWork.ts"
import type { EntityReadings } from "./EntityReadings.ts"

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

/** Runs the edits of an entity's editor, and reads again what a change concerns, whoever made it. */
export function useEntityEdits(copy: OntologyCopy, readings: EntityReadings): EntityEdits {
  const [running, setRunning] = useState(0)
  const runningNow = useRef(0)
  const lastEdit = useRef<Promise<unknown>>(Promise.resolve())
  const missed = useRef<CommittedChange[]>([])
  const { take } = useCommittedChangeRefresh(copy.projectId, changes => {
    missed.current.push(...changes)
    // An edit that runs reads the entity when it has ended.
    if (runningNow.current === 0) void catchUp()
  })
  const catchUp = () => readings.follow([...missed.current.splice(0), ...take()])

  const edit: EntityEdits["edit"] = async action => {
    setRunning(++runningNow.current)
    const own = editInTurn(lastEdit.current, action)
    // Whoever presses undo while it waits means this one.
    noteEditUnderWay(own)
    lastEdit.current = own.catch(() => undefined)
    try {
      await own
    } finally {
      await catchUp()
      setRunning(--runningNow.current)
      if (runningNow.current === 0) void catchUp()
    }
  }
  const editOrTell: EntityEdits["editOrTell"] = ({ title, text }, action) =>
    edit(action).catch(error => {
      const reason = error instanceof Error && error.message ? error.message : "Unknown error"
      notificationService.error(title, `${text}: ${reason}`)
    })
  return { isSaving: running > 0, edit, editOrTell }
}
