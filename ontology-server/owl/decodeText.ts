import { isUtf8 } from "node:buffer"

/** No string can hold all of a large file: its text is read in pieces of about this many bytes. */
const pieceLength = 1 << 20
const [LINE_FEED, RETURN] = [10, 13] as const

/**
 * The text of a file in UTF-8, unless a byte order mark, an XML declaration or the bytes themselves say something else; the same
 * bytes when it is already. Lines may end as they did on old Macintosh computers: nobody else would find the end of a comment.
 */
export function inUtf8(source: string | Uint8Array): Buffer {
  if (source instanceof Buffer && known.has(source)) return source
  const found = encoded(source)
  const text = hasOldLines(found) ? withLineFeeds(found) : found
  known.add(text)
  return text
}

/** Texts that came from here: to look through a large one again takes a while. */
const known = new WeakSet<Buffer>()

/** Whether a text stays as it is there. */
export function isInUtf8(bytes: Buffer): boolean {
  return encodingOf(bytes) === "utf-8" && isUtf8(bytes) && !hasOldLines(bytes)
}

/** The first line tells. */
function hasOldLines(text: Buffer): boolean {
  const end = text.indexOf(LINE_FEED)
  return (end < 0 ? text : text.subarray(0, Math.max(end - 1, 0))).includes(RETURN)
}

/** With a line feed at the end of each line. */
export function withLineFeeds(bytes: Buffer): Buffer {
  const text = Buffer.allocUnsafe(bytes.length)
  let length = 0
  for (let start = 0; start < bytes.length; ) {
    const found = bytes.indexOf(RETURN, start)
    const end = found < 0 ? bytes.length : found
    length += bytes.copy(text, length, start, end)
    if (found >= 0 && bytes[found + 1] !== LINE_FEED) text[length++] = LINE_FEED
    start = end + 1
  }
  return text.subarray(0, length)
}

/** Pieces of a text that are texts themselves. */
export function* piecesOf(bytes: Buffer): Generator<Buffer> {
  for (let start = 0, end = 0; start < bytes.length; start = end) {
    end = Math.min(start + pieceLength, bytes.length)
    while (end < bytes.length && bytes[end]! >= 0x80) end++
    yield bytes.subarray(start, end)
  }
}

function encoded(source: string | Uint8Array): Buffer {
  if (typeof source === "string") return Buffer.from(source)
  const bytes = Buffer.from(source.buffer, source.byteOffset, source.byteLength)
  const encoding = encodingOf(bytes)
  if (encoding !== "utf-8" && encoding !== ascii)
    try {
      return decoded(encoding, bytes)
    } catch {
      // An encoding that nobody knows: the letters of the markup are the same in nearly all of them.
    }
  const text = isUtf8(bytes) ? bytes : withoutStrayBytes(bytes)
  if (encoding === "utf-8") return text
  const head = text.toString("latin1", 0, longestDeclaration)
  return Buffer.concat([
    Buffer.from(head.replace(declaration, "$1UTF-8"), "latin1"),
    text.subarray(longestDeclaration),
  ])
}

const longestDeclaration = 200
const declaration = /^((?:\uFEFF|\xef\xbb\xbf)?<\?xml[^>]*\sencoding\s*=\s*["'])[\w.-]+/
/** A part of UTF-8, but a text that says so could get no other letters. */
const ascii = "us-ascii"

function encodingOf(bytes: Buffer): string {
  const start = bytes.toString("latin1", 0, longestDeclaration)
  if (start.startsWith("\xff\xfe")) return "utf-16le"
  if (start.startsWith("\xfe\xff")) return "utf-16be"
  const declared = /^<\?xml[^>]*\sencoding\s*=\s*["']([\w.-]+)["']/.exec(start)?.[1] ?? "utf-8"
  if (/^utf-?8$/i.test(declared)) return "utf-8"
  // What can be read byte by byte is no UTF-16.
  return /^(?:us-ascii|utf-?16.*)$/i.test(declared) ? ascii : declared
}

/** As a stream, since some versions of Node otherwise take Windows-1252 for Latin-1 and lose its quotes and dashes. */
function decoded(encoding: string, bytes: Buffer): Buffer {
  const decoder = new TextDecoder(encoding)
  const pieces = Array.from(piecesOf(bytes), (piece, index) => {
    const text = decoder.decode(piece, { stream: true })
    return Buffer.from(index === 0 ? text.replace(declaration, "$1UTF-8") : text)
  })
  return Buffer.concat([...pieces, Buffer.from(decoder.decode())])
}

/** A letter of several bytes in UTF-8, or a byte that belongs to none. */
const letter =
  /[\xc2-\xdf][\x80-\xbf]|\xe0[\xa0-\xbf][\x80-\xbf]|[\xe1-\xec\xee\xef][\x80-\xbf]{2}|\xed[\x80-\x9f][\x80-\xbf]|\xf0[\x90-\xbf][\x80-\xbf]{2}|[\xf1-\xf3][\x80-\xbf]{3}|\xf4[\x80-\x8f][\x80-\xbf]{2}|[\x80-\xff]/g

/** Files put together from several sources have single letters in an older encoding; all others stay as they are. */
function withoutStrayBytes(bytes: Buffer): Buffer {
  const pieces = Array.from(piecesOf(bytes), piece => {
    const text = piece
      .toString("latin1")
      .replace(letter, found =>
        found.length > 1 ? found : decoded("windows-1252", Buffer.from(found, "latin1")).toString("latin1"),
      )
    return Buffer.from(text, "latin1")
  })
  return Buffer.concat(pieces)
}
