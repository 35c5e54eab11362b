/** What begins and ends the parts of a document type in which no other sign counts. */
const enclosing = [
  ['"', '"'],
  ["'", "'"],
  ["<!--", "-->"],
  ["<?", "?>"],
] as const

/** Behind the ">" that closes it; undefined without one. */
export function endOfDocumentType(bytes: Buffer, start: number): number | undefined {
  let inBrackets = false
  for (let place = start; place < bytes.length; place++) {
    const sign = String.fromCharCode(bytes[place]!)
    if (sign === ">" && !inBrackets) return place + 1
    if (sign === "[" || sign === "]") inBrackets = sign === "["
    if (!"\"'<".includes(sign)) continue
    const isHere = (text: string) => bytes.toString("latin1", place, place + text.length) === text
    const [opening, closing] = enclosing.find(([opening]) => isHere(opening)) ?? []
    if (!closing) continue
    const end = bytes.indexOf(closing, place + opening.length)
    if (end < 0) return undefined
    place = end + closing.length - 1
  }
  return undefined
}

/**
 * What the entities stand for that a text declares above its root element, as it is written there. Comments and
 * instructions declare none, and of two declarations the first holds.
 */
export function declaredEntities(prolog: string): Map<string, string> {
  const entities = new Map<string, string>()
  for (const [, name, inQuotes, inApostrophes = ""] of prolog.matchAll(
    /<!--[\s\S]*?(?:-->|$)|<\?[\s\S]*?(?:\?>|$)|<!ENTITY\s+([^\s%]+)\s+(?:"([^"]*)"|'([^']*)')|"[^"]*"|'[^']*'/g,
  ))
    if (name !== undefined && !entities.has(name)) entities.set(name, inQuotes ?? inApostrophes)
  return entities
}
