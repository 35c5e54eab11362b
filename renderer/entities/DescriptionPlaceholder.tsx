import { useEffect, useState } from "react"
import { useDelayedSpinner } from "../editor/useDelayedSpinner.ts"
import { Button } from "../ui/Button.tsx"
import { Notice } from "../ui/Notice.tsx"
import { Spinner } from "../ui/Spinner.tsx"
import type { LoadFailure } from "./useClassDetails.ts"

const longWait = 15

/** Stands where the axioms will be: how long it takes, or why they did not come. */
export function DescriptionPlaceholder({
  failure,
  onRetry,
}: {
  readonly failure: LoadFailure | null
  readonly onRetry: () => void
}) {
  if (!failure) return <Waiting />
  return (
    <Notice
      tone="warning"
      className="mx-4"
      title="Description not ready"
      actions={
        <Button size="small" data-testid="load-description-btn" onClick={onRetry}>
          Retry
        </Button>
      }
    >
      {"reason" in failure ? (
        failure.reason
      ) : (
        <>
          Description load timed out — the server is under load or the ontology is very large. Switch to{" "}
          <b>Asserted</b> mode for faster results, or try again.
        </>
      )}
    </Notice>
  )
}

function Waiting() {
  const [seconds, setSeconds] = useState(0)
  useEffect(() => {
    const clock = setInterval(() => setSeconds(passed => passed + 1), 1000)
    return () => clearInterval(clock)
  }, [])
  // Most answers are there before anybody could read this.
  if (!useDelayedSpinner(true)) return null
  return (
    <div role="status" className="flex flex-col items-center gap-1 px-4 py-8 text-center text-muted">
      <span className="flex items-center gap-2">
        <Spinner size={14} />
        Loading axioms and restrictions{seconds > 0 && ` (${seconds}s)`}…
      </span>
      {seconds >= longWait && (
        <span className="max-w-96 text-sm text-faint">
          Still running — querying a large ontology via SPARQL. First load can take up to 90 seconds;
          subsequent loads are cached.
        </span>
      )}
    </div>
  )
}
