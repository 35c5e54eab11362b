const longText = 100_000
const mark = "chromiumShellText"

/** A message as JSON, with a number in the place of each long text, which goes another way. */
export function takeOut(message: unknown, keep: (text: string) => number): string {
  return JSON.stringify(message, (_name, value) =>
    typeof value === "string" && value.length > longText ? { [mark]: keep(value) } : value,
  )
}

export function putBack<Message>(json: string, textOf: (number: number) => string): Message {
  return JSON.parse(json, (_name, value) =>
    typeof value === "object" && value !== null && mark in value ? textOf(value[mark]) : value,
  )
}
