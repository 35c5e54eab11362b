/*
 * Lists the lines that match a search, each with a jump to it and, if wanted, one more action.
 * Only a window of the matches around the current one is drawn, so a place in the drawn list and a
 * place in all matches differ by the window's start. Choosing a row moves the search there, and
 * moving the search by other means scrolls the list to the row that has become current.
 */
import { X } from "lucide-react"
import { Button } from "../ui/Button.tsx"
import { classNames } from "../ui/classNames.ts"
import { IconButton } from "../ui/IconButton.tsx"
import type { SourceText } from "./SourceText.ts"
import { matchListWindow } from "./searchLines.ts"
import type { CodeSearch } from "./useCodeSearch.ts"

/**
 * Counted after trimming: 80 characters are shown whole, 81 become the first 80 and three dots.
 */
const longestRow = 80

export function SearchResults({
  search,
  source,
  linesBefore,
  title,
  onGoToLine,
  action,
}: {
  readonly search: CodeSearch
  readonly source: SourceText
  readonly linesBefore: number
  readonly title: string
  readonly onGoToLine: (line: number) => void
  /** What can be done with each of the lines. */
  readonly action?: { readonly name: string; readonly run: (line: number) => void } | undefined
}) {
  // The matches are line numbers in the source, counted from 0. They also serve as keys, so a line
  // must not occur twice.
  const { matches, current } = search
  // The end is exclusive: a window from 40 to 60 out of 200 reads "Showing matches 41–60 of 200".
  const { start, end } = matchListWindow(matches.length, current)
  return (
    <section aria-label="Search results" className="shrink-0 border-b border-line bg-surface">
      <header className="flex h-7 items-center gap-2 px-3">
        <h3 className="flex-1 text-sm font-semibold">{title}</h3>
        <IconButton
          size="small"
          label="Close search results"
          icon={<X size={13} />}
          onClick={() => search.setListOpen(false)}
        />
      </header>
      {matches.length > end - start && (
        <p className="px-3 pb-1 text-sm text-muted">
          Showing matches {start + 1}–{end} of {matches.length}. Use the arrows to move through the rest.
        </p>
      )}
      <ul className="max-h-[min(11rem,25vh)] overflow-y-auto pb-1">
        {matches.slice(start, end).map((line, index) => {
          const text = source.line(line).trim()
          const isCurrent = start + index === current
          return (
            <li key={line} className="flex items-center pr-3">
              <button
                // The arrows beside the search move it.
                ref={isCurrent ? keepInSight : undefined}
                type="button"
                aria-current={isCurrent || undefined}
                className={classNames(
                  "flex min-w-0 flex-1 gap-3 px-3 py-0.5 text-left hover:bg-hover",
                  isCurrent && "bg-accent-tint font-medium shadow-[inset_3px_0_var(--accent)]",
                )}
                onClick={() => {
                  onGoToLine(line)
                  // Takes the place among all matches, not in the window: the third row of a
                  // window that starts at 40 is 42.
                  search.choose(start + index)
                }}
              >
                <span className="w-24 shrink-0 whitespace-nowrap text-muted tabular-nums">
                  Line {linesBefore + line + 1}
                </span>
                <span className="truncate font-mono text-sm">
                  {text.length > longestRow ? `${text.slice(0, longestRow)}...` : text}
                </span>
              </button>
              {action && (
                <Button size="small" look="quiet" onClick={() => action.run(line)}>
                  {action.name}
                </Button>
              )}
            </li>
          )
        })}
      </ul>
    </section>
  )
}

/**
 * Stands outside the component so that it stays the same function between renders. React then
 * calls it when a row becomes current or appears, and with null when it stops being so. A function
 * made inline would scroll the list back on each render.
 */
function keepInSight(row: HTMLElement | null): void {
  // Scrolls no further than needed, and not at all if the row is already in sight.
  row?.scrollIntoView({ block: "nearest" })
}
