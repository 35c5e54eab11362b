import type { Iri, OwlAxiom } from "../../owl/axioms.ts"
import { mentions } from "../mentions.ts"
import { namesIn } from "../namesIn.ts"
import { inclusionsOf } from "../rules/inclusionsOf.ts"

/** They may make two names mean the same individual, and then anything follows for both. */
const equating: ReadonlySet<string> = new Set([
  "ObjectOneOf",
  "ObjectHasValue",
  "ObjectMaxCardinality",
  "ObjectExactCardinality",
])

const denying: ReadonlySet<string> = new Set([
  "ObjectComplementOf",
  "ObjectAllValuesFrom",
  "DataAllValuesFrom",
  "ObjectMaxCardinality",
  "DataMaxCardinality",
  "ObjectExactCardinality",
  "DataExactCardinality",
])

/**
 * The names of which more may follow because of some axioms: those in what these say of others, and what follows from them by way of
 * all axioms. Undefined where that may be all.
 */
export function affectedBy(some: readonly OwlAxiom[], all: Iterable<OwlAxiom>): ReadonlySet<Iri> | undefined {
  const affected = new Set<Iri>()
  for (const axiom of some)
    for (const [lower, upper] of inclusionsOf(axiom) ?? []) {
      if (mentions(upper, equating)) return undefined
      // What is not a man is a woman: then who is no woman is a man.
      const said = mentions(lower, denying) ? [lower, upper] : [upper]
      for (const name of said.flatMap(namesIn)) affected.add(name)
    }
  if (some.some(axiom => !inclusionsOf(axiom))) return undefined
  /** What an axiom names, and what of it may follow from the rest. */
  const steps = [...all].flatMap(axiom => {
    const inclusions = inclusionsOf(axiom)
    if (!inclusions) return [{ names: namesIn(axiom), upper: namesIn(axiom) }]
    return inclusions.map(([lower, upper]) => ({
      names: [...namesIn(lower), ...namesIn(upper)],
      upper: namesIn(upper),
    }))
  })
  const users = new Map<Iri, (readonly Iri[])[]>()
  for (const { names, upper } of steps)
    for (const name of names) {
      const known = users.get(name)
      if (known) known.push(upper)
      else users.set(name, [upper])
    }
  for (const name of affected)
    for (const upper of users.get(name) ?? []) for (const each of upper) affected.add(each)
  return affected
}
