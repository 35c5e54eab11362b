import { kindOf } from "../owl/AxiomTable.ts"
import type { AxiomOf } from "../owl/axioms.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import type { Ontology } from "../owl/Ontology.ts"
import { citationNamespaces, swrl } from "../owl/vocabulary.ts"

const PREFIX = kindOf("Prefix")
const usual = new Map<string, string>(Object.entries(citationNamespaces))
const nothing: ReadonlySet<number> = new Set()

export function prefixesAmong(axioms: readonly number[], ontology: Ontology): AxiomOf<"Prefix">[] {
  return axioms
    .filter(axiom => ontology.table.nodes.kind(axiom) === PREFIX)
    .map(axiom => ontology.read(axiom) as AxiomOf<"Prefix">)
}

/** Whether the ontology has a prefix, with whatever namespace. */
export function isDeclared(prefix: string, ontology: Ontology): boolean {
  for (const known of ontology.axioms("Prefix")) if (known.prefix === prefix) return true
  return false
}

/**
 * Whether a text needs a prefix that the ontology does not have. Its writers use the usual ones on their own, RDF/XML names
 * properties in no other way, and Manchester syntax most entities. Our readers would understand it without, all others would not.
 */
export function isNeeded(
  { prefix, namespace }: AxiomOf<"Prefix">,
  format: OntologyFormat,
  ontology: Ontology,
): boolean {
  const isUsual = usual.get(prefix) === namespace
  // The context of JSON-LD has them all.
  if (isUsual && format === "jsonld") return true
  if (!isUsual) {
    const isOwn = format === "rdfxml" || (format === "manchester" && prefix === "")
    if (!isOwn) return false
    for (const known of ontology.axioms("Prefix")) if (known.namespace === namespace) return false
  }
  // Rules are written in words that are no names.
  if (namespace === swrl("") && ontology.count("Rule") > 0) return true
  const { table } = ontology
  for (const name of table.names())
    if (table.nameAt(name).startsWith(namespace) && ontology.isNamedBeside(name, nothing)) return true
  return false
}
