/** Whether an axiom is of one of the types, or has an expression of one in it, at whatever depth. */
export function mentions(part: unknown, types: ReadonlySet<string>): boolean {
  return (
    typeof part === "object" &&
    part !== null &&
    (("type" in part && types.has(String(part.type))) ||
      Object.values(part).some(inner => mentions(inner, types)))
  )
}
