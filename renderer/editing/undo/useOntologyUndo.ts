import { useCallback, useEffect, useEffectEvent, useRef, useState, useSyncExternalStore } from "react"
import type { AppliedChange } from "../../../protocol/changes.ts"
import { onPageEvent } from "../../../protocol/pageEvents.ts"
import type { UndoPreview, UndoRedoState } from "../../../protocol/routes/undo.ts"
import { isDesktopApp, isVSCodeWebview, optionalUserId } from "../../core/hostEnvironment.ts"
import { notificationService } from "../../core/notificationService.ts"
import type { OntologyCopy } from "../../core/ontologyCopy.ts"
import { isExchange } from "../drafts/exchanges.ts"
import { isTextField } from "../textFields.ts"
import { isDialogAsking, isPastTyping } from "../typedAhead.ts"
import { useCommittedChangeRefresh } from "../useCommittedChangeRefresh.ts"
import { type UndoKind, UndoQueueClient } from "./UndoQueueClient.ts"
import { type UndoPressResult, type UndoRunSnapshot, undoRunController } from "./UndoRunController.ts"
import { hasDesktopMenuUndo, useDesktopMenuUndo } from "./useDesktopMenuUndo.ts"
import { useVSCodeUndoBridge } from "./useVSCodeUndoBridge.ts"

/** What the Edit menu and the undo status display show and do. */
export interface UndoMenuModel {
  readonly projectId?: string
  readonly undo: () => void
  readonly redo: () => void
  readonly canUndo: boolean
  readonly canRedo: boolean
  /** What the next undo or redo would do. */
  readonly undoLabel?: string
  readonly redoLabel?: string
  /** Why redo is off. */
  readonly redoHint?: string
  readonly stopPending: () => void
  readonly resume: () => Promise<void>
  readonly confirmOthers: () => void
  readonly leaveOut: () => Promise<void>
  /** Missing where there is no change history to open. */
  readonly openHistory?: () => void
  readonly refresh: () => void
}

const titles = { undo: "Undo", redo: "Redo" }

/** The undo of ontology changes in the editor screen, by menu, by key and by the page's host. */
export function useOntologyUndo({
  copy,
  onOpenHistory,
}: {
  /** What the user edits: a private draft has a history of its own. Undefined for whoever may not edit. */
  readonly copy: OntologyCopy | undefined
  readonly onOpenHistory?: () => void
}): { readonly menu: UndoMenuModel } {
  const run = useSyncExternalStore(undoRunController.subscribe, undoRunController.getSnapshot)
  const [state, setState] = useState<UndoRedoState>()
  const newestRead = useRef(0)

  const refresh = useCallback(async () => {
    const read = ++newestRead.current
    const next = copy ? await UndoQueueClient.fetchState(copy) : undefined
    if (read === newestRead.current) setState(next)
  }, [copy])

  useEffect(() => {
    undoRunController.reset()
    setState(undefined)
    refresh()
    window.addEventListener("focus", refresh)
    const subscriptions = [
      onPageEvent("ontologyChangesSaved", refresh),
      onPageEvent("ontology:mutated", ({ projectId, ops }) => {
        if (projectId !== copy?.projectId || !isExchange(ops)) return
        undoRunController.reset()
        refresh()
      }),
      watchRun(setState, refresh),
    ]
    return () => {
      window.removeEventListener("focus", refresh)
      for (const unsubscribe of subscriptions) unsubscribe()
    }
  }, [copy, refresh])

  useCommittedChangeRefresh(copy?.projectId, changes => {
    const { change, opTypes = [], isRemote } = changes.at(-1) ?? {}
    // What a draft takes over from others is no step of it.
    const isStep = !(copy?.isDraft && isRemote) && !isExchange(opTypes)
    if (change?.direction === "APPLY" && isStep) {
      newestRead.current++
      setState(before => stateAfter(change, before))
    } else void refresh()
  })

  const shown = useRef(copy)
  shown.current = copy
  const tell = async (kind: UndoKind, pressed: Promise<UndoPressResult>) => {
    const { accepted, message } = await pressed
    if (!accepted && message && shown.current === copy) notificationService.info(titles[kind], message)
  }
  const press = async (kind: UndoKind) => {
    if (copy) await tell(kind, undoRunController.press(copy, kind, state?.[kind]))
  }
  const undo = () => void press("undo")
  const redo = () => void press("redo")

  useUndoKeys(copy !== undefined, undo, redo)
  useVSCodeUndoBridge(undo, redo)
  useDesktopMenuUndo(undo, redo)

  const isAtRest = run.phase === "idle" || run.phase === "finished"
  const canQueueUndo = run.phase === "running" && run.kind === "undo"
  const menu: UndoMenuModel = {
    projectId: copy?.projectId,
    undo,
    redo,
    canUndo: copy !== undefined && ((isAtRest && state?.undo.available !== false) || canQueueUndo),
    canRedo: copy !== undefined && isAtRest && state?.redo.available === true,
    undoLabel: labelOf(state?.undo),
    redoLabel: labelOf(state?.redo),
    redoHint: redoHint(run),
    stopPending: undoRunController.stopPending,
    resume: undoRunController.resume,
    confirmOthers: undoRunController.confirmOthers,
    leaveOut: () => tell(run.kind, undoRunController.leaveOut()),
    ...(onOpenHistory && { openHistory: onOpenHistory }),
    refresh,
  }
  return { menu }
}

/** Whose change it is stands behind those of others. */
function labelOf(step: UndoPreview | undefined): string | undefined {
  if (!step?.available) return undefined
  return step.username ? `${step.label} (${step.username})` : step.label
}

/** An edit is what the next undo takes, and ends what could be redone. Those of others come after the user's own. */
function stateAfter(
  { label, changeSetId, auditId, user }: AppliedChange,
  before: UndoRedoState | undefined,
): UndoRedoState {
  const undo = { available: true, label, changeId: changeSetId, changeSetId, auditId }
  const isOwn = isDesktopApp() || user.id === optionalUserId()
  if (isOwn || !before) return { undo, redo: { available: false } }
  const hasOwn = before.undo.available && !before.undo.username
  return hasOwn ? before : { ...before, undo: { ...undo, username: user.name } }
}

function redoHint({ phase }: UndoRunSnapshot): string | undefined {
  if (phase === "running") return "Redo is off while an undo run is active"
  if (phase === "paused" || phase === "checking") return "Redo is off until the undo run is settled"
  return undefined
}

/** Takes over what the run learns, and asks again when it comes to rest. */
function watchRun(onState: (state: UndoRedoState) => void, refresh: () => void): () => void {
  let before = undoRunController.getSnapshot()
  return undoRunController.subscribe(() => {
    const run = undoRunController.getSnapshot()
    const { phase, lastState } = before
    before = run
    if (run.lastState && run.lastState !== lastState) onState(run.lastState)
    if (run.phase === phase) return
    // A finished run becomes idle by itself, and nothing has changed since.
    const isAtRest = run.phase === "idle" ? phase !== "finished" : ["finished", "paused"].includes(run.phase)
    if (isAtRest) refresh()
  })
}

/** The page's own keys, where neither the desktop shell nor a code editor takes them. */
function useUndoKeys(isActive: boolean, onUndo: () => void, onRedo: () => void): void {
  const undo = useEffectEvent(onUndo)
  const redo = useEffectEvent(onRedo)
  useEffect(() => {
    if (!isActive || isVSCodeWebview() || hasDesktopMenuUndo()) return
    const onKeyDown = (event: KeyboardEvent) => {
      if (!(event.ctrlKey || event.metaKey) || event.altKey) return
      const key = event.key.toLowerCase()
      if ((key !== "z" && key !== "y") || (isTextField(event.target) && !isPastTyping())) return
      // The browser would take back what was typed last anywhere, such as in a search behind a dialog.
      event.preventDefault()
      if (event.repeat || isDialogAsking()) return
      if (key === "z" && !event.shiftKey) undo()
      else redo()
    }
    window.addEventListener("keydown", onKeyDown)
    return () => window.removeEventListener("keydown", onKeyDown)
  }, [isActive])
}
