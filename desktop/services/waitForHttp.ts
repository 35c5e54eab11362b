/*
 * Polls an HTTP address until its status lies between 200 and 399. Each attempt is judged good,
 * bad or refused, which sets the pause before the next.
 */
import { setTimeout as wait } from "node:timers/promises"

const answerMs = 2000
const pauseMs = 1000
/** Nothing listens yet, and nobody is disturbed by the question. */
const pauseBeforeListeningMs = 100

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
    // Checked between attempts, so a last answer and pause may overrun the deadline by about three
    // seconds.
    if (Date.now() >= deadline) throw new Error(`Timeout waiting for ${label} at ${address}`)
    const answer = await ask(address)
    if (answer === "good") return
    const pause = answer === "refused" ? pauseBeforeListeningMs : pauseMs
    // Waits in slices of 100 ms, so that an ended process is noticed within the pause.
    for (let waited = 0; waited < pause && !hasEnded(); waited += 100) await wait(100)
  }
}

async function ask(address: string): Promise<"good" | "bad" | "refused"> {
  try {
    const answer = await fetch(address, { redirect: "manual", signal: AbortSignal.timeout(answerMs) })
    await answer.arrayBuffer()
    return answer.status >= 200 && answer.status < 400 ? "good" : "bad"
  } catch (error) {
    // Node's fetch hides the network error in the cause.
    const { cause } = error as { cause?: { code?: string } }
    return cause?.code === "ECONNREFUSED" ? "refused" : "bad"
  }
}
