/*
 * Shows an entity's uses as one filterable list with a counted heading before each kind. Entries
 * are filtered by text, grouped by kind and flattened into rows, because the virtual list takes a
 * single flat array. Each use row then names its subject, its target and, where there is one, a
 * value.
 */
import { useMemo, useState } from "react"
import type { UsageEntry } from "../../protocol/entities.ts"
import { SearchInput } from "../ui/SearchInput.tsx"
import { VirtualList } from "../ui/VirtualList.tsx"
import { type ShownUsages, Statement, UsedBy } from "./UsageList.tsx"

/**
 * A row is either a heading or a use; the renderer tells them apart by the presence of `entry`.
 */
type Row = { readonly heading: string; readonly count: number } | { readonly entry: UsageEntry }

/** The uses of an entity under a heading for each kind, every use with both of its ends. */
export function GroupedUsages({ entries, kinds, label, onNavigate }: ShownUsages) {
  const [filter, setFilter] = useState("")
  // Grouping passes over all entries once and then over the matches for each kind, so the result
  // is kept until the entries, kinds or filter change.
  const rows = useMemo(() => groupUsages(entries, kinds, filter), [entries, kinds, filter])
  return (
    <>
      <div className="flex shrink-0 items-center gap-3 border-b border-line px-4 py-2">
        <h2 className="min-w-0 flex-1 truncate">
          Usage: <bdi>{label}</bdi>
        </h2>
        <SearchInput className="w-56" placeholder="Filter usage..." value={filter} onChange={setFilter} />
      </div>
      {rows.length === 0 ? (
        <p className="px-4 py-6 text-center text-faint">No usage found.</p>
      ) : (
        <VirtualList
          className="py-1"
          items={rows}
          rowHeight={24}
          measured
          plainUpTo={100}
          itemKey={(_, index) => String(index)}
          renderItem={row =>
            "entry" in row ? (
              <UsageRow entry={row.entry} onNavigate={onNavigate} />
            ) : (
              <h3 className="px-4 pt-2.5 pb-0.5 text-sm font-semibold text-muted tabular-nums">
                {row.heading} ({row.count.toLocaleString()})
              </h3>
            )
          }
        />
      )}
    </>
  )
}

/** The uses that contain the text, each kind behind its heading. */
function groupUsages(
  entries: readonly UsageEntry[],
  kinds: ReadonlyMap<string, string>,
  filter: string,
): readonly Row[] {
  // A blank filter becomes the empty string, which every text includes, so all entries pass.
  const wanted = filter.trim().toLowerCase()
  const found = entries.filter(entry => searchedText(entry).includes(wanted))
  // The map's order sets the order of the groups, and an entry whose type is not a key of the map
  // gets no row. With the kinds domain and range and the matches range, domain, range, the rows
  // are: domain heading (1), one use, range heading (2), two uses. Counts cover the matches only,
  // and a kind without matches loses its heading.
  return [...kinds].flatMap(([kind, heading]) => {
    const group = found.filter(({ type }) => type === kind)
    return group.length === 0 ? [] : [{ heading, count: group.length }, ...group.map(entry => ({ entry }))]
  })
}

/**
 * Missing parts are removed before joining so that "undefined" never becomes searchable. The type
 * is the raw key, not the heading on screen, and the context is not searched.
 */
function searchedText({ type, subjectLabel, subject, targetLabel, target, value }: UsageEntry): string {
  return [type, subjectLabel, subject, targetLabel, target, value].filter(Boolean).join(" ").toLowerCase()
}

function UsageRow({ entry, onNavigate }: { readonly entry: UsageEntry } & Pick<ShownUsages, "onNavigate">) {
  const { subject, subjectLabel, subjectType, target, targetLabel, targetType, context } = entry
  // The context stands in for a missing value only when there is no target either, so a use with
  // both ends is not followed by its context; that remains in the tooltip.
  const value = entry.value || (target ? undefined : context)
  return (
    <div title={context} className="px-4 py-0.5 pl-7 select-text hover:bg-hover">
      {subject && (
        <UsedBy
          className="font-semibold"
          name={subjectLabel || subject}
          iri={subject}
          type={subjectType}
          onNavigate={onNavigate}
        />
      )}
      {target && (
        <>
          {subject && " → "}
          <UsedBy name={targetLabel || target} iri={target} type={targetType} onNavigate={onNavigate} />
        </>
      )}
      {value && (
        <span className="ml-2 wrap-anywhere text-muted">
          <Statement text={value} />
        </span>
      )}
    </div>
  )
}
