/*
 * Lets a query use standard prefixes and those of the ontology without declaring them: the known
 * ones are gathered by name, and declarations for those used but undeclared go before the query.
 */
import { OntologyHeader } from "../indexes/OntologyHeader.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"

const standard: Readonly<Record<string, string>> = {
  owl: "http://www.w3.org/2002/07/owl#",
  rdf: "http://www.w3.org/1999/02/22-rdf-syntax-ns#",
  rdfs: "http://www.w3.org/2000/01/rdf-schema#",
  skos: "http://www.w3.org/2004/02/skos/core#",
  xsd: "http://www.w3.org/2001/XMLSchema#",
}

/** Those that a query need not declare, by name. */
export function knownPrefixes(open: OpenOntology): Readonly<Record<string, string>> {
  const own = OntologyHeader.of(open).statements("Prefix")
  // The ontology's own prefix wins over a standard one of the same name, because it is spread
  // last.
  return { ...standard, ...Object.fromEntries(own.map(({ prefix, namespace }) => [prefix, namespace])) }
}

/** Declares the prefixes that a query uses and does not declare itself. */
export function withPrefixes(query: string, known: Readonly<Record<string, string>>): string {
  const bare = query.replace(/<[^<>\s]*>|"[^"\n]*"|'[^'\n]*'|#.*/g, " ")
  const declared = new Set(Array.from(bare.matchAll(/\bprefix\s+([\w.-]*):/gi), ([, prefix]) => prefix))
  const missing = Object.entries(known).filter(
    ([prefix]) => !declared.has(prefix) && new RegExp(`(^|[^\\w.:-])${literally(prefix)}:`, "m").test(bare),
  )
  // No line break is added, so the query's own lines keep their numbers.
  return missing.map(([prefix, uri]) => `PREFIX ${prefix}: <${uri}> `).join("") + query
}

function literally(text: string): string {
  return text.replace(/[.*+?^${}()|[\]\\]/g, "\\$&")
}
