/** One field of a value whose type nobody has checked; undefined when it has none. */
export function readField(value: unknown, name: string): unknown {
  return typeof value === "object" && value !== null ? Reflect.get(value, name) : undefined
}

/** What lies at the end of a way through records and lists: `readPath(answer, "choices", 0, "message")`. */
export function readPath(value: unknown, ...names: readonly (string | number)[]): unknown {
  return names.reduce((inner, name) => readField(inner, String(name)), value)
}

/** The entries of a list; none when the field is none. */
export function readList(value: unknown, name: string): readonly unknown[] {
  const list = readField(value, name)
  return Array.isArray(list) ? list : []
}

/** As `readField`, but only a text that is not empty. */
export function readText(value: unknown, name: string): string | undefined {
  const text = readField(value, name)
  return typeof text === "string" && text !== "" ? text : undefined
}

/** Any value as a text for people: what it says of itself, such as an error's message. A host may send whatever it has caught. */
export function wordsOf(value: unknown): string {
  if (typeof value !== "object" || value === null) return String(value ?? "")
  return readText(value, "message") ?? readText(value, "error") ?? JSON.stringify(value)
}

/** The texts in a list; undefined when the field is none. */
export function readTexts(value: unknown, name: string): readonly string[] | undefined {
  const list = readField(value, name)
  return Array.isArray(list) ? list.filter(entry => typeof entry === "string") : undefined
}
