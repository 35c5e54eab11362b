import { randomUUID } from "node:crypto"
import type { AxiomChanges, AxiomOf, Iri } from "../owl/axioms.ts"
import type { StepTime } from "./stepTime.ts"

/** Old names with the new ones. */
export type Renames = readonly (readonly [Iri, Iri])[]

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
  /** What the ontology had already, and its text is to declare from then on. */
  readonly declares?: readonly AxiomOf<"Declaration">[]
}

/** What was changed by one request, of whatever kind. */
export interface ChangeSet extends StepTime {
  readonly id: string
  readonly user: { readonly id: string; readonly name: string }
  readonly label: string
  /** Where it was made: "Editor", "Code View" … */
  readonly source: string
  readonly entityIri?: Iri
  readonly entityLabel?: string
  /** What the entity was called until this change renamed it. */
  readonly previousIri?: Iri
  /** The same for a change that renames several entities, or does more besides. */
  readonly renames?: Renames
  readonly publishes?: Publication
  readonly parts: readonly ChangePart[]
}

/** That a change set has brought a private draft to everybody. */
export interface Publication {
  /** Whose draft it was. */
  readonly author: string
  /** The time of the last step in it that was published. */
  readonly upTo: string
  /** What its reviewer has decided otherwise, by entity: that stays the author's own. */
  readonly declined?: readonly string[]
  /** What others had deleted and it has brought back, by the names that everybody knew. It may have got others with that. */
  readonly revived?: readonly Iri[]
  /** What it says as well, though that was public already. In logs without `declined`: all that the draft takes over besides. */
  readonly also?: AxiomChanges
  /** What the user did, by name. */
  readonly labels: readonly string[]
  /** Likewise all names of what somebody has renamed: of these only `also` says what the draft takes over, by the names that it uses. */
  readonly named?: readonly Iri[]
  /** The pull request, with the id of whoever approved it and what they wrote. */
  readonly request?: string
  readonly reviewer?: string
  readonly note?: string
}

/** A part with the axioms that it adds and removes. */
export interface Edit extends ChangePart {
  readonly changes: AxiomChanges
  /** Entities that nothing names afterwards may go, as with a text that says it all. */
  readonly forgets?: boolean | undefined
  /** Belongs to the edit before it: they are undone together or not at all. */
  readonly isContinuation?: boolean
  /** Becomes a change set also when it changes nothing. */
  readonly isKept?: boolean | undefined
}

/** What whoever makes an edit says about it. */
export interface ChangeOrigin {
  readonly user: { readonly id: string; readonly name: string }
  readonly entityIri?: Iri
  readonly entityLabel?: string
  readonly previousIri?: Iri
  readonly renames?: Renames | undefined
  readonly publishes?: Publication
  /** "Editor" when left out. */
  readonly source?: string
  /** When the change set has an id already; else it gets a new one. */
  readonly id?: string
}

export interface ChangeNote extends ChangeOrigin, Omit<Edit, "changes"> {}

function labelOfParts(parts: readonly ChangePart[]): string {
  const [first] = parts
  if (!first) return ""
  return parts.length === 1 ? first.label : `${first.label} and ${parts.length - 1} more`
}

/** Whoever only adds something means it beside what is there. */
export function isReplacing({ operations }: ChangePart): boolean {
  return operations.some(({ operationType }) => /^(update|delete|remove)/.test(operationType))
}

/** For edits that have no words of their own: how much they changed. */
export function bulkEdit(label: string, { added, removed }: AxiomChanges): RecordedOperation {
  const axioms = added.length === 1 ? "axiom" : "axioms"
  const value = `${added.length} ${axioms} added, ${removed.length} removed`
  return { operationType: "bulkGraphEdit", operationData: { label, value } }
}

/** It gets its time when it is written down. */
export function changeSetOf(
  parts: readonly ChangePart[],
  {
    user,
    entityIri,
    entityLabel,
    previousIri,
    renames = [],
    publishes,
    source = "Editor",
    id = randomUUID(),
    label = labelOfParts(parts),
  }: ChangeOrigin & { readonly label?: string },
): Omit<ChangeSet, keyof StepTime> {
  return {
    id,
    user: { id: user.id, name: user.name },
    label,
    source,
    ...(entityIri !== undefined && { entityIri }),
    ...(entityLabel !== undefined && { entityLabel }),
    ...(previousIri !== undefined && { previousIri }),
    ...(renames.length > 0 && { renames }),
    ...(publishes && { publishes }),
    parts,
  }
}
