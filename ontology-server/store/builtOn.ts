/*
 * Goes once through the change sets made after the given one and collects those whose changes
 * hinder undoing it, or undoing one already collected.
 */
import { changesIn } from "../changes/LoggedContent.ts"
import { opposite } from "../changes/makeChanges.ts"
import { LaterChanges, obstacleIn } from "../changes/obstacleTo.ts"
import type { AxiomChanges } from "../owl/axioms.ts"
import { withoutComments } from "../owl/comments.ts"
import type { HistoryEntry } from "./ChangeHistory.ts"
import type { OpenOntology } from "./OpenOntology.ts"

/** The change sets that have to be undone ahead of one because they build on it, the next one first. */
export async function builtOn(open: OpenOntology, entry: HistoryEntry): Promise<readonly HistoryEntry[]> {
  const later = [...open.history.since("undo", entry)].map(({ entry }) => entry)
  if (later.length === 0) return []
  const madeBy = async (each: HistoryEntry): Promise<readonly AxiomChanges[]> =>
    changesIn({ content: await open.contentOf(each), undone: each.undone, isTakenBack: false })
  // Grows with each find, so indirect dependants count too: if B needs the given entry and C needs
  // only B, the result is C, B.
  const below = [...(await madeBy(entry))]
  const found: HistoryEntry[] = []
  for (const each of later) {
    const made = await madeBy(each)
    const since = LaterChanges.of(made)
    const isInTheWay = (changes: AxiomChanges) =>
      obstacleIn(since, withoutComments(opposite(changes)), open.ontology, String) !== undefined
    // One hindered change is enough; a change set that hinders none stays out and adds nothing to
    // compare with.
    if (!below.some(isInTheWay)) continue
    found.unshift(each)
    below.push(...made)
  }
  return found
}
