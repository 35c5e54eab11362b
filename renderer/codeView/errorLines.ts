const patterns = [
  /\bline[:\s]+(\d+)/gi,
  /at line (\d+)/gi,
  /\[(\d+),\s*\d+\]/g,
  /line (\d+),/gi,
  /\brow[:\s]+(\d+)/gi,
]

/** The lines, counted from 1, that the message of a parser names. */
export function parseErrorLines(message: string | null | undefined): readonly number[] {
  const found = patterns.flatMap(pattern =>
    [...(message ?? "").matchAll(pattern)].map(([, line]) => Number(line)),
  )
  return [...new Set(found.filter(line => line > 0))]
}
