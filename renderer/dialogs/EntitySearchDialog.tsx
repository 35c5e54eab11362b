/*
 * Shows the search settings, the hits and a status line, and handles the keys for moving through
 * the hits and opening one. Settings and results belong to the opener: each change goes out
 * through onSettingsChange, and the search state comes back as a prop. The dialog itself keeps
 * only the active row and an Enter that waits for its answer. Hits are flattened from the result,
 * those of collapsed types are dropped, and the rest is what the arrow keys count through and
 * SearchHitList gets.
 */
import { Search } from "lucide-react"
import { useEffect, useEffectEvent, useId, useRef, useState } from "react"
import { countOf } from "../core/countOf.ts"
import {
  type EntitySearchSettings,
  type EntitySearchState,
  flattenSearchGroups,
  type SearchEntityType,
  searchEntityTypes,
  type TypedSearchHit,
} from "../ontology/ontologySearch.ts"
import { CheckBox } from "../ui/CheckBox.tsx"
import { classNames } from "../ui/classNames.ts"
import { DialogFrame } from "../ui/DialogFrame.tsx"
import { Spinner } from "../ui/Spinner.tsx"
import { TextInput } from "../ui/TextInput.tsx"
import { SearchHitList, searchTypeGroupLabels } from "./SearchHitList.tsx"

interface EntitySearchDialogProps {
  readonly settings: EntitySearchSettings
  readonly onSettingsChange: (settings: EntitySearchSettings) => void
  readonly search: EntitySearchState
  /** The query goes on from a text that was typed elsewhere; otherwise typing replaces it. */
  readonly isSeeded: boolean
  readonly collapsedTypes: readonly SearchEntityType[]
  readonly onCollapsedTypesChange: (types: readonly SearchEntityType[]) => void
  /**
   * Whether "Include imports" is offered at all.
   */
  readonly allowClosure: boolean
  readonly onNavigate: (hit: TypedSearchHit) => void
  readonly onClose: () => void
}

/**
 * Pairs of a settings key and its label; a setting that is missing counts as off.
 */
const choices = [
  ["caseSensitive", "Case sensitive"],
  ["wholeWords", "Whole words"],
  ["ignoreWhitespace", "Ignore white space"],
  ["regex", "Regex"],
  ["showAll", "Show all results"],
  ["searchIris", "Search in IRIs"],
  ["annotations", "Search in annotation values"],
  ["hideDeprecated", "Hide deprecated"],
  ["hideBuiltins", "Hide built-ins"],
] as const

/** Finds any entity of the ontology while the user types; all of it works from the keyboard. */
export function EntitySearchDialog(props: EntitySearchDialogProps) {
  const { settings, onSettingsChange, search, isSeeded, collapsedTypes, onClose } = props
  const { result, status } = search
  const { types } = settings
  // Joins the text field to the list for screen readers: the active row is referred to as the
  // list's id, a hyphen and the index, so SearchHitList has to number its rows alike.
  const listId = useId()
  const input = useRef<HTMLInputElement>(null)
  // The index is stored with the result it was chosen in. Once another result arrives the two no
  // longer match and row 0 counts, without an effect to reset it.
  const [active, setActive] = useState({ result, index: 0 })
  // Sends a complete new settings object, so any change also makes isAnswered false until the
  // search catches up.
  const change = (part: Partial<EntitySearchSettings>) => onSettingsChange({ ...settings, ...part })

  // Includes the hits of collapsed types; the count in the footer and the "No results" text go by
  // this list.
  const hits = result ? flattenSearchGroups(result, types) : []
  // The rows that can be reached. If collapsing leaves 3 of them while the stored index is 7, the
  // active index becomes 2; with none left it is 0.
  const visible = hits.filter(({ type }) => !collapsedTypes.includes(type))
  // New hits are gone through from the first one on.
  const activeIndex = active.result === result ? Math.max(0, Math.min(active.index, visible.length - 1)) : 0
  const activate = (index: number) => setActive({ result, index })
  // Without a hit, as when nothing was found, the dialog stays open. Otherwise it closes first and
  // then navigates.
  const open = (hit: TypedSearchHit | undefined) => {
    if (!hit) return
    onClose()
    props.onNavigate(hit)
  }

  // Whoever types and presses Enter at once means what is found then, not what still stands there.
  const isAnswered = search.answered === settings
  // The settings for which Enter was pressed too early. They are compared by identity, so typing
  // on cancels the wait: the new settings are another object.
  const [awaited, setAwaited] = useState<EntitySearchSettings | null>(null)
  // An effect event, so it sees the hits of the latest render without the effect below depending
  // on them. The wait is cleared first, so one Enter opens one hit at most.
  const openAwaited = useEffectEvent(() => {
    setAwaited(null)
    open(visible[0])
  })
  useEffect(() => {
    if (isAnswered && awaited === settings) openAwaited()
  }, [isAnswered, awaited, settings])

  useEffect(() => {
    // Selects the old query, so that the first letter typed replaces it. A seeded query is left
    // unselected, so typing adds to it.
    if (!isSeeded) input.current?.select()
  }, [isSeeded])

  // Ahead of the screen's own keys and of the browser's search.
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    // Enter on a button is left to that button, so the type buttons and Close can be worked from
    // the keyboard.
    const isButton = event.target instanceof HTMLElement && event.target.closest("button")
    // Goes back to the query from anywhere in the dialog and selects it, in place of the browser's
    // own search.
    if ((event.ctrlKey || event.metaKey) && event.key.toLowerCase() === "f") {
      input.current?.focus()
      input.current?.select()
    } else if (event.key === "ArrowDown") activate(Math.max(0, Math.min(activeIndex + 1, visible.length - 1)))
    else if (event.key === "ArrowUp") activate(Math.max(0, activeIndex - 1))
    else if (event.key === "Enter" && !isButton)
      isAnswered ? open(visible[activeIndex]) : setAwaited(settings)
    else return
    // Reached only by keys handled above; the others have returned and go their usual way, such as
    // letters into the text field.
    event.preventDefault()
    event.stopPropagation()
  })
  useEffect(() => {
    // Listens in the capture phase, which runs before handlers further down. As an effect event,
    // onKeyDown sees current props and state although it is registered only once. Removal needs
    // the same true, or the listener would stay.
    document.addEventListener("keydown", onKeyDown, true)
    return () => document.removeEventListener("keydown", onKeyDown, true)
  }, [])

  return (
    <DialogFrame
      title="Search ontology"
      width="large"
      flush
      className="h-[680px]"
      onClose={onClose}
      footer={
        <p className="flex flex-1 flex-wrap justify-between gap-x-4 text-sm text-muted">
          <span role="status">
            {result && countOf(hits.length, "result")}
            {result?.truncated && " · showing the first matches per type, narrow your search"}
          </span>
          <span className="text-faint [@media(max-height:430px)]:hidden">
            Enter or double-click to open · Esc to close
          </span>
        </p>
      }
    >
      <div className="flex min-h-0 flex-1 flex-col">
        <div className="flex shrink-0 flex-col gap-2 px-4 pb-2">
          <TextInput
            ref={input}
            autoFocus
            role="combobox"
            aria-label="Search query"
            aria-expanded={visible.length > 0}
            aria-controls={listId}
            aria-activedescendant={visible.length > 0 ? `${listId}-${activeIndex}` : undefined}
            placeholder="Search by name, IRI or annotation value"
            isQuiet
            icon={<Search size={13} />}
            trailing={
              (status === "loading" || status === "warming") && (
                <span role="img" aria-label="Searching" className="mr-1 flex text-muted">
                  <Spinner size={13} />
                </span>
              )
            }
            value={settings.query}
            onChange={event => change({ query: event.target.value })}
          />
          <div className="flex flex-wrap gap-x-4 gap-y-1 text-sm [@media(max-height:430px)]:flex-nowrap [@media(max-height:430px)]:overflow-x-auto [@media(max-height:430px)]:whitespace-nowrap [@media(max-height:430px)]:[scrollbar-width:none]">
            {choices.map(([name, label]) => (
              <CheckBox
                key={name}
                label={label}
                checked={settings[name] ?? false}
                onChange={event => change({ [name]: event.target.checked })}
              />
            ))}
            {props.allowClosure && (
              <CheckBox
                label="Include imports"
                checked={settings.includesImports ?? false}
                onChange={event => change({ includesImports: event.target.checked })}
              />
            )}
          </div>
          <div role="group" aria-label="Entity types" className="flex flex-wrap gap-1">
            {searchEntityTypes.map(type => {
              // Switching a type on appends it, so types follows the order of clicks and not that
              // of searchEntityTypes.
              const isOn = types.includes(type)
              return (
                <button
                  key={type}
                  type="button"
                  aria-pressed={isOn}
                  onClick={() =>
                    change({ types: isOn ? types.filter(other => other !== type) : [...types, type] })
                  }
                  className={classNames(
                    "h-6 rounded-full border px-2.5 text-sm select-none",
                    isOn
                      ? "border-accent bg-accent-tint text-accent"
                      : "border-field-line text-muted hover:bg-hover hover:text-ink",
                  )}
                >
                  {searchTypeGroupLabels[type]}
                </button>
              )
            })}
          </div>
        </div>
        <SearchHitList
          id={listId}
          result={result}
          types={types}
          visible={visible}
          activeIndex={activeIndex}
          collapsedTypes={collapsedTypes}
          onCollapsedTypesChange={props.onCollapsedTypesChange}
          onActivate={activate}
          onOpen={open}
          status={<StatusLine search={search} query={settings.query.trim()} hasHits={hits.length > 0} />}
        />
      </div>
    </DialogFrame>
  )
}

interface StatusLineProps {
  readonly search: EntitySearchState
  /**
   * Already trimmed, so a query of spaces counts as empty.
   */
  readonly query: string
  /**
   * Judged before collapsing, so that collapsed groups do not read as "No results".
   */
  readonly hasHits: boolean
}

function StatusLine({ search: { status, error, result }, query, hasHits }: StatusLineProps) {
  // The first case that fits wins: error, warming, empty query, result, loading. A result still
  // standing during a new search therefore keeps "Searching…" away, and the spinner in the text
  // field shows the progress instead. For "beer" with a result but no hits the text begins with No
  // results for “beer”.
  const text =
    status === "error"
      ? error
      : status === "warming"
        ? "Loading ontology… retrying automatically"
        : !query
          ? "Type to search classes, properties, datatypes and individuals."
          : result
            ? !hasHits && `No results for “${query}”. Try Annotations or fewer filters.`
            : status === "loading" && "Searching…"
  // Nothing is drawn if hits are there, as the text is then false.
  if (!text) return null
  return (
    <p role="status" className={classNames("px-4 py-2", status === "error" ? "text-error" : "text-muted")}>
      {text}
    </p>
  )
}
