/*
 * Draws the bar above a collection, with a heading slot, a search field and a switch between cards
 * and rows. It keeps no state: the text and the view come from the parent, and each edit or press
 * is only reported back.
 */
import { LayoutGrid, List, Search, X } from "lucide-react"
import type { ReactNode } from "react"
import { IconButton } from "../ui/IconButton.tsx"
import { TextInput } from "../ui/TextInput.tsx"

export type ViewMode = "grid" | "list"

interface SearchAndViewProps {
  readonly placeholder: string
  readonly search: string
  readonly onSearch: (search: string) => void
  readonly view: ViewMode
  readonly onView: (view: ViewMode) => void
  /** What stands before the search field, such as the list's heading. */
  readonly children?: ReactNode
}

/**
 * `as const` keeps each `view` as the literal "grid" or "list", which `onView` requires; a plain
 * array would widen it to string.
 */
const views = [
  { view: "grid", label: "Grid view", Icon: LayoutGrid },
  { view: "list", label: "List view", Icon: List },
] as const

/** The line above a collection: what to look for, and cards or rows. */
export function SearchAndView(props: SearchAndViewProps) {
  // `view` is renamed to `shown` because the buttons below use `view` for their own entry. The
  // field's label is the placeholder without its dots, so "Search projects..." is read out as
  // "Search projects". Escape and the clear button both report an empty text, and the browser's
  // own clear button is hidden so that there are not two.
  const { placeholder, search, onSearch, view: shown, onView, children } = props
  return (
    <div className="flex flex-wrap items-center gap-x-3 gap-y-2">
      <div className="min-w-0 flex-auto whitespace-nowrap">{children}</div>
      <TextInput
        type="search"
        aria-label={placeholder.replace("...", "")}
        placeholder={placeholder}
        isQuiet
        icon={<Search size={13} />}
        trailing={
          search && (
            <IconButton
              label="Clear search"
              size="small"
              icon={<X size={13} />}
              onClick={() => onSearch("")}
            />
          )
        }
        value={search}
        onChange={event => onSearch(event.target.value)}
        onKeyDown={event => event.key === "Escape" && onSearch("")}
        className="max-w-72 flex-1 basis-40 [&_input::-webkit-search-cancel-button]:hidden"
      />
      <div role="group" aria-label="View" className="flex gap-0.5">
        {views.map(({ view, label, Icon }) => (
          <IconButton
            key={view}
            label={label}
            icon={<Icon size={16} />}
            pressed={view === shown}
            onClick={() => onView(view)}
          />
        ))}
      </div>
    </div>
  )
}
