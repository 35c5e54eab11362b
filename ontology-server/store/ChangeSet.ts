import { randomUUID } from "node:crypto"
import type { AxiomChanges, Iri } from "../owl/axioms.ts"
import type { SavedText } from "./StoredText.ts"

/** What the user did, as change notes, feeds and histories tell it; only the fields that apply. */
export interface RecordedOperation {
  readonly operationType: string
  readonly operationData: Readonly<Record<string, unknown>>
}

/** The smallest piece that is undone as a whole: one edit of those that were sent together. */
export interface ChangePart {
  /** For the user: "Create class Pizza". */
  readonly label: string
  readonly operations: readonly RecordedOperation[]
  /** Entities that it has deleted or renamed; missing when there are very many. */
  readonly gone?: readonly Iri[]
}

/** What was changed by one request, of whatever kind. */
export interface ChangeSet {
  readonly id: string
  readonly time: string
  readonly user: { readonly id: string; readonly name: string }
  readonly label: string
  /** Where it was made: "Editor", "Code View" … */
  readonly source: string
  readonly entityIri?: Iri
  readonly entityLabel?: string
  /** What the entity was called until this change renamed it. */
  readonly previousIri?: Iri
  readonly parts: readonly ChangePart[]
}

/** A part with the axioms that it adds and removes. */
export interface Edit extends ChangePart {
  readonly changes: AxiomChanges
  /** Entities that nothing names afterwards may go, as with a text that says it all. */
  readonly forgets?: boolean | undefined
  /** Belongs to the edit before it: they are undone together or not at all. */
  readonly isContinuation?: boolean
}

/** What whoever makes an edit says about it. */
export interface ChangeOrigin {
  readonly user: { readonly id: string; readonly name: string }
  readonly entityIri?: Iri
  readonly entityLabel?: string
  readonly previousIri?: Iri
  /** "Editor" when left out. */
  readonly source?: string
  /** When the change set has an id already; else it gets a new one. */
  readonly id?: string
}

export interface ChangeNote extends ChangeOrigin, Omit<Edit, "changes"> {}

/** A line of an ontology's change log. Changes, undos and redos carry the axioms that each part added and removed. */
export type LogRecord =
  | ({ readonly type: "change"; readonly auditId: string } & ChangeSet)
  | {
      readonly type: "undo" | "redo"
      /** Of the change set. */
      readonly id: string
      readonly auditId: string
      readonly time: string
      readonly user: ChangeSet["user"]
      /** The numbers of the parts that were undone or redone. */
      readonly parts: readonly number[]
      /** Of the request: a repeated one gets the first result. */
      readonly opId?: string
    }
  /** A request that was refused: the same request gets the same answer again. */
  | {
      readonly type: "refused"
      readonly opId: string
      readonly refusal: RefusedRequest
      readonly time: string
    }
  /** The stored file holds everything up to the step with this audit id. */
  | ({ readonly type: "saved"; readonly auditId: string; readonly time: string } & Partial<SavedText>)
  /**
   * Only in private drafts: what comes next builds on the shared ontology as it was at this `sourceVersion`. What stands before the
   * last "begins" belongs to an earlier draft.
   */
  | { readonly type: "begins" | "settles"; readonly version: number; readonly time: string }

export interface RefusedRequest {
  readonly text: string
  readonly extra: Readonly<Record<string, unknown>>
}

function labelOfParts(parts: readonly ChangePart[]): string {
  const [first] = parts
  if (!first) return ""
  return parts.length === 1 ? first.label : `${first.label} and ${parts.length - 1} more`
}

/** It gets its time when it is written down. */
export function changeSetOf(
  parts: readonly ChangePart[],
  {
    user,
    entityIri,
    entityLabel,
    previousIri,
    source = "Editor",
    id = randomUUID(),
    label = labelOfParts(parts),
  }: ChangeOrigin & { readonly label?: string },
): Omit<ChangeSet, "time"> {
  return {
    id,
    user: { id: user.id, name: user.name },
    label,
    source,
    ...(entityIri !== undefined && { entityIri }),
    ...(entityLabel !== undefined && { entityLabel }),
    ...(previousIri !== undefined && { previousIri }),
    parts,
  }
}
