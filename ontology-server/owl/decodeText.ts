import { isUtf8 } from "node:buffer"

/** The text of a file: UTF-8, unless a byte order mark, an XML declaration or the bytes themselves say something else. */
export function decodeText(bytes: Uint8Array): string {
  try {
    return new TextDecoder(encodingOf(bytes)).decode(bytes)
  } catch {
    // An encoding that nobody knows: the letters of the markup are the same in nearly all of them.
    return new TextDecoder().decode(bytes)
  }
}

/** The same text in UTF-8; the same bytes when it is already. */
export function inUtf8(source: string | Uint8Array): Buffer {
  if (typeof source === "string") return Buffer.from(source)
  if (encodingOf(source) !== "utf-8") return Buffer.from(decodeText(source))
  return Buffer.from(source.buffer, source.byteOffset, source.byteLength)
}

function encodingOf(bytes: Uint8Array): string {
  const start = Buffer.from(bytes.buffer, bytes.byteOffset, Math.min(bytes.length, 200)).toString("latin1")
  if (start.startsWith("\xff\xfe")) return "utf-16le"
  if (start.startsWith("\xfe\xff")) return "utf-16be"
  const declared = /^<\?xml[^>]*\sencoding\s*=\s*["']([\w.-]+)["']/.exec(start)?.[1] ?? "utf-8"
  // ASCII is a part of it.
  if (!/^(?:utf-?8|us-ascii)$/i.test(declared)) return declared
  // A save would keep the signs that stand in for letters of an older encoding.
  return isUtf8(bytes) ? "utf-8" : "windows-1252"
}
