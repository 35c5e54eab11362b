import type {
  Annotations,
  AxiomEntry,
  EntityName,
  EntityWord,
  IndividualItem,
  PropertyItem,
} from "../entities.ts"
import type { Done } from "./answers.ts"

/** What can be asked of a reasoner about a stated or inferred row, by the kind of statement. */
export type EntailmentType =
  | "CLASS_ASSERTION"
  | "SUBCLASS_OF"
  | "EQUIVALENT_CLASSES"
  | "DISJOINT_CLASSES"
  | `${"SUBCLASS_OF" | "EQUIVALENT"}_${"OBJECT" | "DATA"}_RESTRICTION`
  | "SUBCLASS_OF_OBJECT_CARDINALITY"
  | "INTERSECTION_SUBCLASS_OF"
  | PropertyStatement
  | "INVERSE_OBJECT_PROPERTIES"
  | "SAME_INDIVIDUAL"
  | "DIFFERENT_INDIVIDUALS"
  | "UNSATISFIABLE_CLASS"

type PropertyStatement =
  | `SUB_${PropertyWord}_OF`
  | `${PropertyWord}_DOMAIN`
  | `${PropertyWord}_RANGE`
  | `EQUIVALENT_${PluralWord}`
  | `DISJOINT_${PluralWord}`
type PropertyWord = "OBJECT_PROPERTY" | "DATA_PROPERTY"
type PluralWord = "OBJECT_PROPERTIES" | "DATA_PROPERTIES"

/** A statement whose reasons are asked for. */
export interface EntailmentRequest {
  readonly entailmentType: EntailmentType
  readonly subjectIri: string
  readonly targetIri?: string
  /** The property of a restriction, or the second class of an intersection. */
  readonly propertyIri?: string
  /** The restriction's type, for cardinalities with its number: "min:3". */
  readonly literalValue?: string
}

/** The names by which a reasoner is chosen. */
export const reasonerTypes = ["HERMIT", "ELK", "FACTPLUSPLUS", "STRUCTURAL"] as const
export type ReasonerType = (typeof reasonerTypes)[number]

export interface NamedEntity {
  readonly iri: string
  readonly label: string
}

/** One row of a hierarchy written out as a list, parents before children. */
export interface DepthRow extends NamedEntity {
  readonly depth: number
  readonly childrenCount: number
}

/** An entity with several parents stands under each, what lies below it only under the first. */
export interface InferredNode extends NamedEntity {
  readonly id: string
  readonly children: readonly InferredNode[]
  readonly hasChildren: boolean
  readonly isUnsatisfiable?: true
  /** Stated to be equivalent to an expression. */
  readonly isDefined?: true
  readonly equivalentClasses?: readonly NamedEntity[]
}

export interface InferredAxiom {
  readonly axiomType: string
  readonly text: string
  readonly subjectIri: string
  readonly predicateIri: string
  readonly objectIri: string
}

export interface InferredAxioms {
  /** The first thousand. */
  readonly axioms: readonly InferredAxiom[]
  readonly totalInferredAxioms: number
}

/** Long work goes on as a job that is asked for by its id. */
export interface JobStarted {
  readonly async: true
  readonly jobId: string
  readonly taskId: string
}

/** When the job has ended well, the fields of the direct answer stand beside these. */
export interface ReasoningJobState {
  readonly jobId: string
  readonly projectId: string
  readonly jobType: string
  readonly status: "QUEUED" | "PROCESSING" | "COMPLETED" | "FAILED"
  /** 1 is the next one. */
  readonly queuePosition: number
  readonly estimatedWaitTimeMs: number
  readonly executionTimeMs?: number
  readonly error?: string
}

/** Names what was left out when the answer may be incomplete. */
interface Downgradable {
  readonly downgradedWarning?: string
}

interface ReasoningStatistics {
  readonly classHierarchyNodes: number
  readonly objectPropertyNodes: number
  readonly dataPropertyNodes: number
  readonly individuals: number
  readonly satisfiableClasses: number
  readonly unsatisfiableClasses: number
  readonly isConsistent: boolean
}

export interface Classification extends Downgradable {
  readonly success: true
  readonly reasonerType: ReasonerType
  readonly durationMs: number
  readonly classHierarchy: readonly DepthRow[]
  readonly objectPropertyHierarchy: readonly DepthRow[]
  readonly dataPropertyHierarchy: readonly DepthRow[]
  readonly equivalentClasses: readonly (readonly NamedEntity[])[]
  readonly unsatisfiableClasses: readonly NamedEntity[]
  readonly totalClasses: number
  readonly stats: ReasoningStatistics
  readonly message: string
}

export interface InconsistentClassification {
  readonly success: true
  readonly inconsistent: true
  readonly issues: readonly string[]
  readonly message: string
}

/** What follows, as far as the page shows it at once. The optional parts can be asked for instead, when somebody looks. */
export interface ReasoningSnapshot extends Downgradable {
  readonly success: true
  readonly consistent: boolean
  readonly inconsistency?: { readonly message: string; readonly issues: readonly string[] }
  readonly reasonerType: ReasonerType
  readonly durationMs: number
  readonly classHierarchyFlat?: readonly DepthRow[]
  readonly objectPropertyHierarchyFlat?: readonly DepthRow[]
  readonly dataPropertyHierarchyFlat?: readonly DepthRow[]
  readonly classTree: readonly InferredNode[]
  readonly objectPropertyTree: readonly InferredNode[]
  readonly dataPropertyTree: readonly InferredNode[]
  readonly equivalentClasses: readonly (readonly NamedEntity[])[]
  readonly unsatisfiableClasses: readonly NamedEntity[]
  readonly unsatisfiableKnown: boolean
  readonly totalClasses: number
  readonly stats: ReasoningStatistics
  readonly classChildren?: Readonly<Record<string, readonly string[]>>
  readonly classNodes?: Readonly<
    Record<string, Pick<InferredNode, "label" | "isUnsatisfiable" | "equivalentClasses">>
  >
  readonly inferredAxioms?: InferredAxioms
}

export interface Consistency extends Downgradable {
  readonly consistent: boolean
  readonly isConsistent: boolean
  readonly reasonerType: ReasonerType
  readonly durationMs: number
  readonly issues: readonly string[]
}

/** An individual is used with a property whose domain or range excludes what the individual is. */
export interface PropertyViolation {
  readonly property: string
  readonly propertyIri: string
  readonly individual: string
  readonly constraintKind: "domain" | "range"
  readonly requiredClass: string
  readonly conflictingClass: string
}

/** An individual belongs to classes that exclude each other. */
export interface IndividualViolation {
  readonly individual: string
  readonly individualIri: string
  readonly disjointClasses: readonly string[]
  /** `via` is the class that it was stated to belong to. */
  readonly typeDerivations: readonly { readonly class: string; readonly via?: string }[]
}

export interface InconsistencyCause {
  readonly title: string
  readonly type: string
  readonly severity: string
  readonly description: string
  readonly classes?: readonly (NamedEntity & { readonly reason: string })[]
  readonly violations?: readonly (PropertyViolation | IndividualViolation)[]
  readonly axioms: readonly string[]
  /** What the axioms name. */
  readonly entities: JustificationAxiom["entities"]
  readonly tips: readonly string[]
}

export interface InconsistencyReport extends Downgradable {
  readonly isConsistent: boolean
  readonly message: string
  readonly totalIssues: number
  readonly causes: readonly InconsistencyCause[]
}

export interface JustificationAxiom {
  /** Manchester syntax with labels. */
  readonly text: string
  readonly entities: readonly (NamedEntity & { readonly kind: EntityWord })[]
  readonly membershipNote?: string
  readonly role?: "CONFLICT"
}

export interface ExplainedEntailment {
  readonly justifications: readonly {
    readonly label: string
    readonly axioms: readonly JustificationAxiom[]
  }[]
  readonly warnings: readonly string[]
}

export const dlQueryTypes = [
  "directSuperclasses",
  "superclasses",
  "equivalentClasses",
  "directSubclasses",
  "subclasses",
  "instances",
  "directInstances",
] as const
export type DlQueryType = (typeof dlQueryTypes)[number]

export interface DlQueryResult extends Downgradable {
  readonly success: boolean
  readonly query: string
  readonly queryType: readonly DlQueryType[]
  readonly results: Readonly<
    Partial<Record<DlQueryType, readonly (NamedEntity & { readonly type: "class" | "individual" })[]>>
  >
  readonly executionTime: number
  readonly error?: string
}

interface Asked {
  reasonerType?: ReasonerType | undefined
}

export interface HierarchyAnswer extends Downgradable {
  readonly success: boolean
  readonly hierarchy: readonly InferredNode[]
  readonly inconsistent?: true
  readonly message?: string
  readonly error?: string
  /** The reasoner could not cope with the ontology; the structural one can. */
  readonly tooLargeForReasoner?: boolean
  readonly timeout?: boolean
}

/** Classes directly below another one. */
export type InferredChild = Omit<InferredNode, "id" | "children">

/** A row of the class editor that nobody has stated. */
export type InferredClassAxiom = AxiomEntry & { readonly isInferred: true }

export type PropertyNode = PropertyItem & { readonly children: readonly PropertyNode[] }

export interface InferredClassDetails {
  readonly inferredSubClassOfAxioms: readonly InferredClassAxiom[]
  readonly inferredEquivalentClassesAxioms: readonly InferredClassAxiom[]
  readonly inferredDisjointClassesAxioms: readonly InferredClassAxiom[]
  readonly isUnsatisfiable: boolean
}

interface InferredPropertyDetails {
  readonly inferredEquivalentPropertiesAxioms: readonly string[]
  readonly inferredSubPropertyOfAxioms: readonly string[]
}

/** What can be asked of the reasoners. The routing proxy knows some of it by the word "plugin-service". */
export interface ReasoningRoutes {
  "GET /api/ontology/{pid}/reasoner/snapshot": {
    query: Asked
    answer: ReasoningSnapshot | JobStarted
  }
  "POST /plugin-service/api/reasoner/{pid}/classify": {
    body: Asked
    answer: Classification | InconsistentClassification | JobStarted
  }
  "GET /plugin-service/api/reasoner/{pid}/inferred-axioms": {
    query: Asked
    answer: InferredAxioms | JobStarted
  }
  "POST /plugin-service/api/reasoner/{pid}/consistency": { body: Asked; answer: Consistency | JobStarted }
  "POST /plugin-service/api/reasoner/{pid}/explain-inconsistency": {
    body: Asked
    answer: InconsistencyReport | JobStarted
  }
  "POST /plugin-service/api/reasoner/{pid}/explain-entailment": {
    body: EntailmentRequest & { mode: "regular" | "laconic"; maxJustifications: number }
    answer: ExplainedEntailment
  }
  "GET /api/ontology/{pid}/reasoner/inferred-class-hierarchy": {
    query: Asked
    answer: HierarchyAnswer | JobStarted
  }
  "GET /api/ontology/{pid}/reasoner/inferred-object-property-hierarchy": {
    query: Asked
    answer: HierarchyAnswer | JobStarted
  }
  "GET /api/ontology/{pid}/reasoner/inferred-data-property-hierarchy": {
    query: Asked
    answer: HierarchyAnswer | JobStarted
  }
  "GET /api/ontology/{pid}/reasoner/inferred-subclasses": {
    query: Asked & { classIri: string; direct?: boolean }
    answer: { inferredSubClasses: readonly InferredChild[] }
  }
  "GET /api/ontology/{pid}/reasoner/inferred-annotation-property-hierarchy": {
    query: Asked
    answer: { hierarchy: readonly PropertyNode[] }
  }
  "GET /api/ontology/{pid}/reasoner/inferred-datatypes": {
    query: Asked
    answer: { datatypes: readonly (EntityName & Pick<Annotations, "annotations">)[] }
  }
  "GET /api/ontology/{pid}/reasoner/inferred-individuals": {
    query: Asked
    answer: { individuals: readonly (IndividualItem & { readonly inferredTypes: readonly NamedEntity[] })[] }
  }
  "GET /api/ontology/{pid}/reasoner/inferred-class-details": {
    query: Asked & { classIri: string }
    answer: InferredClassDetails
  }
  "GET /api/ontology/{pid}/reasoner/inferred-property-details": {
    query: Asked & { propertyIri: string }
    answer: InferredPropertyDetails
  }
  "GET /api/ontology/{pid}/reasoner/inferred-individual-types": {
    query: Asked & { individualIri: string }
    answer: { inferredTypes: readonly NamedEntity[] }
  }
  "POST /api/ontology/{pid}/reasoner/stop": { answer: Done }
  "POST /plugin-service/api/reasoner/{pid}/stop": { answer: Done }
  "POST /plugin-service/api/reasoner/clear-cache/{pid}": { answer: Done }
  "POST /api/ontology/{pid}/dl-query": {
    body: { expression: string; queryTypes: readonly DlQueryType[] }
    answer: DlQueryResult | JobStarted
  }
  "GET /api/dl-query/jobs/{jobId}": { answer: ReasoningJobState & Partial<DlQueryResult> }
  "DELETE /api/dl-query/jobs/{jobId}": { answer: { cancelled: boolean } }
  "GET /api/ontology/{pid}/reasoner/jobs/{jobId}": { answer: ReasoningJobState }
  "DELETE /api/ontology/{pid}/reasoner/jobs/{jobId}": { answer: { cancelled: boolean } }
  "GET /plugin-service/api/reasoner/{pid}/classify/status/{jobId}": { answer: ReasoningJobState }
}
