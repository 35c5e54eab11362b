import type { Ontology } from "../owl/Ontology.ts"

/** Whether the ontology has a prefix, with whatever namespace. */
export function isDeclared(prefix: string, ontology: Ontology): boolean {
  for (const known of ontology.axioms("Prefix")) if (known.prefix === prefix) return true
  return false
}
