/** Why an action failed, as the server says it, else as the error itself does. */
export function failureText(failure: unknown, fallback: string): string {
  const body = field(failure, "data")
  const texts = [
    field(failure, "error"),
    field(body, "error"),
    field(body, "message"),
    field(failure, "message"),
  ]
  return texts.find((text): text is string => typeof text === "string" && text !== "") ?? fallback
}

function field(value: unknown, name: string): unknown {
  return typeof value === "object" && value !== null ? Reflect.get(value, name) : undefined
}
