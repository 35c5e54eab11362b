const safeUrlProtocols = ["https:", "http:", "mailto:"]

/** Whether a text from outside may stand behind a link. */
export function isSafeUrl(value: unknown): value is string {
  return (
    typeof value === "string" &&
    URL.canParse(value.trim()) &&
    safeUrlProtocols.includes(new URL(value.trim()).protocol)
  )
}

export function safeHref(value: unknown): string {
  return isSafeUrl(value) ? value.trim() : "#"
}
