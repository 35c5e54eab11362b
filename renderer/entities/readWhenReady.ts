import { apiClient, type QueryParameters } from "../core/apiClient.ts"
import { delay } from "../core/delay.ts"
import { isWarmingResponse, waitForOwlapiReady } from "../core/desktopFastPaths.ts"
import { isDesktopApp } from "../core/hostEnvironment.ts"
import { withDraftFlag } from "../editing/drafts/draftRequests.ts"

/** What the server has just been told needs a moment to reach its answers. */
export async function untilEditShows(projectId: string): Promise<void> {
  if (isDesktopApp()) await waitForOwlapiReady(projectId)
  else await delay(300)
}

const warmUpPause = 2_000

/** Asks again for as long as the server is still reading the ontology. */
export async function readWhenReady(
  path: string,
  projectId: string,
  parameters: QueryParameters,
  signal: AbortSignal,
): Promise<unknown> {
  const url = withDraftFlag(`/api/ontology/${path}/${encodeURIComponent(projectId)}`)
  for (;;) {
    const answer = await apiClient.get(url, parameters, { signal })
    signal.throwIfAborted()
    if (!isWarmingResponse(answer)) return answer
    await delay(warmUpPause)
    signal.throwIfAborted()
  }
}
