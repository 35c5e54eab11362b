/*
 * Draws a row or column of tabs and reports the chosen id; the owner holds the selection and
 * passes it back. A click and the arrow keys both end in onSelect, and the keys move the focus
 * along too. The look decides the classes and whether the vertical arrows count.
 */
import type { KeyboardEvent, ReactNode } from "react"
import { classNames } from "./classNames.ts"

export interface Tab<Id extends string> {
  /**
   * Must be unique among the tabs: it is the React key and what the selection is compared with.
   */
  readonly id: Id
  readonly label: ReactNode
  readonly icon?: ReactNode
  readonly disabled?: boolean
}

interface TabsProps<Id extends string> {
  readonly tabs: readonly Tab<Id>[]
  /**
   * Should name one of the tabs, since only the selected one can be reached with the Tab key.
   */
  readonly selected: Id
  readonly onSelect: (id: Id) => void
  /** What the tabs switch between, for screen readers. */
  readonly label: string
  /**
   * "pages" for tabs of which the chosen one is part of the page below, "segments" for a small switch inside a
   * toolbar, "side" for a list beside the content where there is room.
   */
  readonly look?: keyof typeof looks
  readonly className?: string
}

/**
 * The keys are the values that the look property accepts. In the first two, -mb-px lays a tab over
 * the line below the list, so that the selected one's border or background covers it.
 */
const looks = {
  underline: {
    list: "gap-4 border-b border-line px-3",
    tab: "-mb-px h-8 border-b-2 px-0.5",
    selected: "border-accent text-ink",
    other: "border-transparent text-muted hover:text-ink",
  },
  pages: {
    list: "border-b border-line px-1",
    tab: "-mb-px h-8 border-x border-t-2 px-2 pb-px",
    selected: "border-line border-t-accent bg-surface text-ink",
    other: "border-transparent text-muted hover:text-ink",
  },
  segments: {
    list: "gap-0.5 rounded bg-hover p-0.5",
    tab: "h-[22px] rounded-sm px-2 text-sm",
    selected: "bg-raised text-ink shadow-sm",
    other: "text-muted hover:text-ink",
  },
  side: {
    list: "gap-0.5 overflow-x-auto border-line p-2 max-sm:border-b sm:w-44 sm:flex-col sm:border-r",
    tab: "h-8 shrink-0 rounded px-2.5",
    selected: "bg-accent-tint text-accent",
    other: "text-muted hover:bg-hover hover:text-ink",
  },
}

export function Tabs<Id extends string>(props: TabsProps<Id>) {
  const { tabs, selected, onSelect, label, look = "underline", className } = props
  const classes = looks[look]

  const onKeyDown = (event: KeyboardEvent<HTMLDivElement>) => {
    // Spreading false adds nothing, so ArrowUp and ArrowDown stay with the page except in the
    // "side" look.
    const steps = { ArrowRight: 1, ArrowLeft: -1, ...(look === "side" && { ArrowDown: 1, ArrowUp: -1 }) }
    const step = Object.entries(steps).find(([key]) => key === event.key)?.[1]
    if (!step) return
    event.preventDefault()
    const usable = tabs.filter(tab => !tab.disabled)
    // Disabled tabs are skipped and the ends wrap. With a, b (disabled) and c, and a selected,
    // ArrowLeft gives (0 - 1 + 2) % 2 = 1, which is c. With no usable tab the index is NaN and
    // next is undefined.
    const next = usable[(usable.findIndex(tab => tab.id === selected) + step + usable.length) % usable.length]
    if (!next) return
    onSelect(next.id)
    // The buttons include the disabled ones, so the place comes from tabs and not from usable: c
    // above is 2 here, not 1. Focus works even while the button still has tabIndex -1.
    event.currentTarget.querySelectorAll<HTMLElement>('[role="tab"]')[tabs.indexOf(next)]?.focus()
  }

  return (
    <div
      role="tablist"
      aria-label={label}
      onKeyDown={onKeyDown}
      className={classNames("flex shrink-0", classes.list, className)}
    >
      {tabs.map(tab => {
        const isSelected = tab.id === selected
        return (
          <button
            key={tab.id}
            type="button"
            role="tab"
            data-tab={tab.id}
            aria-selected={isSelected}
            tabIndex={isSelected ? 0 : -1}
            disabled={tab.disabled}
            onClick={() => onSelect(tab.id)}
            className={classNames(
              "inline-flex items-center gap-1.5 whitespace-nowrap select-none disabled:opacity-45",
              classes.tab,
              isSelected ? classes.selected : classes.other,
            )}
          >
            {tab.icon}
            {tab.label}
          </button>
        )
      })}
    </div>
  )
}
