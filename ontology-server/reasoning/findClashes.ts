import { kindOf, nodeKinds } from "../owl/AxiomTable.ts"
import type { AxiomType, Iri } from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { owl } from "../owl/vocabulary.ts"

interface Clashes {
  /** Classes that cannot have members. */
  readonly classes: readonly Iri[]
  /** An individual that makes the ontology inconsistent, and the classes that exclude each other. */
  readonly individual?: { readonly name: Iri; readonly between: readonly Iri[] }
  /** Looking everywhere would have taken too long. */
  readonly isIncomplete: boolean
}

/** Steps that take about a tenth of a second. */
const mostSteps = 5_000_000

/**
 * What is plainly wrong: classes and individuals below two disjoint classes or below owl:Nothing. Looks at named classes
 * and at what is joined by "and", which takes no time to speak of; other contradictions are left to reasoning.
 */
export function findClashes(ontology: Ontology): Clashes {
  const { table } = ontology
  const { nodes } = table
  const { NAME, SET } = nodeKinds
  const intersection = kindOf("ObjectIntersectionOf")
  const below = new Map<number, number[]>()
  const individuals = new Set<number>()
  let steps = 0

  const link = (lower: number, upper: number): void => {
    if (nodes.kind(lower) !== NAME) return
    if (nodes.kind(upper) === NAME) {
      const known = below.get(upper)
      if (known) known.push(lower)
      else below.set(upper, [lower])
    } else if (nodes.kind(upper) === intersection)
      for (const part of membersOf(nodes.operand(upper, 0))) link(lower, part)
  }
  const membersOf = (set: number) =>
    nodes.kind(set) === SET
      ? Array.from({ length: nodes.size(set) }, (_, index) => nodes.operand(set, index))
      : []
  const each = (type: AxiomType, visit: (operand: (index: number) => number) => void) => {
    for (const axiom of ontology.nodes(type)) {
      const bare = table.bare(axiom)
      visit(index => nodes.operand(bare, index))
    }
  }

  const linkAll = (operand: (index: number) => number) => {
    const [first, ...others] = membersOf(operand(0))
    for (const other of others) {
      link(first!, other)
      link(other, first!)
    }
  }

  each("SubClassOf", operand => link(operand(0), operand(1)))
  each("EquivalentClasses", linkAll)
  each("ClassAssertion", operand => {
    individuals.add(operand(1))
    link(operand(1), operand(0))
  })
  each("SameIndividual", linkAll)

  const clashes = new Map<number, readonly number[]>()
  /** Everything at or below a class, each once. */
  const visitBelow = (start: number, visit: (name: number) => void) => {
    const seen = new Set([start])
    for (const name of seen) {
      if (++steps > mostSteps) return
      visit(name)
      for (const lower of below.get(name) ?? []) seen.add(lower)
    }
  }
  const exclude = (classes: readonly number[]) => {
    const owners = new Map<number, number>()
    for (const one of classes)
      visitBelow(one, name => {
        const other = owners.get(name)
        if (other !== undefined && other !== one && !clashes.has(name)) clashes.set(name, [other, one])
        owners.set(name, one)
      })
  }
  const nothing = table.findName(owl("Nothing"))
  if (nothing >= 0) visitBelow(nothing, name => name !== nothing && clashes.set(name, [nothing]))
  each("DisjointClasses", operand => exclude(membersOf(operand(0)).filter(one => nodes.kind(one) === NAME)))
  each("DisjointUnion", operand => exclude(membersOf(operand(1)).filter(one => nodes.kind(one) === NAME)))

  const culprit = [...clashes].find(([name]) => individuals.has(name))
  return {
    classes: [...clashes.keys()].filter(name => !individuals.has(name)).map(name => table.textAt(name)),
    ...(culprit && {
      individual: { name: table.textAt(culprit[0]), between: culprit[1].map(name => table.textAt(name)) },
    }),
    isIncomplete: steps > mostSteps,
  }
}
