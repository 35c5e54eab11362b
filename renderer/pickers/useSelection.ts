import { useState } from "react"
import { shortIriName } from "../core/iriNames.ts"

interface Selectable {
  readonly id: string
  readonly label?: string | undefined
}

/** Several chosen entities in the order in which they were picked, each once. */
export function useSelection<Item extends Selectable>(initial: readonly Item[]) {
  const [items, setItems] = useState(() => [...new Map(initial.map(item => [item.id, item])).values()])
  return {
    items,
    ids: items.map(({ id }) => id),
    remove: (id: string) => setItems(before => before.filter(item => item.id !== id)),
    /** Adds an entity at the end, or takes it out. */
    toggle: (item: Item) =>
      setItems(
        items.some(({ id }) => id === item.id) ? items.filter(({ id }) => id !== item.id) : [...items, item],
      ),
  }
}

/** The entities of these IRIs; one that is not known goes by its local name. */
export function entitiesOf<Item extends Selectable>(
  iris: readonly string[],
  find: (iri: string) => Item | undefined,
): readonly (Item | { readonly id: string; readonly label: string })[] {
  return iris.map(id => find(id) ?? { id, label: shortIriName(id) })
}
