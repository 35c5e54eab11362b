import { isLogicalAxiom, type OwlAxiom } from "./owl/axioms.ts"
import { parseOntology } from "./owl/parseOntology.ts"

/** The statements of a text in functional syntax, whose names begin with ":". */
export function axiomsIn(text: string): OwlAxiom[] {
  const source = `Prefix(:=<http://x#>)\nOntology(\n${text}\n)`
  return [...parseOntology(source, "functional").ontology.axioms()].filter(isLogicalAxiom)
}
