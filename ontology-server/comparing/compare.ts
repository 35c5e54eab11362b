import { type AxiomTable, kindOf } from "../owl/AxiomTable.ts"
import type { Axiom, AxiomChanges } from "../owl/axioms.ts"
import { subjectsOf } from "../owl/entityBlocks.ts"
import type { Steps } from "../timeSlices.ts"
import { type Item, itemOf, otherAxioms } from "./itemOf.ts"
import { type CircleOf, isPlace, superclassesOf } from "./movedInCircle.ts"
import type { ComparedOntology, Naming, Side } from "./oneName.ts"

const DECLARATION = kindOf("Declaration")

export interface Difference {
  /** By this people choose. */
  readonly item: Item
  /** What this side has changed and the other has not, so each of the axioms is stated by one of them. */
  readonly mine: AxiomChanges
  readonly theirs: AxiomChanges
  /** Who has removed the entity, which the other side still has. */
  readonly removedBy?: "mine" | "theirs"
  /** Somebody has renamed it; both sides are compared under one name. */
  readonly naming?: Naming
  /** Both sides have moved classes, and only one of them can have its way. */
  readonly isCircle?: boolean
  /** Nobody but a user can say which side is right. */
  readonly isConflict: boolean
}

interface Change {
  readonly node: number
  readonly by: "mine" | "theirs"
  readonly isAdded: boolean
}

/**
 * What differs, by entity. Only the changes are looked at, so it takes the same time in the largest ontology.
 *
 * An axiom belongs to the entity that it is about. But where one side removed an entity, all that went with it belongs to
 * that entity, and so does whatever the other side has said with its name since: all of it stays or goes together, and
 * nothing brings back the bare name.
 *
 * Under another name alone nothing is different: see `underOneName`. It is a change all the same where the other side has removed
 * or renamed the entity, too.
 */
export function* compare(
  mine: Side,
  theirs: Side,
  namings: readonly Naming[] = [],
  circleOf: CircleOf = () => undefined,
): Steps<readonly Difference[]> {
  const { table } = mine.ontology
  const changes = yield* changesOf(mine, theirs)
  const removed = yield* removedEntities(changes, mine.ontology, theirs.ontology)

  const circles = new Set<Item>()

  /** Whoever has taken a class away from its place has put it elsewhere. */
  const isMoved = ({ node, by }: Change) => {
    const place = table.bare(node)
    const [own, other] = by === "mine" ? [mine, theirs] : [theirs, mine]
    const isNew = (axiom: number) =>
      own.ontology.isStated(axiom) && !other.ontology.isStated(axiom) && !other.changed.has(axiom)
    return isPlace(table, place) && superclassesOf(table, table.nodes.operand(place, 0), isNew).length > 0
  }

  const itemsOf = (change: Change): readonly Item[] => {
    const { node, by, isAdded } = change
    const entities = new Set<Item>()
    table.eachNameIn(node, name => {
      const remover = removed.get(table.nameAt(name))
      if (remover !== undefined && (remover === by) !== isAdded) entities.add(table.nameAt(name))
    })
    const circle = circleOf(node)
    if (circle !== undefined) {
      circles.add(circle)
      return [...entities.add(circle)]
    }
    // What it is about may have got another place meanwhile.
    if (isAdded || entities.size === 0 || isMoved(change)) entities.add(itemOf(table, node))
    return [...entities]
  }

  const found = new Map<Item, Record<Change["by"], { readonly added: Axiom[]; readonly removed: Axiom[] }>>()
  for (const change of changes) {
    yield
    const axiom = mine.ontology.read(change.node)
    for (const item of itemsOf(change)) {
      const known = found.get(item)
      const sides = known ?? { mine: { added: [], removed: [] }, theirs: { added: [], removed: [] } }
      if (!known) found.set(item, sides)
      sides[change.by][change.isAdded ? "added" : "removed"].push(axiom)
    }
  }
  const namingOf = new Map<Item, Naming>(namings.map(naming => [naming.name, naming]))
  for (const { name, mine, theirs } of namings)
    if (mine !== theirs && !found.has(name))
      found.set(name, { mine: { added: [], removed: [] }, theirs: { added: [], removed: [] } })
  return [...found].map(([item, sides]) => {
    const removedBy = removed.get(item)
    const naming = namingOf.get(item)
    const isSettledAlone = item === otherAxioms || item === "header:prefixes"
    const isRenamedMeanwhile =
      naming !== undefined &&
      (naming.isConflict ||
        (removedBy !== undefined && naming[removedBy === "mine" ? "theirs" : "mine"] !== naming.former))
    const isConflict = !isSettledAlone && ((isAny(sides.mine) && isAny(sides.theirs)) || isRenamedMeanwhile)
    return {
      item: naming?.item ?? item,
      ...sides,
      ...(removedBy && { removedBy }),
      ...(naming && { naming }),
      ...(circles.has(item) && { isCircle: true }),
      isConflict,
    }
  })
}

/**
 * Those changes of one side that can meet some of the other: they are about an entity that the other side has named, or name one
 * about which it has changed something. After a change of everything hardly any are left to compare.
 */
export function* meeting(
  table: AxiomTable,
  changes: ReadonlySet<number>,
  others: ReadonlySet<number>,
): Steps<ReadonlySet<number>> {
  const met = new Set<number>()
  if (changes.size === 0 || others.size === 0) return met
  const named = new Set<number>()
  const subjects = new Set<number>()
  for (const node of others) {
    yield
    table.eachNameIn(node, name => named.add(name))
    for (const subject of subjectsOf(table, table.bare(node))) subjects.add(subject)
  }
  const canMeet = (node: number) => {
    const about = subjectsOf(table, table.bare(node))
    let isMet = about.length === 0 || about.some(subject => named.has(subject))
    if (!isMet)
      table.eachNameIn(node, name => {
        isMet ||= subjects.has(name)
      })
    return isMet
  }
  const begunOrEnded = new Set<number>()
  for (const node of changes) {
    yield
    if (!canMeet(node)) continue
    met.add(node)
    if (table.nodes.kind(table.bare(node)) === DECLARATION)
      table.eachNameIn(node, name => begunOrEnded.add(name))
  }
  // All that went with a removed entity comes back with it.
  if (begunOrEnded.size > 0)
    for (const node of changes) {
      yield
      table.eachNameIn(node, name => {
        if (begunOrEnded.has(name)) met.add(node)
      })
    }
  return met
}

/** Whether a side has said something else about it, or calls it otherwise. */
export function isChangedBy(difference: Difference, side: "mine" | "theirs"): boolean {
  const { naming } = difference
  return isAny(difference[side]) || (naming !== undefined && naming[side] !== naming.former)
}

export function isAny({ added, removed }: AxiomChanges): boolean {
  return added.length + removed.length > 0
}

/** Each axiom that only one side states, and whose change that was. */
function* changesOf(mine: Side, theirs: Side): Steps<readonly Change[]> {
  const changes: Change[] = []
  for (const node of new Set([...mine.changed, ...theirs.changed])) {
    yield
    if (mine.ontology.isStated(node) === theirs.ontology.isStated(node)) continue
    const by = mine.changed.has(node) ? "mine" : "theirs"
    changes.push({ node, by, isAdded: (by === "mine" ? mine : theirs).ontology.isStated(node) })
  }
  return changes
}

/** The entities about which a side has removed something, and of which it knows nothing any more, unlike the other. */
function* removedEntities(
  changes: readonly Change[],
  mine: ComparedOntology,
  theirs: ComparedOntology,
): Steps<ReadonlyMap<Item, "mine" | "theirs">> {
  const removed = new Map<Item, "mine" | "theirs">()
  for (const { node, by, isAdded } of changes) {
    yield
    if (isAdded) continue
    const item = itemOf(mine.table, node)
    const [own, other] = by === "mine" ? [mine, theirs] : [theirs, mine]
    const isDeclared = (entity: Item) =>
      other.kindsOf(entity).some(kind => other.has({ type: "Declaration", kind, entity }))
    if (own.kindsOf(item).length === 0 && other.kindsOf(item).length > 0) removed.set(item, by)
    // The end of its declaration is not among the changes that meet others.
    mine.table.eachNameIn(node, name => {
      const entity = mine.table.nameAt(name)
      if (own.kindsOf(entity).length === 0 && isDeclared(entity)) removed.set(entity, by)
    })
  }
  return removed
}
