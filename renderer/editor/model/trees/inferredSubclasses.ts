/*
 * Gets the direct inferred subclasses of one class, from a cached reasoner snapshot if that can
 * tell, else from the server. Both answers pass through the same filter and mapping, so callers
 * receive the same kind of tree items either way.
 */
import { apiClient } from "../../../core/apiClient.ts"
import { shortIriName } from "../../../core/iriNames.ts"
import { listIn } from "../../../core/serverAnswers.ts"
import { snapshotInferredChildren } from "../../../editing/reasoning/ReasonerSnapshot.ts"
import {
  cachedReasonerSnapshot,
  reasonerSnapshotScope,
} from "../../../editing/reasoning/reasonerSnapshots.ts"
import { normalizeReasonerType } from "../../../editing/reasoning/reasoners.ts"
import { type ClassItem, owlNothing } from "../../../ontology/classItem.ts"
import type { ScreenRequest } from "../requests.ts"
import type { EditorScreenModel } from "../types.ts"

/** The classes that the selected reasoner finds directly below a class; null when it cannot be asked. */
export async function fetchInferredSubclasses(
  request: ScreenRequest,
  { selectedReasoner }: EditorScreenModel,
  classIri: string,
): Promise<readonly ClassItem[] | null> {
  const isNothing = classIri === owlNothing
  const snapshot = cachedReasonerSnapshot(reasonerSnapshotScope(request.copy, selectedReasoner))
  try {
    // `??` lets an empty answer of the snapshot stand; the server is asked only when it gives null
    // or undefined.
    const answer =
      snapshotInferredChildren(snapshot, classIri) ??
      (await request.answer(
        apiClient.request("GET /api/ontology/{pid}/reasoner/inferred-subclasses", {
          copy: request.copy,
          query: {
            classIri,
            direct: true,
            reasonerType: normalizeReasonerType(selectedReasoner),
          },
          signal: request.signal,
        }),
      ))
    // Entries without an IRI are dropped. owl:Nothing is a subclass of every class, so it is left
    // out unless it is itself the class asked about.
    return (listIn(answer, "inferredSubClasses") ?? [])
      .filter(({ iri }) => iri && (isNothing || iri !== owlNothing))
      .map(({ iri, label, isUnsatisfiable, ...rest }) => ({
        ...rest,
        id: iri,
        label: label || shortIriName(iri),
        // Whatever stands below owl:Nothing can have no instance.
        isUnsatisfiable: isNothing || isUnsatisfiable === true,
      }))
  } catch (error) {
    console.error("[Dashboard] Failed to load inferred subclasses:", error)
    // Null marks a failure, whereas an empty list means that no subclasses were found.
    return null
  }
}
