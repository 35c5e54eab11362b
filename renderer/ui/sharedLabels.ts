/** The labels that several entities have: beside them only the IRI tells which one is meant. */
export function sharedLabels(
  entities: readonly { readonly id: string; readonly label: string }[],
): ReadonlySet<string> {
  const firstWith = new Map<string, string>()
  const shared = new Set<string>()
  for (const { id, label } of entities) {
    const first = firstWith.get(label)
    if (first === undefined) firstWith.set(label, id)
    else if (first !== id) shared.add(label)
  }
  return shared
}
