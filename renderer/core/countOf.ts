/** "1 change", "1,200 changes"; none where a server has left the number out. */
export function countOf(number: number | undefined, noun: string): string {
  return `${(number ?? 0).toLocaleString()} ${noun}${number === 1 ? "" : "s"}`
}
