/** Small letters and digits, for ids that need not be secret. */
export function randomLetters(length: number): string {
  return Array.from({ length }, () => Math.floor(Math.random() * 36).toString(36)).join("")
}
