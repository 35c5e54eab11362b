import type { KeyboardEvent, ReactNode } from "react"
import { classNames } from "./classNames.ts"

export interface Tab<Id extends string> {
  readonly id: Id
  readonly label: ReactNode
  readonly icon?: ReactNode
  readonly disabled?: boolean
}

interface TabsProps<Id extends string> {
  readonly tabs: readonly Tab<Id>[]
  readonly selected: Id
  readonly onSelect: (id: Id) => void
  /** What the tabs switch between, for screen readers. */
  readonly label: string
  /** "segments" for a small switch inside a toolbar. */
  readonly look?: "underline" | "segments"
  readonly className?: string
}

export function Tabs<Id extends string>(props: TabsProps<Id>) {
  const { tabs, selected, onSelect, label, look = "underline", className } = props
  const underline = look === "underline"

  const onKeyDown = (event: KeyboardEvent<HTMLDivElement>) => {
    const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key]
    if (!step) return
    event.preventDefault()
    const usable = tabs.filter(tab => !tab.disabled)
    const next = usable[(usable.findIndex(tab => tab.id === selected) + step + usable.length) % usable.length]
    if (!next) return
    onSelect(next.id)
    event.currentTarget.querySelector<HTMLElement>(`[data-tab="${CSS.escape(next.id)}"]`)?.focus()
  }

  return (
    <div
      role="tablist"
      aria-label={label}
      onKeyDown={onKeyDown}
      className={classNames(
        "flex shrink-0",
        underline ? "gap-4 border-b border-line px-3" : "gap-0.5 rounded bg-hover p-0.5",
        className,
      )}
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
              underline ? "-mb-px h-8 border-b-2 px-0.5" : "h-[22px] rounded-sm px-2 text-sm",
              underline &&
                (isSelected ? "border-accent text-ink" : "border-transparent text-muted hover:text-ink"),
              !underline && (isSelected ? "bg-raised text-ink shadow-sm" : "text-muted hover:text-ink"),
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
