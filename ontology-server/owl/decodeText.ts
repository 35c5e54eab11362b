/** The text of a file: UTF-8, unless a byte order mark or an XML declaration says something else. */
export function decodeText(bytes: Uint8Array): string {
  const start = Buffer.from(bytes.buffer, bytes.byteOffset, Math.min(bytes.length, 200)).toString("latin1")
  const declared = /^<\?xml[^>]*\sencoding\s*=\s*["']([\w.-]+)["']/.exec(start)?.[1]
  const marked = start.startsWith("\xff\xfe")
    ? "utf-16le"
    : start.startsWith("\xfe\xff")
      ? "utf-16be"
      : undefined
  try {
    return new TextDecoder(marked ?? declared ?? "utf-8").decode(bytes)
  } catch {
    // An encoding that nobody knows: the letters of the markup are the same in nearly all of them.
    return new TextDecoder("utf-8").decode(bytes)
  }
}
