/** The server's complete reasoning result, and what each of the editor's views takes from it. */

const owlNothing = "http://www.w3.org/2002/07/owl#Nothing"

export interface NamedEntity {
  readonly iri: string
  readonly label?: string
}

/** One row of a hierarchy written out as a list, parents before children. */
export interface HierarchyRow extends NamedEntity {
  readonly depth: number
  readonly childrenCount: number
}

export interface InferredTreeNode extends NamedEntity {
  readonly id: string
  readonly children?: readonly InferredTreeNode[]
  readonly hasChildren?: boolean
  readonly isUnsatisfiable?: boolean
  readonly equivalentClasses?: readonly Required<NamedEntity>[]
}

export interface InferredAxiom {
  readonly axiomType: string
  readonly text: string
  readonly subjectIri?: string
  readonly predicateIri?: string
  readonly objectIri?: string
  readonly objectLiteral?: string
}

interface Inconsistency {
  readonly message?: string
  readonly issues?: readonly string[]
}

interface Hierarchies {
  readonly equivalentClasses?: readonly (readonly NamedEntity[])[]
  readonly unsatisfiableClasses?: readonly NamedEntity[]
  readonly totalClasses?: number
  readonly stats?: object
  readonly downgradedWarning?: string
  readonly durationMs?: number
  readonly reasonerType?: string
  readonly propertyReasonerType?: string
}

export interface ReasonerSnapshot extends Hierarchies {
  readonly success?: boolean
  readonly error?: string
  readonly message?: string
  readonly consistent?: boolean
  readonly inconsistency?: Inconsistency
  /** False when the list of unsatisfiable classes may be incomplete. */
  readonly unsatisfiableKnown?: boolean
  readonly classHierarchyFlat?: readonly HierarchyRow[]
  readonly objectPropertyHierarchyFlat?: readonly HierarchyRow[]
  readonly dataPropertyHierarchyFlat?: readonly HierarchyRow[]
  readonly classTree?: readonly InferredTreeNode[]
  readonly objectPropertyTree?: readonly InferredTreeNode[]
  readonly dataPropertyTree?: readonly InferredTreeNode[]
  readonly classChildren?: Readonly<Record<string, readonly string[]>>
  readonly classNodes?: Readonly<
    Record<string, Pick<InferredTreeNode, "label" | "isUnsatisfiable" | "equivalentClasses">>
  >
  readonly inferredAxioms?: {
    readonly axioms?: readonly InferredAxiom[]
    readonly totalInferredAxioms?: number
  }
}

/** What the editor screen shows of a classification. */
export interface ClassificationResult extends Hierarchies {
  readonly success: boolean
  readonly inconsistent?: boolean
  readonly issues?: readonly string[]
  readonly message?: string
  readonly classHierarchy?: readonly HierarchyRow[]
  readonly objectPropertyHierarchy?: readonly HierarchyRow[]
  readonly dataPropertyHierarchy?: readonly HierarchyRow[]
  /** Only in the answers of the direct requests. */
  readonly classHierarchyTree?: readonly InferredTreeNode[]
}

export interface ConsistencyResult {
  readonly consistent: boolean
  readonly reasonerType?: string
  readonly durationMs?: number
  readonly projectId: string
  readonly unsatisfiableClasses?: readonly NamedEntity[]
  readonly issues?: readonly string[]
  readonly message?: string
  /** Only in the answers of the direct requests. */
  readonly isConsistent?: boolean
  readonly stale?: boolean
}

type MaybeSnapshot = ReasonerSnapshot | null | undefined

export function inconsistencyMessage(snapshot: MaybeSnapshot): string {
  return (
    snapshot?.inconsistency?.message ||
    "The ontology is inconsistent — reasoning cannot proceed. Use 'Explain inconsistency' to find the conflicting axioms."
  )
}

export function snapshotToClassification(snapshot: MaybeSnapshot): ClassificationResult {
  if (snapshot?.consistent === false) {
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

export function snapshotToConsistency(snapshot: MaybeSnapshot, projectId: string): ConsistencyResult {
  const consistent = snapshot?.consistent !== false
  return {
    consistent,
    reasonerType: snapshot?.reasonerType,
    durationMs: snapshot?.durationMs,
    projectId,
    ...(consistent
      ? {}
      : {
          unsatisfiableClasses: snapshot?.unsatisfiableClasses ?? [],
          issues: snapshot?.inconsistency?.issues ?? [],
          message: inconsistencyMessage(snapshot),
        }),
  }
}

export interface InferredChild extends NamedEntity {
  readonly label: string
  readonly hasChildren: boolean
  readonly isUnsatisfiable?: true
  readonly equivalentClasses?: readonly NamedEntity[]
}

/** The classes right below a class; null when the snapshot does not know it. */
export function snapshotInferredChildren(snapshot: MaybeSnapshot, classIri: string): InferredChild[] | null {
  const { classChildren, classNodes, unsatisfiableClasses = [] } = snapshot ?? {}
  if (!classChildren || !classNodes) return null
  if (classIri === owlNothing) {
    return unsatisfiableClasses
      .filter(({ iri }) => iri)
      .map(({ iri, label }) => ({ iri, label: label || iri, hasChildren: false, isUnsatisfiable: true }))
  }
  if (!Object.hasOwn(classChildren, classIri) && !Object.hasOwn(classNodes, classIri)) return null
  return (classChildren[classIri] ?? []).map(iri => {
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

export function classTreeOf(snapshot: MaybeSnapshot): readonly InferredTreeNode[] {
  return snapshot?.classTree ?? []
}

export function objectPropertyTreeOf(snapshot: MaybeSnapshot): readonly InferredTreeNode[] {
  return snapshot?.objectPropertyTree ?? []
}

export function dataPropertyTreeOf(snapshot: MaybeSnapshot): readonly InferredTreeNode[] {
  return snapshot?.dataPropertyTree ?? []
}

export function inferredAxiomsOf(snapshot: MaybeSnapshot): readonly InferredAxiom[] {
  return snapshot?.inferredAxioms?.axioms ?? []
}

/** The server lists only the first axioms of many. */
export function inferredAxiomCount(snapshot: MaybeSnapshot): number {
  return snapshot?.inferredAxioms?.totalInferredAxioms ?? inferredAxiomsOf(snapshot).length
}
