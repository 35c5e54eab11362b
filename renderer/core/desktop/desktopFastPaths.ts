import type { EntityCounts, WarmAnswer } from "../../../protocol/routes/opening.ts"
import type { RouteAddress } from "../../../protocol/routes/routeAddress.ts"
import { apiClient } from "../apiClient.ts"
import { apiErrorText } from "../apiErrorText.ts"
import { delay } from "../delay.ts"
import { isDesktopApp } from "../hostEnvironment.ts"
import { readField } from "../readField.ts"
import { failureStatus } from "../serverAnswers.ts"

/** How far the server's in-memory copy of an ontology is. */
export interface WarmResult extends Partial<EntityCounts> {
  readonly ready: boolean
  /** The server answers through its triple store instead. */
  readonly sparqlFallback: boolean
  readonly pending: boolean
}

const countFields = [
  "classCount",
  "objectPropertyCount",
  "dataPropertyCount",
  "individualCount",
  "annotationPropertyCount",
] as const

/** Has the server load an ontology into memory, so that it answers the editor quickly. Never throws. */
export async function warmOntologyInMemory(
  projectId: string,
  options: { readonly timeoutMs?: number; readonly onStatus?: (status: string) => void } = {},
): Promise<WarmResult> {
  const { timeoutMs = 300_000, onStatus } = options
  onStatus?.("Opening ontology (fast path)…")
  try {
    const answer: Partial<WarmAnswer> = await apiClient.request("POST /api/ontology/warm/{id}", {
      params: { id: projectId },
      query: { timeoutMs },
      timeout: timeoutMs + 15_000,
    })
    const ready = Boolean(answer.ready ?? answer.owlapiReady)
    const sparqlFallback = answer.sparqlFallback === true
    const counts = countFields.flatMap(field =>
      Number.isFinite(answer[field]) ? [[field, answer[field]]] : [],
    )
    return {
      ready,
      sparqlFallback,
      pending: answer.pending === true || !(ready || sparqlFallback),
      ...Object.fromEntries(counts),
    }
  } catch (error) {
    console.warn("[desktop] warmOntologyInMemory failed — will retry via cache-status", error)
    return { ready: false, sparqlFallback: false, pending: true }
  }
}

/** Waits for the in-memory copy; false when it is not there in time or the wait was ended. */
export async function waitForOwlapiReady(
  projectId: string,
  options: { readonly timeoutMs?: number; readonly pollMs?: number; readonly signal?: AbortSignal } = {},
): Promise<boolean> {
  if (!isDesktopApp()) return true
  const { timeoutMs = 120_000, pollMs = 1500, signal } = options
  const start = Date.now()
  while (Date.now() - start < timeoutMs) {
    if (signal?.aborted) return false
    // A poll that fails says nothing about the next one.
    const answer = await apiClient
      .request("GET /api/ontology/cache-status/{id}", { params: { id: projectId } })
      .catch(() => null)
    if (answer?.owlapiReady) return true
    await delay(pollMs)
  }
  return false
}

/** Reads from a server that may still be warming up; undefined when it still is at the last attempt. */
export async function getWithWarmupRetry<Answer = unknown>(
  url: RouteAddress<Answer>,
  options: {
    readonly maxAttempts?: number
    readonly delayMs?: number
    readonly signal?: AbortSignal | undefined
  } = {},
): Promise<Answer | undefined> {
  const { maxAttempts = 20, delayMs = 2000, signal } = options
  for (let attempt = 1; attempt <= maxAttempts; attempt++) {
    if (signal?.aborted) return undefined
    try {
      const answer = await apiClient.get(url, undefined, signal ? { signal } : {})
      if (!isWarmingResponse(answer)) return answer
    } catch (error) {
      if (!isGatewayBusyError(error) || attempt === maxAttempts) throw error
    }
    if (attempt < maxAttempts) await delay(delayMs)
  }
  return undefined
}

export function isWarmingResponse(answer: unknown): boolean {
  return Boolean(readField(answer, "warming") || readField(readField(answer, "data"), "warming"))
}

export function isGatewayBusyError(error: unknown): boolean {
  const status = failureStatus(error)
  return status === 502 || status === 503 || status === 504
}

/** Elsewhere the ontology server answers queries and graph views itself. */
export function usesTripleStore(): boolean {
  return isDesktopApp() && window.desktopBridge?.hasTripleStore !== false
}

/** Brings the triple store up to date, for SPARQL and graph views. Never throws. */
export async function ensureDesktopFusekiSync(
  projectId: string,
): Promise<{ readonly synced: boolean; readonly error?: string }> {
  if (!usesTripleStore()) return { synced: true }
  try {
    await window.desktopBridge?.ensureFuseki?.()
    const { synced, error } = await apiClient.request("POST /api/desktop/sync-fuseki/{id}", {
      params: { id: projectId },
    })
    return { synced: Boolean(synced), ...(error ? { error } : {}) }
  } catch (error) {
    console.error("[desktop] ensureDesktopFusekiSync failed", error)
    return { synced: false, error: apiErrorText(error, "Fuseki sync failed") }
  }
}

export async function isFusekiSyncPending(projectId: string): Promise<boolean> {
  if (!usesTripleStore()) return false
  const answer = await apiClient
    .request("GET /api/desktop/fuseki-status/{id}", { params: { id: projectId } })
    .catch(() => null)
  return Boolean(answer?.fusekiSyncPending)
}

/** Lets the server bring the triple store up to date when it has time. */
export function scheduleDesktopFusekiSync(projectId: string): void {
  if (!usesTripleStore() || !projectId) return
  const schedule = async () => {
    await window.desktopBridge?.ensureFuseki?.()
    await apiClient.request("POST /api/desktop/schedule-fuseki-sync/{id}", { params: { id: projectId } })
  }
  schedule().catch(error =>
    console.debug("[desktop] silent Fuseki sync schedule failed (will retry on mutation)", error),
  )
}

/** Starts the services that the user will need soon. */
export function prewarmDesktopServices(): void {
  if (!usesTripleStore()) return
  window.desktopBridge
    ?.ensureFuseki?.()
    .catch(error => console.debug("[desktop] Fuseki prewarm failed", error))
  window.desktopBridge?.ensureSwrl?.().catch(error => console.debug("[desktop] SWRL prewarm failed", error))
}
