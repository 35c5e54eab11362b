import type { ChangeSet } from "../changes/ChangeSet.ts"
import { isRead, type LoggedContent } from "../changes/LoggedContent.ts"
import { declaredIn } from "../changes/makeChanges.ts"
import { jsonOf } from "../changes/OntologyCopy.ts"
import { LaterChanges } from "../changes/obstacleTo.ts"
import { presentNames, renamesOf } from "../changes/renames.ts"
import type { Axiom, AxiomChanges } from "../owl/axioms.ts"
import { underNames } from "../owl/nodeNames.ts"
import { Ontology } from "../owl/Ontology.ts"
import { isStandardIri } from "../owl/vocabulary.ts"
import type { ChangeHistory, HistoryEntry } from "./ChangeHistory.ts"
import type { OpenOntology } from "./OpenOntology.ts"

interface OwnContent {
  readonly content: LoggedContent
  /** The first change set that has left something to this one: whatever came since may build on that. */
  readonly from?: HistoryEntry
}

/**
 * What it takes to undo a change set or to make it again. What a published draft says as well, though it was public already, stays
 * with that, and goes when the draft is taken back, too.
 */
export async function ownContent(open: OpenOntology, entry: HistoryEntry): Promise<OwnContent> {
  const { history } = open
  const content = await open.contentOf(entry)
  if (open.isDraft) return { content }
  const others = history.publications.filter(
    ({ set, undone }) => set.id !== entry.set.id && undone.size === 0 && alsoSaidBy(set),
  )
  const also = alsoSaidBy(entry.set)
  if (others.length === 0 && !also) return { content }

  const said = LaterChanges.of(others.map(({ set }) => calledNow(history, set, alsoSaidBy(set)!)))
  const ended = declaredIn([...said.removed.axioms("Declaration")])
  const own = (changes: AxiomChanges, isBefore = false) => {
    const now = calledNow(history, entry.set, changes, isBefore)
    const [added, removed] = [Ontology.of(now.added), Ontology.of(now.removed)]
    // Nothing of what another one has removed comes back.
    for (const axiom of ended.flatMap(entity => removed.naming(entity))) said.removed.add(axiom)
    // What has only got another name was there before.
    const isRenamed = (axiom: Axiom) => added.has(axiom) && removed.has(axiom)
    return filtered(changes, now, (axiom, kind) => isRenamed(axiom) || !said[kind].has(axiom))
  }
  const parts = (await open.readWhole(entry)).map(changes => own(changes, true))
  const { left, from } = await leftTo(open, entry, also)
  const { added, removed } = own(left)
  // Here all has its new names, but what a step removes has those from before.
  const formerNames = new Map(renamesOf(entry.set).map(([former, latter]) => [latter, former]))
  const known = Ontology.of(parts[0]!.added)
  const isOver = Ontology.of(underNames(added, formerNames))
  parts[0] = {
    added: [...parts[0]!.added, ...added.filter(axiom => !known.has(axiom))],
    removed: [...parts[0]!.removed.filter(axiom => !isOver.has(axiom)), ...underNames(removed, formerNames)],
  }
  return { content: isRead(content) ? parts : jsonOf(parts), ...(from && { from }) }
}

/** Of what a published draft says as well, that which whoever had said it first has taken back meanwhile. */
async function leftTo(
  open: OpenOntology,
  { set }: HistoryEntry,
  also: AxiomChanges = { added: [], removed: [] },
): Promise<{ readonly left: AxiomChanges; readonly from?: HistoryEntry }> {
  const { history } = open
  const now = calledNow(history, set, also)
  const { table } = Ontology.of([...now.added, ...now.removed])
  const names = [...table.names()].map(name => table.textAt(name)).filter(name => !isStandardIri(name))
  const gone = LaterChanges.of([])
  let from: HistoryEntry | undefined
  for (const entry of history.about(...names.flatMap(name => history.irisOf(name)))) {
    if (entry.set.id === set.id || entry.undone.size === 0) continue
    const content = await open.readWhole(entry)
    for (const part of entry.undone) gone.include(calledNow(history, entry.set, content[part]!, true))
    from = entry
  }
  return { left: filtered(also, now, (axiom, kind) => gone[kind].has(axiom)), ...(from && { from }) }
}

/** Former logs also have what an author has given up there. */
function alsoSaidBy({ publishes }: ChangeSet): AxiomChanges | undefined {
  return publishes?.declined ? publishes.also : undefined
}

/** The same axioms in the same order, by present names; `isBefore` when those that were removed have the names from before. */
function calledNow(
  { renamings }: ChangeHistory,
  { time }: ChangeSet,
  { added, removed }: AxiomChanges,
  isBefore = false,
): AxiomChanges {
  const then = { time: Date.parse(time), renamings }
  return {
    added: underNames(added, presentNames(then, false)),
    removed: underNames(removed, presentNames(then, isBefore)),
  }
}

function filtered(
  changes: AxiomChanges,
  now: AxiomChanges,
  isMeant: (axiom: Axiom, kind: keyof AxiomChanges) => boolean,
): AxiomChanges {
  const left = (kind: keyof AxiomChanges) =>
    changes[kind].filter((_, place) => isMeant(now[kind][place]!, kind))
  return { added: left("added"), removed: left("removed") }
}
