/*
 * Brings a reasoner's findings into one shape, `Classified`, from either of two sources.
 * `classify` prefers a snapshot, which can supply the trees and the inferred axioms together.
 * Without one it asks the server to classify and builds the trees from the lists in the answer;
 * the axioms then have to be fetched with `findInferredAxioms`. Each answer from the server passes
 * through `resolveReasoningAnswer`, under the request's own signal.
 */
import type { InferredAxiom } from "../../../../protocol/routes/reasoning.ts"
import { apiClient, requestAddress } from "../../../core/apiClient.ts"
import {
  type ClassificationResult,
  classTreeOf,
  dataPropertyTreeOf,
  inferredAxiomCount,
  inferredAxiomsOf,
  objectPropertyTreeOf,
  snapshotToClassification,
} from "../../../editing/reasoning/ReasonerSnapshot.ts"
import { normalizeReasonerType } from "../../../editing/reasoning/reasoners.ts"
import {
  dlQueryJobUrl,
  reasoningMaxWaitMs,
  resolveReasoningAnswer,
} from "../../../editing/reasoning/reasoningJobs.ts"
import { addNothingBranch, depthListToTree } from "../../../ontology/inferredTree.ts"
import { topDataProperty, topObjectProperty } from "../../../ontology/propertyItem.ts"
import type { ScreenRequest } from "../requests.ts"
import type { InferredTrees } from "./inferredTrees.ts"
import { currentReasonerSnapshot } from "./reasoningWork.ts"

/** What a reasoner has found out about a whole ontology. */
export interface Classified {
  readonly result: ClassificationResult
  readonly trees: InferredTrees
  /** Undefined where they have to be asked for. */
  readonly axioms?: InferredAxioms
}

export interface InferredAxioms {
  readonly inferredAxioms: readonly InferredAxiom[]
  /** The list may hold only the first of them. */
  readonly inferredAxiomsTotal: number
}

/** Has a reasoner think about the ontology, or takes what it has found out already. */
export async function classify(request: ScreenRequest, reasoner: string): Promise<Classified> {
  const snapshot = await currentReasonerSnapshot(request, reasoner)
  // A snapshot without axioms leaves `axioms` out instead of giving an empty list, so that the
  // caller can tell "ask for them" from "there are none".
  if (snapshot) {
    return {
      result: snapshotToClassification(snapshot),
      trees: {
        Classes: classTreeOf(snapshot),
        ObjectProperties: objectPropertyTreeOf(snapshot),
        DataProperties: dataPropertyTreeOf(snapshot),
      },
      ...(snapshot.inferredAxioms && {
        axioms: {
          inferredAxioms: inferredAxiomsOf(snapshot),
          inferredAxiomsTotal: inferredAxiomCount(snapshot),
        },
      }),
    }
  }
  const result = await classifyOntology(request, reasoner)
  const { classHierarchy, unsatisfiableClasses, objectPropertyHierarchy, dataPropertyHierarchy } = result
  // Each property tree is given OWL's top property as its root. The class list is passed without
  // one, and gets a branch for the unsatisfiable classes instead.
  const objectRoot = { id: topObjectProperty, label: "owl:topObjectProperty" }
  const dataRoot = { id: topDataProperty, label: "owl:topDataProperty" }
  return {
    result,
    trees: {
      Classes: addNothingBranch(depthListToTree(classHierarchy), unsatisfiableClasses),
      ObjectProperties: depthListToTree(objectPropertyHierarchy, objectRoot),
      DataProperties: depthListToTree(dataPropertyHierarchy, dataRoot),
    },
  }
}

/**
 * Returns a usable result or throws; a failure reported inside an answer becomes an error here, so
 * `classify` need not look for one.
 */
async function classifyOntology(
  { copy, signal }: ScreenRequest,
  reasoner: string,
): Promise<ClassificationResult> {
  const answer = await apiClient.request("POST /plugin-service/api/reasoner/{pid}/classify", {
    copy,
    body: { reasonerType: normalizeReasonerType(reasoner) },
    signal,
  })
  const found: ClassificationResult & { readonly error?: string } = await resolveReasoningAnswer(
    copy,
    answer,
    {
      signal,
      maxWaitMs: reasoningMaxWaitMs,
      // Classification has its own address for the status of a job, while cancelling goes through
      // the address it shares with DL queries.
      jobUrl: jobId =>
        requestAddress("GET /plugin-service/api/reasoner/{pid}/classify/status/{jobId}", {
          copy,
          params: { jobId },
        }),
      cancelUrl: dlQueryJobUrl,
    },
  )
  // Compared with `false` on purpose: an answer that lacks `success` counts as a result. The
  // error's text is preferred to the message.
  if (found.error || found.success === false) {
    throw new Error(found.error || found.message || "The reasoner gave no result.")
  }
  return found
}

/** The statements that follow and that nobody has made. */
export async function findInferredAxioms(
  { copy, signal }: ScreenRequest,
  reasoner: string,
): Promise<InferredAxioms> {
  const answer = await apiClient.request("GET /plugin-service/api/reasoner/{pid}/inferred-axioms", {
    copy,
    query: { reasonerType: normalizeReasonerType(reasoner) },
    signal,
  })
  // The total falls back to the length of the list: three axioms without a total give 3, while
  // three with a total of 900 keep 900. `axioms` has to come first, because the second default
  // reads it.
  const { axioms = [], totalInferredAxioms = axioms.length } = await resolveReasoningAnswer(copy, answer, {
    signal,
  })
  return { inferredAxioms: axioms, inferredAxiomsTotal: totalInferredAxioms }
}
