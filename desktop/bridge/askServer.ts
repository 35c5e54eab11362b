import { bearer } from "../../protocol/bearer.ts"
import type { RouteAddress } from "../../protocol/routes/routeAddress.ts"
import { getAuthToken, type HostSurroundings } from "./HostSurroundings.ts"

/** Asks the editor's server as whoever is signed in. */
export async function askServer(
  surroundings: Pick<HostSurroundings, "DESKTOP_API" | "request" | "localStorage">,
  address: RouteAddress,
  { method = "GET", timeoutMs }: { readonly method?: "GET" | "POST"; readonly timeoutMs?: number } = {},
): Promise<Response> {
  const headers = { "Content-Type": "application/json", ...bearer(await getAuthToken(surroundings)) }
  return fetchWithTimeout(surroundings.DESKTOP_API + address, { method, headers }, timeoutMs)
}

/** One request that is given up after a while. The time runs until the answer's head is there. */
async function fetchWithTimeout(
  address: string,
  options: RequestInit,
  timeoutMs = 30_000,
): Promise<Response> {
  const abort = new AbortController()
  const timer = setTimeout(() => abort.abort(), timeoutMs)
  try {
    return await fetch(address, { ...options, signal: abort.signal })
  } catch (error) {
    if (!abort.signal.aborted) throw error
    throw new Error(`Request timed out after ${Math.round(timeoutMs / 1000)}s.`)
  } finally {
    clearTimeout(timer)
  }
}
