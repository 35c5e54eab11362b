import type { NamesInTurn } from "../changes/renames.ts"
import { type AxiomTable, kindOf } from "../owl/AxiomTable.ts"
import type { Axiom, Iri } from "../owl/axioms.ts"
import { isMadeName } from "../owl/blankName.ts"
import { ownNodeNames } from "../owl/nodeNames.ts"
import { entityKinds, type Ontology } from "../owl/Ontology.ts"
import type { Choices } from "./settle.ts"

/** What comparing needs of an ontology. */
export type ComparedOntology = Pick<Ontology, "table" | "isStated" | "read" | "kindsOf" | "has">

/**
 * One of two ontologies that share a table, with the numbers of the axioms in which it differs from what both began with.
 * Where nothing is known of that, all that it states can stand there.
 */
export interface Side {
  readonly ontology: ComparedOntology
  readonly changed: ReadonlySet<number>
}

/** What an entity that somebody has renamed is called by whom. */
export interface Naming {
  readonly former: Iri
  readonly mine: Iri
  readonly theirs: Iri
  /** Its name while both are compared, and from then on. */
  readonly name: Iri
  /** By this people choose, whatever name they choose. */
  readonly item: Iri
  /** Both have renamed it, or somebody else has its new name. */
  readonly isConflict: boolean
}

/** Two sides and their common past under the same names, so that only what they say about the entities is different. */
export interface SidesUnderOneName {
  readonly mine: Side
  readonly theirs: Side
  readonly namings: readonly Naming[]
  /** The axioms of each that had to get, or lose, other names for it. */
  readonly moved: Record<SideName, ReadonlySet<number>>
  /** All names of the renamed entities, on either side and on the way, and of the nodes that are called after them. */
  readonly names: readonly Iri[]
  readonly isNaming: (node: number) => boolean
  /**
   * What the draft has to hear when it knows something about renamed entities: others' new names are none that it knows, and its
   * own belong to what both begin with from then on, where they count. Undefined when two would have the same name there.
   */
  readonly knowing: (
    states: ReadonlyMap<number, boolean>,
    steps: Iterable<number>,
  ) => ReadonlyMap<number, boolean> | undefined
}

export type SideName = "mine" | "theirs"

const DECLARATION = kindOf("Declaration")
const nothing: ReadonlySet<number> = new Set()
const nobody: ReadonlyMap<number, boolean> = new Map()

/**
 * Who calls which entity what. The logs say what was renamed; only what the axioms confirm counts: the entity had the old name,
 * and has the new one.
 */
export function namingsOf(
  mine: Side,
  theirs: Side,
  renamed: Record<SideName, readonly NamesInTurn[]>,
  choices?: Choices,
  /** Whether others have deleted an entity, and taken that back. */
  hasComeBack: (entity: Iri) => boolean = () => false,
): readonly Naming[] {
  // The draft may have kept it meanwhile, under its new name.
  const isKept = (entity: Iri) =>
    mine.ontology.kindsOf(entity).length === 0 &&
    theirs.ontology.kindsOf(entity).length > 0 &&
    hasComeBack(entity)
  const own = confirmed(renamed.mine, mine, isKept)
  const others = confirmed(renamed.theirs, theirs)
  const entities = [...new Set([...own.keys(), ...others.keys()])]
  const called = entities.map(former => ({
    former,
    mine: own.get(former) ?? former,
    theirs: others.get(former) ?? former,
    item: own.get(former) ?? others.get(former) ?? former,
  }))
  const owners = {
    mine: new Map(called.map(each => [each.mine, each.item])),
    theirs: new Map(called.map(each => [each.theirs, each.item])),
  }
  /** Whether something else has this name on a side, and keeps it. */
  const isTaken = (name: Iri, side: SideName) => {
    const owner = owners[side].get(name)
    const { ontology } = side === "mine" ? mine : theirs
    return owner === undefined ? ontology.kindsOf(name).length > 0 : owner === name
  }
  return called.map(each => {
    const isConflict =
      each.mine !== each.theirs &&
      ((own.has(each.former) && others.has(each.former)) ||
        isTaken(each.item, each.item === each.mine ? "theirs" : "mine"))
    const choice = isConflict ? choices?.get(each.item) : undefined
    return { ...each, isConflict, name: choice === undefined || choice === "both" ? each.item : each[choice] }
  })
}

/** The present names by the former ones. */
function confirmed(
  all: readonly NamesInTurn[],
  { ontology, changed }: Side,
  isKept: (entity: Iri) => boolean = () => false,
): ReadonlyMap<Iri, Iri> {
  const { table } = ontology
  const wasKnown = (entity: Iri) =>
    entityKinds.some(kind => {
      const node = table.find({ type: "Declaration", kind, entity })
      return node >= 0 && ontology.isStated(node) !== changed.has(node)
    })
  const found = new Map<Iri, Iri>()
  for (const names of all) {
    const former = names.slice(0, -1).find(name => !found.has(name) && (wasKnown(name) || isKept(name)))
    const name = names.at(-1)!
    if (former !== undefined && ontology.kindsOf(name).length > 0) found.set(former, name)
  }
  // Two things that were there can have exchanged their names, but not become one.
  let count: number
  do {
    count = found.size
    for (const [former, name] of found)
      if (name !== former && !found.has(name) && wasKnown(name)) found.delete(former)
  } while (found.size < count)
  return new Map([...found].filter(([former, name]) => former !== name))
}

export function underOneName(
  draft: Ontology,
  shared: Ontology,
  changed: Record<SideName, ReadonlySet<number>>,
  namings: readonly Naming[],
  /** All names that the draft has given, in turn. */
  given: readonly NamesInTurn[] = [],
): SidesUnderOneName {
  if (namings.length === 0)
    return {
      mine: { ontology: draft, changed: changed.mine },
      theirs: { ontology: shared, changed: changed.theirs },
      namings,
      moved: { mine: nothing, theirs: nothing },
      names: [],
      isNaming: () => false,
      knowing: () => nobody,
    }
  const { table } = draft
  const all = new Set([
    ...given.flat(),
    ...namings.flatMap(({ former, mine, theirs }) => [former, mine, theirs]),
  ])
  const names = withNodes([draft, shared], [...changed.mine, ...changed.theirs], all)
  const isNaming = (axiom: number) => isNamingAny(table, axiom, names)
  const statedIn = (ontology: Ontology) =>
    new Set([...names].flatMap(name => ontology.nodesNaming(name, true)))
  const stated = { mine: statedIn(draft), theirs: statedIn(shared) }
  const formerly = new Set(
    [...stated.mine, ...changed.mine].filter(
      axiom => isNaming(axiom) && draft.isStated(axiom) !== changed.mine.has(axiom),
    ),
  )
  const nodesIn = madeNames(table)
  const under = (axioms: ReadonlySet<number>, which: "former" | SideName) => {
    const now = renaming(table, axioms, new Map(namings.map(naming => [naming[which], naming.name]))).axioms
    for (const axiom of now) for (const node of nodesIn(axiom)) names.add(node)
    return now
  }
  const before = under(formerly, "former")
  const now = { mine: under(stated.mine, "mine"), theirs: under(stated.theirs, "theirs") }
  const sideOf = (which: SideName, ontology: Ontology): Side => ({
    ontology: renamed(ontology, which, namings, axiom =>
      isNaming(axiom) ? now[which].has(axiom) : undefined,
    ),
    changed: new Set([
      ...[...changed[which]].filter(axiom => !isNaming(axiom)),
      ...between(now[which], before),
    ]),
  })
  return {
    mine: sideOf("mine", draft),
    theirs: sideOf("theirs", shared),
    namings,
    moved: { mine: between(now.mine, stated.mine), theirs: between(now.theirs, stated.theirs) },
    names: [...names].map(name => table.nameAt(name)),
    isNaming,
    knowing: (states, steps) => {
      const known = new Set(before)
      for (const [axiom, isStated] of states) {
        if (isStated) known.add(axiom)
        else known.delete(axiom)
      }
      const back = new Map(namings.map(({ former, mine, name }) => [name, mine === name ? mine : former]))
      const declared = namesDeclaredBy(table, known)
      if (new Set([...declared].map(name => back.get(name) ?? name)).size < declared.size) return undefined
      const { axioms: after, follow } = renaming(table, known, back)
      const heard = [...between(formerly, after), ...[...states.keys()].map(follow)]
      // Nothing is left of a step whose names are everybody's by now. Those of others are still on the way to a name of the draft.
      const latest = new Set(namings.filter(({ mine, name }) => name !== mine).map(({ mine }) => mine))
      const own = given.filter(turns => latest.has(turns.at(-1)!)).flat()
      const ownNames = new Set(own.map(name => table.findName(name)))
      for (const axiom of steps) {
        const isKnown = after.has(axiom)
        if (!isNaming(axiom) || isKnown !== draft.isStated(axiom)) continue
        if (isKnown || !isNamingAny(table, axiom, ownNames)) heard.push(axiom)
      }
      return new Map(heard.map(axiom => [axiom, after.has(axiom)]))
    },
  }
}

function isNamingAny(table: AxiomTable, axiom: number, names: ReadonlySet<number>): boolean {
  let isFound = false
  table.eachNameIn(axiom, name => {
    isFound ||= names.has(name)
  })
  return isFound
}

/** An ontology under the common names; `isStated` knows about the axioms that name a renamed entity. */
function renamed(
  ontology: Ontology,
  which: SideName,
  namings: readonly Naming[],
  isStated: (axiom: number) => boolean | undefined,
): ComparedOntology {
  const { table } = ontology
  const called = new Set(namings.map(naming => naming[which]))
  const calls = new Map<Iri, Iri[]>()
  for (const { name, [which]: own } of namings) calls.set(name, [...(calls.get(name) ?? []), own])
  const states = (axiom: number) => isStated(axiom) ?? ontology.isStated(axiom)
  return {
    table,
    read: axiom => ontology.read(axiom),
    isStated: states,
    has: axiom => states(table.find(axiom)),
    kindsOf: iri => {
      const own = calls.get(iri) ?? []
      const all = called.has(iri) ? own : [...own, iri]
      return [...new Set(all.flatMap(name => ontology.kindsOf(name)))]
    },
  }
}

function namesDeclaredBy(table: AxiomTable, axioms: Iterable<number>): ReadonlySet<Iri> {
  const names = new Set<Iri>()
  for (const axiom of axioms) {
    const declared = table.bare(axiom)
    if (table.nodes.kind(declared) === DECLARATION) names.add(table.nameAt(table.nodes.operand(declared, 1)))
  }
  return names
}

/** What only one of them has. */
export function between(one: ReadonlySet<number>, other: ReadonlySet<number>): ReadonlySet<number> {
  return new Set([...[...one].filter(node => !other.has(node)), ...[...other].filter(node => !one.has(node))])
}

/** Axioms under new names, all given at once; `follow` does the same for others. */
function renaming(table: AxiomTable, axioms: ReadonlySet<number>, names: ReadonlyMap<Iri, Iri>) {
  const changing = [...names].filter(([name, latter]) => name !== latter)
  if (changing.length === 0) return { axioms, follow: (axiom: number) => axiom }
  const rename = table.renaming(new Map(changing.map(pair => numbersOf(table, pair))))
  const latter = [...axioms].map(rename)
  const nodesIn = madeNames(table)
  const ofNodes = latter.filter(axiom => nodesIn(axiom).length > 0)
  if (ofNodes.length === 0) return { axioms: new Set(latter), follow: rename }
  const nodeNames = ownNodeNames(ofNodes.map(axiom => table.read(axiom) as Axiom))
  const renameNodes = table.renaming(new Map([...nodeNames].map(pair => numbersOf(table, pair))))
  return { axioms: new Set(latter.map(renameNodes)), follow: (axiom: number) => renameNodes(rename(axiom)) }
}

function numbersOf(table: AxiomTable, [name, latter]: readonly [Iri, Iri]): readonly [number, number] {
  return [table.name(name), table.name(latter)]
}

/** Finds the names in an axiom of what has none of its own. */
function madeNames(table: AxiomTable): (axiom: number) => readonly number[] {
  const known = new Map<number, boolean>()
  return axiom => {
    const found: number[] = []
    table.eachNameIn(axiom, name => {
      const isMade = known.get(name) ?? isMadeName(table.nameAt(name))
      known.set(name, isMade)
      if (isMade) found.push(name)
    })
    return found
  }
}

/** Together with the nodes without a name in what is said of them: these are called after it, and so get other names, too. */
function withNodes(
  ontologies: readonly [Ontology, Ontology],
  changed: readonly number[],
  names: Iterable<Iri>,
): Set<number> {
  const [{ table }] = ontologies
  const nodesIn = madeNames(table)
  // What neither states any more may have told of some as well.
  const formerly = new Map<number, number[]>()
  for (const axiom of changed) {
    const nodes = nodesIn(axiom)
    if (nodes.length === 0) continue
    table.eachNameIn(axiom, name => {
      const known = formerly.get(name)
      if (known) known.push(...nodes)
      else formerly.set(name, [...nodes])
    })
  }
  const found = new Set([...names].map(name => table.findName(name)).filter(name => name >= 0))
  // It grows while it is gone through.
  for (const name of found) {
    const axioms = ontologies.flatMap(ontology => ontology.nodesNaming(name))
    for (const node of [...axioms.flatMap(nodesIn), ...(formerly.get(name) ?? [])]) found.add(node)
  }
  return found
}
