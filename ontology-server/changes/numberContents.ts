/*
 * Turns logged change sets into axiom numbers of one table. Short contents are read and numbered
 * here directly; for longer ones a thread does the packing, and the numbers are then given here in
 * slices, since the thread is not handed the table.
 */
import { type BodyPosition, readBodies } from "../disk/AppendLog.ts"
import type { AxiomTable } from "../owl/AxiomTable.ts"
import type { AxiomChanges } from "../owl/axioms.ts"
import { Ontology, type PackedOntology } from "../owl/Ontology.ts"
import { tasksOf } from "../owl/runInThread.ts"
import { inSlices, type Steps } from "../timeSlices.ts"
import { isRead, type LoggedContent, longestAtOnce, readShort } from "./LoggedContent.ts"
import type { threadTasks } from "./largeChanges.ts"
import { type NumberedChanges, numbered } from "./numberedChanges.ts"

const largeChange = tasksOf<typeof threadTasks>(new URL("./largeChanges.ts", import.meta.url))

/** What a change set has changed, by the numbers of the table; a thread reads what is much. */
export async function numberContent(
  table: AxiomTable,
  log: string,
  content: LoggedContent,
): Promise<readonly NumberedChanges[]> {
  const short = await readShort(log, content)
  if (isRead(short)) return short.map(changes => numbered(table, changes))
  const parts: NumberedChanges[] = []
  for (const { added, removed } of await largeChange("pack", log, short))
    parts.push({
      added: await inSlices(interned(table, added)),
      removed: await inSlices(interned(table, removed)),
    })
  return parts
}

/** The same for several lines of a log. */
export async function numberContents(
  table: AxiomTable,
  log: string,
  bodies: readonly BodyPosition[],
): Promise<readonly (readonly NumberedChanges[])[]> {
  const first = bodies[0]?.offset ?? 0
  const last = bodies.at(-1)
  // Measures the whole stretch of the log, gaps included, so bodies have to come in ascending
  // order: offsets 100 and 900 with a last length of 50 make 850. Without bodies the loop below
  // gives an empty list.
  if (last && last.offset + last.length - first < longestAtOnce) {
    const contents = await readBodies<readonly AxiomChanges[]>(log, bodies)
    // A missing content becomes an empty list, so that results keep the places of their bodies.
    return contents.map(content => content?.map(changes => numbered(table, changes)) ?? [])
  }
  const contents: (readonly NumberedChanges[])[] = []
  for (const body of bodies) contents.push(await numberContent(table, log, body))
  return contents
}

/**
 * Yields after each axiom, where the work can pause; the numbers come only as the return value.
 */
function* interned(table: AxiomTable, packed: PackedOntology): Steps<number[]> {
  const nodes: number[] = []
  for (const axiom of new Ontology(packed).axioms()) {
    nodes.push(table.intern(axiom))
    yield
  }
  return nodes
}
