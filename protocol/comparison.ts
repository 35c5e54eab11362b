import type { EntityWord } from "./entities.ts"

/** How a draft differs from the shared ontology, as the page shows it and lets people choose. */

/** "other" is an IRI about which something is said although it is no entity. */
export type ComparedKind = EntityWord | "other"
/** In this order they stand below each other. */
export const draftDiffKindOrder: readonly ComparedKind[] = [
  "class",
  "objectProperty",
  "dataProperty",
  "annotationProperty",
  "individual",
  "datatype",
  "other",
]

export type ChangeWord = "added" | "removed" | "changed"

/** What a draft has changed since its beginning and the shared ontology does not have. */
export interface DraftDiff {
  readonly available: boolean
  readonly baselineLost: boolean
  readonly publicChangedSinceDraft: boolean
  readonly conflictCount: number
  readonly changes: readonly EntityChange[]
  readonly header: readonly HeaderChange[]
  readonly otherAxioms: {
    readonly added: number
    readonly removed: number
    readonly items: readonly { readonly axiom: string; readonly change: "added" | "removed" }[]
  }
}

export interface EntityChange {
  readonly entityIri: string
  readonly entityLabel?: string
  readonly kind: ComparedKind
  readonly change: ChangeWord
  /** All that each side says about the entity, an axiom a text. */
  readonly yourAxioms: readonly string[]
  readonly publicAxioms: readonly string[]
  readonly conflict: boolean
}

export type HeaderValue = string | readonly string[]

export interface HeaderChange {
  readonly field: string
  readonly baselineValue?: HeaderValue
  readonly yourValue?: HeaderValue
  readonly publicValue?: HeaderValue
  readonly conflict: boolean
}

/** What a pull would bring into a draft. */
export interface PullAnalysis {
  readonly safeChanges: readonly PullConflict[]
  readonly conflicts: readonly PullConflict[]
  /** Entities that only the draft has. */
  readonly draftOnlyCount: number
  readonly baselineLost: boolean
  readonly directCompare: boolean
}

/** One difference; those that merge without a question have the same fields. */
export interface PullConflict {
  /** Also of what is no entity, such as "header:versionIri": by this its choice is sent. */
  readonly entityIri: string
  readonly entityLabel?: string
  readonly kind: "public_only" | "different" | "header" | "other_axioms"
  readonly field?: string
  /** An axiom a line; missing when that side has none. */
  readonly yourAxioms?: string
  readonly publicAxioms?: string
}

/** What publishing has to ask about first. */
export interface PublishConflict {
  readonly entityIRI: string
  readonly entityLabel?: string
  readonly changedBy?: string
  readonly yourAxioms?: string
  readonly mainAxioms?: string
}

/** Which side a conflict keeps when a draft is pulled up to date or a pull request is approved. */
export type ConflictChoice = "keep_draft" | "take_public" | "merge"

/** By the item's IRI, or its key such as "header:versionIri". */
export type ConflictChoices = Readonly<Record<string, ConflictChoice>>
