import { withLineFeeds } from "../owl/decodeText.ts"
import { EditedText } from "../texts/EditedText.ts"
import { timeSlices } from "../timeSlices.ts"

const mark = Buffer.from("\ufeff")
const bytesAtOnce = 100_000

/** The text as a text field shows it: line feeds only, and no byte order mark. */
export async function asShown(bytes: Buffer): Promise<Buffer> {
  const text = bytes.subarray(0, 3).equals(mark) ? bytes.subarray(3) : bytes
  if (!text.includes(13)) return text
  const pause = timeSlices()
  const pieces: Buffer[] = []
  for (let start = 0, end = 0; start < text.length; start = end) {
    end = text.indexOf(10, start + bytesAtOnce) + 1 || text.length
    pieces.push(withLineFeeds(text.subarray(start, end)))
    if (pause.isDue) await pause.take()
  }
  return new EditedText(pieces).joined()
}

/** What somebody has typed into a text field, with the line ends that the text had before. */
export function withFormerLineEnds(before: Buffer, typed: string | Uint8Array): Buffer {
  const start = before.subarray(0, 3).equals(mark) ? mark : Buffer.alloc(0)
  const lines =
    typeof typed === "string"
      ? typed
      : Buffer.from(typed.buffer, typed.byteOffset, typed.byteLength).toString()
  if (!before.includes(13)) return Buffer.concat([start, Buffer.from(lines.replace(/\r\n?/g, "\n"))])
  const former = [...before.toString().matchAll(/([^\r\n]*)(\r\n?|\n|$)/g)]
  const usual = former[0]?.[2] || "\n"
  /** By line: the ends of all lines alike, the last one first, since a long list gives only its end away quickly. */
  const ends = new Map<string, string[]>()
  for (const [, line = "", end = ""] of former.reverse()) {
    const known = ends.get(line)
    if (known) known.push(end)
    else ends.set(line, [end])
  }
  const written = lines.replace(
    /(?<![^\r\n])([^\r\n]*)(?:\r\n?|\n)/g,
    (_, line: string) => line + (ends.get(line)?.pop() || usual),
  )
  return Buffer.concat([start, Buffer.from(written)])
}
