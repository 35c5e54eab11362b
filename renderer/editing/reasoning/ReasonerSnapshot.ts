/*
 * Turns one reasoning result into the shapes that the editor's views show: a classification, a
 * consistency verdict, trees, children and inferred axioms. The functions are pure and read the
 * same snapshot, so views fed from one snapshot agree with each other. They also take null or
 * undefined, for which most lists come out empty. `snapshotInferredChildren` differs: it answers
 * null when it knows nothing of a class, which is not the same as a class without children.
 */
import type {
  Classification,
  InferredAxiom,
  InferredChild,
  InferredNode,
  NamedEntity,
  ReasoningSnapshot,
} from "../../../protocol/routes/reasoning.ts"
import { owlNothing } from "../../ontology/classItem.ts"

/** The server's complete reasoning result, and what each of the editor's views takes from it. */

/** What is known of the server's result; one that failed has only a reason. */
export interface ReasonerSnapshot extends Partial<Omit<ReasoningSnapshot, "success">> {
  readonly success?: boolean
  readonly error?: string
  readonly message?: string
  readonly propertyReasonerType?: string | undefined
}

/** What the editor screen shows of a classification. */
export interface ClassificationResult extends Partial<Omit<Classification, "success">> {
  /**
   * Stays true for an inconsistent ontology, since the reasoner did reach a verdict;
   * `inconsistent` tells the two apart.
   */
  readonly success: boolean
  readonly inconsistent?: boolean
  readonly issues?: readonly string[]
  readonly propertyReasonerType?: string | undefined
}

export interface ConsistencyResult {
  readonly consistent: boolean
  readonly reasonerType?: string
  readonly durationMs?: number
  readonly projectId: string
  readonly unsatisfiableClasses?: readonly NamedEntity[]
  readonly issues?: readonly string[]
  readonly message?: string
  readonly downgradedWarning?: string
  /** Only in the answers of the direct requests. */
  readonly isConsistent?: boolean
  readonly stale?: boolean
}

type MaybeSnapshot = ReasonerSnapshot | null | undefined

/**
 * An empty message counts as missing and gets the general text as well.
 */
export function inconsistencyMessage(
  snapshot: { readonly inconsistency?: { readonly message?: string } } | null | undefined,
): string {
  return (
    snapshot?.inconsistency?.message ||
    "The ontology is inconsistent — reasoning cannot proceed. Use 'Explain inconsistency' to find the conflicting axioms."
  )
}

export function snapshotToClassification(snapshot: MaybeSnapshot): ClassificationResult {
  if (snapshot?.consistent === false) {
    // The inconsistency's own fields are spread first, so that the fixed ones below win over any
    // of the same name.
    return {
      ...snapshot.inconsistency,
      success: true,
      inconsistent: true,
      issues: snapshot.inconsistency?.issues ?? [],
      message: inconsistencyMessage(snapshot),
      reasonerType: snapshot.reasonerType,
    }
  }
  return {
    success: true,
    reasonerType: snapshot?.reasonerType,
    propertyReasonerType: snapshot?.propertyReasonerType,
    durationMs: snapshot?.durationMs,
    message: "Classification completed successfully",
    classHierarchy: snapshot?.classHierarchyFlat ?? [],
    equivalentClasses: snapshot?.equivalentClasses ?? [],
    unsatisfiableClasses: snapshot?.unsatisfiableClasses ?? [],
    objectPropertyHierarchy: snapshot?.objectPropertyHierarchyFlat ?? [],
    dataPropertyHierarchy: snapshot?.dataPropertyHierarchyFlat ?? [],
    totalClasses: snapshot?.totalClasses,
    stats: snapshot?.stats,
    ...(snapshot?.downgradedWarning ? { downgradedWarning: snapshot.downgradedWarning } : {}),
  }
}

/**
 * The verdict decides which fields exist. A consistent result carries at most the warning, while
 * an inconsistent one carries classes, issues and a message; spreading an empty or undefined
 * warning adds no field.
 */
export function snapshotToConsistency(snapshot: MaybeSnapshot, projectId: string): ConsistencyResult {
  // Only an explicit false counts as inconsistent; a missing verdict does not.
  const consistent = snapshot?.consistent !== false
  return {
    consistent,
    reasonerType: snapshot?.reasonerType,
    durationMs: snapshot?.durationMs,
    projectId,
    ...(consistent
      ? snapshot?.downgradedWarning && { downgradedWarning: snapshot.downgradedWarning }
      : {
          unsatisfiableClasses: snapshot?.unsatisfiableClasses ?? [],
          issues: snapshot?.inconsistency?.issues ?? [],
          message: inconsistencyMessage(snapshot),
        }),
  }
}

/** The verdict of a reasoner that has left something out: "consistent" would claim too much. */
export function unsureVerdict(warning: string): string {
  // Lowers the first letter so that the warning continues the sentence: `Some axioms were
  // skipped.` ends up as `No contradiction found, but some axioms were skipped.`
  return `No contradiction found, but ${warning.charAt(0).toLowerCase()}${warning.slice(1)}`
}

/** The classes right below a class; null when the snapshot does not know it. */
export function snapshotInferredChildren(snapshot: MaybeSnapshot, classIri: string): InferredChild[] | null {
  const { classChildren, classNodes, unsatisfiableClasses = [] } = snapshot ?? {}
  // Both maps are needed, one for the order of the children and one for their labels.
  if (!classChildren || !classNodes) return null
  // The classes below `owl:Nothing` are the unsatisfiable ones, which have a list of their own.
  // This has to come before the lookup below, which would give null if the maps do not mention it.
  if (classIri === owlNothing) {
    return unsatisfiableClasses
      .filter(({ iri }) => iri)
      .map(({ iri, label }) => ({ iri, label: label || iri, hasChildren: false, isUnsatisfiable: true }))
  }
  // Being in either map makes a class known, so a leaf without an entry in `classChildren` gives
  // an empty list. `Object.hasOwn` keeps inherited names such as `constructor` from passing for
  // classes.
  if (!Object.hasOwn(classChildren, classIri) && !Object.hasOwn(classNodes, classIri)) return null
  return (classChildren[classIri] ?? []).map(iri => {
    // A child without a node of its own is still listed, under its IRI.
    const { label, isUnsatisfiable, equivalentClasses } = classNodes[iri] ?? {}
    return {
      iri,
      label: label || iri,
      hasChildren: (classChildren[iri]?.length ?? 0) > 0,
      ...(isUnsatisfiable ? { isUnsatisfiable } : {}),
      ...(equivalentClasses ? { equivalentClasses } : {}),
    }
  })
}

/**
 * An empty tree may also mean that there is no snapshot yet, so callers that need the difference
 * have to look at the snapshot itself.
 */
export function classTreeOf(snapshot: MaybeSnapshot): readonly InferredNode[] {
  return snapshot?.classTree ?? []
}

export function objectPropertyTreeOf(snapshot: MaybeSnapshot): readonly InferredNode[] {
  return snapshot?.objectPropertyTree ?? []
}

export function dataPropertyTreeOf(snapshot: MaybeSnapshot): readonly InferredNode[] {
  return snapshot?.dataPropertyTree ?? []
}

export function inferredAxiomsOf(snapshot: MaybeSnapshot): readonly InferredAxiom[] {
  return snapshot?.inferredAxioms?.axioms ?? []
}

/** The server lists only the first axioms of many. */
export function inferredAxiomCount(snapshot: MaybeSnapshot): number {
  // With 500 axioms listed and a total of 12,000 this gives 12,000; the length of the list serves
  // only when no total was sent.
  return snapshot?.inferredAxioms?.totalInferredAxioms ?? inferredAxiomsOf(snapshot).length
}
