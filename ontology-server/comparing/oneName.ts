import type { NamesInTurn } from "../changes/renames.ts"
import type { AxiomTable } from "../owl/AxiomTable.ts"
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
  readonly isNaming: (node: number) => boolean
}

export type SideName = "mine" | "theirs"

const nothing: ReadonlySet<number> = new Set()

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
  const isThere = { mine: isNamedIn(mine, renamed.mine), theirs: isNamedIn(theirs, renamed.theirs) }
  // The draft may have kept it meanwhile, and both may have given it new names.
  const isKept = (entity: Iri) => isThere.mine(entity) && isThere.theirs(entity) && hasComeBack(entity)
  /** For what has lost its name to something else, and may be kept all the same. */
  const unusedName = (name: Iri) => {
    for (let number = 2; ; number++) {
      const iri = `${name}_${number}`
      if ([mine, theirs].every(({ ontology }) => ontology.kindsOf(iri).length === 0)) return iri
    }
  }
  const own = confirmed(renamed.mine, mine, isKept, unusedName)
  const others = confirmed(renamed.theirs, theirs, isKept, unusedName)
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
  const namings = called.map(each => {
    const isConflict =
      each.mine !== each.theirs &&
      ((own.has(each.former) && others.has(each.former)) ||
        isTaken(each.item, each.item === each.mine ? "theirs" : "mine"))
    const choice = isConflict ? choices?.get(each.item) : undefined
    return { ...each, isConflict, name: choice === undefined || choice === "both" ? each.item : each[choice] }
  })
  // What people have decided can give a name back that something else has got: that goes by another one of its own.
  const owner = new Map<Iri, Iri>()
  const isFree = (name: Iri, item: Iri) => (owner.get(name) ?? item) === item
  const names = new Map<Naming, Iri>()
  for (const each of namings.toSorted((one, other) => Number(other.isConflict) - Number(one.isConflict))) {
    const own = isTaken(each.mine, "theirs") ? [] : [each.mine]
    const others = isTaken(each.theirs, "mine") ? [] : [each.theirs]
    const name = [each.name, ...own, ...others].find(name => isFree(name, each.item)) ?? unusedName(each.name)
    owner.set(name, each.item)
    names.set(each, name)
  }
  return namings.map(each => ({ ...each, name: names.get(each)! }))
}

/** Finds out whether a side has an entity, by a former name that nothing else has got there. */
function isNamedIn(side: Side, all: readonly NamesInTurn[]): (entity: Iri) => boolean {
  const present = new Map(all.flatMap(names => names.map(name => [name, names.at(-1)!] as const)))
  const isAnother = (entity: Iri) =>
    all.some(names => names.at(-1) === entity && names[0] !== entity && wasKnown(side, names[0]!))
  return entity => side.ontology.kindsOf(present.get(entity) ?? entity).length > 0 && !isAnother(entity)
}

/** Whether both sides began with an entity. */
export function wasKnown({ ontology, changed }: Side, entity: Iri): boolean {
  return entityKinds.some(kind => {
    const node = ontology.table.find({ type: "Declaration", kind, entity })
    return node >= 0 && ontology.isStated(node) !== changed.has(node)
  })
}

/** The present names by the former ones. */
function confirmed(
  all: readonly NamesInTurn[],
  side: Side,
  isKept: (entity: Iri) => boolean,
  unusedName: (name: Iri) => Iri,
): ReadonlyMap<Iri, Iri> {
  const found = new Map<Iri, Iri>()
  for (const names of all) {
    const former = names.slice(0, -1).find(name => !found.has(name) && (wasKnown(side, name) || isKept(name)))
    const name = names.at(-1)!
    if (former !== undefined && side.ontology.kindsOf(name).length > 0) found.set(former, name)
  }
  // What had such a name before was renamed as well, or is gone. The map grows while it is gone through.
  for (const [former, name] of found)
    if (name !== former && !found.has(name) && wasKnown(side, name)) found.set(name, unusedName(name))
  return new Map([...found].filter(([former, name]) => former !== name))
}

export function underOneName(
  draft: Ontology,
  shared: Ontology,
  changed: Record<SideName, ReadonlySet<number>>,
  namings: readonly Naming[],
): SidesUnderOneName {
  if (namings.length === 0)
    return {
      mine: { ontology: draft, changed: changed.mine },
      theirs: { ontology: shared, changed: changed.theirs },
      namings,
      moved: { mine: nothing, theirs: nothing },
      isNaming: () => false,
    }
  const { table } = draft
  const all = new Set(namings.flatMap(({ former, mine, theirs }) => [former, mine, theirs]))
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
    const now = renaming(table, axioms, new Map(namings.map(naming => [naming[which], naming.name])))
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
    isNaming,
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

/** What only one of them has. */
export function between(one: ReadonlySet<number>, other: ReadonlySet<number>): ReadonlySet<number> {
  return new Set([...[...one].filter(node => !other.has(node)), ...[...other].filter(node => !one.has(node))])
}

/** Axioms under new names, all given at once. */
function renaming(
  table: AxiomTable,
  axioms: ReadonlySet<number>,
  names: ReadonlyMap<Iri, Iri>,
): ReadonlySet<number> {
  const changing = [...names].filter(([name, latter]) => name !== latter)
  if (changing.length === 0) return axioms
  const latter = [...axioms].map(table.renaming(new Map(changing.map(pair => numbersOf(table, pair)))))
  const nodesIn = madeNames(table)
  const ofNodes = latter.filter(axiom => nodesIn(axiom).length > 0)
  if (ofNodes.length === 0) return new Set(latter)
  const nodeNames = ownNodeNames(ofNodes.map(axiom => table.read(axiom) as Axiom))
  return new Set(latter.map(table.renaming(new Map([...nodeNames].map(pair => numbersOf(table, pair))))))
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
  const found = new Set([...names].map(name => table.name(name)))
  // It grows while it is gone through.
  for (const name of found) {
    const axioms = ontologies.flatMap(ontology => ontology.nodesNaming(name))
    for (const node of [...axioms.flatMap(nodesIn), ...(formerly.get(name) ?? [])]) found.add(node)
  }
  return found
}
