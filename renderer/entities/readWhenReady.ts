import type { NotReady } from "../../protocol/routes/answers.ts"
import { delay } from "../core/delay.ts"
import { isWarmingResponse } from "../core/desktop/desktopFastPaths.ts"
import { optionalUserId } from "../core/hostEnvironment.ts"
import type { OntologyCopy } from "../core/ontologyCopy.ts"

const warmUpPause = 2_000

/** What every question about an entity carries. */
export interface ReadingRequest {
  readonly copy: OntologyCopy
  readonly query: { readonly userId: string | undefined }
  readonly signal: AbortSignal
}

/** Asks again for as long as the server is still reading the ontology. */
export async function readWhenReady<Answer>(
  ask: (request: ReadingRequest) => Promise<Answer>,
  copy: OntologyCopy,
  signal: AbortSignal,
): Promise<Exclude<Answer, NotReady>> {
  for (;;) {
    const answer = await ask({
      copy,
      query: { userId: optionalUserId() },
      signal,
    })
    signal.throwIfAborted()
    if (!isWarmingResponse(answer)) return answer as Exclude<Answer, NotReady>
    await delay(warmUpPause)
    signal.throwIfAborted()
  }
}
