/*
 * Commits a group of proposed changes, tells whether a group still waiting has gone stale, and
 * finds the lines that changes take up in a written text. A group carries either a rename or lists
 * of added and removed axioms, and the functions split on that. Staleness is judged against the
 * ontology as it stands at the time of the call, so committing one group can make another of the
 * same proposal stale.
 */
import type { AppliedChange } from "../../protocol/changes.ts"
import type { ApplyResult } from "../../protocol/routes/assistant.ts"
import { bulkEdit } from "../changes/ChangeSet.ts"
import { renameEntity } from "../edits/renameEntity.ts"
import type { Axiom } from "../owl/axioms.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import { UnwritableFault } from "../owl/xmlText.ts"
import type { User } from "../projects/User.ts"
import { Refusal } from "../Refusal.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import type { SourceTexts } from "../store/SourceTexts.ts"
import { newParts } from "./finalLines.ts"
import { KeptText } from "./KeptText.ts"
import type { ProposedChange, ProposedGroup } from "./Proposals.ts"
import { assistantRefusal } from "./refusals.ts"

/** Makes the change of a group, as one change set with its id. `others` are those of the same proposal. */
export async function commitGroup(
  open: OpenOntology,
  group: ProposedGroup,
  others: readonly ProposedGroup[],
  user: User,
  summary: string,
): Promise<AppliedChange | undefined> {
  const { id, change } = group
  if (!change) throw assistantRefusal("VALIDATION_FAILED", "This group did not pass its checks.")
  // The group's id goes along as the id of the change set, which is how isInForce finds the group
  // in the history later.
  const note = { id, label: summary === "" ? "Ask AI" : `Ask AI: ${summary}`, source: "Ask AI" }
  try {
    if ("rename" in change) return await renameEntity(open, change.rename.from, change.rename.to, user, note)
    // One missing axiom refuses the whole group before anything is committed.
    const gone = change.changes.removed.filter(axiom => !open.ontology.has(axiom))
    if (gone.length > 0) throw outdated(gone, others, open)
    return await open.commit(change.changes, {
      ...note,
      user,
      operations: [bulkEdit(note.label, change.changes)],
      // What somebody else has stated meanwhile is applied as well.
      isKept: true,
    })
  } catch (error) {
    // Conflicts and missing entities met on the way become CONFLICT for the caller. A refusal that
    // carries an errorCode already keeps it, and other errors pass through unchanged.
    const isOutdated = error instanceof Refusal && (error.kind === "conflict" || error.kind === "missing")
    if (!isOutdated || error.extra.errorCode !== undefined) throw error
    throw assistantRefusal("CONFLICT", error.message)
  }
}

/** Another group of the proposal, or somebody else, has taken away what this one changes. */
function outdated(gone: readonly Axiom[], others: readonly ProposedGroup[], open: OpenOntology): Refusal {
  const sibling = others.some(other => isInForce(open, other) && removes(other.change, gone))
  return sibling
    ? assistantRefusal("STALE_GROUP", "Another change of this proposal has changed the same.")
    : assistantRefusal("CONFLICT", "Somebody has changed the same since this was proposed.")
}

function isInForce({ history }: OpenOntology, { id }: ProposedGroup): boolean {
  const entry = history.get(id)
  // A change set that is undone in part still counts: with 2 of 3 parts undone it is in force,
  // with all 3 it is not.
  return entry !== undefined && entry.undone.size < entry.set.parts.length
}

function removes(change: ProposedChange | undefined, axioms: readonly Axiom[]): boolean {
  // A rename does not list its axioms, so it counts as touching whatever is gone. A group without
  // a change touches nothing.
  if (!change || "rename" in change) return change !== undefined
  // A Set compares objects by identity, so axioms are matched by their JSON text.
  const removed = new Set(change.changes.removed.map(axiom => JSON.stringify(axiom)))
  return axioms.some(axiom => removed.has(JSON.stringify(axiom)))
}

/** Whether a group that was not applied yet can still be. */
export function isStale(open: OpenOntology, { change }: ProposedGroup): boolean {
  if (!change) return false
  // A rename needs its old name to be in use still and its new name to be free.
  return "rename" in change
    ? open.names.kindsOf(change.rename.from).length === 0 || open.names.kindsOf(change.rename.to).length > 0
    : change.changes.removed.some(axiom => !open.ontology.has(axiom))
}

/** The lines that changes have brought into a text. */
export async function linesOf(
  open: OpenOntology,
  texts: SourceTexts,
  format: OntologyFormat,
  changes: readonly ProposedChange[],
): Promise<ApplyResult["appliedRanges"]> {
  if (changes.length === 0) return []
  try {
    // The text is written from the ontology as it is now, so the changes must have been made
    // before.
    const text = await KeptText.of(await texts.written(open, format), format)
    const { ontology } = open
    const partsOf = (change: ProposedChange) =>
      "rename" in change
        ? text.blocks
            ?.blocksAbout(new Set([change.rename.to]), ontology)
            .filter(({ subject }) => subject === change.rename.to)
        : newParts(
            text,
            change.changes.added.map(axiom => ontology.table.find(axiom)),
            ontology,
          )
    return changes.flatMap(change => text.linesOf(partsOf(change) ?? []).map(range => ({ format, ...range })))
  } catch (error) {
    // The change is made, whether a format can show it or not.
    if (error instanceof UnwritableFault) return []
    throw error
  }
}
