/** The value of an attribute by its exact name; null when the text has none. */
export function attributeIn(text: string, name: string): string | null {
  let pattern = patterns.get(name)
  if (!pattern) {
    pattern = new RegExp(`\\s${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)')`)
    patterns.set(name, pattern)
  }
  const [, doubled, single] = pattern.exec(text) ?? []
  return doubled ?? single ?? null
}

const patterns = new Map<string, RegExp>()
