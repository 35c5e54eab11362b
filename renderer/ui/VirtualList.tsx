import { defaultRangeExtractor, useVirtualizer } from "@tanstack/react-virtual"
import {
  type ComponentProps,
  type MouseEvent,
  type ReactNode,
  type Ref,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
} from "react"
import { classNames } from "./classNames.ts"

export interface VirtualListHandle {
  scrollToIndex(index: number): void
  focus(): void
  /** How far it is scrolled, in pixels. */
  top: number
}

interface VirtualListProps<Item> extends Omit<ComponentProps<"div">, "children" | "ref"> {
  readonly items: readonly Item[]
  readonly rowHeight: number
  readonly itemKey: (item: Item, index: number) => string
  readonly renderItem: (item: Item, index: number) => ReactNode
  /** Rows drawn beyond the visible ones, above and below. */
  readonly overscan?: number
  /** Rows of different heights are measured once drawn; `rowHeight` is then the first guess. */
  readonly measured?: boolean
  /** Lists up to this length are simply drawn. */
  readonly plainUpTo?: number
  /** Room under the last row, and under one that is scrolled to, for what floats above the list. In pixels. */
  readonly roomBelow?: number | undefined
  /** Told which items are in sight, whenever these are others. */
  readonly onSee?: ((items: readonly Item[]) => void) | undefined
  readonly handle?: Ref<VirtualListHandle>
}

/**
 * For `onClick` of lists that read the keyboard themselves: a pressed row hands the focus on, since rows leave the
 * page when they scroll out of sight. Any earlier, it could not be dragged.
 */
export function keepFocusOnList({ currentTarget: list }: MouseEvent<HTMLElement>): void {
  const row = document.activeElement
  if (row instanceof HTMLElement && row !== list && row.tabIndex < 0 && list.contains(row)) {
    list.focus({ preventScroll: true })
  }
}

/** A scrolling list that draws only the rows in sight, however long it is. */
export function VirtualList<Item>({
  items,
  rowHeight,
  itemKey,
  renderItem,
  overscan = 12,
  measured = false,
  plainUpTo = 0,
  roomBelow,
  onSee,
  handle,
  className,
  ...rest
}: VirtualListProps<Item>) {
  const scroller = useRef<HTMLDivElement>(null)
  const former = useRef(items)
  /** Where the item stands that was the one at `index` when the list was drawn last; -1 when it is gone. */
  const placeOf = (index: number) => {
    const item = former.current[index]
    if (item === undefined) return -1
    const key = itemKey(item, index)
    const isSame = (other: Item | undefined, at: number) => other !== undefined && itemKey(other, at) === key
    return isSame(items[index], index) ? index : items.findIndex(isSame)
  }
  const virtualizer = useVirtualizer({
    count: items.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => rowHeight,
    getItemKey: index => {
      const item = items[index]
      return item === undefined ? index : itemKey(item, index)
    },
    overscan,
    // A row in which somebody types stays, however far it is scrolled away.
    rangeExtractor(range) {
      const field = scroller.current?.querySelector("[data-index] input:focus")
      const typedRow = placeOf(Number(field?.closest<HTMLElement>("[data-index]")?.dataset.index))
      const rows = defaultRangeExtractor(range)
      return typedRow < 0 || rows.includes(typedRow) ? rows : [...rows, typedRow].sort((a, b) => a - b)
    },
    paddingEnd: roomBelow ?? 0,
    scrollPaddingEnd: roomBelow ?? 0,
  })
  const isPlain = items.length <= plainUpTo
  // A short list is drawn whole, and the range of what would be drawn else is an old one.
  const { startIndex = 0, endIndex = items.length - 1 } = (!isPlain && virtualizer.range) || {}
  const see = useEffectEvent((seen: readonly Item[]) => onSee?.(seen))
  useEffect(() => see(items.slice(startIndex, endIndex + 1)), [items, startIndex, endIndex])

  // Browsers do so for rows that are simply drawn: what comes or goes above leaves those in sight where they are.
  const keepInSight = useEffectEvent(() => {
    const top = virtualizer.scrollOffset ?? 0
    const index = Math.floor(top / rowHeight)
    if (isPlain || measured || top === 0 || !scroller.current) return
    const now = placeOf(index)
    if (now >= 0 && now !== index) scroller.current.scrollTop = top + (now - index) * rowHeight
  })
  useLayoutEffect(() => {
    keepInSight()
    former.current = items
  }, [items])
  useImperativeHandle(
    handle,
    () => ({
      scrollToIndex: index => {
        const view = scroller.current
        if (!view) return
        const before = view.scrollTop
        if (isPlain) view.children[index]?.scrollIntoView({ block: "nearest" })
        else virtualizer.scrollToIndex(index)
        // A row from far away comes into the middle, with those around it.
        const way = view.scrollTop - before
        if (Math.abs(way) <= 2 * rowHeight) return
        if (isPlain) view.scrollTop += (Math.sign(way) * (view.clientHeight - rowHeight)) / 2
        else virtualizer.scrollToIndex(index, { align: "center" })
      },
      focus: () => scroller.current?.focus({ preventScroll: true }),
      get top() {
        return scroller.current?.scrollTop ?? 0
      },
      set top(top) {
        if (scroller.current) scroller.current.scrollTop = top
      },
    }),
    [virtualizer, isPlain, rowHeight],
  )

  if (isPlain) {
    return (
      <div
        {...rest}
        ref={scroller}
        className={classNames("min-h-0 flex-1 overflow-auto", className)}
        style={{ ...rest.style, paddingBottom: roomBelow, scrollPaddingBottom: roomBelow }}
      >
        {items.map((item, index) => (
          <div key={itemKey(item, index)} role="presentation">
            {renderItem(item, index)}
          </div>
        ))}
      </div>
    )
  }

  return (
    <div {...rest} ref={scroller} className={classNames("min-h-0 flex-1 overflow-auto", className)}>
      <div role="presentation" className="relative w-full" style={{ height: virtualizer.getTotalSize() }}>
        {virtualizer.getVirtualItems().map(row => {
          const item = items[row.index]
          if (item === undefined) return null
          return (
            <div
              key={row.key}
              role="presentation"
              data-index={row.index}
              ref={measured ? virtualizer.measureElement : undefined}
              className="absolute top-0 left-0 w-full"
              style={{
                transform: `translateY(${row.start}px)`,
                ...(measured ? {} : { height: row.size }),
              }}
            >
              {renderItem(item, row.index)}
            </div>
          )
        })}
      </div>
    </div>
  )
}
