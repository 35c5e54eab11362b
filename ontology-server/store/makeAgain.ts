/*
 * Applies logged changes to an ontology again, forwards or backwards. A small amount is read and
 * applied right here; a larger one goes to a thread together with a packed ontology, and the given
 * one then follows the result in slices.
 */
import type { AxiomChanges } from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { tasksOf } from "../owl/runInThread.ts"
import { inSlices } from "../timeSlices.ts"
import { type BodyPosition, readBodies } from "./AppendLog.ts"
import { longestAtOnce } from "./LoggedContent.ts"
import type { threadTasks } from "./largeChanges.ts"
import { inTurn, makeChanges } from "./makeChanges.ts"

const largeChange = tasksOf<typeof threadTasks>(new URL("./largeChanges.ts", import.meta.url))

/** Makes what a log says once more, or takes all of it back; a thread does so when it is much. */
export async function makeAgain(
  ontology: Ontology,
  log: string,
  bodies: readonly BodyPosition[],
  isTakenBack = false,
): Promise<void> {
  if (bodies.reduce((total, { length }) => total + length, 0) > longestAtOnce) {
    const changed = await largeChange("replay", ontology.pack(false), log, bodies, isTakenBack)
    await inSlices(ontology.follow(changed))
  } else {
    const contents = await readBodies<readonly AxiomChanges[]>(log, bodies)
    // Taking back needs the reverse order across all bodies: A, B becomes the opposite of B, then
    // that of A.
    for (const changes of inTurn(contents.flat(), isTakenBack)) makeChanges(ontology, changes)
  }
}
