import type { ClassExpression, Iri, Literal, OwlAxiom } from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"
import type { Individuals, PackedIndividuals } from "./Individuals.ts"
import type { Possibilities } from "./Possibilities.ts"
import type { Side } from "./rules/Concepts.ts"
import type { PackedTaxonomy, Taxonomy } from "./Taxonomy.ts"

/** What follows from an ontology with its imports. */
export interface Conclusions {
  /** When it is false everything follows, and the rest is empty. */
  readonly isConsistent: boolean
  readonly classes: Taxonomy
  readonly objectProperties: Taxonomy
  readonly dataProperties: Taxonomy
  readonly individuals: Individuals
  /**
   * Stated axioms that the engine cannot take in, or only in part; the first thousand of them. The conclusions are complete when
   * there are none, and true in any case.
   */
  readonly outside: readonly OwlAxiom[]
  /** Stated axioms that no engine takes in, as if nobody had stated them; the first thousand. */
  readonly ignored: readonly OwlAxiom[]
}

/** What follows from an ontology, in shared memory. */
export interface PackedConclusions {
  readonly isConsistent: boolean
  readonly classes: PackedTaxonomy
  readonly objectProperties: PackedTaxonomy
  readonly dataProperties: PackedTaxonomy
  readonly individuals: PackedIndividuals
  readonly outside: readonly OwlAxiom[]
  readonly ignored: readonly OwlAxiom[]
}

export interface QueryAnswer {
  /** Groups of `classes`. The expression can have no members when `equivalent` is BOTTOM. */
  readonly equivalent?: number
  readonly directSuperclasses: Int32Array
  readonly directSubclasses: Int32Array
  /** Numbers of `individuals`: all that belong to it, and those that belong to none of its subclasses. */
  readonly instances: Int32Array
  readonly directInstances: Int32Array
  /** False when a part of the expression lies outside the engine's fragment, so that something may be missing. */
  readonly isComplete: boolean
}

/** What an individual is related to, stated or not. */
export interface Relations {
  readonly toIndividuals: readonly { readonly property: Iri; readonly target: Iri }[]
  readonly toValues: readonly { readonly property: Iri; readonly value: Literal }[]
}

export interface ReasoningOptions {
  /** Ends the work; the promise rejects with the signal's reason. */
  readonly signal?: AbortSignal
  /** Takes only hierarchies as they are stated: between named classes, between properties, and types of individuals. */
  readonly statedOnly?: boolean
  /** Also tries out all cases where something has to be one of several things, as far as there is time for that. */
  readonly withCases?: boolean
  /** Ends that early: what was found by then counts. */
  readonly enough?: AbortSignal | undefined
}

export interface QuestionOptions {
  readonly signal?: AbortSignal
  /** Gives up sooner, since somebody else can be asked. */
  readonly isBrief?: boolean
}

/**
 * Thinks about one ontology in a thread of its own and keeps what it has worked out there. Nothing that it says is false,
 * whatever it cannot take in.
 */
export interface ReasoningEngine {
  /** Asked again after an edit, or for a draft, it only thinks about what has changed. The ontology comes first, then its imports. */
  classify(ontologies: readonly Ontology[], options?: ReasoningOptions): Promise<Conclusions>
  /** What holds in one world that the ontologies allow; undefined where the engine finds none. Nothing else can follow. */
  imagine(
    ontologies: readonly Ontology[],
    side: Side,
    signal?: AbortSignal,
  ): Promise<Possibilities | undefined>
  /** Whether each of a few statements follows; undefined where that is not clear of all of them. */
  decide(
    ontologies: readonly Ontology[],
    statements: readonly OwlAxiom[],
    signal?: AbortSignal,
  ): Promise<readonly boolean[] | undefined>
  /** Where a class expression belongs in what was classified last. */
  query(expression: ClassExpression, options?: QuestionOptions): Promise<QueryAnswer>
  /** Whether what was classified last is free of contradictions in some case at least; undefined when that takes too long. */
  isPossible(options?: QuestionOptions): Promise<boolean | undefined>
  /** The relations of an individual in what was classified last. */
  relations(individual: Iri, options?: Pick<ReasoningOptions, "signal">): Promise<Relations>
  /** Ends the thread and whatever it is working on. */
  close(): void
}
