import type { AxiomChanges, Iri } from "../owl/axioms.ts"
import { underNames, withNewNodeNames } from "../owl/nodeNames.ts"
import { Ontology } from "../owl/Ontology.ts"
import { replaceIris } from "../owl/replaceIri.ts"
import { AxiomDifference } from "./AxiomDifference.ts"
import type { Renames } from "./ChangeSet.ts"
import { declaredIn } from "./makeChanges.ts"
import { type NamesInTurn, type NamesThen, presentNames } from "./renames.ts"

/** What a change set has renamed, and all names that entities had since, through its own undos and redos as well. */
export interface StepNames {
  readonly renames: Renames
  /** What the old names are by now, where earlier renamings were undone meanwhile. */
  readonly formerNames?: ReadonlyMap<Iri, Iri>
  /** The new names that gave way to yet others, which may have led back to them. */
  readonly renamedAgain?: ReadonlySet<Iri>
  readonly since: readonly NamesInTurn[]
  /** Those of what went when it was last made or taken back: nobody has given that a new name since. */
  readonly ofGone?: readonly NamesInTurn[]
  readonly isBack: boolean
}

/** A step by the names that hold when it is done: whatever was said of a renamed entity meanwhile gets its name as well. */
export interface NamedStep {
  /** Comes first, and is no change of what is said. */
  readonly renaming: AxiomChanges
  readonly follow: (changes: AxiomChanges) => AxiomChanges
  /** For what came later, which is told by present names. */
  readonly followLater: (changes: AxiomChanges) => AxiomChanges
  /** The entities that it renames, by their new names. */
  readonly renamed: readonly Iri[]
  /** A name that something else has by now. */
  readonly taken?: Iri | undefined
  /** What somebody has given yet another name since it was undone. */
  readonly renamedSince?: Iri | undefined
}

/** `content` is what the change set has changed, and `later` what came after it. */
export function underLaterNames(
  ontology: Ontology,
  { renames, formerNames, renamedAgain, isBack, ...known }: StepNames,
  content: readonly AxiomChanges[],
  later: readonly AxiomChanges[],
): NamedStep {
  if (!tellsAll(renames, content)) return asWritten({ renames, since: known.since, isBack }, later)
  const since = known.ofGone
    ? sinceThen(known.since, known.ofGone, comingWith(content, renames, isBack))
    : known.since
  const present = new Map<Iri, Iri>()
  for (const names of since) if (!present.has(names[0]!)) present.set(names[0]!, names.at(-1)!)
  const [before, after] = [new Map(present), new Map(present)]
  const names = new Map<Iri, Iri>()
  let renamedSince: Iri | undefined
  for (const [former, latter] of renames) {
    const first = formerNames?.get(former) ?? former
    const [from, to] = isBack ? [latter, first] : [first, latter]
    const now = present.get(latter) ?? from
    // Whoever has renamed it later has the last word.
    const isLast = now === from && !renamedAgain?.has(latter)
    const last = isLast ? to : now
    if (isLast) names.set(from, to)
    else if (!isBack) renamedSince = now
    before.set(former, last)
    after.set(latter, last)
  }
  const [added, removed] = isBack ? [before, after] : [after, before]
  const moved = [
    ...new Set([...names.keys()].flatMap(name => [...ontology.naming(name), ...ontology.commentsOf(name)])),
  ]
  const renaming = withNewNodeNames(
    ontology,
    withoutBoth({ removed: moved, added: moved.map(axiom => replaceIris(axiom, names)) }),
  )
  const taken =
    [...names].find(
      ([from, to]) => !names.has(to) && [from, to].every(name => ontology.kindsOf(name).length > 0),
    )?.[1] ?? takenByOthers(ontology, renames, since, content)
  return {
    renaming,
    follow: changes =>
      withoutBoth({
        added: underNames(changes.added, added),
        removed: underNames(changes.removed, removed),
      }),
    followLater: changes =>
      names.size === 0
        ? changes
        : withoutBoth({
            added: underNames(changes.added, names),
            removed: underNames(changes.removed, names),
          }),
    renamed: [...names.values()],
    taken,
    renamedSince,
  }
}

/** The entities that come with a step. */
function comingWith(content: readonly AxiomChanges[], renames: Renames, isBack: boolean): ReadonlySet<Iri> {
  const names = content.flatMap(({ added, removed }) => declaredIn(isBack ? removed : added))
  const renamed = new Set(renames.flat())
  return new Set(names.filter(name => !renamed.has(name)))
}

/** While they were away, only others can have got new names. */
function sinceThen(
  since: readonly NamesInTurn[],
  ofGone: readonly NamesInTurn[],
  coming: ReadonlySet<Iri>,
): readonly NamesInTurn[] {
  const own = new Map(ofGone.filter(([first]) => coming.has(first!)).map(names => [names[0]!, names]))
  const others = since.flatMap(names => {
    const [first, ...later] = names
    if (!coming.has(first!)) return [names]
    return own.get(first!)?.join(" ") === names.join(" ") ? [] : [[`another ${first}`, ...later]]
  })
  return [...others, ...own.values()]
}

/** What was changed at another time. */
export function underPresentNames({ added, removed }: AxiomChanges, names: NamesThen): AxiomChanges {
  if (names.renamings.at(-1)!.time < names.time) return { added, removed }
  return withoutBoth({
    added: underNames(added, presentNames(names, false)),
    removed: underNames(removed, presentNames(names, true)),
  })
}

/** A name that two things would have: one went, another was renamed to its name, and now the first one is meant or comes back. */
function takenByOthers(
  ontology: Ontology,
  renames: Renames,
  all: readonly NamesInTurn[],
  content: readonly AxiomChanges[],
): Iri | undefined {
  // What got a name only after that was given up came later, so that nothing here is about it.
  const begun = new Set<Iri>()
  const since = all.filter(([first]) => !begun.has(first!) && begun.add(first!))
  const renamed = new Set([...renames.map(([former]) => former), ...since.map(([first]) => first!)])
  const last = since.map(names => names.at(-1)!)
  const shared = last.filter((name, index) => !renamed.has(name) || last.indexOf(name) !== index)
  if (shared.length === 0) return undefined
  const named = Ontology.of(content.flatMap(({ added, removed }) => [...added, ...removed]))
  const isMeant = (name: Iri) => named.naming(name).length > 0
  return shared.find(name => {
    const newcomers = since.filter((_, index) => last[index] === name)
    const meant = newcomers.filter(([first]) => isMeant(first!)).length
    const isFirstMeant = !renamed.has(name) && isMeant(name)
    if (meant + (isFirstMeant ? 1 : 0) > 1) return true
    return (isFirstMeant || (meant > 0 && newcomers.length > 1)) && ontology.kindsOf(name).length > 0
  })
}

/** Where a name went from one entity to another, nothing tells what was said of both. */
function tellsAll(renames: Renames, content: readonly AxiomChanges[]): boolean {
  const declared = (part: keyof AxiomChanges) =>
    new Set(
      content.flatMap(changes =>
        changes[part].flatMap(axiom => (axiom.type === "Declaration" ? axiom.entity : [])),
      ),
    )
  const [added, removed] = [declared("added"), declared("removed")]
  return renames.every(([former, latter]) => removed.has(former) && added.has(latter))
}

/** Then it only goes as long as nobody else has used the names since. */
function asWritten({ renames, since, isBack }: StepNames, later: readonly AxiomChanges[]): NamedStep {
  const said = Ontology.of(later.flatMap(({ added, removed }) => [...added, ...removed]))
  // Its own undo has given the old names back.
  const back = new Map(isBack ? [] : renames.map(([former, latter]) => [latter, former]))
  const given = since.filter(([first, ...names]) => names.at(-1) !== (back.get(first!) ?? first)).flat()
  const isUsed = (name: Iri) =>
    said.naming(name).length + said.commentsOf(name).length > 0 || given.includes(name)
  const same = (changes: AxiomChanges) => changes
  const taken = renames.flat().find(isUsed)
  return {
    renaming: { added: [], removed: [] },
    follow: same,
    followLater: same,
    renamed: [],
    taken,
  }
}

/** What is added and removed is no change. */
function withoutBoth({ added, removed }: AxiomChanges): AxiomChanges {
  const difference = AxiomDifference.of([
    { added: [], removed },
    { added, removed: [] },
  ])
  return { added: [...difference.added.axioms()], removed: [...difference.removed.axioms()] }
}
