/*
 * Works out how much of a withdrawn publication can be made again, and records that as a change of
 * the draft. A try cuts the publication into pieces, drops those that the draft already says, and
 * redoes the others on a copy, from which the changed axioms are read. When others have changes
 * that the draft lacks, a first try runs on what a pull would give, and a second one after the
 * real pull. Only `pull` and `settle` alter the draft itself.
 */
import type { AppliedChange } from "../../protocol/changes.ts"
import type { ChangeSet, Renames } from "../changes/ChangeSet.ts"
import { changesIn } from "../changes/LoggedContent.ts"
import { declaredIn, makeChanges } from "../changes/makeChanges.ts"
import { axiomsOf, changesTo, type NumberedChanges } from "../changes/numberedChanges.ts"
import { followRenames, type NamesInTurn, renamesOf } from "../changes/renames.ts"
import { takeStep } from "../changes/takeStep.ts"
import { underLaterNames, underPresentNames } from "../changes/underLaterNames.ts"
import { between } from "../comparing/oneName.ts"
import type { Choices } from "../comparing/settle.ts"
import { type AxiomTable, kindOf } from "../owl/AxiomTable.ts"
import type { AxiomChanges } from "../owl/axioms.ts"
import { subjectsOf } from "../owl/entityBlocks.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { isStandardIri } from "../owl/vocabulary.ts"
import { Refusal } from "../Refusal.ts"
import type { HistoryEntry } from "../store/ChangeHistory.ts"
import { inSlices } from "../timeSlices.ts"
import type { Draft } from "./Draft.ts"
import { ownNames, pull, pulling } from "./exchange.ts"

const DECLARATION = kindOf("Declaration")

interface Restored {
  readonly changes: readonly AppliedChange[]
  /** Why some of it was not made again. */
  readonly leftOut: readonly string[]
}

/**
 * Makes changes that were published, and taken out again, once more in a draft: they are its own again. What was changed since stays
 * as it is.
 */
export async function restore(
  draft: Draft,
  merged: HistoryEntry,
  user: ChangeSet["user"],
): Promise<Restored> {
  const { base, ontology } = draft
  const { shared } = base
  // These numbers come from the shared history but are looked up in the draft's table below, so
  // both have to number axioms alike.
  const content = await shared.numbersIn(merged)
  const { table } = ontology
  const changed = new Set(
    content.flatMap(({ added, removed }) => [...added, ...removed].flatMap(node => namesIn(table, node))),
  )
  // The draft may still say what everybody has given up. What its author has changed there since is newer.
  const choices: Choices = { get: item => (changed.has(item) ? "mine" : undefined) }
  const since = await shared.changesSince("redo", merged)
  const { label, parts, publishes, time } = merged.set
  /** On what the draft says, and would say otherwise than everybody; refused when nothing of it can be made. */
  const attempt = (from: Ontology, mine: ReadonlySet<number>) => {
    // The redo happens on this copy, and `made` gathers what it changes there. `from` stays as it
    // is.
    const copy = from.copy()
    const made = copy.changesFromNow()
    const renames = renamesOf(merged.set)
    // Only the ends of each chain count: a draft that went from A to B to C gives the pair A, C.
    const own = ownNames(draft).map(names => [names[0]!, names.at(-1)!] as const)
    const others = shared.history.namesSince(Date.parse(time))
    const all = followRenames(others, own)
    // What it had brought back, and what is gone again since, comes under the name that it had then.
    const isRevived = ([former]: Renames[number]) => publishes?.revived?.includes(former) === true
    const revived = new Set(renames.filter(isRevived).map(([, name]) => name))
    // A chain that starts from a revived name is left out once nothing goes by its last name any
    // more.
    const isKnown = (turns: NamesInTurn) => !revived.has(turns[0]!) || from.kindsOf(turns.at(-1)!).length > 0
    const names = {
      renames: renames.filter(pair => !isRevived(pair)),
      // The draft may have kept that by a name of its own.
      since: [...all.slice(others.length), ...all.slice(0, others.length)].filter(isKnown),
      isBack: false,
    }
    // Without any renames the axioms can be compared and redone as they were written.
    const isNamed = names.since.length + renames.length > 0
    const written = content.map(changes => axiomsOf(table, changes))
    const named = isNamed ? underLaterNames(from, names, written, []) : undefined
    const renamed = new Set(declaredIn(named?.renaming.added ?? []))
    // True only if nothing of the piece is left to do: all it added is there and all it removed is
    // gone. If one of two added axioms is missing, the whole piece stays. So does a piece that
    // declares a name which the renaming itself declares.
    const isThere = (changes: AxiomChanges) => {
      const { added, removed } = named?.follow(changes) ?? changes
      return (
        added.every(axiom => from.has(axiom)) &&
        !removed.some(axiom => from.has(axiom)) &&
        !declaredIn(changes.added).some(name => renamed.has(name))
      )
    }
    const pieces = content
      .flatMap(changes => byEntity(table, changes, renames))
      .map(piece => axiomsOf(table, piece))
      .filter(piece => !isThere(piece))
    if (pieces.length === 0) throw new Refusal("conflict", "Your draft says all of this already.")
    // A new name alone is nothing newer.
    const renamings = [{ time: 0, renames: own }]
    // The draft's own differences go last among the later changes, so that the redo treats them as
    // newer than the publication.
    const changes = underPresentNames(axiomsOf(table, changesTo(from, mine)), { time: 0, renamings })
    const later = [...since.flatMap(changesIn), changes]
    // All pieces are marked as undone, so each is up for redoing: three pieces give 0, 1 and 2.
    const step = {
      type: "redo",
      content: pieces,
      undone: new Set(pieces.keys()),
      later,
      ...(isNamed && { names }),
    } as const
    const taken = takeStep(
      copy,
      step,
      changes => makeChanges(copy, changes),
      iri => draft.names.label(iri),
    )
    const leftOut = [...new Set(taken.skipped.map(({ reason }) => reason))]
    // The copy did not change, so there is nothing to record, and the reasons for skipping become
    // the message.
    if (made.changed.size === 0)
      throw new Refusal("conflict", leftOut.join(" ") || "All of this was changed since.")
    return { leftOut, renames, changed: made.changed }
  }

  let pulled: AppliedChange | undefined
  if (base.theirs.size > 0) {
    const refusal = new Refusal(
      "conflict",
      "Others have changed the same as you. Pull that first, then restore.",
    )
    // Settles the pull without touching the draft. Conflicts about names outside the publication
    // get no choice from `choices`, and any that remain refuse the restore.
    const settling = await inSlices(pulling(draft, choices))
    if ("conflicts" in settling) throw refusal
    // The shared ontology with the draft's remaining differences toggled is what the draft would
    // say after the pull.
    const copy = shared.ontology.copy()
    await inSlices(copy.toggle(settling.own))
    // Nothing is pulled for what is refused.
    attempt(copy, settling.own)
    const change = await pull(draft, choices, user)
    // Checked again because others may have made changes while the try was running.
    if (change && "conflicts" in change) throw refusal
    pulled = change
  }
  let leftOut: readonly string[] = []
  // Tries anew on the draft as it is when `settle` calls this, so nothing from the first try is
  // reused.
  const restoring = () => {
    const { changed, renames, ...restored } = attempt(ontology, base.mine)
    leftOut = restored.leftOut
    // What is in both sets cancels out: with 1 and 2 in `mine` and 2 and 3 changed, the draft
    // differs in 1 and 3 afterwards. Nothing is learned, as the base stays the same.
    return { own: between(base.mine, changed), learned: new Set<number>(), renames }
  }
  const change = await draft.settle(restoring, {
    user,
    label: `Restore ${label}`,
    operations: parts.flatMap(({ operations }) => operations),
    ...(publishes?.request !== undefined && { restores: publishes.request }),
  })
  // The pull comes first, as the restored changes build on it. Either is left out when it changed
  // nothing.
  return { changes: [pulled, change].filter(each => each !== undefined), leftOut }
}

function namesIn(table: AxiomTable, axiom: number): readonly string[] {
  const names: string[] = []
  table.eachNameIn(axiom, name => names.push(table.nameAt(name)))
  return names
}

/** What can only be made together: all about one entity, and all that names one which comes or goes. */
function byEntity(
  table: AxiomTable,
  { added, removed }: NumberedChanges,
  renames: Renames,
): readonly NumberedChanges[] {
  // If Dog is declared here, its declaration and an axiom placing it below Animal form one piece,
  // while a comment on Animal is a piece of its own. If Animal is declared here too, all three
  // belong together.
  const nodes = [...added, ...removed]
  const isJoining = new Set<number>()
  for (const node of nodes)
    table.eachNameIn(node, name => {
      // Blank nodes join whatever mentions them, even without a declaration.
      const isBlank = table.nameAt(name).startsWith("_:")
      if (isBlank || table.nodes.kind(table.bare(node)) === DECLARATION) isJoining.add(name)
    })
  const leaders = new Map<number, number>()
  // A name without an entry leads itself, which is where the search ends.
  const leaderOf = (name: number): number => {
    const next = leaders.get(name) ?? name
    return next === name ? name : leaderOf(next)
  }
  // Links leader to leader, so whole groups merge: after joining 5 with 7 and then 3 with 5, the
  // leader of 7 is 3. Joining a group with itself changes nothing.
  const join = (one: number, other: number) => void leaders.set(leaderOf(other), leaderOf(one))
  // Keeps what is said under the old name and under the new one in the same piece, so a rename is
  // not made by half.
  for (const pair of renames) {
    const [former, latter] = pair.map(name => table.findName(name)) as [number, number]
    join(former, latter)
  }
  const keyOf = (node: number) => {
    const names = new Set(subjectsOf(table, table.bare(node)))
    table.eachNameIn(node, name => {
      if (isJoining.has(name) && !isStandardIri(table.nameAt(name))) names.add(name)
    })
    // An axiom without any such name gets its own number as key, and so is not joined through a
    // name.
    const [first = node, ...others] = names
    for (const name of others) join(first, name)
    return first
  }
  // All keys are worked out before any piece is formed, because each can still join groups. A
  // leader looked up too early might be replaced later, and its group would be split in two.
  const keys = new Map(nodes.map(node => [node, keyOf(node)]))
  const pieces = new Map<number, { readonly added: number[]; readonly removed: number[] }>()
  const pieceOf = (node: number) => {
    const leader = leaderOf(keys.get(node)!)
    const piece = pieces.get(leader) ?? { added: [], removed: [] }
    pieces.set(leader, piece)
    return piece
  }
  for (const node of added) pieceOf(node).added.push(node)
  for (const node of removed) pieceOf(node).removed.push(node)
  return [...pieces.values()]
}
