import { kindOf, nodeKinds } from "../owl/AxiomTable.ts"
import type { Iri } from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { atOnce, type Steps } from "../timeSlices.ts"
import type { TextDifference } from "./TextBlock.ts"

/** Shared by more names than that, a statement tells nobody from others. */
const mostAlike = 50
const DECLARATION = kindOf("Declaration")
const axiomsAtOnce = 500
const nothing: ReadonlySet<number> = new Set()

interface Renames {
  readonly names: ReadonlyMap<Iri, Iri>
  /** With the new names the text says what the ontology says. */
  readonly isAll: boolean
}

/**
 * Names that nothing uses any more, with the new ones of which the ontology says the same: these were renamed, and a text can
 * keep all that it says about them.
 */
export function findRenames(ontology: Ontology, difference: TextDifference): Renames {
  const { surplus, missing } = difference
  const only = atOnce(findOnlyRename(ontology, difference))
  if (only) return { names: only, isAll: true }
  const former = namesIn(surplus)
  if (former.size === 0 || missing.length === 0) return { names: new Map(), isAll: false }
  const latter = namesIn(missing)
  for (const name of former.keys()) latter.delete(name)
  for (const name of former.keys()) if (ontology.isNamedBeside(name, nothing)) former.delete(name)
  const isNew = new Set(missing)
  for (const name of latter.keys()) if (ontology.isNamedBeside(name, isNew)) latter.delete(name)
  const others = new Set([...former.keys(), ...latter.keys()])
  // Readers name the nodes without a name, after what they say.
  for (const names of [former, latter])
    for (const name of names.keys()) if (ontology.table.nameAt(name).startsWith("_:")) names.delete(name)
  const [one, another] = [[...former.keys()], [...latter.keys()]]
  if (one.length === 1 && another.length === 1) {
    const names = new Map([[ontology.table.nameAt(one[0]!), ontology.table.nameAt(another[0]!)]])
    if (atOnce(isRenaming(ontology, difference, names))) return { names, isAll: true }
  }

  const byStatement = new Map<string, number[]>()
  for (const [name, axioms] of latter)
    for (const axiom of axioms) {
      const key = keyOf(axiom, name)
      const known = byStatement.get(key)
      if (known) {
        if (known.at(-1) !== name) known.push(name)
      } else byStatement.set(key, [name])
    }
  const renames = new Map<Iri, Iri>()
  const taken = new Set<number>()
  for (const [name, axioms] of former) {
    const votes = new Map<number, number>()
    for (const axiom of axioms) {
      const alike = byStatement.get(keyOf(axiom, name)) ?? []
      if (alike.length <= mostAlike) for (const each of alike) votes.set(each, (votes.get(each) ?? 0) + 1)
    }
    const [best] = [...votes].filter(([each]) => !taken.has(each)).sort(([, one], [, other]) => other - one)
    if (!best || best[1] * 2 < axioms.length) continue
    taken.add(best[0])
    renames.set(ontology.table.nameAt(name), ontology.table.nameAt(best[0]))
  }
  return { names: renames, isAll: renames.size > 0 && atOnce(isRenaming(ontology, difference, renames)) }

  function namesIn(axioms: readonly number[]): Map<number, number[]> {
    const names = new Map<number, number[]>()
    for (const axiom of axioms)
      ontology.table.eachNameIn(axiom, name => {
        const known = names.get(name)
        if (!known) names.set(name, [axiom])
        else if (known.at(-1) !== axiom) known.push(axiom)
      })
    return names
  }

  /** What an axiom says about a name, whatever that and other renamed ones are called. */
  function keyOf(node: number, name: number): string {
    if (node === name) return "*"
    if (node < 0 || others.has(node)) return node < 0 ? `${node}` : "?"
    const { nodes } = ontology.table
    const kind = nodes.kind(node)
    if (kind === nodeKinds.NAME) return `${node}`
    const parts = Array.from({ length: nodes.size(node) }, (_, index) =>
      keyOf(nodes.operand(node, index), name),
    )
    if (kind === nodeKinds.SET) parts.sort()
    return `${kind}(${parts.join()})`
  }
}

/** The one name that is declared instead of another, if that is the whole difference, as it is most of the time. */
export function* findOnlyRename(
  ontology: Ontology,
  difference: TextDifference,
): Steps<ReadonlyMap<Iri, Iri> | undefined> {
  const { surplus, missing } = difference
  const { table } = ontology
  const declaredIn = (axioms: readonly number[]) => {
    const declarations = axioms.filter(axiom => table.nodes.kind(axiom) === DECLARATION)
    return declarations.length === 1 ? table.nodes.operand(declarations[0]!, 1) : undefined
  }
  const [old, name] = [declaredIn(surplus), declaredIn(missing)]
  if (old === undefined || name === undefined || surplus.length !== missing.length) return undefined
  if (ontology.isNamedBeside(old, nothing) || ontology.isNamedBeside(name, new Set(missing))) return undefined
  const names = new Map([[table.nameAt(old), table.nameAt(name)]])
  return (yield* isRenaming(ontology, difference, names)) ? names : undefined
}

/** What all formats write alike. Where other names stand, the text is read again. */
const plainName = /[#/:][A-Za-z_][\w-]*$/

/** Whether renaming is all that is different. */
function* isRenaming(
  { table }: Ontology,
  { surplus, missing }: TextDifference,
  renames: ReadonlyMap<Iri, Iri>,
): Steps<boolean> {
  if (surplus.length !== missing.length) return false
  if (![...renames.values()].every(name => plainName.test(name))) return false
  const { nodes } = table
  const renamed = new Map([...renames].map(([name, now]) => [table.findName(name), table.findName(now)]))
  const isNew = new Set(missing)
  for (const [index, axiom] of surplus.entries()) {
    if (!isNew.has(now(axiom))) return false
    if (index % axiomsAtOnce === 0) yield
  }
  return true

  /** -1 for what was never said, and for nodes without a name: they are called after what they say. */
  function now(node: number): number {
    if (node < 0) return node
    const known = renamed.get(node)
    if (known !== undefined) return known
    const kind = nodes.kind(node)
    let result = node
    if (kind === nodeKinds.NAME) result = table.nameAt(node).startsWith("_:") ? -1 : node
    else {
      const parts = Array.from({ length: nodes.size(node) }, (_, index) => nodes.operand(node, index))
      const latter = parts.map(now)
      if (latter.some((part, index) => part !== parts[index]))
        result = latter.some((part, index) => part === -1 && parts[index]! >= 0)
          ? -1
          : nodes.find(kind, latter)
    }
    renamed.set(node, result)
    return result
  }
}
