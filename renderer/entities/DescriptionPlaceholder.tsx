import { type ReactNode, useEffect, useState } from "react"
import { Spinner } from "../ui/Spinner.tsx"
import { useDelayedSpinner } from "../ui/useDelayedSpinner.ts"

const longWait = 15

/** Stands where the axioms will be, and says how long they take. Until that is worth a word it shows its children. */
export function DescriptionPlaceholder({ children }: { readonly children: ReactNode }) {
  const [seconds, setSeconds] = useState(0)
  useEffect(() => {
    const clock = setInterval(() => setSeconds(passed => passed + 1), 1000)
    return () => clearInterval(clock)
  }, [])
  if (!useDelayedSpinner(true)) return <div inert>{children}</div>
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
