import { nodeKinds } from "../owl/AxiomTable.ts"
import type { Iri } from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"
import type { TextDifference } from "./TextBlock.ts"

/** Shared by more names than that, a statement tells nobody from others. */
const mostAlike = 50

/**
 * Names that nothing uses any more, with the new ones of which the ontology says the same: these were renamed, and a text can
 * keep all that it says about them.
 */
export function findRenames(ontology: Ontology, { surplus, missing }: TextDifference): ReadonlyMap<Iri, Iri> {
  const former = namesIn(surplus)
  if (former.size === 0 || missing.length === 0) return new Map()
  const latter = namesIn(missing)
  for (const name of former.keys()) if (ontology.nodesNaming(name).length > 0) former.delete(name)
  const isNew = new Set(missing)
  for (const name of latter.keys())
    if (!ontology.nodesNaming(name).every(axiom => isNew.has(axiom))) latter.delete(name)
  const others = new Set([...former.keys(), ...latter.keys()])

  const byStatement = new Map<string, number[]>()
  for (const [name, axioms] of latter)
    for (const axiom of axioms) {
      const key = keyOf(axiom, name)
      const known = byStatement.get(key)
      if (known) known.push(name)
      else byStatement.set(key, [name])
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
  return renames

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
