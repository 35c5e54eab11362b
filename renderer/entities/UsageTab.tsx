import { useEffect, useMemo, useRef, useState } from "react"
import type { UsageEntry } from "../../protocol/entities.ts"
import { listIn } from "../core/serverAnswers.ts"
import { useCommittedChangeRefresh } from "../editing/useCommittedChangeRefresh.ts"
import { CheckBox } from "../ui/CheckBox.tsx"
import { TextInput } from "../ui/TextInput.tsx"
import { useDelayedSpinner } from "../ui/useDelayedSpinner.ts"
import { VirtualList } from "../ui/VirtualList.tsx"
import type { Navigate } from "./ManchesterDefinition.tsx"
import { ReadingFailureNotice } from "./ReadingFailureNotice.tsx"
import { selectionPause } from "./useEntity.ts"
import { useReading } from "./useReading.ts"

/** Where the usages of a kind of entity are read, and the names of what can be told apart. */
export interface UsageSource {
  /** The IRI comes percent-escaped. */
  readonly read: (projectId: string, iri: string, signal: AbortSignal) => Promise<readonly UsageEntry[]>
  readonly kinds: ReadonlyMap<string, string>
}

interface UsageTabProps {
  readonly source: UsageSource
  readonly iri: string
  readonly projectId: string
  readonly label: string
  readonly isShown: boolean
  readonly onNavigate?: Navigate
}

/** Every place in which an entity is used. What is ticked stays so from entity to entity. */
export function UsageTab(props: UsageTabProps) {
  const { iri, projectId, isShown } = props
  const [hiddenKinds, setHiddenKinds] = useState<ReadonlySet<string>>(new Set())
  return (
    <div hidden={!isShown} className={isShown ? "flex min-h-0 flex-1 flex-col" : undefined}>
      <Usages key={`${projectId} ${iri}`} {...props} {...{ hiddenKinds, setHiddenKinds }} />
    </div>
  )
}

function Usages({
  hiddenKinds,
  setHiddenKinds,
  ...usage
}: UsageTabProps & {
  readonly hiddenKinds: ReadonlySet<string>
  readonly setHiddenKinds: (kinds: ReadonlySet<string>) => void
}) {
  const usages = useUsages(usage)
  const entries = usages.answer
  const [filter, setFilter] = useState("")
  const shown = useMemo(() => {
    const wanted = filter.toLowerCase()
    return (entries ?? []).filter(
      entry => !hiddenKinds.has(entry.type) && nameOf(entry).toLowerCase().includes(wanted),
    )
  }, [entries, filter, hiddenKinds])

  const failure = (
    <ReadingFailureNotice
      reading={usages}
      retryTestId="load-usage-btn"
      timeLimitText="Usage query timed out — the server is under load. Wait a moment, then try again."
    />
  )
  if (!entries && usages.failure) return failure
  if (!entries) return <Waiting />

  const toggle = (kind: string) => {
    const kinds = new Set(hiddenKinds)
    if (!kinds.delete(kind)) kinds.add(kind)
    setHiddenKinds(kinds)
  }
  return (
    <>
      {failure}
      <div className="flex shrink-0 flex-col gap-2 border-b border-line px-4 py-2">
        <div className="flex items-center gap-3">
          <p className="min-w-0 flex-1 truncate">
            Found <b className="font-semibold tabular-nums">{entries.length.toLocaleString()}</b> uses of{" "}
            {usage.label}
          </p>
          <TextInput
            className="w-56"
            placeholder="Filter usages..."
            aria-label="Filter usages"
            value={filter}
            onChange={event => setFilter(event.target.value)}
          />
        </div>
        <fieldset className="grid grid-cols-[repeat(auto-fill,minmax(8.75rem,1fr))] gap-x-1 gap-y-0.5 text-sm">
          <legend className="sr-only">Kinds of use</legend>
          {[...usage.source.kinds].map(([kind, name]) => {
            const count = shown.filter(({ type }) => type === kind).length
            return (
              <CheckBox
                key={kind}
                label={`${name} (${count.toLocaleString()})`}
                checked={!hiddenKinds.has(kind)}
                onChange={() => toggle(kind)}
                className={count > 0 ? "text-ink" : "text-faint"}
              />
            )
          })}
        </fieldset>
      </div>
      {shown.length === 0 ? (
        <p className="px-4 py-6 text-center text-faint">No usages found</p>
      ) : (
        <VirtualList
          items={shown}
          rowHeight={44}
          measured
          itemKey={(_, index) => String(index)}
          renderItem={entry => <UsageRow entry={entry} onNavigate={usage.onNavigate} />}
        />
      )}
    </>
  )
}

function Waiting() {
  // Most answers are there before anybody could read this.
  return useDelayedSpinner(true) ? (
    <p role="status" className="px-4 py-6 text-center text-faint">
      Loading usage information...
    </p>
  ) : null
}

function UsageRow({
  entry,
  onNavigate,
}: {
  readonly entry: UsageEntry
  readonly onNavigate: Navigate | undefined
}) {
  const name = nameOf(entry)
  const { subjectType } = entry
  return (
    <div className="flex items-baseline gap-3 border-b border-line px-4 py-1 hover:bg-hover">
      <span className="w-36 shrink-0 truncate text-xs text-faint uppercase">{entry.type}</span>
      <div className="min-w-0 flex-1 select-text">
        {subjectType && onNavigate ? (
          <button
            type="button"
            title={entry.subject}
            className="cursor-pointer text-left font-mono text-sm wrap-anywhere underline decoration-line-strong underline-offset-[3px] hover:decoration-current"
            onClick={() => onNavigate(entry.subject, subjectType)}
          >
            {name}
          </button>
        ) : (
          <span className="font-mono text-sm wrap-anywhere">{name}</span>
        )}
        {entry.context && <div className="text-sm wrap-anywhere text-muted">{entry.context}</div>}
      </div>
    </div>
  )
}

function nameOf({ subjectLabel, subject }: UsageEntry): string {
  return subjectLabel || subject
}

/** The usages of one entity for as long as the component that asks stands. */
function useUsages({ source, iri, projectId, isShown }: UsageTabProps) {
  const usages = useReading(
    async signal => listIn<UsageEntry>(await source.read(projectId, iri, signal)) ?? [],
    { timeLimit: 30_000, context: "The usages could not be loaded" },
  )
  const { load } = usages
  const isShownAtStart = useRef(isShown)
  useEffect(() => {
    const timer = setTimeout(load, isShownAtStart.current ? 0 : selectionPause)
    return () => clearTimeout(timer)
  }, [load])
  useCommittedChangeRefresh(projectId, load, everyDirection)
  return usages
}

const everyDirection = ["APPLY", "UNDO", "REDO"] as const
