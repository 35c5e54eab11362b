/*
 * Keeps the recent changes of one ontology, the selected one with its comments and note, and the
 * actions on it. Loading is started by expanding the panel, by a regular timer and by committed
 * edits, which are gathered first. Each action asks the tracking service and hands the result to
 * `settle`, which shows the outcome in the pane or as a notification and reloads after a success.
 * The selection is not cleared when `projectId` changes, so the caller has to mount the hook anew
 * for another ontology.
 */
import { useCallback, useEffect, useEffectEvent, useRef, useState } from "react"
import { firePageEvent } from "../../../protocol/pageEvents.ts"
import type {
  ChangeActionResult,
  ChangeComment,
  TrackedChange,
} from "../../../protocol/routes/collaboration.ts"
import { subscribeCommittedChanges } from "../../core/committedChanges.ts"
import { notificationService } from "../../core/notificationService.ts"
import { changeTrackingService } from "../../editing/undo/changeTrackingService.ts"
import { useIsShown } from "../../ui/useIsShown.ts"
import { actionOf } from "./feedTexts.ts"

/**
 * A selected change may be older than these; it then stays selected in the form last loaded.
 */
const shownChanges = 50
const refreshInterval = 30_000
/** However many edits others make. */
const gatheringTime = 5_000

/**
 * The actions on a whole change; a running rollback of one part is kept by its id in `subChange`
 * instead.
 */
export type PanelAction = "rollback" | "modification"

/** How an action has ended. */
export interface StatusLine {
  /**
   * Also the name of the `notificationService` method that `settle` calls, so the two must agree.
   */
  readonly type: "success" | "error"
  readonly text: string
  /** Where the user has asked for it; a part of the change goes by its id. */
  readonly from: PanelAction | { readonly subChangeId: string }
}

/** The latest changes of one ontology, the one that the user looks at, and what can be done about it. */
export function useChangeFeed(projectId: string, isExpanded: boolean) {
  const [changes, setChanges] = useState<readonly TrackedChange[]>([])
  const [selected, setSelected] = useState<TrackedChange | null>(null)
  const [comments, setComments] = useState<readonly ChangeComment[]>([])
  const [note, setNote] = useState("")
  const [status, setStatus] = useState<StatusLine | null>(null)
  const [action, setAction] = useState<PanelAction | null>(null)
  const [subChange, setSubChange] = useState<string | null>(null)
  const isShown = useIsShown()
  /** The change whose pane the user sees. */
  const seen = useRef<string>(undefined)
  // Set on every render, so that an action resuming after its request sees the present selection
  // and not the one from its own closure. In a collapsed panel no change counts as seen.
  seen.current = isExpanded ? selected?.id : undefined

  const loadRecentChanges = useCallback(async () => {
    const latest = await changeTrackingService.getRecentChanges(projectId, shownChanges)
    setChanges(latest)
    // Takes the new copy of the selected change, which may bring another comment count or a
    // reverted state. One that is no longer among the latest is kept, so its pane does not close
    // under the user.
    setSelected(selected => latest.find(({ id }) => id === selected?.id) ?? selected)
  }, [projectId])

  useEffect(() => {
    if (!isExpanded) return
    // The interval first fires after 30 seconds, so the feed is loaded at once on expanding.
    void loadRecentChanges()
    const timer = setInterval(loadRecentChanges, refreshInterval)
    return () => clearInterval(timer)
  }, [isExpanded, loadRecentChanges])

  // The effect below depends on these two values and not on the object, so a reload that brings an
  // equal copy does not fetch the details again.
  const { id: selectedId, commentCount = 0 } = selected ?? {}
  useEffect(() => {
    // Cleared first, so that the comments of the previous change are not shown under the new one
    // while its details are loading.
    setComments([])
    if (!selectedId || commentCount === 0) return
    // Details that arrive after the selection has moved on are dropped.
    let isGone = false
    void changeTrackingService.getChangeDetails(projectId, selectedId).then(details => {
      if (!isGone && details) setComments(details.comments)
    })
    return () => {
      isGone = true
    }
  }, [projectId, selectedId, commentCount])

  // Reads the current `isExpanded` when the timer fires, without a new subscription each time the
  // panel opens or closes.
  const refreshChanges = useEffectEvent(() => {
    if (isExpanded) void loadRecentChanges()
  })
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const unsubscribe = subscribeCommittedChanges(change => {
      if (change.projectId !== projectId) return
      // The first edit starts the timer and later ones join it: edits at 0, 1 and 4 seconds lead
      // to one load at 5. As the timer is not restarted, steady editing cannot put the load off
      // for ever.
      timer ??= setTimeout(() => {
        // Must be cleared, or `??=` would find the old timer and no later edit would start
        // another.
        timer = undefined
        refreshChanges()
      }, gatheringTime)
    })
    return () => {
      clearTimeout(timer)
      unsubscribe()
    }
  }, [projectId])

  /** Says how an action on a change has ended, in its pane or to whoever has left that; the editor hears of a success, too. */
  async function settle(
    { id, entityLabel = "Collaboration" }: TrackedChange,
    from: StatusLine["from"],
    { success, message, error }: ChangeActionResult,
    texts: { readonly done: string; readonly failed: string },
    announce = () => {},
  ): Promise<void> {
    if (success) announce()
    const type = success ? "success" : "error"
    const text = success ? message || texts.done : error || texts.failed
    // The outcome belongs in the pane only while the panel is visible and still on this change.
    // Otherwise it would seem to be about the change now shown, so it goes out under its own
    // label.
    if (isShown.current && seen.current === id) setStatus({ from, type, text })
    else notificationService[type](entityLabel, text)
    if (success) await loadRecentChanges()
  }

  async function runPanelAction(name: PanelAction, run: () => Promise<void>): Promise<void> {
    setAction(name)
    setStatus(null)
    // The action is also cleared when `run` throws; the error still reaches the caller.
    await run().finally(() => setAction(null))
  }

  return {
    changes,
    selected,
    comments,
    note,
    setNote,
    status,
    action,
    subChange,
    loadRecentChanges,

    // Deselecting with null keeps the note and the status; turning to a change clears both.
    select(change: TrackedChange | null): void {
      setSelected(change)
      if (!change) return
      setStatus(null)
      setNote("")
    },

    handleRollbackChange: (change: TrackedChange) =>
      runPanelAction("rollback", async () => {
        const { id: changeId, changeType, operationType, entityIRI, entityLabel, oldValue, newValue } = change
        const about = { changeId, entityIRI, entityLabel }
        // The operation name is preferred here for `changeType`, while `actionOf` looks at the
        // change type first.
        const request = {
          ...about,
          changeType: operationType ?? changeType ?? "",
          action: actionOf(change),
          oldValue,
          newValue,
        }
        const result = await changeTrackingService.rollbackChange(projectId, request)
        await settle(
          change,
          "rollback",
          result,
          { done: "rollback succeeded", failed: "rollback failed" },
          () => firePageEvent("ontologyRollback", { projectId, ...about, success: true }),
        )
      }),

    async handleRollbackSubChange(change: TrackedChange, subChangeId: string) {
      const { id: changeId, entityIRI, entityLabel } = change
      setSubChange(subChangeId)
      setStatus(null)
      const result = await changeTrackingService.rollbackSubChange(projectId, changeId, subChangeId)
      const texts = { done: "Sub-change rolled back", failed: "Rollback failed" }
      // For a part that was reverted before, this message replaces the server's; whether it counts
      // as a success is still up to the result.
      const told = result.alreadyReverted ? { ...result, message: "Already reverted" } : result
      await settle(change, { subChangeId }, told, texts, () =>
        firePageEvent("ontologyRollback", {
          projectId,
          changeId,
          subChangeId,
          entityIRI: result.entityIRI ?? entityIRI,
          entityLabel,
          success: true,
        }),
      )
      setSubChange(null)
    },

    handleRequestModification: (change: TrackedChange) =>
      runPanelAction("modification", async () => {
        const text = note.trim()
        // A request is an ordinary comment with a fixed mark in front: "  Why?  " is sent as
        // "[Modification requested] Why?".
        const result = await changeTrackingService.addComment(
          projectId,
          change.id,
          `[Modification requested] ${text}`,
        )
        // By now there may be another one, about another change.
        if (result.success) setNote(typed => (typed === note ? "" : typed))
        const texts = { done: "Modification request sent", failed: "Failed to send request" }
        // The field of another change is gone; the notice keeps what was typed in it.
        const unsent = seen.current === change.id ? "" : `“${text}” was not sent. `
        // `settle` uses this text only after a failure. For a change no longer seen it reads, for
        // example, “Why?” was not sent. Later changes build on it.
        const error = unsent + (result.error ?? texts.failed)
        await settle(change, "modification", { ...result, error }, texts)
      }),
  }
}
