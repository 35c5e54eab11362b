const mark = Buffer.from("\ufeff")

/** The text as a text field shows it: line feeds only, and no byte order mark. */
export function withLineFeeds(bytes: Buffer): Buffer {
  const text = bytes.subarray(0, 3).equals(mark) ? bytes.subarray(3) : bytes
  return text.includes(13) ? Buffer.from(text.toString().replace(/\r\n?/g, "\n")) : text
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
    /([^\r\n]*)(?:\r\n?|\n)/g,
    (_, line: string) => line + (ends.get(line)?.pop() || usual),
  )
  return Buffer.concat([start, Buffer.from(written)])
}
