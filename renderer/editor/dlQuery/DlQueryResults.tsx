/*
 * Shows the state of a DL query: progress while it runs, a hint before there is a result, and then
 * one list for each query type. The filter typed here narrows the lists on the screen, while the
 * badge and the copied text keep describing the whole result. A click on an entry hands it to the
 * store, which opens it in the editor. The component keeps no result of its own; it draws the run
 * that it is given.
 */
import { ArrowDown, ArrowUp, Check, Copy, Diamond, Equal, ScanSearch } from "lucide-react"
import { type ComponentType, useEffect, useState } from "react"
import type { DlQueryResult, DlQueryType } from "../../../protocol/routes/reasoning.ts"
import { countOf } from "../../core/countOf.ts"
import { notificationService } from "../../core/notificationService.ts"
import { DL_QUERY_TYPES } from "../../editing/reasoning/dlQueries.ts"
import { matchesText } from "../../hierarchy/hierarchyFilter.ts"
import { Badge } from "../../ui/Badge.tsx"
import { Button } from "../../ui/Button.tsx"
import { EmptyState } from "../../ui/EmptyState.tsx"
import { EntityTypeIcon } from "../../ui/EntityTypeIcon.tsx"
import { SearchInput } from "../../ui/SearchInput.tsx"
import { Spinner } from "../../ui/Spinner.tsx"
import { VirtualList } from "../../ui/VirtualList.tsx"
import { useEditorScreenStore } from "../model/EditorScreenContext.ts"
import type { DlQueryRun } from "../model/reasoner/dlQuery.ts"

type Results = DlQueryResult["results"]
/**
 * The lists are optional in the result, so the undefined has to go before the type of one element
 * can be taken.
 */
type Entry = NonNullable<Results[DlQueryType]>[number]

/**
 * Being a full record, it stops compiling when a query type is added without an icon.
 */
const icons: Readonly<Record<DlQueryType, ComponentType<{ size?: number; className?: string }>>> = {
  directSuperclasses: ArrowUp,
  superclasses: ArrowUp,
  equivalentClasses: Equal,
  directSubclasses: ArrowDown,
  subclasses: ArrowDown,
  instances: Diamond,
  directInstances: Diamond,
}

/**
 * The filter belongs to this component and not to the run, so it stays in place when another query
 * is executed.
 */
export function DlQueryResults({ run }: { readonly run: DlQueryRun }) {
  const [filter, setFilter] = useState("")
  // Null for a failed run as well, which then shows the same hint as no run at all; the error is
  // told elsewhere.
  const result = run.state === "done" ? run.result : null
  // Keeps the order of the keys in the answer, which becomes the order of the groups.
  const lists = Object.entries(result?.results ?? {})
  // Counts entries and not entities: a class listed under both direct and all subclasses counts
  // twice. With 3 subclasses and 2 instances the badge says 5, and still does when the filter
  // hides some.
  const count = lists.reduce((sum, [, entries]) => sum + entries.length, 0)
  return (
    <section aria-label="Query Results" className="flex min-h-0 flex-1 flex-col border-t border-line pt-2">
      <header className="flex flex-wrap items-center gap-2 pb-2">
        <h3 className="font-semibold">Query Results</h3>
        <span role="status">
          {result && (
            <Badge>
              {countOf(count, "result")} in {result.executionTime}ms
            </Badge>
          )}
        </span>
        <span className="ml-auto flex gap-2">
          {result && <CopyButton text={resultsAsText(result.results)} />}
          <SearchInput placeholder="Filter results..." value={filter} onChange={setFilter} className="w-44" />
        </span>
      </header>
      {run.state === "running" ? (
        <p role="status" className="m-auto flex items-center gap-2 py-8 text-muted">
          <Spinner /> {run.progress}
        </p>
      ) : !result ? (
        <EmptyState
          icon={<ScanSearch size={28} />}
          title="Enter a class expression and click Execute"
          className="m-auto"
        >
          Results will appear here
        </EmptyState>
      ) : count === 0 ? (
        <EmptyState title="No results found for this query." className="m-auto">
          Try a different class expression or query type.
        </EmptyState>
      ) : (
        <div className="grid min-h-0 grid-cols-[repeat(auto-fit,minmax(13rem,1fr))] content-start gap-3 overflow-y-auto">
          {lists.map(([type, entries]) => (
            <DlQueryResultGroup key={type} type={type} entries={entries} filter={filter} />
          ))}
        </div>
      )}
    </section>
  )
}

interface DlQueryResultGroupProps {
  /**
   * A plain string, because Object.entries does not keep the key type. The group therefore also
   * copes with types that it does not know.
   */
  readonly type: string
  readonly entries: readonly Entry[]
  readonly filter: string
}

/**
 * One query type with its entries. It disappears when the filter leaves nothing of it, so no empty
 * boxes stand between the others.
 */
function DlQueryResultGroup({ type, entries, filter }: DlQueryResultGroupProps) {
  // Only an action is taken from the store, so there is no need to subscribe to its changes.
  const { openSearchResult } = useEditorScreenStore().getState()
  const known = DL_QUERY_TYPES.find(({ id }) => id === type)
  const Icon = known ? icons[known.id] : ScanSearch
  const isFound = matchesText(filter)
  // The filter is given the IRI as well as the label, under the field names that it expects.
  const shown = entries.filter(({ iri: id, label }) => isFound({ id, label }))
  if (shown.length === 0) return null
  // An unknown type is made readable from its key: someOtherKind becomes "some Other Kind", and
  // the capitalize class then raises the first letter.
  const title = known?.label ?? type.replace(/[A-Z]/g, " $&")
  // The row height of 24 given to the list has to agree with the h-6 of each row; if one is
  // changed alone, rows overlap or drift apart. The IRI is the key of a row because two entities
  // may share a label.
  return (
    <section aria-label={title} className="flex max-h-80 min-w-0 flex-col rounded border border-line">
      <h4 className="flex items-center gap-1.5 border-b border-line px-2.5 py-1 text-sm font-semibold text-muted">
        <Icon size={13} className="text-accent" />
        <span className={known ? "" : "capitalize"}>{title}</span>
        <span className="font-normal text-faint tabular-nums">({shown.length.toLocaleString()})</span>
      </h4>
      <VirtualList
        role="list"
        aria-label={title}
        tabIndex={0}
        items={shown}
        rowHeight={24}
        plainUpTo={100}
        itemKey={({ iri }) => iri}
        renderItem={({ iri, label, type }) => (
          <div role="listitem" title={iri} className="flex h-6 items-center gap-2 px-2.5">
            <EntityTypeIcon type={type} />
            <button
              type="button"
              className="truncate text-left select-text hover:text-accent hover:underline"
              onClick={() =>
                openSearchResult({ id: iri, label, type: type === "individual" ? "INDIVIDUAL" : "CLASS" })
              }
            >
              {label}
            </button>
          </div>
        )}
      />
    </section>
  )
}

function CopyButton({ text }: { readonly text: string }) {
  const [isCopied, setCopied] = useState(false)
  // Takes "Copied!" back after two seconds. Another click within that time does not prolong it,
  // since the state is already true and the effect does not run again.
  useEffect(() => {
    if (!isCopied) return
    const timer = setTimeout(() => setCopied(false), 2000)
    // Also stops the timer when the button goes away, for instance because a new run has begun.
    return () => clearTimeout(timer)
  }, [isCopied])
  // Success is shown only after the clipboard has accepted the text. Browsers may refuse, and then
  // a notification says so while the label stays as it was.
  const copy = () =>
    navigator.clipboard.writeText(text).then(
      () => setCopied(true),
      () => notificationService.error("Copy failed", "Could not copy the results to the clipboard"),
    )
  return (
    <Button icon={isCopied ? <Check size={13} /> : <Copy size={13} />} onClick={() => void copy()}>
      {isCopied ? "Copied!" : "Copy Results"}
    </Button>
  )
}

/**
 * Writes labels without IRIs, under the raw key of each type. Subclasses Cone and Cup give the
 * line "subclasses:" followed by "  - Cone" and "  - Cup"; a blank line separates the types, and
 * empty ones are left out.
 */
function resultsAsText(results: Results): string {
  return Object.entries(results)
    .filter(([, entries]) => entries.length > 0)
    .map(([type, entries]) => [`${type}:`, ...entries.map(({ label }) => `  - ${label}`)].join("\n"))
    .join("\n\n")
}
