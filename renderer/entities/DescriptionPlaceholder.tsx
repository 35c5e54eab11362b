import { useEffect, useState } from "react"
import { useDelayedSpinner } from "../editor/useDelayedSpinner.ts"
import { Spinner } from "../ui/Spinner.tsx"

const longWait = 15

/** Stands where the axioms will be, and says how long they take. */
export function DescriptionPlaceholder() {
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
