/*
 * Finds the other entities named by the axioms that make the shown class unsatisfiable. A change
 * of the inputs starts a timer; when it runs out, the class is checked for a conflict, then the
 * shared cache is asked, and what it lacks is requested and stored there. One AbortController for
 * each run joins timer, requests and state, so that an outdated run sets nothing.
 */
import { useEffect, useState } from "react"
import { apiClient } from "../../core/apiClient.ts"
import type { OntologyCopy } from "../../core/ontologyCopy.ts"
import { isClassUnsatisfiable } from "../../editing/reasoning/reasonerSnapshots.ts"
import { conflictIriCache } from "./conflictIriCache.ts"

interface ConflictInputs {
  readonly copy: OntologyCopy
  readonly classIri: string
  readonly isUnsatisfiable: boolean
  readonly selectedReasoner: string
  /** Changes with every reading that follows an edit. */
  readonly revision: unknown
}

/**
 * Milliseconds for which the inputs must stay the same; moving through classes faster than that
 * sends no requests.
 */
const settleTime = 300

/** The entities that make the class unsatisfiable; null for a class that can have instances. */
export function useConflictIris(inputs: ConflictInputs): ReadonlySet<string> | null {
  const { copy, classIri, isUnsatisfiable, selectedReasoner, revision } = inputs
  const [conflictIris, setConflictIris] = useState<ReadonlySet<string> | null>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: an edit may solve the conflict or make one
  useEffect(() => {
    const life = new AbortController()
    const timer = setTimeout(async () => {
      const iris = await loadConflictIris(inputs, life.signal).catch(error => {
        if (!life.signal.aborted) console.warn("[ClassEditor] conflictIris: explain-entailment failed", error)
        return null
      })
      // An answer that comes after the cleanup belongs to earlier inputs and is dropped.
      if (!life.signal.aborted) setConflictIris(iris)
    }, settleTime)
    return () => {
      clearTimeout(timer)
      life.abort()
    }
  }, [copy, classIri, isUnsatisfiable, selectedReasoner, revision])

  return conflictIris
}

async function loadConflictIris(
  inputs: ConflictInputs,
  signal: AbortSignal,
): Promise<ReadonlySet<string> | null> {
  const { copy, classIri, selectedReasoner } = inputs
  if (!(await isConflicting(inputs, signal))) return null
  const cache = conflictIriCache(copy)
  // The reasoner is part of the key, so that switching it does not bring back what another one
  // found.
  const key = `${selectedReasoner} ${classIri}`
  const known = cache.get(key)
  if (known) return known

  const { justifications } = await apiClient.request(
    "POST /plugin-service/api/reasoner/{pid}/explain-entailment",
    {
      copy,
      body: {
        entailmentType: "UNSATISFIABLE_CLASS",
        subjectIri: classIri,
        mode: "regular",
        maxJustifications: 10,
      },
      signal,
    },
  )
  const axioms = (justifications ?? []).flatMap(({ axioms }) => axioms)
  const entities = axioms.filter(({ role }) => role === "CONFLICT").flatMap(({ entities }) => entities)
  // Entities named by several axioms count once. For Dish, axioms about Pizza and Soup and about
  // Soup and Dish give Pizza and Soup.
  const iris = new Set(entities.map(({ iri }) => iri))
  iris.delete(classIri)
  // Asked for again after the request: if another copy took over the cache meanwhile, this empties
  // it first, so that entries of two copies do not mix.
  conflictIriCache(copy).set(key, iris)
  return iris
}

async function isConflicting(inputs: ConflictInputs, signal: AbortSignal): Promise<boolean> {
  const { copy, classIri, isUnsatisfiable, selectedReasoner } = inputs
  // A true flag settles it without a lookup. Null from the snapshots is no verdict, and the server
  // is asked instead.
  const isKnown = isUnsatisfiable || isClassUnsatisfiable(copy, selectedReasoner, classIri)
  if (isKnown !== null) return isKnown
  try {
    const { unsatisfiableClasses } = await apiClient.request(
      "GET /api/ontology/{pid}/unsatisfiable-classes-quick",
      { copy, signal },
    )
    return (unsatisfiableClasses ?? []).includes(classIri)
  } catch (error) {
    if (!signal.aborted) console.warn("[ClassEditor] conflictIris: unsatisfiable-classes-quick failed", error)
    // A failed check counts as no conflict, so no explanation is requested either.
    return false
  }
}
