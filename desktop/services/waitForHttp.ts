import { setTimeout as wait } from "node:timers/promises"

const ANSWER_MS = 2000
const PAUSE_MS = 1000

/** Asks an address again and again, until it answers well. */
export async function waitForHttp(
  address: string,
  timeoutMs: number,
  label: string,
  hasEnded = () => false,
): Promise<void> {
  const deadline = Date.now() + timeoutMs
  for (;;) {
    if (hasEnded()) throw new Error(`${label} exited before it became ready`)
    if (Date.now() >= deadline) throw new Error(`Timeout waiting for ${label} at ${address}`)
    if (await answersWell(address)) return
    for (let waited = 0; waited < PAUSE_MS && !hasEnded(); waited += 100) await wait(100)
  }
}

async function answersWell(address: string): Promise<boolean> {
  try {
    const answer = await fetch(address, { redirect: "manual", signal: AbortSignal.timeout(ANSWER_MS) })
    await answer.arrayBuffer()
    return answer.status >= 200 && answer.status < 400
  } catch {
    return false
  }
}
