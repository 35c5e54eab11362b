import { isUtf8 } from "node:buffer"

/** The text of a file: UTF-8, unless a byte order mark, an XML declaration or the bytes themselves say something else. */
export function decodeText(bytes: Uint8Array): string {
  return new TextDecoder().decode(inUtf8(bytes))
}

/** The same text in UTF-8; the same bytes when it is already. */
export function inUtf8(source: string | Uint8Array): Buffer {
  if (typeof source === "string") return Buffer.from(source)
  const bytes = Buffer.from(source.buffer, source.byteOffset, source.byteLength)
  const encoding = encodingOf(bytes)
  if (encoding !== "utf-8")
    try {
      return Buffer.from(decodeAs(encoding, bytes).replace(declaration, (_, before) => `${before}UTF-8`))
    } catch {
      // An encoding that nobody knows: the letters of the markup are the same in nearly all of them.
    }
  return isUtf8(bytes) ? bytes : withoutStrayBytes(bytes)
}

const declaration = /^(\uFEFF?<\?xml[^>]*\sencoding\s*=\s*["'])[\w.-]+/

function encodingOf(bytes: Buffer): string {
  const start = bytes.toString("latin1", 0, 200)
  if (start.startsWith("\xff\xfe")) return "utf-16le"
  if (start.startsWith("\xfe\xff")) return "utf-16be"
  const declared = /^<\?xml[^>]*\sencoding\s*=\s*["']([\w.-]+)["']/.exec(start)?.[1] ?? "utf-8"
  // ASCII is a part of it, and what can be read byte by byte is no UTF-16.
  return /^(?:utf-?8|us-ascii|utf-?16.*)$/i.test(declared) ? "utf-8" : declared
}

/** In one piece, some versions of Node take Windows-1252 for Latin-1 and lose its quotes and dashes. */
function decodeAs(encoding: string, bytes: Uint8Array): string {
  const decoder = new TextDecoder(encoding)
  return decoder.decode(bytes, { stream: true }) + decoder.decode()
}

/** A letter of several bytes in UTF-8, or a byte that belongs to none. */
const letter =
  /[\xc2-\xdf][\x80-\xbf]|\xe0[\xa0-\xbf][\x80-\xbf]|[\xe1-\xec\xee\xef][\x80-\xbf]{2}|\xed[\x80-\x9f][\x80-\xbf]|\xf0[\x90-\xbf][\x80-\xbf]{2}|[\xf1-\xf3][\x80-\xbf]{3}|\xf4[\x80-\x8f][\x80-\xbf]{2}|[\x80-\xff]/g

/** Files put together from several sources have single letters in an older encoding; all others stay as they are. */
function withoutStrayBytes(bytes: Buffer): Buffer {
  const text = bytes
    .toString("latin1")
    .replace(letter, found =>
      found.length > 1
        ? found
        : Buffer.from(decodeAs("windows-1252", Buffer.from(found, "latin1"))).toString("latin1"),
    )
  return Buffer.from(text, "latin1")
}
