import { useSyncExternalStore } from "react"
import type { SparqlAnswer } from "../../protocol/routes/sparql.ts"

/** What came of an ontology's last query. */
interface Outcome {
  readonly answer?: SparqlAnswer
  /** What that answers. */
  readonly question?: string
  readonly error?: string
  /** While it runs. */
  readonly stop?: () => void
}

/** They outlast a look at another tab, and an answer that comes meanwhile. */
const outcomes = new Map<string, Outcome>()
const listeners = new Set<() => void>()
const none: Outcome = {}

const subscribe = (listener: () => void) => {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

export function useOutcome(projectId: string) {
  const outcome = useSyncExternalStore(subscribe, () => outcomes.get(projectId) ?? none)
  const change = (next: Outcome) => {
    outcomes.set(projectId, next)
    for (const listener of listeners) listener()
  }
  return [outcome, change] as const
}
