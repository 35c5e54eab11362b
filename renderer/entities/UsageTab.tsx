import { useEffect, useRef, useState } from "react"
import type { UsageEntry } from "../../protocol/entities.ts"
import type { CommittedChange } from "../../protocol/pageEvents.ts"
import type { OntologyCopy } from "../core/ontologyCopy.ts"
import { listIn } from "../core/serverAnswers.ts"
import { useCommittedChangeRefresh } from "../editing/useCommittedChangeRefresh.ts"
import { useDelayedSpinner } from "../ui/useDelayedSpinner.ts"
import { GroupedUsages } from "./GroupedUsages.tsx"
import { isOutdated } from "./isOutdated.ts"
import type { Navigate } from "./ManchesterDefinition.tsx"
import { ReadingFailureNotice } from "./ReadingFailureNotice.tsx"
import { UsageList } from "./UsageList.tsx"
import { selectionPause } from "./useEntity.ts"
import { useReading } from "./useReading.ts"

/** Where the usages of a kind of entity are read, and the names of the kinds of use. */
export interface UsageSource {
  /** The IRI comes percent-escaped. */
  readonly read: (copy: OntologyCopy, iri: string, signal: AbortSignal) => Promise<readonly UsageEntry[]>
  readonly kinds: ReadonlyMap<string, string>
  /** The names are headings above their uses, not switches. Uses of other kinds are then left out. */
  readonly isGrouped?: boolean
  readonly emptyText?: string
}

interface UsageTabProps {
  readonly source: UsageSource
  readonly iri: string
  readonly copy: OntologyCopy
  readonly label: string
  readonly isShown: boolean
  readonly onNavigate?: Navigate
}

/** Every place in which an entity is used. What is ticked stays so from entity to entity. */
export function UsageTab(props: UsageTabProps) {
  const { iri, copy, isShown } = props
  const [hiddenKinds, setHiddenKinds] = useState<ReadonlySet<string>>(new Set())
  return (
    <div hidden={!isShown} className={isShown ? "flex min-h-0 flex-1 flex-col" : undefined}>
      <Usages
        key={`${copy.projectId} ${copy.isDraft} ${iri}`}
        {...props}
        {...{ hiddenKinds, setHiddenKinds }}
      />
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
  const { source, label, onNavigate } = usage
  const usages = useUsages(usage)
  const entries = usages.answer
  const failure = (
    <ReadingFailureNotice
      reading={usages}
      retryTestId="load-usage-btn"
      timeLimitText="Usage query timed out — the server is under load. Wait a moment, then try again."
    />
  )
  if (!entries && usages.failure) return failure
  if (!entries) return <Waiting text={source.isGrouped ? "Loading usage…" : "Loading usage information..."} />

  const shared = { entries, label, onNavigate, kinds: source.kinds }
  return (
    <>
      {failure}
      {source.isGrouped ? (
        <GroupedUsages {...shared} />
      ) : (
        <UsageList
          {...shared}
          {...{ hiddenKinds, setHiddenKinds }}
          emptyText={source.emptyText ?? "No usages found"}
        />
      )}
    </>
  )
}

function Waiting({ text }: { readonly text: string }) {
  // Most answers are there before anybody could read this.
  return useDelayedSpinner(true) ? (
    <p role="status" className="px-4 py-6 text-center text-faint">
      {text}
    </p>
  ) : null
}

/** The usages of one entity for as long as the component that asks stands. */
function useUsages({ source, iri, copy, isShown }: UsageTabProps) {
  const usages = useReading(async signal => listIn(await source.read(copy, iri, signal)) ?? [], {
    timeLimit: 30_000,
    context: "The usages could not be loaded",
  })
  const { load } = usages
  const isShownAtStart = useRef(isShown)
  const [isStale, setStale] = useState(false)
  useEffect(() => {
    const timer = setTimeout(load, isShownAtStart.current ? 0 : selectionPause)
    return () => clearTimeout(timer)
  }, [load])
  useCommittedChangeRefresh(copy.projectId, changes => {
    // The texts beside the uses hold names of other entities, too.
    const isRenamed = ({ change }: CommittedChange) => change !== undefined && change.lists.length > 0
    if (changes.some(change => isRenamed(change) || isOutdated(change, iri, usages.answer))) setStale(true)
  })
  useEffect(() => {
    if (!isShown || !isStale) return
    setStale(false)
    void load()
  }, [isShown, isStale, load])
  return usages
}
