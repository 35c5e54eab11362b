import type { AppliedChange } from "../../protocol/changes.ts"
import type { Axiom, AxiomChanges } from "../owl/axioms.ts"
import { whileUnchanged } from "../owl/Ontology.ts"
import type { HistoryEntry } from "../store/ChangeHistory.ts"
import type { ChangePart, ChangeSet, Publication } from "../store/ChangeSet.ts"
import type { DraftBase, Settling } from "../store/DraftBase.ts"
import { type NumberedChanges, statesIn } from "../store/DraftSteps.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { nextStepTime } from "../store/stepTime.ts"
import { atOnce, inSlices, type Steps } from "../timeSlices.ts"
import { type Difference, isAny } from "./compare.ts"
import { type ComparedDraft, metDifferences } from "./draftRecords.ts"
import { type Choices, settle, statedByOne } from "./settle.ts"

/** So often a large draft is compared while others go on with one of the two. Then they wait. */
const mostTries = 5

/** Some conflict has no choice, so nothing was changed. */
export interface Undecided {
  readonly conflicts: readonly Difference[]
}

interface PublishingNote extends Pick<Publication, "request" | "note"> {
  readonly author: ChangeSet["user"]
  readonly label: string
  /** Of the last step that is published; now when left out. */
  readonly upTo?: string
  /** The author publishes: what gives way to the shared ontology is given up in the draft, too. */
  readonly isByAuthor: boolean
}

/** A private draft, or the copy of one that belongs to a pull request, beside the ontology that everybody shares. */
export function besideShared(draft: OpenOntology): ComparedDraft {
  const { shared, mine, theirs } = baseOf(draft)
  return { draft, shared, mine, theirs }
}

/** Reads both while others have their turn. */
export function readBesideShared<Result>(
  draft: OpenOntology,
  read: (compared: ComparedDraft) => Steps<Result>,
): Promise<Result> {
  return whileUnchanged([draft.ontology, baseOf(draft).shared.ontology], () => read(besideShared(draft)))
}

/** Lets others have their turn, but not for ever: whoever edits all the time would keep it from its end. */
function patiently() {
  let tries = 0
  return async <Result>(work: Steps<Result>): Promise<Result> =>
    ++tries < mostTries ? inSlices(work) : atOnce(work)
}

function baseOf({ base }: OpenOntology): DraftBase {
  if (!base) throw new Error("Only a private draft can be published or brought up to date.")
  return base
}

/** What the user did in a draft, as far as it still makes a difference. */
export function ownParts(draft: OpenOntology): readonly ChangePart[] {
  return ownSteps(draft).map(({ part }) => part)
}

interface OwnStep {
  readonly part: ChangePart
  readonly made: NumberedChanges
}

/** The same, with what is left of each. */
export function ownSteps(draft: OpenOntology): readonly OwnStep[] {
  const { mine, steps } = baseOf(draft)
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

/** Brings to everybody what a draft has changed. The draft learns of it by itself (`OpenOntology.catchUp`). */
export async function publish(
  draft: OpenOntology,
  choices: Choices,
  { author, label, isByAuthor, upTo, ...about }: PublishingNote,
): Promise<AppliedChange | Undecided | undefined> {
  const { shared } = baseOf(draft)
  const workOut = patiently()
  let published: Publishing | Undecided
  let { state } = baseOf(draft)
  do {
    // What a kill could still take away from the draft must not be public, and nothing is published twice.
    do {
      await draft.settled()
      await draft.catchUp()
    } while (baseOf(draft).unlearned.length > 0)
    if (isByAuthor && baseOf(draft).mine.size === 0) return undefined
    state = baseOf(draft).state
    published = await workOut(publishing(draft, choices, isByAuthor))
  } while (baseOf(draft).state !== state)
  if ("conflicts" in published) return published
  const parts = ownParts(draft)
  return shared.commit(published.changes, {
    user: author,
    label,
    operations: parts.flatMap(({ operations }) => operations),
    forgets: true,
    // It may be public already.
    isKept: true,
    publishes: {
      ...about,
      author: author.id,
      upTo: upTo ?? nextStepTime(),
      labels: parts.map(part => part.label),
      also: published.also,
    },
  })
}

interface Publishing {
  /** For the shared ontology. */
  readonly changes: AxiomChanges
  /** What the draft takes over though nothing changes there: it is public already, or its author has chosen what is. */
  readonly also: AxiomChanges
}

function* publishing(
  draft: OpenOntology,
  choices: Choices,
  isByAuthor: boolean,
): Steps<Publishing | Undecided> {
  const { mine, shared } = baseOf(draft)
  const differences = yield* metDifferences(besideShared(draft))
  const changes = (yield* settle(differences, choices))?.forTheirs
  if (!changes) return undecided(differences)
  const { table } = draft.ontology
  const changed = new Set<number>()
  for (const axiom of [...changes.added, ...changes.removed]) {
    yield
    changed.add(table.find(axiom))
  }
  const also: { added: Axiom[]; removed: Axiom[] } = { added: [], removed: [] }
  for (const node of mine) {
    yield
    const isPublic = shared.ontology.isStated(node)
    // What a reviewer has decided against stays in the draft.
    const isTakenOver = isByAuthor || isPublic === draft.ontology.isStated(node)
    if (changed.has(node)) continue
    if (isTakenOver) also[isPublic ? "added" : "removed"].push(draft.ontology.read(node))
  }
  return { changes, also }
}

/** Brings a draft up to date. What its author chose to keep is one step from then on. */
export async function pull(
  draft: OpenOntology,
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

function* pulling(draft: OpenOntology, choices: Choices): Steps<Settling | Undecided> {
  const { theirs } = baseOf(draft)
  const differences = yield* metDifferences(besideShared(draft))
  const changes = (yield* settle(differences, choices))?.forMine
  if (!changes) return undecided(differences)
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
  return { settled, wanted }
}

function undecided(differences: readonly Difference[]): Undecided {
  return { conflicts: differences.filter(({ isConflict }) => isConflict) }
}

/** Forgets all that its author has done in a draft. */
export async function discard(
  draft: OpenOntology,
  user: ChangeSet["user"],
): Promise<AppliedChange | undefined> {
  const { mine, theirs, steps } = baseOf(draft)
  const settled = () => new Set([...mine, ...theirs, ...steps.axioms()])
  return draft.settle(() => ({ settled: settled(), wanted: new Set() }), { user, label: "Discard draft" })
}

/** Makes changes that were published, and taken out again, once more in a draft: they are its own again. */
export async function restore(
  draft: OpenOntology,
  merged: HistoryEntry,
  user: ChangeSet["user"],
): Promise<AppliedChange | undefined> {
  const base = baseOf(draft)
  const { ontology } = base.shared
  const restored = statesIn(await base.shared.numbersIn(merged))
  const { label, parts, publishes } = merged.set
  const statesNow = () => new Map([...restored.keys()].map(node => [node, ontology.isStated(node)]))
  const isWanted = (node: number, isStated: boolean) => restored.get(node) !== isStated
  return draft.settle(() => base.knowing(statesNow(), isWanted), {
    user,
    label: `Restore ${label}`,
    operations: parts.flatMap(({ operations }) => operations),
    ...(publishes?.request !== undefined && { restores: publishes.request }),
  })
}
