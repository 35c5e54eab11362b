import { isRead } from "../changes/LoggedContent.ts"
import { type Item, itemOf } from "../comparing/itemOf.ts"
import type { Naming } from "../comparing/oneName.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"

const known = new WeakMap<OpenOntology, { readonly version: number; readonly names: Map<Item, string> }>()

/** Who was the last to change each of these in the shared ontology, since a version of it, under whatever name. */
export async function lastChangers(
  shared: OpenOntology,
  items: readonly Item[],
  since: number,
  namings: readonly Naming[],
): Promise<ReadonlyMap<Item, string>> {
  const { sourceVersion, ontology, history } = shared
  const kept = known.get(shared)
  const names = kept?.version === sourceVersion ? kept.names : new Map<Item, string>()
  known.set(shared, { version: sourceVersion, names })
  const wanted = new Set(items.filter(item => !names.has(item)))
  const itemByName = new Map(
    namings
      .filter(({ item }) => wanted.has(item))
      .flatMap(({ item, theirs }) => history.irisOf(theirs).map(name => [name, item] as const)),
  )
  for (const entry of history.latestFirst()) {
    if (wanted.size === 0 || Date.parse(entry.set.time) <= since) break
    const content = await shared.contentOf(entry)
    // Nobody waits for what a very large change was about.
    if (!isRead(content)) continue
    for (const axiom of content.flatMap(({ added, removed }) => [...added, ...removed])) {
      const name = itemOf(ontology.table, ontology.table.find(axiom))
      const item = itemByName.get(name) ?? name
      if (!wanted.delete(item)) continue
      names.set(item, entry.set.user.name)
    }
  }
  return names
}
