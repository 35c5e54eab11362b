import { type ReactNode, useEffect, useState } from "react"
import { Spinner } from "../ui/Spinner.tsx"
import { useDelayedSpinner } from "../ui/useDelayedSpinner.ts"

/**
 * Says how long a description takes. Until that is worth a word, who moves through a tree sees a steady page: what is
 * known of the entity, then all of it.
 */
export function DescriptionPlaceholder({
  isAwaited,
  isMissing,
  children,
}: {
  readonly isAwaited: boolean
  /** It did not come: the reason stands above, and nothing below shall look like an answer. */
  readonly isMissing: boolean
  readonly children: ReactNode
}) {
  const isLong = useDelayedSpinner(isAwaited) && isAwaited
  return (
    <>
      {isLong && <LongWait />}
      {/* What stands there reads for itself, so it stays the same component. */}
      <div inert={isAwaited} hidden={isLong || isMissing}>
        {children}
      </div>
    </>
  )
}

const remarkableWait = 15

function LongWait() {
  const [seconds, setSeconds] = useState(0)
  useEffect(() => {
    const clock = setInterval(() => setSeconds(passed => passed + 1), 1000)
    return () => clearInterval(clock)
  }, [])
  return (
    <div role="status" className="flex flex-col items-center gap-1 px-4 py-8 text-center text-muted">
      <span className="flex items-center gap-2">
        <Spinner size={14} />
        Loading axioms and restrictions{seconds > 0 && ` (${seconds}s)`}…
      </span>
      {seconds >= remarkableWait && (
        <span className="max-w-96 text-sm text-faint">
          Still running — querying a large ontology via SPARQL. First load can take up to 90 seconds;
          subsequent loads are cached.
        </span>
      )}
    </div>
  )
}
