/*
 * Draws a listbox that is one tab stop: the chosen entry is named by `aria-activedescendant`
 * instead of taking the focus. The selection belongs to the parent. Clicks and keys only call
 * `onSelect`, and the new choice shows once it comes back as `selectedId`, from which the index is
 * worked out again at each render.
 */
import { type KeyboardEvent, type ReactNode, useEffect, useId, useMemo, useRef } from "react"
import { classNames } from "./classNames.ts"
import { sharedLabels } from "./sharedLabels.ts"
import { keepFocusOnList, VirtualList, type VirtualListHandle } from "./VirtualList.tsx"

interface Choice {
  readonly id: string
  readonly label: string
  readonly description?: string
}

interface ChoiceListProps<Item extends Choice> {
  /** What is chosen, for screen readers. */
  readonly label: string
  readonly choices: readonly Item[]
  readonly selectedId: string | undefined
  readonly onSelect: (choice: Item) => void
  readonly icon?: ReactNode
  /** Stands at the end of an entry's line. */
  readonly trailing?: (choice: Item) => ReactNode
  /** The Delete key on the chosen entry. */
  readonly onDelete?: (choice: Item) => void
  /** Stands in place of an empty list. */
  readonly empty?: ReactNode
  readonly className?: string
}

/** A list to choose one entry from, by pointer or by arrow keys, however long it is. */
export function ChoiceList<Item extends Choice>(props: ChoiceListProps<Item>) {
  const { label, choices, selectedId, onSelect, icon, trailing, onDelete, empty, className } = props
  const listId = useId()
  const list = useRef<VirtualListHandle>(null)
  // It is -1 when nothing is chosen or the id is not among the choices. The keys count on that:
  // ArrowDown then goes to -1 + 1 = 0, and ArrowUp to max(0, -2) = 0.
  const selectedIndex = choices.findIndex(({ id }) => id === selectedId)
  const shared = useMemo(() => sharedLabels(choices), [choices])
  const optionId = (index: number) => `${listId}-${index}`

  // Keeps the index of the first render, so that the list scrolls to the chosen entry once, on
  // mounting, and not whenever the selection changes. Index 0 needs no scrolling, and -1 has
  // nothing to scroll to.
  const firstSelected = useRef(selectedIndex)
  useEffect(() => {
    if (firstSelected.current > 0) list.current?.scrollToIndex(firstSelected.current)
  }, [])

  const onKeyDown = (event: KeyboardEvent) => {
    const selected = choices[selectedIndex]
    if (event.key === "Delete" && selected) onDelete?.(selected)
    const last = choices.length - 1
    // With five entries and the last one chosen, ArrowDown gives min(4, 5) = 4, so the selection
    // stops at the end instead of going round. In an empty list `last` is -1, and no key finds a
    // choice.
    const next = {
      ArrowDown: Math.min(last, selectedIndex + 1),
      ArrowUp: Math.max(0, selectedIndex - 1),
      Home: 0,
      End: last,
    }[event.key]
    const choice = next !== undefined && choices[next]
    // Keys outside the table, Delete among them, leave here and keep what the browser does with
    // them. For the others that is prevented, or the arrows would scroll the list as well.
    if (!choice) return
    event.preventDefault()
    onSelect(choice)
    list.current?.scrollToIndex(next)
  }

  if (choices.length === 0 && empty) {
    return <div className={classNames("flex-1 px-3 py-4 text-center text-faint", className)}>{empty}</div>
  }
  return (
    <VirtualList
      role="listbox"
      tabIndex={0}
      aria-label={label}
      aria-activedescendant={selectedIndex >= 0 ? optionId(selectedIndex) : undefined}
      onKeyDown={onKeyDown}
      onClick={keepFocusOnList}
      handle={list}
      items={choices}
      rowHeight={window.matchMedia?.("(pointer: coarse)").matches ? 32 : 24}
      plainUpTo={100}
      itemKey={choice => choice.id}
      className={classNames("py-1 focus-visible:-outline-offset-2", className)}
      renderItem={(choice, index) => {
        // An entry's own description wins, even an empty one, which draws nothing. The id steps in
        // only where there is none and `shared` has the label.
        const description = choice.description ?? (shared.has(choice.label) ? choice.id : undefined)
        // The heights h-6 and h-8 are 24 and 32 pixels at Tailwind's default spacing, the same as
        // `rowHeight` above; change them together.
        return (
          <div
            id={optionId(index)}
            role="option"
            tabIndex={-1}
            aria-selected={choice.id === selectedId}
            title={choice.id}
            onClick={() => onSelect(choice)}
            className={classNames(
              "group mx-1 flex h-6 items-center pointer-coarse:h-8 gap-2 rounded-sm px-2 select-none",
              choice.id === selectedId ? "bg-accent-tint font-medium" : "hover:bg-hover",
            )}
          >
            {icon}
            <span className="truncate">{choice.label}</span>
            {description && <span className="truncate text-sm text-faint">{description}</span>}
            {trailing?.(choice)}
          </div>
        )
      }}
    />
  )
}
