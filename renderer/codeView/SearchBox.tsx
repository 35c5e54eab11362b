/*
 * Draws the search field of the code view with its progress, its count of matches and its
 * switches. The search itself lives in the object passed in: typing, stepping, clearing and
 * toggling call its methods, and what is shown comes back from it on the next render. While a
 * search runs, the progress stands where the count and the arrows would be.
 */
import { ChevronDown, ChevronUp, Search, X } from "lucide-react"
import type { Ref } from "react"
import { IconButton } from "../ui/IconButton.tsx"
import { ProgressBar } from "../ui/ProgressBar.tsx"
import { TextInput } from "../ui/TextInput.tsx"
import { Tooltip } from "../ui/Tooltip.tsx"
import type { CodeSearch } from "./useCodeSearch.ts"

export function SearchBox({
  field,
  search,
  scopeNote,
  onLeave,
}: {
  /**
   * Goes to the input element itself, so that the owner can put the focus there.
   */
  readonly field: Ref<HTMLInputElement>
  readonly search: CodeSearch
  /**
   * Shown only while something is typed, and cut short with the whole note as its title. Null
   * leaves it out.
   */
  readonly scopeNote: string | null
  /** Leads back to the text. */
  readonly onLeave: () => void
}) {
  // The current match counts from 0 and is shown from 1: with 5 matches, 0 reads "1 of 5". "No
  // matches" waits for isComplete as well as an empty list, because an empty list alone may only
  // mean that the search has not finished.
  const { input, matches, current, progress, isSearching } = search
  return (
    <>
      <TextInput
        ref={field}
        aria-label="Search in code"
        placeholder="Search in code..."
        value={input}
        onChange={event => search.setInput(event.target.value)}
        onKeyDown={event => {
          // All other keys are left to the input, so typing and moving the caret work as usual.
          if (event.key !== "Enter" && event.key !== "Escape") return
          // Stops only what the browser would do with the key. The event still travels up to
          // handlers further out.
          event.preventDefault()
          // Escape is tested first, so Shift makes no difference to it. Shift turns only Enter
          // round, to the match before.
          if (event.key === "Escape") onLeave()
          else if (event.shiftKey) search.previous()
          else search.next()
        }}
        isQuiet
        icon={<Search size={13} />}
        trailing={
          input && (
            <IconButton size="small" label="Clear search" icon={<X size={13} />} onClick={search.clear} />
          )
        }
        className="w-56"
      />
      {input && scopeNote && (
        <span title={scopeNote} className="max-w-72 truncate text-sm text-muted">
          {scopeNote}
        </span>
      )}
      {isSearching && (
        <>
          <ProgressBar label="Searching" percent={progress} className="w-16" />
          <span className="text-sm text-muted tabular-nums">{progress}%</span>
        </>
      )}
      {input && search.isComplete && matches.length === 0 && (
        <span role="status" className="text-sm text-muted">
          No matches
        </span>
      )}
      {!isSearching && matches.length > 0 && (
        <>
          <button
            type="button"
            aria-expanded={search.isListOpen}
            className="text-sm text-accent hover:underline"
            onClick={() => search.setListOpen(!search.isListOpen)}
          >
            {matches.length} {matches.length === 1 ? "match" : "matches"}
          </button>
          <span className="text-sm text-muted tabular-nums">
            {current + 1} of {matches.length}
          </span>
          <IconButton
            size="small"
            label="Previous match"
            icon={<ChevronUp size={14} />}
            onClick={search.previous}
          />
          <IconButton
            size="small"
            label="Next match"
            icon={<ChevronDown size={14} />}
            onClick={search.next}
          />
        </>
      )}
      <Tooltip text="Case sensitive">
        <button
          type="button"
          aria-label="Case sensitive"
          aria-pressed={search.isCaseSensitive}
          onClick={search.toggleCase}
          className={`h-7 rounded px-1.5 font-medium ${search.isCaseSensitive ? "bg-accent-tint text-accent" : "text-muted hover:bg-hover"}`}
        >
          Aa
        </button>
      </Tooltip>
    </>
  )
}
