import { ApiError, apiClient, type QueryParameters } from "../core/apiClient.ts"
import { delay } from "../core/delay.ts"
import { isWarmingResponse, waitForOwlapiReady } from "../core/desktopFastPaths.ts"
import { isDesktopApp, optionalUserId } from "../core/hostEnvironment.ts"
import { notificationService } from "../core/notificationService.ts"
import { listIn, unwrapInnermost } from "../core/serverAnswers.ts"
import { withDraftFlag, withDraftUser } from "../editing/draftRequests.ts"
import { normalizeReasonerType } from "../editing/reasoners.ts"
import { type ClassDetails, type ClassInstanceEntry, isTrueFlag } from "./classItem.ts"
import { describeRequestError } from "./describeRequestError.ts"

/** Which class of which ontology, seen how. */
export interface ClassSubject {
  readonly projectId: string
  readonly classIri: string
  readonly viewMode: "asserted" | "inferred"
  readonly selectedReasoner: string
}

const warmUpPause = 2_000

export async function readClassAnnotations(
  { projectId, classIri }: ClassSubject,
  signal: AbortSignal,
): Promise<ClassDetails> {
  const parameters = { classIri, userId: optionalUserId() }
  return unwrapInnermost(await readWhenReady("annotations", projectId, parameters, signal)) ?? {}
}

/** The axioms of a class; in the inferred view with what the reasoner adds. */
export async function readClassDetails(subject: ClassSubject, signal: AbortSignal): Promise<ClassDetails> {
  const { projectId, classIri, viewMode } = subject
  const parameters = { classIri, userId: optionalUserId(), _: Date.now() }
  const answer = await readWhenReady("details", projectId, parameters, signal)
  const details = { isUnsatisfiable: false, ...unwrapInnermost<ClassDetails>(answer) }
  const isComplete =
    isTrueFlag(details.inferredFromOwlApi) || details.inferredEquivalentClassesAxioms !== undefined
  return viewMode === "inferred" && !isComplete
    ? { ...details, ...(await readInferredAxioms(subject, signal)) }
    : details
}

async function readInferredAxioms(
  { projectId, classIri, selectedReasoner }: ClassSubject,
  signal: AbortSignal,
): Promise<ClassDetails> {
  const url = `/api/ontology/${encodeURIComponent(projectId)}/reasoner/inferred-class-details`
  const query = new URLSearchParams({ classIri, reasonerType: normalizeReasonerType(selectedReasoner) })
  try {
    const answer = await apiClient.get(withDraftUser(`${url}?${query}`), undefined, {
      signal,
      timeout: isDesktopApp() ? 15_000 : 45_000,
    })
    const inferred = unwrapInnermost<ClassDetails>(answer)
    return {
      inferredSubClassOfAxioms: inferred?.inferredSubClassOfAxioms ?? [],
      inferredEquivalentClassesAxioms: inferred?.inferredEquivalentClassesAxioms ?? [],
      inferredDisjointClassesAxioms: inferred?.inferredDisjointClassesAxioms ?? [],
      isUnsatisfiable: isTrueFlag(inferred?.isUnsatisfiable),
    }
  } catch (error) {
    signal.throwIfAborted()
    // A server without a reasoner has nothing to add.
    if (error instanceof ApiError && (error.status === 404 || error.status === 501)) return {}
    const reason = describeRequestError(error, "Reasoner timed out — showing asserted axioms only.")
    notificationService.warning("Inferred axioms unavailable", reason)
    return {}
  }
}

export async function readClassInstances(
  { projectId, classIri }: ClassSubject,
  signal: AbortSignal,
): Promise<readonly ClassInstanceEntry[]> {
  return listIn(await readWhenReady("instances", projectId, { classIri }, signal)) ?? []
}

/** What the server has just been told needs a moment to reach its answers. */
export async function untilEditShows(projectId: string): Promise<void> {
  if (isDesktopApp()) await waitForOwlapiReady(projectId)
  else await delay(300)
}

/** Asks again for as long as the server is still reading the ontology. */
async function readWhenReady(
  part: "annotations" | "details" | "instances",
  projectId: string,
  parameters: QueryParameters,
  signal: AbortSignal,
): Promise<unknown> {
  const url = withDraftFlag(`/api/ontology/classes/${part}/${encodeURIComponent(projectId)}`)
  for (;;) {
    const answer = await apiClient.get(url, parameters, { signal })
    signal.throwIfAborted()
    if (!isWarmingResponse(answer)) return answer
    await delay(warmUpPause)
    signal.throwIfAborted()
  }
}
