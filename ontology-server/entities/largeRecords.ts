/*
 * Makes the records whose size grows with the number of classes, either at once or in a worker
 * thread. Small ontologies call the record function directly and get an object. For large ones the
 * ontologies and conclusions are packed and sent to the thread, and the pieces it answers with are
 * wrapped as JSON text. Callers have to handle both forms of result.
 */
import type {
  Classification,
  HierarchyAnswer,
  InconsistentClassification,
  InferredAxioms,
  ReasonerType,
} from "../../protocol/routes/reasoning.ts"
import { JsonText } from "../JsonText.ts"
import type { Iri } from "../owl/axioms.ts"
import type { PackedOntology } from "../owl/Ontology.ts"
import { packConclusions } from "../reasoning/packConclusions.ts"
import type { Reasoned } from "../reasoning/ReasonedOntology.ts"
import type { PackedConclusions } from "../reasoning/ReasoningEngine.ts"
import { startThread } from "../startThread.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"
import { classificationRecord, hierarchyRecord, inferredAxioms } from "./reasoningRecords.ts"

/**
 * The keys double as the names of tasks, and tie each name to the type of its result.
 */
interface LargeRecords {
  readonly classification: Classification | InconsistentClassification
  readonly classHierarchy: HierarchyAnswer
  readonly inferredAxioms: InferredAxioms
}

/** The records that hold every class of an ontology. */
export const largeRecords: {
  readonly [Name in keyof LargeRecords]: (
    open: NamedOntology,
    reasonerType: ReasonerType,
    reasoned: Reasoned,
  ) => Promise<LargeRecords[Name]>
} = {
  classification: classificationRecord,
  // The function takes one argument more than the others, so it is fixed here to give all entries
  // the same signature.
  classHierarchy: (...about) => hierarchyRecord(...about, "classes"),
  inferredAxioms,
}

/** What the thread is given. */
export interface RecordTask extends Omit<Reasoned, "conclusions"> {
  readonly record: keyof LargeRecords
  readonly reasonerType: ReasonerType
  /**
   * Replaces the unpacked conclusions, whose methods would not survive being copied to a thread.
   */
  readonly conclusions: PackedConclusions
  /** The ontology itself, then its imports. */
  readonly ontologies: readonly { readonly iri: Iri; readonly packed: PackedOntology }[]
}

/** Fewer classes are described before a thread could begin. */
const mostAtOnce = 5000

/** Makes such a record; that of a large ontology in a thread of its own, because nobody else would be answered meanwhile. */
export async function largeRecord<Name extends keyof LargeRecords>(
  record: Name,
  open: NamedOntology,
  reasonerType: ReasonerType,
  reasoned: Reasoned,
  signal: AbortSignal,
): Promise<LargeRecords[Name] | JsonText<LargeRecords[Name]>> {
  // The signal is not looked at on this path. With exactly 5000 classes the record is still made
  // here.
  if (reasoned.conclusions.classes.size <= mostAtOnce)
    return largeRecords[record](open, reasonerType, reasoned)
  // Has to come before the listener is added, since a signal that has already aborted does not
  // fire again. Nothing is awaited in between, so no abort can slip through. It also spares the
  // packing.
  signal.throwIfAborted()
  // The spread comes first so that the packed conclusions overwrite the original ones. The order
  // of the ontologies counts: the open one leads, its imports follow.
  const workerData: RecordTask = {
    ...reasoned,
    record,
    reasonerType,
    conclusions: packConclusions(reasoned.conclusions),
    ontologies: [{ iri: "", ontology: open.ontology }, ...open.imports].map(({ iri, ontology }) => ({
      iri,
      packed: ontology.pack(false),
    })),
  }
  const thread = startThread(new URL("./recordThread.ts", import.meta.url), { workerData })
  // Declared outside the promise so that the finally block can remove the very function that was
  // added.
  let cancel = () => {}
  try {
    // The first of three events decides: an answer, an error in the thread or an abort. Later ones
    // have no effect on a settled promise.
    const pieces = await new Promise<Uint8Array[]>((resolve, reject) => {
      cancel = () => reject(signal.reason)
      signal.addEventListener("abort", cancel)
      thread.once("message", resolve)
      thread.once("error", reject)
    })
    return new JsonText(pieces)
  } finally {
    signal.removeEventListener("abort", cancel)
    // Reached after success, failure and abort alike. After an abort this is what stops the work.
    await thread.terminate()
  }
}
