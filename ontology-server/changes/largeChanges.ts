import { type BodyPosition, inRuns, readBodies } from "../disk/AppendLog.ts"
import { EntityNames } from "../indexes/EntityNames.ts"
import { AxiomTable } from "../owl/AxiomTable.ts"
import type { AxiomChanges } from "../owl/axioms.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import type { ChangedElsewhere, PackedOntology } from "../owl/Ontology.ts"
import { type PackedChanges, packChanges, unpackChanges } from "../owl/PackedChanges.ts"
import { atOnce } from "../timeSlices.ts"
import type { Edit, Renames } from "./ChangeSet.ts"
import { changesIn, type LaterContent, type LoggedContent, longestAtOnce, readAll } from "./LoggedContent.ts"
import { inTurn, makeChanges } from "./makeChanges.ts"
import { type MadeEdits, makeEdits } from "./makeEdits.ts"
import { type ChangedCopy, OntologyCopy } from "./OntologyCopy.ts"
import { renamesInText } from "./renamesInText.ts"
import { type Step, type TakenStep, takeStep } from "./takeStep.ts"

/** Without parts when nothing was changed. */
export interface LargeEdit extends ChangedCopy, Omit<MadeEdits, "made"> {
  readonly renames?: Renames
}

export interface LargeStep extends Pick<Step, "type" | "undone" | "names"> {
  readonly log: string
  readonly content: LoggedContent
  readonly later: readonly LaterContent[]
}

/** Changes of very many axioms, for a thread of their own. */
export const threadTasks = {
  edit(
    packed: PackedOntology,
    format: OntologyFormat,
    { changes, ...edit }: Omit<Edit, "changes"> & { readonly changes: PackedChanges },
  ): LargeEdit {
    const copy = new OntologyCopy(packed)
    const edits = [{ ...edit, changes: unpackChanges(changes) }]
    const { made, ...edited } = makeEdits(copy.ontology, edits, format, copy.apply)
    const renames = renamesInText(copy.ontology, { ...edited, made })
    return { ...edited, renames, ...copy.changedBy(made) }
  },

  /** Undoes or redoes a change set. */
  async step(
    packed: PackedOntology,
    { type, undone, names, log, ...logged }: LargeStep,
  ): Promise<ChangedCopy & Omit<TakenStep, "made">> {
    const copy = new OntologyCopy(packed)
    const { table } = copy.ontology
    const content = await readAll(log, logged.content, table)
    const later: AxiomChanges[] = []
    for (const each of logged.later)
      later.push(...changesIn({ ...each, content: await readAll(log, each.content, table) }))
    const nameOf = (iri: string) => new EntityNames(copy.ontology).label(iri)
    const step = { type, undone, names, content, later }
    const { made, ...taken } = takeStep(copy.ontology, step, copy.apply, nameOf)
    return { ...taken, ...copy.changedBy(made) }
  },

  /** Reads what was changed, so that it goes from thread to thread. */
  async pack(log: string, content: LoggedContent): Promise<readonly PackedChanges[]> {
    const parts = await readAll(log, content, new AxiomTable())
    return parts.map(changes => atOnce(packChanges(changes)))
  },

  /** Makes what a log says once more, or takes it back. */
  async replay(
    packed: PackedOntology,
    log: string,
    bodies: readonly BodyPosition[],
    isTakenBack: boolean,
  ): Promise<ChangedElsewhere & { readonly isWhole: boolean }> {
    const copy = new OntologyCopy(packed)
    let isWhole = true
    const runs = inRuns(bodies, longestAtOnce)
    for (const run of isTakenBack ? runs.toReversed() : runs) {
      const contents = await readBodies<readonly AxiomChanges[]>(log, run)
      const whole = contents.filter(content => content !== undefined)
      isWhole &&= whole.length === contents.length
      for (const changes of inTurn(whole.flat(), isTakenBack)) makeChanges(copy.ontology, changes, true)
    }
    return { ...copy.changes, isWhole }
  },
}
