import type { AppliedChange } from "../../protocol/changes.ts"
import type { ChangePart, ChangeSet, Publication, Renames } from "../changes/ChangeSet.ts"
import { changesIn } from "../changes/LoggedContent.ts"
import { opposite } from "../changes/makeChanges.ts"
import { axiomsOf, type NumberedChanges, numbered, statesIn } from "../changes/numberedChanges.ts"
import { followRenames, type NamesInTurn, renamesOf } from "../changes/renames.ts"
import { nextStepTime } from "../changes/stepTime.ts"
import { underLaterNames } from "../changes/underLaterNames.ts"
import { type Difference, isAny } from "../comparing/compare.ts"
import {
  between,
  type Naming,
  namingsOf,
  type SidesUnderOneName,
  underOneName,
} from "../comparing/oneName.ts"
import { type Choices, settle, statedByOne } from "../comparing/settle.ts"
import { changesOf } from "../indexes/OntologyHeader.ts"
import type { Axiom, AxiomChanges } from "../owl/axioms.ts"
import { whileUnchanged } from "../owl/Ontology.ts"
import { Refusal } from "../Refusal.ts"
import type { HistoryEntry } from "../store/ChangeHistory.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { atOnce, inSlices, type Steps } from "../timeSlices.ts"
import type { Draft } from "./Draft.ts"
import type { Settling } from "./DraftBase.ts"
import { type ComparedDraft, metDifferences, sidesOf } from "./draftRecords.ts"

/** So often a large draft is compared while others go on with one of the two. Then they wait. */
const mostTries = 5

/** Some conflict has no choice, so nothing was changed. */
interface Undecided {
  readonly conflicts: readonly Difference[]
}

interface PublishingNote extends Pick<Publication, "request" | "reviewer" | "note"> {
  readonly author: ChangeSet["user"]
  readonly label: string
  /** Of the last step that is published; now when left out. */
  readonly upTo?: string
  /** The author publishes: what gives way to the shared ontology is given up in the draft, too. */
  readonly isByAuthor: boolean
}

/** A private draft, or the copy of one that belongs to a pull request, beside the ontology that everybody shares. */
export function besideShared(draft: Draft, choices?: Choices): ComparedDraft {
  const { shared, mine, theirs, version, learned } = draft.base
  // Two classes of which the same is said can swap their names without any change.
  const own = mine.size > 0 ? ownNames(draft) : []
  const namings = namingsOf(
    { ontology: draft.ontology, changed: mine },
    { ontology: shared.ontology, changed: theirs },
    { mine: own, theirs: shared.history.namesSince(version, learned) },
    choices,
    entity => shared.history.hasComeBack(entity),
  )
  if (namings.length === 0) return { draft, shared, mine, theirs }
  const state = `${draft.base.state} ${JSON.stringify(namings)}`
  const kept = latestSides.get(draft)
  if (kept?.state === state) return { draft, shared, mine, theirs, sides: kept.sides }
  const sides = underOneName(draft.ontology, shared.ontology, { mine, theirs }, namings, own)
  latestSides.set(draft, { state, sides })
  return { draft, shared, mine, theirs, sides }
}

/** The page asks for several comparisons after each edit, and a renamed entity may be named everywhere. */
const latestSides = new WeakMap<Draft, { readonly state: string; readonly sides: SidesUnderOneName }>()

/** All names of what the author of a draft has renamed, as far as that is not taken back or known to everybody. */
function ownNames(draft: Draft): readonly NamesInTurn[] {
  const { steps } = draft.base
  const { table } = draft.ontology
  const renamesLeftIn = ({ set }: HistoryEntry): Renames => {
    const renames = renamesOf(set)
    if (renames.length === 0) return []
    const names = new Set<number>()
    for (const { added, removed } of steps.contentOf(set.id))
      for (const node of [...added, ...removed]) table.eachNameIn(node, name => names.add(name))
    return renames.filter(pair => pair.some(name => names.has(table.findName(name))))
  }
  return draft.history
    .nextUndos(Number.POSITIVE_INFINITY)
    .reverse()
    .reduce<readonly NamesInTurn[]>((names, entry) => followRenames(names, renamesLeftIn(entry)), [])
}

/** Reads both while others have their turn. */
export function readBesideShared<Result>(
  draft: Draft,
  read: (compared: ComparedDraft) => Steps<Result>,
): Promise<Result> {
  return whileUnchanged([draft.ontology, draft.base.shared.ontology], () => read(besideShared(draft)))
}

/** Lets others have their turn, but not for ever: whoever edits all the time would keep it from its end. */
function patiently() {
  let tries = 0
  return async <Result>(work: Steps<Result>): Promise<Result> =>
    ++tries < mostTries ? inSlices(work) : atOnce(work)
}

/** What the user did in a draft, as far as it still makes a difference. */
export function ownParts(draft: Draft): readonly ChangePart[] {
  return ownSteps(draft).map(({ part }) => part)
}

interface OwnStep {
  readonly part: ChangePart
  readonly made: NumberedChanges
}

/** The same, with what is left of each. */
export function ownSteps(draft: Draft): readonly OwnStep[] {
  const { mine, steps } = draft.base
  const isOwn = ({ set }: HistoryEntry) =>
    steps
      .contentOf(set.id)
      .some(
        ({ added, removed }) => added.some(node => mine.has(node)) || removed.some(node => mine.has(node)),
      )
  return draft.history
    .nextUndos(Number.POSITIVE_INFINITY)
    .reverse()
    .filter(isOwn)
    .flatMap(({ set, undone }) =>
      set.parts.flatMap((part, index) => {
        const made = steps.contentOf(set.id)[index]
        return made && !undone.has(index) && !steps.isForgotten(set.id, index) ? { part, made } : []
      }),
    )
}

/** Brings to everybody what a draft has changed. The draft learns of it by itself (`Draft.catchUp`). */
export async function publish(
  draft: Draft,
  choices: Choices,
  { author, label, isByAuthor, upTo, ...about }: PublishingNote,
): Promise<AppliedChange | Undecided | undefined> {
  const { shared } = draft.base
  // The names that its author has chosen hold in the draft as well.
  if (isByAuthor && besideShared(draft).sides) {
    const pulled = await pull(draft, choices, author)
    if (pulled && "conflicts" in pulled) return pulled
  }
  const workOut = patiently()
  let published: Publishing | Undecided
  let { state } = draft.base
  do {
    // What a kill could still take away from the draft must not be public, and nothing is published twice.
    do {
      await draft.settled()
      await draft.catchUp()
    } while (draft.base.unlearned.length > 0)
    if (isByAuthor && draft.base.mine.size === 0) return undefined
    state = draft.base.state
    published = await workOut(publishing(draft, choices, isByAuthor))
  } while (draft.base.state !== state)
  if ("conflicts" in published) return published
  const parts = ownParts(draft)
  return shared.commit(published.changes, {
    user: author,
    label,
    operations: parts.flatMap(({ operations }) => operations),
    forgets: true,
    // It may be public already.
    isKept: true,
    renames: published.renames,
    publishes: {
      ...about,
      author: author.id,
      upTo: upTo ?? nextStepTime(),
      labels: parts.map(part => part.label),
      also: published.also,
      ...(published.named.length > 0 && { named: published.named }),
      ...(published.kept.length > 0 && { kept: published.kept }),
    },
  })
}

interface Publishing {
  /** For the shared ontology. */
  readonly changes: AxiomChanges
  /** What the draft takes over though nothing changes there: it is public already, or its author has chosen what is. */
  readonly also: AxiomChanges
  /** What both call otherwise than before. */
  readonly renames: Renames
  /** All names of whatever somebody has renamed. */
  readonly named: readonly string[]
  /** What the draft says of them otherwise than it knows then. */
  readonly kept: readonly Axiom[]
}

/** New names for the shared ontology. */
function newNames(namings: readonly Naming[]): Renames {
  return namings.flatMap(({ theirs, name }) => (theirs === name ? [] : [[theirs, name] as const]))
}

function* publishing(draft: Draft, choices: Choices, isByAuthor: boolean): Steps<Publishing | Undecided> {
  const { shared, steps } = draft.base
  const compared = besideShared(draft, choices)
  const sides = sidesOf(compared)
  const { mine, theirs, namings, isNaming } = sides
  const differences = yield* metDifferences(compared)
  let changes = (yield* settle(differences, choices))?.forTheirs
  if (!changes) return undecided(differences)
  const changed = yield* numbersOf(draft, changes)
  const also: { added: Axiom[]; removed: Axiom[] } = { added: [], removed: [] }
  const takeOver = (node: number, isStated: boolean) =>
    also[isStated ? "added" : "removed"].push(draft.ontology.read(node))
  /** What the draft knows since about renamed entities. */
  const known = new Map([...changed].filter(isNaming).map(node => [node, !theirs.ontology.isStated(node)]))
  for (const node of mine.changed) {
    yield
    if (changed.has(node)) continue
    const isPublic = theirs.ontology.isStated(node)
    // What a reviewer has decided against stays in the draft.
    const isTakenOver = isByAuthor || isPublic === mine.ontology.isStated(node)
    if (!isTakenOver) continue
    if (isNaming(node)) known.set(node, isPublic)
    else takeOver(node, isPublic)
  }
  const kept: Axiom[] = []
  if (namings.length > 0) {
    changes = opposite(changesOf(shared.ontology, between(sides.moved.theirs, changed)))
    const heard = sides.knowing(known, steps.axioms())
    // Its author has given a name to something else, which would then be there twice.
    if (!heard)
      throw new Refusal(
        "conflict",
        "Others and the author have renamed the same otherwise. Ask the author to pull first.",
      )
    for (const [node, isStated] of heard) {
      takeOver(node, isStated)
      if (draft.ontology.isStated(node) !== isStated) kept.push(draft.ontology.read(node))
    }
  }
  return { changes, also, kept, renames: newNames(namings), named: sides.names }
}

function* numbersOf({ ontology }: OpenOntology, { added, removed }: AxiomChanges): Steps<Set<number>> {
  const numbers = new Set<number>()
  for (const axiom of [...added, ...removed]) {
    yield
    numbers.add(ontology.table.find(axiom))
  }
  return numbers
}

/** Brings a draft up to date. What its author chose to keep is one step from then on. */
export async function pull(
  draft: Draft,
  choices: Choices,
  user: ChangeSet["user"],
): Promise<AppliedChange | Undecided | undefined> {
  const workOut = patiently()
  let refused: Undecided | undefined
  const change = await draft.settle(
    async () => {
      const pulled = await workOut(pulling(draft, choices))
      refused = "conflicts" in pulled ? pulled : undefined
      return "conflicts" in pulled ? undefined : pulled
    },
    { user, label: "Keep own changes" },
  )
  return refused ?? change
}

function* pulling(draft: Draft, choices: Choices): Steps<Settling | Undecided> {
  const { theirs, mine, steps } = draft.base
  const compared = besideShared(draft, choices)
  const sides = sidesOf(compared)
  const differences = yield* metDifferences(compared)
  const settlement = yield* settle(differences, choices)
  if (!settlement) return undecided(differences)
  const changes = settlement.forMine
  const { table } = draft.ontology
  const numberOf = (axiom: Axiom) => table.find(axiom)
  const settled = new Set(theirs)
  const wanted = new Set<number>()
  const changed = new Set([...changes.added, ...changes.removed].map(numberOf))
  for (const difference of differences) {
    yield
    if (!isAny(difference.theirs)) continue
    for (const node of Object.values(statedByOne(difference)).flat().map(numberOf)) {
      settled.add(node)
      // One side states it and the other does not: the draft keeps its own word unless it changes that.
      if (!changed.has(node)) wanted.add(node)
    }
  }
  if (sides.namings.length === 0) return { settled, wanted }
  // What will differ from the shared ontology is what could be published now.
  const own = between(sides.moved.theirs, yield* numbersOf(draft, settlement.forTheirs))
  for (const node of between(own, mine)) settled.add(node)
  // Names change all together: else somebody could take back one half.
  const isRenaming = [...settled].some(sides.isNaming)
  if (isRenaming)
    for (const node of [...mine, ...own, ...steps.axioms()]) if (sides.isNaming(node)) settled.add(node)
  return {
    settled,
    wanted: new Set([...settled].filter(node => own.has(node))),
    ...(isRenaming && { renames: newNames(sides.namings) }),
  }
}

function undecided(differences: readonly Difference[]): Undecided {
  return { conflicts: differences.filter(({ isConflict }) => isConflict) }
}

/** Forgets all that its author has done in a draft. */
export async function discard(draft: Draft, user: ChangeSet["user"]): Promise<AppliedChange | undefined> {
  const { mine, theirs, steps } = draft.base
  const settled = () => new Set([...mine, ...theirs, ...steps.axioms()])
  return draft.settle(() => ({ settled: settled(), wanted: new Set() }), { user, label: "Discard draft" })
}

/** Makes changes that were published, and taken out again, once more in a draft: they are its own again. */
export async function restore(
  draft: Draft,
  merged: HistoryEntry,
  user: ChangeSet["user"],
): Promise<AppliedChange | undefined> {
  const base = draft.base
  const { ontology, history } = base.shared
  const numbers = await base.shared.numbersIn(merged)
  const { label, parts, publishes } = merged.set
  const since = history.namesSince(Date.parse(merged.set.time))
  const later = (await base.shared.changesSince("redo", merged)).flatMap(changesIn)
  const restoring = (): Settling => {
    const renames = renamesOf(merged.set)
    let restored = statesIn(numbers)
    if (renames.length + since.length > 0) {
      // Whatever the draft says of a renamed entity by now comes along.
      const content = numbers.map(changes => axiomsOf(ontology.table, changes))
      const named = underLaterNames(draft.ontology, { renames, since, isBack: false }, content, later)
      if (named.isTaken)
        throw new Refusal(
          "conflict",
          "These changes rename something, and others have used one of the names since. Make them again by hand.",
        )
      const followed = [named.renaming, ...content.map(named.follow)]
      restored = statesIn(followed.map(changes => numbered(ontology.table, changes)))
    }
    const statesNow = new Map([...restored.keys()].map(node => [node, ontology.isStated(node)]))
    return { ...base.knowing(statesNow, (node, isStated) => restored.get(node) !== isStated), renames }
  }
  return draft.settle(restoring, {
    user,
    label: `Restore ${label}`,
    operations: parts.flatMap(({ operations }) => operations),
    ...(publishes?.request !== undefined && { restores: publishes.request }),
  })
}
