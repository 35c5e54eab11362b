import { firePageEvent } from "../../../protocol/pageEvents.ts"
import type { UndoStep as ServerStep, UndoRedoState, UndoRefusal } from "../../../protocol/routes/undo.ts"
import { ApiError, apiClient, unwrapData } from "../../core/apiClient.ts"
import { sessionStore } from "../../core/browserStorage.ts"
import { publishCommittedChange } from "../../core/committedChanges.ts"
import { newOperationId, resolveUserIdentity } from "../../core/hostEnvironment.ts"
import type { OntologyCopy } from "../../core/ontologyCopy.ts"

/** The server keeps the history of applied changes; this is the page's way to undo and redo them there. */

export type UndoKind = "undo" | "redo"

/** A step as the page shows it. */
export interface UndoStep extends ServerStep {
  /** It was made before this page was opened. */
  readonly earlierSession?: boolean
  /** Whose change it is, when it is not the user's own. */
  readonly author?: string
  /** The newest of the changes on top that the user has agreed to undo with it. */
  readonly newestOnTop?: string | undefined
}

/** The steps that can be undone, the next one first, and why the one after them cannot. */
export interface UndoQueue {
  readonly steps: readonly UndoStep[]
  readonly blocked?: { readonly label?: string; readonly reason?: string }
}

export type UndoStepOutcome =
  | { readonly kind: "running" }
  | { readonly kind: "done"; readonly auditId?: string; readonly state?: UndoRedoState }
  | ({ readonly kind: "refused"; readonly message: string; readonly state?: UndoRedoState } & UndoRefusal)
  | { readonly kind: "unknown"; readonly message: string }

/** The user agreed to undo someone else's change, or other people's changes on top. */
export type UndoConfirmation = "target" | true

interface UndoAnswer extends Partial<UndoRedoState>, UndoRefusal {
  readonly success?: boolean
  readonly status?: number | string
  readonly inProgress?: boolean
  readonly error?: string
  readonly message?: string
  readonly auditId?: string
  readonly state?: Partial<UndoRedoState>
  readonly dependents?: readonly { readonly username?: string }[]
}

const requestFailed = "The request failed"

/** When the page was opened, by the server's clock. */
let pageStart: number | undefined

function readServerTime(serverTime: string | undefined): void {
  const now = Date.parse(serverTime ?? "")
  if (pageStart === undefined && !Number.isNaN(now)) pageStart = now - performance.now()
}

/** Nobody leaves out more of them. */
const mostLeftOut = 50

const leftOutKey = (projectId: string) => `undo.leftOut.${projectId}`

/** What the user has left out because it cannot be undone: their other steps come first, also when the page is opened anew. */
function leftOutOf(projectId: string): readonly string[] {
  return sessionStore.get(leftOutKey(projectId))?.split(",") ?? []
}

function withoutThose({ projectId }: OntologyCopy): { readonly leftOut?: string } {
  const ids = leftOutOf(projectId)
  return ids.length > 0 ? { leftOut: ids.join() } : {}
}

export const UndoQueueClient = {
  leaveOut({ projectId }: OntologyCopy, { changeId }: Pick<UndoStep, "changeId">): void {
    const ids = [...leftOutOf(projectId), changeId].slice(-mostLeftOut)
    sessionStore.set(leftOutKey(projectId), ids.join())
  },

  async fetchQueue(copy: OntologyCopy, count: number): Promise<UndoQueue> {
    const answer = await apiClient.request("GET /api/ontology/{pid}/undo/queue", {
      copy,
      query: { count, ...withoutThose(copy) },
    })
    readServerTime(answer.serverTime)
    const steps = (answer.steps ?? []).map(step => ({
      ...step,
      earlierSession: Date.parse(step.timestamp ?? "") < (pageStart ?? Number.NEGATIVE_INFINITY),
    }))
    return { steps, blocked: answer.blocked }
  },

  /** Undefined when the server cannot tell. */
  async fetchState(copy: OntologyCopy): Promise<UndoRedoState | undefined> {
    try {
      const answer = await apiClient.request("GET /api/ontology/{pid}/undo/next", {
        copy,
        query: { opId: newOperationId(), ...withoutThose(copy) },
      })
      readServerTime(answer.serverTime)
      return completeState(answer)
    } catch {
      return undefined
    }
  },

  /** Sends one step. The same `opId` sent again is applied once and gets the first answer. */
  async sendStep(
    copy: OntologyCopy,
    kind: UndoKind,
    step: Pick<UndoStep, "changeId" | "auditId" | "newestOnTop">,
    opId: string,
    confirmation?: UndoConfirmation,
  ): Promise<UndoStepOutcome> {
    const query = {
      opId,
      ...withoutThose(copy),
      ...(confirmation && { [confirmation === "target" ? "confirmTarget" : "confirmOther"]: true }),
      ...(step.newestOnTop && { newestOnTop: step.newestOnTop }),
    }
    try {
      const answer =
        kind === "undo"
          ? await apiClient.request("POST /api/ontology/{pid}/undo", {
              copy,
              query: { ...query, expectedChangeId: step.changeId },
            })
          : await apiClient.request("POST /api/ontology/{pid}/redo", {
              copy,
              query: { ...query, ...(step.auditId && { expectedAuditId: step.auditId }) },
            })
      return readAnswer(answer)
    } catch (error) {
      return readFailure(error)
    }
  },

  /** Tells the page that a step is done. */
  announceStep(
    { projectId, isDraft }: OntologyCopy,
    step: UndoStep,
    kind: UndoKind,
    auditId: string | undefined,
  ): void {
    const { changeId, changeSetId, entityIRI } = step
    const direction = kind === "redo" ? "REDO" : "UNDO"
    publishCommittedChange({
      projectId,
      direction,
      opId: auditId,
      auditId,
      changeSetId,
      entityIRIs: entityIRI ? [entityIRI] : [],
      draft: isDraft,
    })
    const username = ownName()
    firePageEvent("ontologyRollback", {
      projectId,
      changeId,
      changeSetId,
      auditId,
      direction,
      isRedo: kind === "redo",
      entityIRI: entityIRI ?? "",
      entityLabel: step.label,
      username,
      originalAuthor: step.author ?? username,
    })
  },

  /** A refusal means that the history is not what the page believed. */
  notifyRefusal({ projectId }: OntologyCopy): void {
    firePageEvent("ontologyChangesSaved", { projectId })
  },
}

export type UndoRunTransport = typeof UndoQueueClient

function ownName(): string {
  try {
    return resolveUserIdentity().username
  } catch {
    // A session without a user id; the step is done all the same.
    return ""
  }
}

function completeState(state: Partial<UndoRedoState> | undefined): UndoRedoState | undefined {
  return state?.undo && state.redo ? { undo: state.undo, redo: state.redo } : undefined
}

function isStillRunning(answer: UndoAnswer, status: unknown): boolean {
  const text = answer.message ?? answer.error ?? ""
  return (
    status === 202 ||
    answer.inProgress === true ||
    /^(running|in_progress)$/i.test(`${answer.status}`) ||
    (status === 409 && /still running/i.test(text))
  )
}

function readAnswer(answer: UndoAnswer): UndoStepOutcome {
  if (isStillRunning(answer, answer.status)) return { kind: "running" }
  if (answer.success === false) return refused(answer, answer.error || answer.message || requestFailed)
  return { kind: "done", auditId: answer.auditId, state: completeState(answer.state) }
}

function readFailure(error: unknown): UndoStepOutcome {
  const status = error instanceof ApiError ? error.status : undefined
  const body = error instanceof ApiError && error.data ? unwrapData<UndoAnswer>(error.data) : undefined
  if (!body) {
    return { kind: "unknown", message: (error instanceof Error && error.message) || requestFailed }
  }
  const names = new Set(body.dependents?.map(dependent => dependent.username).filter(name => name))
  const changedBy = names.size > 0 ? ` (changed by ${[...names].join(", ")})` : ""
  const message = (body.error || body.message || requestFailed) + changedBy
  if (isStillRunning(body, status)) return { kind: "running" }
  return !status || status >= 500 ? { kind: "unknown", message } : refused(body, message)
}

function refused(answer: UndoAnswer, message: string): UndoStepOutcome {
  const { othersOnTop, revertPr, foreignTarget } = answer
  return {
    kind: "refused",
    message,
    state: completeState(answer.state),
    othersOnTop,
    revertPr,
    foreignTarget,
  }
}
