import { isReplacing, type RecordedOperation, type Renames } from "../changes/ChangeSet.ts"
import type { NumberedChanges } from "../changes/numberedChanges.ts"
import { followRenames, type NamesInTurn, renamesOf } from "../changes/renames.ts"
import { type Item, itemOf } from "../comparing/itemOf.ts"
import { between } from "../comparing/oneName.ts"
import type { Iri } from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"
import type { HistoryEntry } from "../store/ChangeHistory.ts"
import { atOnce } from "../timeSlices.ts"
import type { Draft } from "./Draft.ts"
import { publishedBy, type Settling } from "./DraftBase.ts"
import type { StepPart } from "./DraftSteps.ts"
import { type DraftStep, declares, type RemadeSteps, remakeSteps, renamesIn } from "./remakeSteps.ts"

/** What becomes of a draft's own steps when it takes something over: which belong to the base, and what the others change from then on. */

const noChanges: NumberedChanges = { added: [], removed: [] }

/** Steps that were published belong to the base, but for those about what a reviewer has decided otherwise. */
export function learning(draft: Draft, upTo: string, declined: ReadonlySet<Item>): Settling {
  const { base, ontology } = draft
  const published = base.steps.inForceAt(upTo).map(([id, part]) => stepOf(draft, id, part, declined))
  const remaking = {
    done: published,
    undone: [],
    difference: new Set<number>(),
    changed: new Set<number>(),
    renamed: [],
    base: () => copyWithout(draft, base.mine),
    nameOf: (iri: Iri) => iri,
  }
  const without = declined.size > 0 ? remakeSteps(ontology.table, remaking) : undefined
  const learned = new Set<number>()
  const dropped: StepPart[] = []
  for (const step of published) {
    const { added, removed } = without?.steps.get(step) ?? step.changes
    for (const node of [...added, ...removed]) if (!learned.delete(node)) learned.add(node)
    if (added.length + removed.length > 0) dropped.push([step.id, step.part])
  }
  return { own: between(base.mine, learned), learned, dropped }
}

/** What a reviewer has decided otherwise, from when a change set did not say that. */
export async function formerlyDeclined(draft: Draft, entry: HistoryEntry): Promise<readonly Item[]> {
  const { steps } = draft.base
  const { table } = draft.ontology
  const known = publishedBy(entry.set, await draft.shared.numbersIn(entry), table)
  const changed = steps.changedBy(steps.inForceAt(entry.set.publishes?.upTo ?? ""))
  return [...changed].filter(node => !known.has(node)).map(node => itemOf(table, node))
}

function copyWithout(draft: Draft, changed: ReadonlySet<number>): Ontology {
  const copy = draft.ontology.copy()
  atOnce(copy.toggle(changed))
  return copy
}

/** It is left out when it is about any of these. */
function stepOf(draft: Draft, id: string, part: number, leftOut?: ReadonlySet<Item>): DraftStep {
  const { table } = draft.ontology
  const changes = draft.base.steps.contentOf(id)[part] ?? noChanges
  const set = draft.history.get(id)?.set
  const all = set ? renamesOf(set) : []
  const renames = set?.parts.length === 1 ? all : renamesIn(table, changes, all)
  const isAbout = (node: number) => leftOut!.has(itemOf(table, node))
  const isLeftOut = !!leftOut?.size && [...changes.added, ...changes.removed].some(isAbout)
  const made = set?.parts[part]
  return { id, part, changes, renames, isReplacing: !!made && isReplacing(made), isLeftOut }
}

/** The draft's own steps, for what they build on from then on. */
export function stepsAfter(
  draft: Draft,
  { learned, dropped = [], decided }: Settling,
  changed: ReadonlySet<number>,
): RemadeSteps {
  const { base, ontology, history, shared } = draft
  const left = new Map(base.steps.parts().map(part => [part.join(" "), part]))
  const gone = dropped.map(([id, part]) => ({ ...stepOf(draft, id, part), isLeftOut: true }))
  const isGone = new Map(gone.map(step => [`${step.id} ${step.part}`, step]))
  const stepsIn = (entries: readonly HistoryEntry[], areUndone: boolean) =>
    entries.flatMap(({ set: { id, parts }, undone }) =>
      [...parts.keys()].flatMap(part => {
        const key = `${id} ${part}`
        if (undone.has(part) !== areUndone || !left.delete(key)) return []
        return isGone.get(key) ?? stepOf(draft, id, part, decided)
      }),
    )
  const others = () => base.othersNames.map(names => [names[0]!, names.at(-1)!] as const)
  const difference = learned ?? base.theirs
  const remade = remakeSteps(ontology.table, {
    done: stepsIn(history.nextUndos(Number.POSITIVE_INFINITY).reverse(), false),
    undone: stepsIn(history.nextRedos(Number.POSITIVE_INFINITY), true),
    difference,
    changed,
    renamed: learned ? gone.map(({ renames }) => renames) : [others()],
    base: () => (learned ? copyWithout(draft, between(base.mine, learned)) : shared.ontology.copy()),
    nameOf: iri => shared.names.label(iri),
  })
  if (difference.size === 0) return remade
  // Nobody can redo these any more. A request may still have them, but they would no longer fit.
  const lost = [...left.values()].map(([id, part]) => [stepOf(draft, id, part), noChanges] as const)
  return { ...remade, steps: new Map([...remade.steps, ...lost]) }
}

/** What the draft calls otherwise than its base by what its steps no longer change themselves. */
export function renamesBeyond(
  draft: Draft,
  { dropped = [], renames = [] }: Settling,
  { steps, renamed }: RemadeSteps,
  wanted: NumberedChanges,
): Renames {
  const { history, ontology } = draft
  const isDropped = new Set(dropped.map(([id]) => id))
  const folded = [...steps].flatMap(([{ id, part, renames }, { added }]) =>
    added.length > 0 || isDropped.has(id) || history.get(id)?.undone.has(part) ? [] : [renames],
  )
  // What was published is one the other way round where its author has taken it back.
  const takenBack = [...isDropped].reverse().flatMap(id => {
    const entry = history.get(id)
    return entry?.undone.size
      ? [renamesOf(entry.set).map(([former, latter]) => [latter, former] as const)]
      : []
  })
  const inTurn = [...takenBack, ...folded].reduce<readonly NamesInTurn[]>(followRenames, [])
  const nameNow = (name: Iri) => renamed.find(([first]) => first === name)?.at(-1) ?? name
  const passedOn = new Set(inTurn.map(names => names.at(-1)!))
  // Where something else had the new name, only the old one tells of it.
  const isMade = ([former, latter]: Renames[number]) =>
    (ontology.kindsOf(former).length === 0 || passedOn.has(former)) &&
    (declares(ontology.table, wanted.removed, former) || declares(ontology.table, wanted.added, latter))
  const isThere = ([former, latter]: Renames[number]) =>
    former !== latter && ontology.kindsOf(latter).length > 0
  const chosen = renames.map(([former, latter]) => [nameNow(former), latter] as const).filter(isThere)
  const [formerNames, latterNames] = [0, 1].map(which => new Set(chosen.map(pair => pair[which]!)))
  // These have the names from before what is taken over.
  const own = inTurn
    .map(names => [names[0]!, names.at(-1)!] as const)
    .filter(pair => isMade(pair) && isThere(pair))
    .filter(([former, latter]) => !formerNames!.has(former) && !latterNames!.has(latter))
  const all = [...own, ...chosen]
  // Each new name once, and each old one.
  const byLatter = new Map(all.map(([former, latter]) => [latter, former]))
  return [...new Map([...byLatter].map(([latter, former]) => [former, latter]))]
}

/** What the user did of which nothing is left but what the draft wants beyond its steps. */
export function operationsBeyond(draft: Draft, { steps, wanted }: RemadeSteps): readonly RecordedOperation[] {
  const isMeant = ({ added, removed }: NumberedChanges) =>
    [...added, ...removed].some(node => wanted.has(node))
  const kept = [...steps.keys()]
    .filter(({ changes }) => isMeant(changes))
    .flatMap(({ id, part }) => draft.history.get(id)?.set.parts[part]?.operations ?? [])
  if (kept.length > 0) return kept
  const value = `${wanted.size} ${wanted.size === 1 ? "axiom" : "axioms"} changed`
  return [{ operationType: "bulkGraphEdit", operationData: { label: "Kept in the draft", value } }]
}
