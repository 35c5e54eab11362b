/*
 * Shows the chosen entities as a wrapping row of buttons, each of which removes its entity. The
 * list belongs to the caller: a click only hands the item to onRemove, and the display changes
 * once new items come in. Names are worked out first, so that entities with the same label can be
 * told apart by their id.
 */
import { X } from "lucide-react"
import { useNameOf } from "../hierarchy/EntityNames.ts"
import { sharedLabels } from "../ui/sharedLabels.ts"

interface ChosenEntitiesProps<Item> {
  readonly heading: string
  /** Stands there while nothing is chosen. */
  readonly empty: string
  /**
   * Ids have to be distinct, since they serve as the keys of the list.
   */
  readonly items: readonly Item[]
  readonly onRemove: (item: Item) => void
}

/** What is chosen so far; a click takes it out again. */
export function ChosenEntities<Item extends { readonly id: string; readonly label?: string | undefined }>(
  props: ChosenEntitiesProps<Item>,
) {
  const { heading, empty, items, onRemove } = props
  const nameOf = useNameOf()
  // The item itself is kept beside its name because onRemove has to get back the caller's own
  // object.
  const named = items.map(item => ({ item, id: item.id, label: nameOf(item) }))
  // A label in this set is shown with the id behind it, and the button's spoken name gets the id
  // too.
  const shared = sharedLabels(named)
  return (
    <section aria-label={heading} className="shrink-0 border-b border-line px-4 pb-2">
      <h3 className="pb-1 text-sm font-medium text-muted">{`${heading} (${items.length})`}</h3>
      {items.length === 0 ? (
        <p className="text-sm text-faint">{empty}</p>
      ) : (
        <ul className="flex max-h-24 flex-wrap gap-1 overflow-y-auto">
          {named.map(({ item, id, label }) => (
            <li key={id} className="max-w-full">
              <button
                type="button"
                title={id}
                aria-label={`Remove ${label}${shared.has(label) ? ` ${id}` : ""}`}
                onClick={() => onRemove(item)}
                className="flex h-6 max-w-full items-center gap-1 rounded bg-accent-tint px-2 hover:bg-hover"
              >
                <span className="truncate">
                  {label}
                  {shared.has(label) && <span className="pl-1 font-mono text-xs text-faint">{id}</span>}
                </span>
                <X size={12} aria-hidden className="shrink-0 text-faint" />
              </button>
            </li>
          ))}
        </ul>
      )}
    </section>
  )
}
