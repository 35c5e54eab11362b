/*
 * Runs changes of very many axioms away from the ontology in use. `edit`, `steps` and `replay`
 * unpack it into an `OntologyCopy`, change that, and hand back its table, its order and the
 * numbers that changed, for the real ontology to follow. `onTop` and `pack` return no changed
 * ontology, just an answer worked out from logged contents. Whatever still lies in the log is read
 * here first, so the calling thread needn't parse it.
 */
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
import { type ChangedCopy, jsonOf, OntologyCopy } from "./OntologyCopy.ts"
import { onTopOf } from "./onTopOf.ts"
import { renamesInText } from "./renamesInText.ts"
import { type Step, type TakenStep, takeStep } from "./takeStep.ts"
import type { StepNames } from "./underLaterNames.ts"

/** Without parts when nothing was changed. */
export interface LargeEdit extends ChangedCopy, Omit<MadeEdits, "made"> {
  readonly renames?: Renames
}

/**
 * Content may still be a place in the log, bytes or numbers; `steps` turns it into axioms before
 * `takeStep` sees it.
 */
export interface LargeStep extends Omit<Step, "content" | "later"> {
  readonly content: LoggedContent
  readonly later: readonly LaterContent[]
}

/** With what was changed, as the log keeps it. */
export interface LargeStepTaken extends Omit<TakenStep, "made"> {
  readonly content: Uint8Array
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
    // `copy.apply` makes the changes on the copy and tells what really differed. That is `made`,
    // which leaves the result as the JSON bytes of `content`.
    const { made, ...edited } = makeEdits(copy.ontology, edits, format, copy.apply)
    const renames = renamesInText(copy.ontology, { ...edited, made })
    return { ...edited, renames, ...copy.changedBy(made) }
  },

  /** Undoes or redoes change sets, one on top of the other. One that is not done as a whole is the last one. */
  async steps(
    packed: PackedOntology,
    log: string,
    steps: readonly LargeStep[],
  ): Promise<{ readonly ontology: ChangedElsewhere; readonly steps: readonly LargeStepTaken[] }> {
    const copy = new OntologyCopy(packed)
    const { table } = copy.ontology
    // Looks names up anew at each call, since every step may change the labels in the copy.
    const nameOf = (iri: string) => new EntityNames(copy.ontology).label(iri)
    const all: LargeStepTaken[] = []
    for (const logged of steps) {
      const content = await readAll(log, logged.content, table)
      const later: AxiomChanges[] = []
      // Of each later change, `changesIn` keeps the parts in force, or those undone, turned round,
      // when it was taken back.
      for (const each of logged.later)
        later.push(...changesIn({ ...each, content: await readAll(log, each.content, table) }))
      const step = { ...logged, content, later }
      const { made, ...taken } = takeStep(copy.ontology, step, copy.apply, nameOf)
      all.push({ ...taken, content: jsonOf(made) })
      // What was done up to here stays in the copy. If the second of three steps skips something,
      // two are returned and the third is never tried.
      if (taken.skipped.length > 0) break
    }
    return { ontology: copy.changes, steps: all }
  },

  /** See `onTopOf`. */
  async onTop(
    packed: PackedOntology,
    log: string,
    contents: readonly LaterContent[],
    names: StepNames | undefined,
  ): Promise<ReadonlySet<number>> {
    // Numbered contents mean something only in the table they were numbered with, so they are read
    // with the one that came along in `packed`.
    const { ontology } = new OntologyCopy(packed)
    const all: LaterContent[] = []
    for (const each of contents)
      all.push({ ...each, content: await readAll(log, each.content, ontology.table) })
    return onTopOf(ontology, all, names)
  },

  /** Reads what was changed, so that it goes from thread to thread. */
  async pack(log: string, content: LoggedContent): Promise<readonly PackedChanges[]> {
    // The table is empty, so `content` must not be numbered; the other forms are read without it.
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
    // Taking back needs the reverse order throughout: runs [A, B] and [C] go as C, B, A, because
    // the runs are turned round here and the changes within each by `inTurn`.
    for (const run of isTakenBack ? runs.toReversed() : runs) {
      const contents = await readBodies<readonly AxiomChanges[]>(log, run)
      const whole = contents.filter(content => content !== undefined)
      // A body that can't be read is left out and the rest is still made; once false, `isWhole`
      // stays false.
      isWhole &&= whole.length === contents.length
      // With `true`, comments about something gone that has no new name are dropped, not moved to
      // the whole file.
      for (const changes of inTurn(whole.flat(), isTakenBack)) makeChanges(copy.ontology, changes, true)
    }
    return { ...copy.changes, isWhole }
  },
}
