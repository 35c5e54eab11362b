/*
 * Loads the axioms and the instances of a class for the editor, both through `readWhenReady`. In
 * the inferred view the stated axioms may be followed by a request to the reasoner, whose lists
 * are merged over them. Only the stated reading can make the whole fail; trouble with the reasoner
 * costs at most a warning, and an abort is passed on from either step.
 */
import { ApiError, apiClient } from "../../core/apiClient.ts"
import { isDesktopApp } from "../../core/hostEnvironment.ts"
import { notificationService } from "../../core/notificationService.ts"
import { listIn } from "../../core/serverAnswers.ts"
import { normalizeReasonerType } from "../../editing/reasoning/reasoners.ts"
import { type ClassDetails, type ClassInstanceEntry, isTrueFlag } from "../../ontology/classItem.ts"
import type { EntitySubject } from "../../ontology/entityItem.ts"
import { describeRequestError, isTimeOut } from "../describeRequestError.ts"
import { type ReadingRequest, readWhenReady } from "../readWhenReady.ts"

/** The axioms of a class; in the inferred view with what the reasoner adds. */
export async function loadClassDetails(subject: EntitySubject, signal: AbortSignal) {
  const { copy, iri: classIri, viewMode } = subject
  // The request is handed over as a function, so the time in `_` is taken anew whenever it is
  // called and no cached answer fits the address.
  const stated: ClassDetails = await readWhenReady(
    ({ query, ...request }) =>
      apiClient.request("GET /api/ontology/classes/details/{pid}", {
        ...request,
        query: { classIri, ...query, _: Date.now() },
      }),
    copy,
    signal,
  )
  const isComplete =
    isTrueFlag(stated.inferredFromOwlApi) || stated.inferredEquivalentClassesAxioms !== undefined
  // Runs after the stated reading because only that answer tells whether the inferred axioms are
  // already included.
  const inferred =
    viewMode === "inferred" && !isComplete ? await readInferredAxioms(subject, signal) : undefined
  const details = { ...stated, ...inferred }
  return { ...details, isUnsatisfiable: isTrueFlag(details.isUnsatisfiable) }
}

async function readInferredAxioms(
  { copy, iri: classIri, selectedReasoner }: EntitySubject,
  signal: AbortSignal,
): Promise<ClassDetails> {
  try {
    const inferred = await apiClient.request("GET /api/ontology/{pid}/reasoner/inferred-class-details", {
      copy,
      query: { classIri, reasonerType: normalizeReasonerType(selectedReasoner) },
      signal,
      timeout: isDesktopApp() ? 15_000 : 45_000,
    })
    // An answer that arrives after the abort is dropped here, before it can be merged.
    signal.throwIfAborted()
    return {
      inferredSubClassOfAxioms: inferred.inferredSubClassOfAxioms ?? [],
      inferredEquivalentClassesAxioms: inferred.inferredEquivalentClassesAxioms ?? [],
      inferredDisjointClassesAxioms: inferred.inferredDisjointClassesAxioms ?? [],
      isUnsatisfiable: inferred.isUnsatisfiable ?? false,
    }
  } catch (error) {
    // Comes before any judgement of the error, so that a cancelled reading shows no warning.
    signal.throwIfAborted()
    // A server without a reasoner has nothing to add.
    if (error instanceof ApiError && (error.status === 404 || error.status === 501)) return {}
    // A 504, for example, is reported as a timeout, while other failures are described by their
    // own message.
    const reason =
      error instanceof ApiError && isTimeOut(error)
        ? "Reasoner timed out — showing asserted axioms only."
        : describeRequestError(error, "Showing asserted axioms only")
    notificationService.warning("Inferred axioms unavailable", reason)
    return {}
  }
}

export async function loadClassInstances(
  { copy, iri }: EntitySubject,
  signal: AbortSignal,
): Promise<readonly ClassInstanceEntry[]> {
  // `classIri` stands before the spread, so a field of the same name in `query` would win.
  const ask = ({ query, ...request }: ReadingRequest) =>
    apiClient.request("GET /api/ontology/classes/instances/{pid}", {
      ...request,
      query: { classIri: iri, ...query },
    })
  return listIn(await readWhenReady(ask, copy, signal)) ?? []
}
