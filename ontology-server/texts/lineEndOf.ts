/** What ends the lines of a text. */
export function lineEndOf(bytes: Buffer): string {
  return bytes[bytes.indexOf(10) - 1] === 13 ? "\r\n" : "\n"
}
