import { type BodyPosition, lengthOf, readBodies } from "../disk/AppendLog.ts"
import type { AxiomChanges, AxiomOf } from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { tasksOf } from "../owl/runInThread.ts"
import { inSlices } from "../timeSlices.ts"
import { longestAtOnce } from "./LoggedContent.ts"
import type { threadTasks } from "./largeChanges.ts"
import { inTurn, makeChanges } from "./makeChanges.ts"

const largeChange = tasksOf<typeof threadTasks>(new URL("./largeChanges.ts", import.meta.url))

/**
 * Makes what a log says once more, or takes all of it back; a thread does so when it is much. False when some of it is damaged.
 * `lost` gets the comments that went without a word in the log, from when only texts had them.
 */
export async function makeAgain(
  ontology: Ontology,
  log: string,
  bodies: readonly BodyPosition[],
  isTakenBack = false,
  lost: AxiomOf<"Comment">[] = [],
): Promise<boolean> {
  if (lengthOf(bodies) > longestAtOnce) {
    const changed = await largeChange("replay", ontology.pack(false), log, bodies, isTakenBack)
    await inSlices(ontology.follow(changed))
    return changed.isWhole
  }
  const contents = await readBodies<readonly AxiomChanges[]>(log, bodies)
  const whole = contents.filter(content => content !== undefined)
  for (const changes of inTurn(whole.flat(), isTakenBack)) {
    const asked = new Set(changes.removed)
    for (const axiom of makeChanges(ontology, changes, true).removed)
      if (axiom.type === "Comment" && !asked.has(axiom)) lost.push(axiom)
  }
  return whole.length === contents.length
}
