import type { Iri, OwlAxiom } from "../../owl/axioms.ts"
import { namesIn } from "../namesIn.ts"
import { beyondAll } from "../rules/Knowledge.ts"
import { isKnownToKonclude } from "./Konclude.ts"

/** Says of data properties what no value can contradict by itself. */
const plain: ReadonlySet<OwlAxiom["type"]> = new Set([
  "DataPropertyAssertion",
  "DataPropertyRange",
  "DataPropertyDomain",
  "SubDataPropertyOf",
  "EquivalentDataProperties",
  "FunctionalDataProperty",
])

/**
 * What Konclude overlooks when it is asked about something. Though our engine knows most of it, that does not go through all sides of
 * an "either … or", so some conclusions may be missing.
 */
export function unknownToKonclude(outside: readonly OwlAxiom[], stated: Iterable<OwlAxiom>): OwlAxiom[] {
  const unknown = new Map<string, OwlAxiom>()
  const add = (axiom: OwlAxiom) => unknown.set(JSON.stringify(axiom), axiom)
  for (const axiom of outside) if (!isKnownToKonclude(axiom)) add(axiom)
  const values: (OwlAxiom & { readonly property: Iri })[] = []
  const hierarchy: (readonly Iri[])[] = []
  const restricted = new Set<Iri>()
  const functional = new Set<Iri>()
  for (const axiom of stated) {
    if (axiom.type === "FunctionalDataProperty") functional.add(axiom.property)
    if (axiom.type === "SubDataPropertyOf" || axiom.type === "EquivalentDataProperties")
      hierarchy.push(namesIn(axiom))
    if (!plain.has(axiom.type)) for (const name of namesIn(axiom)) restricted.add(name)
    // It is told of the chains that our engine knows. The rest of these nobody takes in, which is said anyway.
    if (beyondAll.has(axiom.type) || isKnownToKonclude(axiom)) continue
    if (axiom.type === "DataPropertyAssertion" || axiom.type === "DataPropertyRange") values.push(axiom)
    else add(axiom)
  }
  // The values of a property matter where something else is said of them.
  for (const known of [restricted, functional]) spread(known, hierarchy)
  for (const axiom of values)
    if (
      restricted.has(axiom.property) ||
      (axiom.type === "DataPropertyAssertion" && functional.has(axiom.property))
    )
      add(axiom)
  return [...unknown.values()]
}

/** What is said of a property may matter for those above and below it. */
function spread(known: Set<Iri>, hierarchy: readonly (readonly Iri[])[]): void {
  for (let size = -1; size !== known.size; ) {
    size = known.size
    for (const names of hierarchy)
      if (names.some(name => known.has(name))) for (const name of names) known.add(name)
  }
}
