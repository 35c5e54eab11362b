let latest = 0

/** The time of a new step. Each is later than all that this server knows, so that it also tells versions apart. */
export function nextStepTime(): string {
  latest = Math.max(Date.now(), latest + 1)
  return new Date(latest).toISOString()
}

/** For steps that an earlier run has made, whose clock may have been ahead. */
export function rememberStepTime(time: string): void {
  latest = Math.max(latest, Date.parse(time) || 0)
}
