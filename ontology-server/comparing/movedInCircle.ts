import { type AxiomTable, kindOf, nodeKinds } from "../owl/AxiomTable.ts"
import type { Steps } from "../timeSlices.ts"
import type { Item } from "./itemOf.ts"
import type { Side } from "./oneName.ts"

const SUBCLASS = kindOf("SubClassOf")

/** For the axioms that say where such a class stands: by what people decide about all of these moves. */
export type CircleOf = (axiom: number) => Item | undefined

/** Whether it says that one class stands below another. */
export function isPlace({ nodes }: AxiomTable, node: number): boolean {
  return (
    nodes.kind(node) === SUBCLASS &&
    [0, 1].every(index => nodes.kind(nodes.operand(node, index)) === nodeKinds.NAME)
  )
}

export function superclassesOf(
  table: AxiomTable,
  name: number,
  isStated: (axiom: number) => boolean,
): readonly number[] {
  const { nodes } = table
  const above: number[] = []
  nodes.eachUse(name, (place, index) => {
    if (index !== 0 || !isPlace(table, place)) return
    let isSaid = isStated(place)
    nodes.eachUse(place, annotated => {
      isSaid ||= table.bare(annotated) === place && isStated(annotated)
    })
    if (isSaid) above.push(nodes.operand(place, 1))
  })
  return above
}

/**
 * Both sides have moved classes, so that some would stand below themselves if both had their way: these moves stay or go together.
 */
export function* movedInCircle(mine: Side, theirs: Side): Steps<CircleOf> {
  const { table } = mine.ontology
  const { nodes } = table
  function* movesOf(one: Side, other: Side): Steps<number[]> {
    const moves: number[] = []
    for (const node of one.changed) {
      yield
      const isMove =
        isPlace(table, table.bare(node)) && one.ontology.isStated(node) && !other.ontology.isStated(node)
      if (isMove) moves.push(table.bare(node))
    }
    return moves
  }
  const own = yield* movesOf(mine, theirs)
  const others = own.length > 0 ? yield* movesOf(theirs, mine) : []
  const circles = new Map<number, Item>()
  if (others.length === 0) return () => undefined

  const wouldBeStated = (node: number) => (mine.changed.has(node) ? mine : theirs).ontology.isStated(node)
  for (const move of own) {
    yield
    const [moved, parent] = [nodes.operand(move, 0), nodes.operand(move, 1)]
    const leadingTo = new Map<number, number[]>([[parent, []]])
    // Both grow while they are gone through.
    for (const [name] of leadingTo)
      for (const above of superclassesOf(table, name, wouldBeStated)) {
        const known = leadingTo.get(above)
        if (known) known.push(name)
        else leadingTo.set(above, [name])
      }
    if (!leadingTo.has(moved)) continue
    const members = new Set([moved])
    for (const name of members) for (const below of leadingTo.get(name) ?? []) members.add(below)
    const joined = new Set([...members].map(name => circles.get(name)))
    for (const [name, item] of circles) if (joined.has(item)) members.add(name)
    const [item] = [...members].map(name => table.nameAt(name)).sort()
    for (const name of members) circles.set(name, item!)
  }
  return axiom => {
    const place = table.bare(axiom)
    return isPlace(table, place) ? circles.get(nodes.operand(place, 0)) : undefined
  }
}
