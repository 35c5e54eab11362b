import { useStore } from "zustand"
import { createStore } from "zustand/vanilla"
import type { RecoveryState } from "../../protocol/routes/assistant.ts"
import { readField, readText } from "../core/readField.ts"
import { answerBody, askEditorApi } from "./editorApi.ts"
import { friendlyAiError } from "./friendlyAiError.ts"

/**
 * An ontology whose stored log was damaged is locked: it can be read, but neither the assistant nor a saved source may
 * write over it until somebody has looked at it. The page has one ontology open, and knows one lock.
 */
export interface RecoveryLock extends RecoveryState {
  readonly projectId: string | null
  /** It is being restored or unlocked. */
  readonly recoveryBusy: boolean
  /** Why that did not work. */
  readonly recoveryError: string | null
}

const defaultRecoveryState: RecoveryState = { locked: false, canRestore: false }

const lock = createStore<RecoveryLock>()(() => ({
  ...defaultRecoveryState,
  projectId: null,
  recoveryBusy: false,
  recoveryError: null,
}))

export function useProjectRecovery(): RecoveryLock {
  return useStore(lock)
}

export function isRecoveryLocked(projectId: string): boolean {
  const { locked, projectId: known } = lock.getState()
  return locked && known === projectId
}

/** Follows the lock of the ontology that is open now, until the returned function is called. */
export function followRecoveryLock(projectId: string): () => void {
  lock.setState({ ...defaultRecoveryState, projectId, recoveryBusy: false, recoveryError: null }, true)
  void refreshRecovery(projectId)
  // Somebody else may have unlocked it.
  const onFocus = () => {
    if (isRecoveryLocked(projectId)) void refreshRecovery(projectId)
  }
  window.addEventListener("focus", onFocus)
  return () => window.removeEventListener("focus", onFocus)
}

let requests = 0

async function refreshRecovery(projectId: string): Promise<void> {
  // An apply may end after its ontology was left. Asking about that would void the answer about the open one.
  if (lock.getState().projectId !== projectId) return
  const request = ++requests
  const state = await getRecoveryState(projectId).catch(() => null)
  // Without an answer the last known state holds.
  if (state && request === requests) setState(projectId, state)
}

/** Null when the server cannot say. */
async function getRecoveryState(projectId: string): Promise<RecoveryState | null> {
  const answer = await askEditorApi("GET /api/v1/code-assistant/projects/{shared}/recovery", {
    params: { shared: projectId },
  })
  if (answer.status === 404) return parseRecoveryState(undefined)
  const body = await answerBody<"GET /api/v1/code-assistant/projects/{shared}/recovery">(answer)
  return answer.ok && readField(body, "ok") !== false ? parseRecoveryState(body) : null
}

function parseRecoveryState(body: unknown): RecoveryState {
  const locked = readField(body, "locked") === true
  return {
    locked,
    canRestore: locked && readField(body, "canRestore") === true,
    reason: nonBlankString(readText(body, "reason")),
    lockedAt: nonBlankString(readText(body, "lockedAt")),
  }
}

function nonBlankString(text: string | undefined): string | undefined {
  return text?.trim() ? text : undefined
}

function setState(projectId: string, change: Partial<RecoveryLock>): void {
  if (lock.getState().projectId === projectId) lock.setState(change)
}

/** A request was refused because of the lock: it holds at once, and the server tells the rest. */
export function noteRecoveryProblem(projectId: string): void {
  setState(projectId, { locked: true })
  void refreshRecovery(projectId)
}

/** Goes back to the state from before the damage; tells whether it did. */
export function restoreProject(projectId: string): Promise<boolean> {
  return settle(projectId, "restore", "Couldn't restore the previous version")
}

/** Keeps the ontology as it is; tells whether the lock is gone. */
export function unlockProject(projectId: string): Promise<boolean> {
  return settle(projectId, "clear", "Couldn't unlock the project")
}

async function settle(projectId: string, how: "restore" | "clear", failure: string): Promise<boolean> {
  setState(projectId, { recoveryBusy: true, recoveryError: null })
  const reason = await ask(projectId, how).catch(error =>
    error instanceof Error ? friendlyAiError(error.message) : "unexpected error",
  )
  if (reason !== null) setState(projectId, { recoveryError: `${failure}: ${reason}` })
  await refreshRecovery(projectId)
  setState(projectId, { recoveryBusy: false })
  return reason === null
}

/** Null when it is done, else the reason. */
async function ask(projectId: string, how: "restore" | "clear"): Promise<string | null> {
  const route = `POST /api/v1/code-assistant/projects/{shared}/recovery/${how}` as const
  const answer = await askEditorApi(route, { params: { shared: projectId } })
  const body = await answerBody(answer)
  if (answer.ok && readField(body, "ok") !== false) return null
  const told = nonBlankString(readText(body, "message")) ?? nonBlankString(readText(body, "error"))
  return friendlyAiError(told ?? `Recovery request failed (HTTP ${answer.status}).`)
}
