/** A member of an object, or an item of a list. */
export interface JsonPart {
  /** Empty in a list. */
  readonly key: string
  /** Where the key begins, or the item. */
  readonly at: number
  readonly start: number
  readonly end: number
}

/** What stands in the object or list that begins at a place, but not what stands in that. */
export function partsIn(text: string, place: number): JsonPart[] {
  const signs = /"(?:[^"\\]|\\.)*"|[^\s"]/g
  signs.lastIndex = place + 1
  const parts: JsonPart[] = []
  let depth = 0
  let key = ""
  let [at, start, end] = [-1, -1, -1]
  for (let found = signs.exec(text); found; found = signs.exec(text)) {
    const [sign] = found
    const isEnd = sign === "}" || sign === "]"
    if (depth === 0 && (isEnd || sign === ",")) {
      if (start >= 0) parts.push({ key, at, start, end })
      if (isEnd) break
      key = ""
      at = start = -1
    } else if (depth === 0 && sign === ":") {
      key = JSON.parse(text.slice(start, end))
      start = -1
    } else {
      if (start < 0) start = found.index
      if (at < 0) at = start
      if (sign === "{" || sign === "[") depth++
      else if (isEnd) depth--
      end = signs.lastIndex
    }
  }
  return parts
}

/** Cuts out some parts together with the commas that they had. */
export function without(
  parts: readonly JsonPart[],
  gone: ReadonlySet<JsonPart>,
): { readonly start: number; readonly end: number; readonly added: string }[] {
  const first = parts.findIndex(part => !gone.has(part))
  return parts.flatMap((part, index) => {
    if (!gone.has(part)) return []
    const isBehind = first >= 0 && first < index
    const start = isBehind ? parts[index - 1]!.end : part.at
    const end = isBehind ? part.end : (parts[index + 1]?.at ?? part.end)
    return { start, end, added: "" }
  })
}
