/*
 * Adds to the snapshot of the current run what the status display needs: whether to show the chip,
 * call the run slow or open the panel. Timers store the id of the run they fired for instead of a
 * flag, so a new run starts out unmarked without a reset.
 */
import { useCallback, useEffect, useRef, useState, useSyncExternalStore } from "react"
import { isDialogOpen } from "../textFields.ts"
import { type UndoRunSnapshot, undoRunController } from "./UndoRunController.ts"

export interface UndoRunStatus extends UndoRunSnapshot {
  readonly chipVisible: boolean
  readonly slow: boolean
  readonly panelOpen: boolean
  readonly togglePanel: () => void
  readonly closePanel: () => void
}

/** Runs shorter than this show no chip until they end. */
const chipDelay = 300
const slowAfter = 8_000
const manyPending = 3

export function useUndoRunStatus(): UndoRunStatus {
  const run = useSyncExternalStore(undoRunController.subscribe, undoRunController.getSnapshot)
  const { phase, runId, startedAt, pending } = run
  const [visibleRun, setVisibleRun] = useState(0)
  const [slowRun, setSlowRun] = useState(0)
  const [isPanelOpen, setPanelOpen] = useState(false)
  const openedForRun = useRef(0)

  useEffect(() => {
    if (runId === 0) return
    // The delays count from the start of the run, not from this effect: 200 ms into a run the chip
    // timer gets 100 ms. A negative delay fires as soon as possible.
    const age = Date.now() - startedAt
    const timers = [
      setTimeout(() => setVisibleRun(runId), chipDelay - age),
      setTimeout(() => setSlowRun(runId), slowAfter - age),
    ]
    return () => timers.forEach(clearTimeout)
  }, [runId, startedAt])

  const isUnderWay = phase !== "idle" && phase !== "finished"
  // More than three pending steps open the panel without waiting for the run to become slow: 4 do,
  // 3 do not.
  const deservesPanel = isUnderWay && (slowRun === runId || pending > manyPending)
  useEffect(() => {
    // Once for each run: whoever closes the panel wants it closed. A dialog asks for all attention.
    if (!deservesPanel || openedForRun.current === runId || isDialogOpen()) return
    openedForRun.current = runId
    setPanelOpen(true)
  }, [deservesPanel, runId])

  useEffect(() => {
    if (phase === "idle") setPanelOpen(false)
  }, [phase])

  // The chip of a running run waits for its timer, but paused, checking and finished runs show it
  // at once. Testing for idle here hides the panel in that very render, before the effect above
  // has reset it.
  return {
    ...run,
    chipVisible: phase !== "idle" && (phase !== "running" || visibleRun === runId),
    slow: phase === "running" && slowRun === runId,
    panelOpen: phase !== "idle" && isPanelOpen,
    togglePanel: useCallback(() => setPanelOpen(isOpen => !isOpen), []),
    closePanel: useCallback(() => setPanelOpen(false), []),
  }
}
