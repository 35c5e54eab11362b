import type { AppliedChange } from "../../protocol/changes.ts"
import { longestAtOnce } from "../changes/LoggedContent.ts"
import { inTurn } from "../changes/makeChanges.ts"
import { clockTime } from "../changes/stepTime.ts"
import { lengthOf, readBodies } from "../disk/AppendLog.ts"
import { OntologyHeader } from "../indexes/OntologyHeader.ts"
import type { AxiomChanges } from "../owl/axioms.ts"
import { timeSlices } from "../timeSlices.ts"
import { NamedOntology } from "./NamedOntology.ts"
import type { OpenOntology } from "./OpenOntology.ts"
import { whatDiffers } from "./whatDiffers.ts"
import { type StepWords, wordsForStep } from "./wordsForStep.ts"

export interface RecentStep {
  readonly change: AppliedChange
  readonly words: StepWords
}

/** Whoever has missed more reads everything anew. */
export const keptSteps = 1_000

export const directions = { change: "APPLY", undo: "UNDO", redo: "REDO" } as const

/** The latest steps of an ontology, for pages that have missed some. Made as soon as it is in memory. */
export class RecentSteps {
  #steps: RecentStep[] = []
  /** What was done after this version is at hand. */
  #since: number
  readonly #atStart: number
  /** Resolves when the steps from before the ontology was opened are there too. */
  readonly ready: Promise<void>

  constructor(open: OpenOntology) {
    this.#since = this.#atStart = open.sourceVersion
    open.onApplied((change, words) => this.#keep([...this.#steps, { change, words }]))
    // The log may be damaged: then pages read everything anew.
    this.ready = this.#recall(open).catch(error =>
      console.error("The latest changes could not be read:", error),
    )
  }

  /** Pages may have seen another one that a restored backup lacks. */
  hasHad(version: number): boolean {
    return (
      version === this.#since ||
      version === this.#atStart ||
      this.#steps.some(({ change }) => change.version === version)
    )
  }

  /** Undefined when that is too long ago. */
  after(version: number): readonly RecentStep[] | undefined {
    return version < this.#since ? undefined : this.#steps.filter(({ change }) => change.version > version)
  }

  #keep(steps: RecentStep[]): void {
    const forgotten = steps.splice(0, steps.length - keptSteps)
    this.#since = forgotten.at(-1)?.change.version ?? this.#since
    this.#steps = steps
  }

  /** Goes back by what the log says, and forward again, to see what differed after each step. */
  async #recall(open: OpenOntology): Promise<void> {
    if (open.isDraft) return
    const { log, steps, isAll } = open.shared.takeEarlierSteps()
    if (steps.length === 0) return
    const copy = new SteppedCopy(OntologyHeader.copyOf(open.ontology))
    const logged = steps.map(({ head, body }) => ({ head, body }))
    while (lengthOf(logged.map(({ body }) => body)) > longestAtOnce)
      logged.splice(0, Math.ceil(logged.length / 2))
    const contents = await readBodies<readonly AxiomChanges[]>(
      log,
      logged.map(({ body }) => body),
    )
    const damaged = contents.lastIndexOf(undefined) + 1
    const whole = contents.slice(damaged).filter(content => content !== undefined)
    const pause = timeSlices()
    for (const changes of inTurn(whole.flat(), true)) {
      copy.step(changes)
      if (pause.isDue) await pause.take()
    }
    const earlier: RecentStep[] = []
    for (const [index, content] of whole.entries()) {
      const { head } = logged[damaged + index]!
      const { entities } = copy
      const { topLevelMark } = entities
      const made = content.map(changes => copy.step(changes))
      const set = head.type === "change" ? head : open.history.get(head.id)?.set
      if (set)
        earlier.push({
          change: {
            changeSetId: head.id,
            auditId: head.auditId,
            direction: directions[head.type],
            user: head.user,
            label: set.label,
            version: Date.parse(head.time),
            ...whatDiffers(copy, made, topLevelMark !== entities.topLevelMark),
            counts: OntologyHeader.of(copy).counts,
          },
          words: {
            ...wordsForStep(copy, directions[head.type], set, made),
            timestamp: Date.parse(clockTime(head)),
          },
        })
      if (pause.isDue) await pause.take()
    }
    // An ontology that was never changed has the version 1.
    this.#since =
      isAll && whole.length === steps.length ? 1 : (earlier.shift()?.change.version ?? this.#since)
    this.#keep([...earlier, ...this.#steps])
  }
}

/** An ontology of its own, which goes through changes that another one has been through. */
class SteppedCopy extends NamedOntology {
  step(changes: AxiomChanges): AxiomChanges {
    return this.apply(changes)
  }
}
