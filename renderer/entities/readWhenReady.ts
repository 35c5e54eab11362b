import type { NotReady } from "../../protocol/routes/answers.ts"
import { delay } from "../core/delay.ts"
import { isWarmingResponse } from "../core/desktop/desktopFastPaths.ts"
import { optionalUserId } from "../core/hostEnvironment.ts"

const warmUpPause = 2_000

/** What every question about an entity carries. */
export interface ReadingRequest {
  readonly params: { readonly pid: string }
  readonly query: { readonly userId: string | undefined }
  readonly signal: AbortSignal
}

/** Asks again for as long as the server is still reading the ontology. */
export async function readWhenReady<Answer>(
  ask: (request: ReadingRequest) => Promise<Answer>,
  projectId: string,
  signal: AbortSignal,
): Promise<Exclude<Answer, NotReady>> {
  for (;;) {
    const answer = await ask({
      params: { pid: projectId },
      query: { userId: optionalUserId() },
      signal,
    })
    signal.throwIfAborted()
    if (!isWarmingResponse(answer)) return answer as Exclude<Answer, NotReady>
    await delay(warmUpPause)
    signal.throwIfAborted()
  }
}
