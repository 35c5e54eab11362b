import type { Renames } from "../changes/ChangeSet.ts"
import { makeChanges } from "../changes/makeChanges.ts"
import { axiomsOf, changesTo, type NumberedChanges, numbered } from "../changes/numberedChanges.ts"
import { followRenames, type NamesInTurn } from "../changes/renames.ts"
import { takeStep } from "../changes/takeStep.ts"
import type { AxiomTable } from "../owl/AxiomTable.ts"
import type { Iri } from "../owl/axioms.ts"
import { entityKinds, type Ontology } from "../owl/Ontology.ts"
import { mostAtOnce } from "../owl/PackedChanges.ts"
import { isStandardIri } from "../owl/vocabulary.ts"
import { atOnce } from "../timeSlices.ts"

/** One edit in a draft. */
export interface DraftStep {
  readonly id: string
  readonly part: number
  readonly changes: NumberedChanges
  readonly renames: Renames
  /** See `Step.replacing`. */
  readonly isReplacing: boolean
  /** It is not made again: people have decided about the same, or it belongs to the base from now on. */
  readonly isLeftOut: boolean
}

interface Remaking {
  /** What is in force, the oldest first, and what could be redone, the next one first. */
  readonly done: readonly DraftStep[]
  readonly undone: readonly DraftStep[]
  /** The axioms that the new base states otherwise than the old one, and those that the draft will state otherwise. */
  readonly difference: ReadonlySet<number>
  readonly changed: ReadonlySet<number>
  /** What was renamed between the two bases, in turn. */
  readonly renamed: readonly Renames[]
  /** The new base, to be changed. */
  readonly base: () => Ontology
  readonly nameOf: (iri: Iri) => string
}

export interface RemadeSteps {
  /** What steps change by now, where that is something else than before; nothing for those that are gone. */
  readonly steps: ReadonlyMap<DraftStep, NumberedChanges>
  /** What the draft says beyond that, for one more step. */
  readonly wanted: ReadonlySet<number>
  /** What the steps in force have renamed. */
  readonly renamed: readonly NamesInTurn[]
  /** Why something that could be redone is gone. */
  readonly lostRedo?: string | undefined
}

const nothing: NumberedChanges = { added: [], removed: [] }

/**
 * Makes the steps of a draft again on another base, each as a whole or not at all, by the rules for a redo in the ontology that
 * everybody sees.
 */
export function remakeSteps(table: AxiomTable, remaking: Remaking): RemadeSteps {
  const { done, undone, changed, renamed } = remaking
  const steps = new Map<DraftStep, NumberedChanges>()
  /** Between what a step was made on, and what it is made on now. */
  const difference = new NamedAxioms(table, remaking.difference)
  const names = renamed.reduce<readonly NamesInTurn[]>(followRenames, [])
  const present = new Map(names.map(turns => [table.findName(turns[0]!), table.findName(turns.at(-1)!)]))
  const made: number[][] = []
  let now: Ontology | undefined
  const ontology = () => {
    now ??= remaking.base()
    for (const nodes of made.splice(0)) atOnce(now.toggle(nodes))
    return now
  }
  let back: Renames[] = []
  const redone: Renames[] = []

  /** Tells why a step is gone. */
  const remake = (step: DraftStep): string | undefined => {
    const { changes, renames, isReplacing, isLeftOut } = step
    const nodes = [...changes.added, ...changes.removed]
    if (renames.length > 0) back = [renames.map(([former, latter]) => [latter, former] as const), ...back]
    const near = isLeftOut ? undefined : difference.near(nodes, present)
    if (renames.length > 0 && near?.size === 0) redone.push(renames)
    if (near?.size === 0) return void made.push(nodes)
    let content = nothing
    let reason: string | undefined
    if (near && nodes.length <= mostAtOnce) {
      const since = [...back, ...renamed, ...redone].reduce<readonly NamesInTurn[]>(followRenames, [])
      const base = ontology()
      const later = axiomsOf(table, changesTo(base, near))
      const { made, skipped } = takeStep(
        base,
        {
          type: "redo",
          content: [axiomsOf(table, changes)],
          undone: new Set([0]),
          later: [later],
          replacing: new Set(isReplacing ? [0] : []),
          ...(since.length > 0 && { names: { renames, since, isBack: false } }),
        },
        each => makeChanges(base, each),
        remaking.nameOf,
      )
      if (made[0]) content = numbered(table, made[0])
      reason = skipped[0]?.reason
      // Nobody can give a new name to what others have deleted.
      const lost = renames.find(([former]) => base.kindsOf(former).length === 0)
      if (lost && content.added.length === 0) reason ??= `“${remaking.nameOf(lost[0])}” no longer exists.`
      if (renames.length > 0 && content.added.length > 0) redone.push(renames)
    }
    steps.set(step, content)
    for (const node of [...nodes, ...content.added, ...content.removed]) difference.toggle(node)
    return reason
  }

  for (const step of done) remake(step)
  const renamedSince = redone.reduce<readonly NamesInTurn[]>(followRenames, [])
  const wanted = new Set(changed)
  for (const node of difference.all) if (!wanted.delete(node)) wanted.add(node)
  let lostRedo: string | undefined
  if (wanted.size === 0)
    for (const step of undone) {
      const reason = remake(step)
      lostRedo ??= reason
    }
  // Whoever goes on from here has nothing to redo.
  else if (remaking.difference.size > 0) for (const step of undone) steps.set(step, nothing)
  return { steps, wanted, renamed: renamedSince, lostRedo }
}

/** What a part of a change set has renamed. */
export function renamesIn(table: AxiomTable, { added, removed }: NumberedChanges, renames: Renames): Renames {
  return renames.filter(
    ([former, latter]) => declares(table, removed, former) && declares(table, added, latter),
  )
}

export function declares(table: AxiomTable, axioms: readonly number[], entity: Iri): boolean {
  return entityKinds.some(kind => axioms.includes(table.find({ type: "Declaration", kind, entity })))
}

/** Axioms by the names that stand in them. */
class NamedAxioms {
  readonly all = new Set<number>()
  readonly #table: AxiomTable
  readonly #byName = new Map<number, Set<number>>()
  readonly #isCommon = new Map<number, boolean>()

  constructor(table: AxiomTable, axioms: Iterable<number>) {
    this.#table = table
    for (const axiom of axioms) this.toggle(axiom)
  }

  toggle(axiom: number): void {
    const isNew = !this.all.delete(axiom)
    if (isNew) this.all.add(axiom)
    this.#table.eachNameIn(axiom, name => {
      const axioms = this.#byName.get(name) ?? new Set()
      this.#byName.set(name, axioms)
      if (isNew) axioms.add(axiom)
      else axioms.delete(axiom)
    })
  }

  /** Those that have to do with some axioms, also by the names that things have got since. */
  near(axioms: readonly number[], present: ReadonlyMap<number, number>): ReadonlySet<number> {
    const found = new Set<number>()
    if (this.all.size === 0) return found
    const names = new Set<number>()
    for (const axiom of axioms) {
      if (this.all.has(axiom)) found.add(axiom)
      this.#table.eachNameIn(axiom, name => names.add(name).add(present.get(name) ?? name))
    }
    for (const name of names)
      if (!this.#isStandard(name)) for (const axiom of this.#byName.get(name) ?? []) found.add(axiom)
    return found
  }

  /** Everything has to do with labels. */
  #isStandard(name: number): boolean {
    const known = this.#isCommon.get(name) ?? isStandardIri(this.#table.nameAt(name))
    this.#isCommon.set(name, known)
    return known
  }
}
