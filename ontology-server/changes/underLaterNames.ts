import type { AxiomChanges, Iri } from "../owl/axioms.ts"
import { underNames, withNewNodeNames } from "../owl/nodeNames.ts"
import { Ontology } from "../owl/Ontology.ts"
import { replaceIris } from "../owl/replaceIri.ts"
import { AxiomDifference } from "./AxiomDifference.ts"
import type { Renames } from "./ChangeSet.ts"
import type { NamesInTurn } from "./renames.ts"

/** What a change set has renamed, and all names that entities had since, through its own undos and redos as well. */
export interface StepNames {
  readonly renames: Renames
  readonly since: readonly NamesInTurn[]
  readonly isBack: boolean
}

/** A step by the names that hold when it is done: whatever was said of a renamed entity meanwhile gets its name as well. */
interface NamedStep {
  /** Comes first, and is no change of what is said. */
  readonly renaming: AxiomChanges
  readonly follow: (changes: AxiomChanges) => AxiomChanges
  readonly followLater: (changes: AxiomChanges) => AxiomChanges
  /** Something else has the name by now. */
  readonly isTaken: boolean
}

/** `content` is what the change set has changed, and `later` what came after it. */
export function underLaterNames(
  ontology: Ontology,
  { renames, since, isBack }: StepNames,
  content: readonly AxiomChanges[],
  later: readonly AxiomChanges[],
): NamedStep {
  if (!tellsAll(renames, content)) return asWritten(renames, later)
  const present = new Map<Iri, Iri>()
  const anyTime = new Map<Iri, Iri>()
  for (const names of since) {
    const [first, last] = [names[0]!, names.at(-1)!]
    if (!present.has(first)) present.set(first, last)
    for (const name of names) anyTime.set(name, last)
  }
  const [before, after] = [new Map(present), new Map(present)]
  const names = new Map<Iri, Iri>()
  for (const [former, latter] of renames) {
    const [from, to] = isBack ? [latter, former] : [former, latter]
    const now = present.get(latter) ?? from
    // Whoever has renamed it later has the last word.
    const last = now === from ? to : now
    if (now === from) names.set(from, to)
    before.set(former, last)
    after.set(latter, last)
    for (const name of [former, latter, now]) anyTime.set(name, last)
  }
  const [added, removed] = isBack ? [before, after] : [after, before]
  const moved = [
    ...new Set([...names.keys()].flatMap(name => [...ontology.naming(name), ...ontology.commentsOf(name)])),
  ]
  const renaming = withNewNodeNames(
    ontology,
    withoutBoth({ removed: moved, added: moved.map(axiom => replaceIris(axiom, names)) }),
  )
  return {
    renaming,
    follow: changes =>
      withoutBoth({
        added: underNames(changes.added, added),
        removed: underNames(changes.removed, removed),
      }),
    followLater: changes =>
      withoutBoth({
        added: underNames(changes.added, anyTime),
        removed: underNames(changes.removed, anyTime),
      }),
    isTaken: [...names].some(
      ([from, to]) => !names.has(to) && [from, to].every(name => ontology.kindsOf(name).length > 0),
    ),
  }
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
function asWritten(renames: Renames, later: readonly AxiomChanges[]): NamedStep {
  const since = Ontology.of(later.flatMap(({ added, removed }) => [...added, ...removed]))
  const isUsed = (name: Iri) => since.naming(name).length + since.commentsOf(name).length > 0
  const same = (changes: AxiomChanges) => changes
  return {
    renaming: { added: [], removed: [] },
    follow: same,
    followLater: same,
    isTaken: renames.some(pair => pair.some(isUsed)),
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
