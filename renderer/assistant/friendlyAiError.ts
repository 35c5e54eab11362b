/**
 * Lets a readable text pass unchanged; any other is logged in full and then matched against
 * timeouts first and connection troubles second, so a "connection timeout" is told as a timeout.
 */
const stackTrace = /Caused by:|StackTrace|\bat [\w$]+(?:\.[\w$<>]+)+\(|\.java:\d/
const internals = /Exception|\{[A-Za-z]+=|\bcom\.[a-z.]+\./
const longestText = 180

/** Replaces what looks like a server's internals by a sentence for the user. */
export function friendlyAiError(text: string): string {
  // Exactly 180 characters are still short enough.
  const isUnreadable = stackTrace.test(text) || text.length > longestText
  if (!isUnreadable && !internals.test(text)) return text
  console.error("[Ask AI] raw error:", text)
  if (/timed out|time out|timeout/i.test(text))
    return "The server took too long to respond. Try again in a moment."
  if (/socket|connection|unreachable|refused/i.test(text))
    return "Couldn't reach a required service on the server. Try again shortly."
  return isUnreadable ? "Something went wrong on the server. Try again in a moment." : text
}
