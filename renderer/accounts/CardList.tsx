import { type KeyboardEvent, type ReactNode, useEffect, useRef, useSyncExternalStore } from "react"
import { classNames } from "../ui/classNames.ts"
import { VirtualList, type VirtualListHandle } from "../ui/VirtualList.tsx"
import type { ViewMode } from "./SearchAndView.tsx"

interface CardListProps<Item> {
  readonly label: string
  readonly items: readonly Item[]
  readonly itemKey: (item: Item) => string
  /** Draws one card or row; the element that opens it carries `data-open`. */
  readonly renderItem: (item: Item) => ReactNode
  /** Cards side by side, or rows of the full width. */
  readonly view: ViewMode
  /** In pixels, for each view. */
  readonly heights: Readonly<Record<ViewMode, number>>
  readonly maxColumns: number
  /** "table" for rows with cells. */
  readonly role?: "list" | "rowgroup"
  /** An item that is to be seen when it appears. */
  readonly revealedKey?: string | null
  readonly className?: string
}

const gaps: Readonly<Record<ViewMode, number>> = { grid: 12, list: 0 }
const narrowestCard = 290

/** A scrolling collection of any length. The arrow keys walk over it, in as many columns as the window has. */
export function CardList<Item>({
  label,
  items,
  itemKey,
  renderItem,
  view,
  heights,
  maxColumns,
  role = "list",
  revealedKey = null,
  className,
}: CardListProps<Item>) {
  const width = useSyncExternalStore(subscribeToResize, () => window.innerWidth)
  const columns = view === "list" ? 1 : Math.min(maxColumns, Math.max(1, Math.floor(width / narrowestCard)))
  const list = useRef<VirtualListHandle>(null)
  const rows = Array.from({ length: Math.ceil(items.length / columns) }, (_, row) =>
    items.slice(row * columns, (row + 1) * columns),
  )

  const revealedIndex = revealedKey === null ? -1 : items.findIndex(item => itemKey(item) === revealedKey)
  useEffect(() => {
    if (revealedIndex >= 0) list.current?.scrollToIndex(Math.floor(revealedIndex / columns))
  }, [revealedIndex, columns])

  return (
    <VirtualList
      key={view}
      handle={list}
      role={role}
      aria-label={label}
      items={rows}
      plainUpTo={30}
      overscan={4}
      // Notices stand there, and the newest file is the last one.
      roomBelow={role === "list" ? 72 : undefined}
      rowHeight={heights[view] + gaps[view]}
      measured={view === "list"}
      itemKey={(row, index) => (row[0] === undefined ? String(index) : itemKey(row[0]))}
      onKeyDown={event => moveBetweenCards(event, columns)}
      className={classNames("[scrollbar-gutter:stable]", className)}
      renderItem={(row, rowIndex) => (
        <div
          role="presentation"
          className="grid"
          style={{
            gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`,
            columnGap: gaps[view],
            paddingBottom: gaps[view],
          }}
        >
          {row.map((item, column) => (
            <div key={itemKey(item)} role="presentation" data-card={rowIndex * columns + column}>
              {renderItem(item)}
            </div>
          ))}
        </div>
      )}
    />
  )
}

function subscribeToResize(callback: () => void): () => void {
  window.addEventListener("resize", callback)
  return () => window.removeEventListener("resize", callback)
}

function moveBetweenCards(event: KeyboardEvent<HTMLElement>, columns: number) {
  const target = event.target
  if (!(target instanceof HTMLElement) || !target.matches("[data-open]")) return
  const steps = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -columns, ArrowDown: columns }
  const step = Object.entries(steps).find(([key]) => key === event.key)?.[1]
  if (!step) return
  event.preventDefault()
  const index = Number(target.closest<HTMLElement>("[data-card]")?.dataset.card)
  event.currentTarget.querySelector<HTMLElement>(`[data-card="${index + step}"] [data-open]`)?.focus()
}
