import { lineColumnAt } from "../citations/citationNodes.ts"

/** Why a text is no JSON, with the place where the parser names one; null for a blank or sound text. */
export function describeJsonError(text: string): string | null {
  if (text.trim() === "") return null
  try {
    JSON.parse(text)
    return null
  } catch (error) {
    // Newer parsers add the line themselves.
    const message = ((error instanceof Error && error.message) || "Invalid JSON").replace(
      / \(line \d+ column \d+\)$/,
      "",
    )
    const position = /position (\d+)/.exec(message)?.[1]
    if (position) {
      const { line, column } = lineColumnAt(text, Number(position))
      return `${message} (line ${line}, column ${column})`
    }
    return /line \d/.test(message)
      ? message
      : `${message} (unable to determine exact line — check for a missing comma, quote, or bracket)`
  }
}
