const day = 24 * 60 * 60 * 1000

/** Whoever was asked something then will not answer any more. */
export function isLongAgo(time: string, days = 30): boolean {
  return Date.parse(time) < Date.now() - days * day
}
