import { randomInt } from "node:crypto"

/** When a step was made. */
export interface StepTime {
  /** Later than that of each step before it, so that it also tells versions apart. */
  readonly time: string
  /** What the clock said, for people. Missing where that is the same, and in former logs. */
  readonly clock?: string
}

let latest = 0

/** Later than all that this server knows, whatever the clock says. */
export function nextStepTime(): string {
  latest = Math.max(Date.now(), latest + 1)
  return new Date(latest).toISOString()
}

export function newStepTime(): StepTime {
  const clock = new Date().toISOString()
  const time = nextStepTime()
  return time === clock ? { time } : { time, clock }
}

export function clockTime({ time, clock = time }: StepTime): string {
  return clock
}

/**
 * For steps that an earlier run has made, whose clock may have been ahead. It may have gone on from there before a backup was restored,
 * and no time may come twice.
 */
export function rememberStepTime(time: string): void {
  const known = Date.parse(time) || 0
  if (known > latest) latest = known > Date.now() ? known + randomInt(1_000_000) : known
}
