const patience = 30 * 24 * 60 * 60 * 1000

/** Whoever was asked something then will not answer any more. */
export function isLongAgo(time: string): boolean {
  return Date.parse(time) < Date.now() - patience
}
