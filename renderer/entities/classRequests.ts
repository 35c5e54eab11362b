/*
 * Reads what the ontology states about a class, and the instances of that class. For the axioms,
 * the stated ones come first; in the inferred view a second request may ask the reasoner, and its
 * answer is laid over the first. If the first request fails, the whole reading fails, whereas a
 * failed reasoner request ends in an empty object, so that the stated axioms still reach the
 * caller.
 */
import { ApiError, apiClient } from "../core/apiClient.ts"
import { isDesktopApp, optionalUserId } from "../core/hostEnvironment.ts"
import { notificationService } from "../core/notificationService.ts"
import { listIn, unwrapInnermost } from "../core/serverAnswers.ts"
import { withDraftUser } from "../editing/drafts/draftRequests.ts"
import { normalizeReasonerType } from "../editing/reasoning/reasoners.ts"
import { type ClassDetails, type ClassInstanceEntry, isTrueFlag } from "./classItem.ts"
import { describeRequestError } from "./describeRequestError.ts"
import type { EntitySubject } from "./entityItem.ts"
import { readWhenReady } from "./readWhenReady.ts"

/** The axioms of a class; in the inferred view with what the reasoner adds. */
export async function readClassDetails(subject: EntitySubject, signal: AbortSignal) {
  const { projectId, iri: classIri, viewMode } = subject
  const parameters = { classIri, userId: optionalUserId(), _: Date.now() }
  const stated = unwrapInnermost<ClassDetails>(
    await readWhenReady("classes/details", projectId, parameters, signal),
  )
  // An empty inferred list counts as complete too, because the test is for undefined: `[]` means
  // that the reasoner found nothing, and a second request would be wasted.
  const isComplete =
    isTrueFlag(stated?.inferredFromOwlApi) || stated?.inferredEquivalentClassesAxioms !== undefined
  const inferred =
    viewMode === "inferred" && !isComplete ? await readInferredAxioms(subject, signal) : undefined
  // Later fields win, so the reasoner's `isUnsatisfiable` replaces the stated one. Spreading
  // undefined or `{}` changes nothing.
  const details = { ...stated, ...inferred }
  return { ...details, isUnsatisfiable: isTrueFlag(details.isUnsatisfiable) }
}

async function readInferredAxioms(
  { projectId, iri: classIri, selectedReasoner }: EntitySubject,
  signal: AbortSignal,
): Promise<ClassDetails> {
  const url = `/api/ontology/${encodeURIComponent(projectId)}/reasoner/inferred-class-details`
  const query = new URLSearchParams({ classIri, reasonerType: normalizeReasonerType(selectedReasoner) })
  try {
    const answer = await apiClient.get(withDraftUser(`${url}?${query}`), undefined, {
      signal,
      timeout: isDesktopApp() ? 15_000 : 45_000,
    })
    signal.throwIfAborted()
    const inferred = unwrapInnermost<ClassDetails>(answer)
    return {
      inferredSubClassOfAxioms: inferred?.inferredSubClassOfAxioms ?? [],
      inferredEquivalentClassesAxioms: inferred?.inferredEquivalentClassesAxioms ?? [],
      inferredDisjointClassesAxioms: inferred?.inferredDisjointClassesAxioms ?? [],
      isUnsatisfiable: inferred?.isUnsatisfiable ?? false,
    }
  } catch (error) {
    // An abort must leave as an abort: without this, moving on to another class would raise a
    // warning about a reasoner that did not fail.
    signal.throwIfAborted()
    // A server without a reasoner has nothing to add.
    if (error instanceof ApiError && (error.status === 404 || error.status === 501)) return {}
    const reason = describeRequestError(error, "Reasoner timed out — showing asserted axioms only.")
    notificationService.warning("Inferred axioms unavailable", reason)
    return {}
  }
}

export async function readClassInstances(
  { projectId, iri }: EntitySubject,
  signal: AbortSignal,
): Promise<readonly ClassInstanceEntry[]> {
  // An answer in which no list is found gives an empty list, so callers need no null check.
  return listIn(await readWhenReady("classes/instances", projectId, { classIri: iri }, signal)) ?? []
}
