import { useSyncExternalStore } from "react"
import type { SparqlAnswer } from "../../protocol/routes/sparql.ts"

/** What lies on the table of one ontology. */
export interface Desk {
  readonly query: string
  /** What came of the last query. */
  readonly outcome: {
    readonly answer?: SparqlAnswer
    readonly error?: string
    readonly isRunning?: boolean
  }
}

/** They outlast a look at another tab, and an answer that comes meanwhile. */
const desks = new Map<string, Desk>()
const listeners = new Set<() => void>()

const subscribe = (listener: () => void) => {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

export function useDesk(projectId: string, empty: Desk) {
  const desk = useSyncExternalStore(subscribe, () => desks.get(projectId) ?? empty)
  const change = (changes: Partial<Desk>) => {
    desks.set(projectId, { ...(desks.get(projectId) ?? empty), ...changes })
    for (const listener of listeners) listener()
  }
  return [desk, change] as const
}
