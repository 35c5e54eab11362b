import type { AppliedChange } from "../../protocol/changes.ts"
import type { ChangePart, ChangeSet, Publication, Renames } from "../changes/ChangeSet.ts"
import { declaredIn, isNothing, opposite } from "../changes/makeChanges.ts"
import type { NumberedChanges } from "../changes/numberedChanges.ts"
import { followRenames, type NamesInTurn, renamesOf } from "../changes/renames.ts"
import { nextStepTime } from "../changes/stepTime.ts"
import type { Difference } from "../comparing/compare.ts"
import { type Item, itemOf } from "../comparing/itemOf.ts"
import {
  between,
  type Naming,
  namingsOf,
  type SidesUnderOneName,
  underOneName,
} from "../comparing/oneName.ts"
import { type Choices, settle } from "../comparing/settle.ts"
import { changesOf } from "../indexes/OntologyHeader.ts"
import { type AxiomTable, kindOf } from "../owl/AxiomTable.ts"
import type { Axiom, AxiomChanges, Iri } from "../owl/axioms.ts"
import { whileUnchanged } from "../owl/Ontology.ts"
import type { HistoryEntry } from "../store/ChangeHistory.ts"
import { declareInText } from "../store/declareInText.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { atOnce, inSlices, type Steps } from "../timeSlices.ts"
import type { Draft } from "./Draft.ts"
import type { Settling } from "./DraftBase.ts"
import { type ComparedDraft, metDifferences, sidesOf } from "./draftRecords.ts"

const DECLARATION = kindOf("Declaration")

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
  const { shared, mine, theirs } = draft.base
  // Two classes of which the same is said can swap their names without any change.
  const own = mine.size > 0 ? ownNames(draft) : []
  const namings = namingsOf(
    { ontology: draft.ontology, changed: mine },
    { ontology: shared.ontology, changed: theirs },
    { mine: own, theirs: draft.base.othersNames },
    choices,
    entity => shared.history.hasComeBack(entity),
  )
  if (namings.length === 0) return { draft, shared, mine, theirs }
  const state = `${draft.base.state} ${JSON.stringify(namings)}`
  const kept = latestSides.get(draft)
  if (kept?.state === state) return { draft, shared, mine, theirs, sides: kept.sides }
  const sides = underOneName(draft.ontology, shared.ontology, { mine, theirs }, namings)
  latestSides.set(draft, { state, sides })
  return { draft, shared, mine, theirs, sides }
}

/** The page asks for several comparisons after each edit, and a renamed entity may be named everywhere. */
const latestSides = new WeakMap<Draft, { readonly state: string; readonly sides: SidesUnderOneName }>()

/** All names of what the author of a draft has renamed, as far as that is not taken back or known to everybody. */
export function ownNames(draft: Draft): readonly NamesInTurn[] {
  return ownTurns(draft).names
}

/** The same, and all names of what its author has renamed and then deleted. */
function ownTurns(draft: Draft): Record<"names" | "ofGone", readonly NamesInTurn[]> {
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
  const endedIn = ({ set, undone }: HistoryEntry): ReadonlySet<Iri> => {
    const contents = steps.contentOf(set.id).filter((_, part) => !undone.has(part))
    const begun = new Set(contents.flatMap(({ added }) => declarationsIn(table, added)))
    const ended = contents.flatMap(({ removed }) => declarationsIn(table, removed))
    return new Set(ended.filter(name => !begun.has(name)))
  }
  let names: readonly NamesInTurn[] = []
  const ofGone: NamesInTurn[] = []
  for (const entry of draft.history.nextUndos(Number.POSITIVE_INFINITY).reverse()) {
    names = followRenames(names, renamesLeftIn(entry))
    if (names.length === 0) continue
    // Something else may have got the name of what was deleted.
    const ended = endedIn(entry)
    const isGone = (turns: NamesInTurn) => ended.has(turns.at(-1)!)
    ofGone.push(...names.filter(isGone))
    names = names.filter(turns => !isGone(turns))
  }
  return { names, ofGone }
}

function declarationsIn(table: AxiomTable, axioms: readonly number[]): readonly Iri[] {
  const names: Iri[] = []
  for (const axiom of axioms)
    if (table.nodes.kind(table.bare(axiom)) === DECLARATION)
      table.eachNameIn(axiom, name => names.push(table.nameAt(name)))
  return names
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
  const workOut = patiently()
  let published: Publishing
  for (;;) {
    // What a kill could still take away from the draft must not be public, and nothing is published twice.
    do {
      await draft.settled()
      await draft.catchUp()
    } while (draft.base.unlearned.length > 0)
    if (isByAuthor && draft.base.mine.size === 0) return undefined
    const { state } = draft.base
    const workedOut = await workOut(publishing(draft, choices))
    if (draft.base.state !== state) continue
    if ("conflicts" in workedOut) return workedOut
    published = workedOut
    if (!isByAuthor || published.declined.length === 0) break
    // What its author gives up goes from the draft as well.
    const pulled = await pull(draft, choices, author)
    if (pulled && "conflicts" in pulled) return pulled
  }
  const { changes, also, declined, revived } = published
  const parts = ownParts(draft)
  const declares = parts.flatMap(part => part.declares ?? [])
  const change = await shared.commit(changes, {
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
      declined,
      ...(!isNothing(also) && { also }),
      ...(revived.length > 0 && { revived }),
    },
  })
  return declareInText(shared, declares, author, change)
}

interface Publishing {
  /** For the shared ontology. */
  readonly changes: AxiomChanges
  /** What others have said meanwhile, too. */
  readonly also: AxiomChanges
  /** What both call otherwise than before. */
  readonly renames: Renames
  /** What stays as the others have it, by all of its names. */
  readonly declined: readonly Item[]
  /** What others have deleted and the draft has kept, by their names. Should they take that back, it is the same. */
  readonly revived: readonly Iri[]
}

/** New names for the shared ontology. */
function newNames(namings: readonly Naming[]): Renames {
  return namings.flatMap(({ theirs, name }) => (theirs === name ? [] : [[theirs, name] as const]))
}

function* publishing(draft: Draft, choices: Choices): Steps<Publishing | Undecided> {
  const { shared } = draft.base
  const compared = besideShared(draft, choices)
  const { mine, theirs, namings, moved } = sidesOf(compared)
  const differences = yield* metDifferences(compared)
  const settlement = yield* settle(differences, choices)
  if (!settlement) return undecided(differences)
  const own = ownNames(draft)
  const also = { added: [] as Axiom[], removed: [] as Axiom[] }
  const decided = decidedIn(draft, differences)
  for (const node of mine.changed) {
    yield
    // Where both have changed something else, what they have in common is only half of it.
    if (decided.has(itemOf(draft.ontology.table, node))) continue
    const isStated = mine.ontology.isStated(node)
    if (isStated === theirs.ontology.isStated(node))
      also[isStated ? "added" : "removed"].push(draft.ontology.read(node))
  }
  const declined = decidedIn(draft, differences, item => choices.get(item) === "theirs")
  let changes = settlement.forTheirs
  if (namings.length > 0)
    changes = opposite(changesOf(shared.ontology, between(moved.theirs, yield* numbersOf(draft, changes))))
  const [added, removed] = [declaredIn(changes.added), declaredIn(changes.removed)]
  const isCarriedOut = ([, name]: Renames[number]) =>
    added.includes(name) || (shared.ontology.kindsOf(name).length > 0 && !removed.includes(name))
  const revived = yield* keptIn(draft, own, declaredIn(settlement.forTheirs.added))
  const renames = new Map([...newNames(namings).filter(isCarriedOut), ...revived])
  return {
    changes,
    also,
    renames: [...renames].filter(([former, name]) => former !== name),
    declined: [...declined],
    revived: revived.map(([name]) => name),
  }
}

/** What others have deleted of the entities that a draft states, by the last names that they gave, and those that the draft gives. */
function* keptIn({ base }: Draft, own: readonly NamesInTurn[], entities: readonly Iri[]): Steps<Renames> {
  const { ontology, history } = base.shared
  const ownTurns = new Map(own.map(names => [names.at(-1)!, names]))
  const theirs = new Map(base.othersNames.map(names => [names[0]!, names.at(-1)!]))
  const kept: (readonly [Iri, Iri])[] = []
  for (const name of entities) {
    yield
    const former = (ownTurns.get(name) ?? [name]).find(
      each => history.tellsOfEnd(each) || history.irisOf(each).length > 1,
    )
    const last = former && (theirs.get(former) ?? former)
    if (last && ontology.kindsOf(last).length === 0) kept.push([last, name])
  }
  return kept
}

/** What people have decided about in conflicts, by all names that it has had in the draft, or has. */
function decidedIn(
  draft: Draft,
  differences: readonly Difference[],
  isMeant: (item: Item) => boolean = () => true,
): ReadonlySet<Item> {
  const decided = new Set<Item>()
  for (const { item, isConflict, naming } of differences) {
    if (!isConflict || !isMeant(item)) continue
    for (const name of [item, ...(naming ? [naming.former, naming.mine, naming.theirs] : [])])
      decided.add(name)
  }
  const { names, ofGone } = ownTurns(draft)
  const known = [
    ...names.filter(turns => decided.has(turns.at(-1)!)),
    ...ofGone.filter(turns => decided.has(turns[0]!)),
  ]
  return new Set([...decided, ...known.flat()])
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

/** What a pull would make of a draft. */
export function* pulling(draft: Draft, choices: Choices): Steps<Settling | Undecided> {
  const compared = besideShared(draft, choices)
  const { namings, moved } = sidesOf(compared)
  const differences = yield* metDifferences(compared)
  const settlement = yield* settle(differences, choices)
  if (!settlement) return undecided(differences)
  // What will differ from the shared ontology is what could be published now.
  const own = between(moved.theirs, yield* numbersOf(draft, settlement.forTheirs))
  const names = ownNames(draft)
  const kept = yield* keptIn(draft, names, declaredIn(settlement.forTheirs.added))
  const renames = [...new Map([...newNames(namings), ...kept])].filter(([former, name]) => former !== name)
  return { own, decided: decidedIn(draft, differences), renames }
}

function undecided(differences: readonly Difference[]): Undecided {
  return { conflicts: differences.filter(({ isConflict }) => isConflict) }
}

/** Forgets all that its author has done in a draft. */
export async function discard(draft: Draft, user: ChangeSet["user"]): Promise<AppliedChange | undefined> {
  const dropped = () => draft.base.steps.parts()
  return draft.settle(() => ({ own: new Set(), dropped: dropped() }), { user, label: "Discard draft" })
}
