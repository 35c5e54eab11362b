import type { Axiom } from "../owl/axioms.ts"
import { functionalWriter } from "../owl/writeFunctional.ts"
import type { NamedOntology } from "../store/OpenOntology.ts"

/** An axiom for people: functional syntax with labels. */
export function axiomText(open: NamedOntology, axiom: Axiom): string {
  return functionalWriter({ shorten: open.names.write }).axiom(axiom)
}
