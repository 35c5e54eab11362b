import { quotedWhereNeeded } from "../../protocol/expressionNames.ts"
import { ofWholeOntology, type TrackedChange } from "../../protocol/routes/collaboration.ts"
import type { ChangeSet } from "../changes/ChangeSet.ts"
import { isRead } from "../changes/LoggedContent.ts"
import { renamesOf } from "../changes/renames.ts"
import { clockTime } from "../changes/stepTime.ts"
import type { Axiom, AxiomChanges, Iri } from "../owl/axioms.ts"
import type { NameWriter } from "../owl/expressionText.ts"
import { rdfs } from "../owl/vocabulary.ts"
import type { HistoryEntry } from "../store/ChangeHistory.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { axiomText } from "./axiomText.ts"
import { entityWord } from "./writeWithNames.ts"

const mostSubChanges = 100

/** The operation that is recorded when one axiom of a change set was taken back. */
export const axiomRollback = "ROLLBACK_AXIOM"

/** One axiom of a change set, as the feed names it. */
interface SubChange {
  readonly id: string
  readonly part: number
  readonly axiom: Axiom
  readonly addition: boolean
}

/** A change set for people: what was changed, and whether that still holds. */
export async function trackedChange(open: OpenOntology, entry: HistoryEntry): Promise<TrackedChange> {
  const { set, undone, latest } = entry
  const [operation] = set.parts.flatMap(({ operations }) => operations)
  const { operationType, operationData: data = {} } = operation ?? {}
  const published = set.publishes?.labels.length
  const entity = set.entityIri ?? (typeof data.iri === "string" ? data.iri : undefined)
  const entityLabel = set.entityLabel ?? (entity && open.names.label(entity))
  const entityType = (entity && entityWord(open, entity)) || "other"
  const content = await open.contentOf(entry)
  const subChanges = isRead(content) ? subChangesOf(content) : []
  const isReverted = undone.size === set.parts.length
  const takenBack = whoTookBack(open, entry)
  const nameOf = formerNames(open, set, subChanges)
  return {
    id: set.id,
    changeType: published === undefined ? changeTypeOf(set, operationType) : changesPublished(published),
    ...(operationType !== undefined && { operationType }),
    entityIRI: entity ?? `${ofWholeOntology}${set.id}`,
    // A draft is known by its title, not by what happens to stand first in it.
    entityLabel: (published === undefined && entityLabel) || set.label,
    entityType,
    changeCategory: entityType,
    username: set.user.name,
    timestamp: clockTime(set),
    ...replacedValue(open, subChanges),
    reverted: isReverted,
    ...(isReverted && latest && { revertedBy: latest.user.name, revertedAt: clockTime(latest) }),
    subChanges: subChanges.slice(0, mostSubChanges).map(subChange => {
      const by = takenBack(subChange)
      return {
        id: subChange.id,
        predicate: axiomText(open, subChange.axiom, nameOf),
        addition: subChange.addition,
        reverted: by !== undefined,
        ...(by && { revertedBy: by.user.name }),
      }
    }),
    ...((!isRead(content) || subChanges.length > mostSubChanges) && { hasMoreSubChanges: true }),
  }
}

/** What a change has deleted goes by the label that it had: something else may have its IRI by now. */
function formerNames({ names }: OpenOntology, set: ChangeSet, subChanges: readonly SubChange[]): NameWriter {
  const removed = subChanges.filter(({ addition }) => !addition).map(({ axiom }) => axiom)
  const deleted = new Set(removed.map(axiom => axiom.type === "Declaration" && axiom.entity))
  for (const [former] of renamesOf(set)) deleted.delete(former)
  const labels = new Map(
    removed.flatMap(axiom =>
      axiom.type === "AnnotationAssertion" &&
      axiom.property === rdfs("label") &&
      typeof axiom.value === "object" &&
      deleted.has(axiom.subject)
        ? [[axiom.subject, quotedWhereNeeded(axiom.value.value)] as const]
        : [],
    ),
  )
  return iri => labels.get(iri) ?? names.write(iri)
}

function changeTypeOf({ previousIri, label }: ChangeSet, operationType: string | undefined): string {
  if (previousIri !== undefined) return "rename"
  if (operationType === axiomRollback) return "rollback"
  // This one says nothing to people.
  return operationType === undefined || operationType === "bulkGraphEdit" ? label : operationType
}

function changesPublished(count: number): string {
  return count === 1 ? "1 change published" : `${count} changes published`
}

/** Empty for a very large change, whose axioms nobody looks through. */
export async function contentOf(open: OpenOntology, entry: HistoryEntry): Promise<readonly AxiomChanges[]> {
  const content = await open.contentOf(entry)
  return isRead(content) ? content : []
}

export function subChangesOf(content: readonly AxiomChanges[]): readonly SubChange[] {
  return content.flatMap(({ added, removed }, part) => [
    ...removed.map((axiom, index) => ({ id: `${part}-removed-${index}`, part, axiom, addition: false })),
    ...added.map((axiom, index) => ({ id: `${part}-added-${index}`, part, axiom, addition: true })),
  ])
}

/** Finds out who has taken a part of a change back, and when. Nobody has when it holds, or when something else was put there since. */
export function whoTookBack(
  open: OpenOntology,
  entry: HistoryEntry,
): (subChange: SubChange) => Pick<ChangeSet, "user" | "time" | "clock"> | undefined {
  const rollbacks = rollbacksOf(open, entry)
  return ({ id, part, axiom, addition }) => {
    if (open.ontology.has(axiom) === addition) return undefined
    return rollbacks.get(id) ?? (entry.undone.has(part) ? entry.latest : undefined)
  }
}

/** Which axioms of a change set were taken back alone, by the ids of the sub-changes. */
export function rollbacksOf({ history }: OpenOntology, entry: HistoryEntry): ReadonlyMap<unknown, ChangeSet> {
  if (entry.undone.size > 0) return new Map()
  const rollbacks = [...history.about(entry.set.id)].filter(({ undone }) => undone.size === 0).reverse()
  return new Map(
    rollbacks.flatMap(({ set }) =>
      (set.parts[0]?.operations ?? [])
        .filter(
          ({ operationType, operationData }) =>
            operationType === axiomRollback && operationData.changeId === entry.set.id,
        )
        .map(({ operationData }) => [operationData.subChangeId, set] as const),
    ),
  )
}

/** What stands in the place of what, when that is all that was changed. */
function replacedValue(
  open: OpenOntology,
  subChanges: readonly SubChange[],
): Pick<TrackedChange, "oldValue" | "newValue"> {
  const meant = subChanges.filter(({ axiom }) => axiom.type !== "Declaration")
  const [before, after, ...others] = [...meant].sort(
    (one, other) => Number(one.addition) - Number(other.addition),
  )
  if (!before || !after || others.length > 0 || before.addition === after.addition) return {}
  return { oldValue: valueIn(open, before.axiom), newValue: valueIn(open, after.axiom) }
}

function valueIn(open: OpenOntology, axiom: Axiom): string {
  if (
    "value" in axiom &&
    axiom.type !== "DataPropertyAssertion" &&
    axiom.type !== "NegativeDataPropertyAssertion"
  )
    return typeof axiom.value === "string" ? nameOf(open, axiom.value) : axiom.value.value
  return axiomText(open, axiom)
}

function nameOf({ names }: OpenOntology, iri: Iri): string {
  return names.kindsOf(iri).length > 0 ? names.label(iri) : iri
}
