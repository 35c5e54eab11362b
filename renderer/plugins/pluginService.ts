/*
 * Asks the server about plugins: their manifests, versions, ratings and figures, and which ones it
 * has. Plain reads go through askPluginService, while giving a rating and fetching one's own go
 * through apiClient and need a stored token first. Failures are treated by what the caller can do
 * without: manifests and versions throw, ratings and figures fall back to an empty list or null,
 * and the list of offered plugins is tried several times before it gives undefined. The request
 * for that list is shared while it is under way.
 */
import type { PluginRating, PluginStats, PluginVersionInfo } from "../../protocol/routes/plugins.ts"
import { type RouteAddress, routeAddress } from "../../protocol/routes/routeAddress.ts"
import { getGatewayUrl } from "../core/apiAddress.ts"
import { ApiError, apiClient } from "../core/apiClient.ts"
import { localStore } from "../core/browserStorage.ts"
import { delay } from "../core/delay.ts"
import { authenticatedFetch } from "../core/hostEnvironment.ts"
import { failureStatus } from "../core/serverAnswers.ts"

/** What the server knows of plugins, and what people think of them. */

const loginFirst = "Please log in to rate plugins"

const getAuthToken = () => localStore.get("authToken")

/** Past the page's client, whose failures do not tell the server's own words for a status. */
export function askPluginService(address: RouteAddress, options: RequestInit = {}): Promise<Response> {
  return authenticatedFetch(getGatewayUrl() + address, options)
}

/**
 * The status goes into the ApiError, where readOffered looks for a 404 to stop its tries early.
 * The body is cast to Answer and not checked.
 */
async function read<Answer>(what: string, address: RouteAddress<Answer>): Promise<Answer> {
  const answer = await askPluginService(address)
  if (!answer.ok) throw new ApiError(`Failed to ${what}: ${answer.statusText}`, answer.status)
  return (await answer.json()) as Answer
}

export function readPlugin(id: string) {
  return read("fetch manifest", routeAddress("GET /api/plugins/{id}", { params: { id } }))
}

export async function readPluginVersions(id: string): Promise<readonly PluginVersionInfo[]> {
  const address = routeAddress("GET /api/plugins/{id}/versions", { params: { id } })
  const answer = await askPluginService(address)
  if (!answer.ok) throw new Error(`Failed to fetch versions (HTTP ${answer.status})`)
  const versions: unknown = await answer.json()
  // An empty list means that the server named no versions; a bad status has thrown above, so the
  // two cannot be mixed up.
  return Array.isArray(versions) ? versions : []
}

let offered: Promise<ReadonlySet<string> | undefined> | undefined

/** Which plugins the server has; undefined when it does not say. Whoever asks meanwhile gets the same answer. */
export function offeredPlugins(): Promise<ReadonlySet<string> | undefined> {
  // Cleared once it settles, so the answer is shared but not kept: a later call asks again and
  // sees plugins added since.
  offered ??= readOffered().finally(() => {
    offered = undefined
  })
  return offered
}

/** A server that starts anew or is busy answers within this many tries, half a minute in all. */
const mostTries = 8

async function readOffered(): Promise<ReadonlySet<string> | undefined> {
  // The waits grow by a second each time, 1 + 2 + ... + 7 = 28 seconds; the eighth failure returns
  // without waiting.
  for (let tries = 1; ; tries++)
    try {
      const plugins = await read("list plugins", routeAddress("GET /api/plugins", { query: { size: 1000 } }))
      return new Set(plugins.map(({ pluginId }) => pluginId))
    } catch (error) {
      console.warn("[PluginLoader] The list of plugins cannot be had:", error)
      // A 404 will not pass with time, so it ends the tries at once.
      if (failureStatus(error) === 404 || tries === mostTries) return undefined
      await delay(tries * 1000)
    }
}

/** Tells the server of an installation or its end, for its figures only. */
export async function recordPlugin(address: RouteAddress): Promise<void> {
  await askPluginService(address, { method: "POST" }).catch(error =>
    console.warn("[PluginLoader] Failed to track it on the backend:", address, error),
  )
}

export async function ratePlugin(id: string, rating: PluginRating): Promise<void> {
  if (!getAuthToken()) throw new Error(loginFirst)
  try {
    await apiClient.request("POST /api/plugins/{id}/rate", { params: { id }, body: rating })
    console.log(`[PluginLoader] Rated ${id} with ${rating.stars} stars`)
  } catch (error) {
    console.error("[PluginLoader] Failed to rate plugin:", error)
    // A token can be stored and still be refused; both signs of that become the same request to
    // log in, and other errors pass on unchanged.
    const isRefused = failureStatus(error) === 401 || String(error).includes("Unauthorized")
    throw isRefused ? new Error(loginFirst) : error
  }
}

export async function getUserRating(id: string): Promise<PluginRating | null> {
  if (!getAuthToken()) return null
  try {
    return await apiClient.request("GET /api/plugins/{id}/my-rating", { params: { id } })
  } catch (error) {
    // These statuses count as having no rating and stay quiet. An undefined status becomes NaN,
    // which is not in the list, so such a failure is logged.
    const isNone = [401, 404, 204].includes(Number(failureStatus(error)))
    if (!isNone) console.warn("[PluginLoader] Failed to get user rating:", error)
    return null
  }
}

export function getPluginRatings(id: string) {
  const address = routeAddress("GET /api/plugins/{id}/ratings", { params: { id } })
  return read("get ratings", address).catch(error => {
    console.error("[PluginLoader]", error)
    return []
  })
}

export function getPluginStats(id: string): Promise<PluginStats | null> {
  const address = routeAddress("GET /api/plugins/{id}/stats", { params: { id } })
  return read("get stats", address).catch(error => {
    console.error("[PluginLoader]", error)
    return null
  })
}
