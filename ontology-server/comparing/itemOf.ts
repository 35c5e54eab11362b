import { type AxiomTable, kindOf } from "../owl/AxiomTable.ts"
import type { AxiomType, Iri } from "../owl/axioms.ts"
import { compare, subjectsOf } from "../owl/entityBlocks.ts"

/** What is compared, and settled, as a whole: an entity by its IRI, a field of the header, or all the rest. */
export type Item = string

export const otherAxioms: Item = "other"

export const headerFields = {
  ontologyIri: "OntologyIri",
  versionIri: "VersionIri",
  ontologyAnnotations: "OntologyAnnotation",
  imports: "Import",
  prefixes: "Prefix",
} as const satisfies Record<string, AxiomType>

export type HeaderField = keyof typeof headerFields

const headerItems = new Map<number, Item>(
  Object.entries(headerFields).map(([field, type]) => [kindOf(type), `header:${field}`]),
)

export function headerFieldOf(item: Item): HeaderField | undefined {
  return Object.keys(headerFields).find((field): field is HeaderField => item === `header:${field}`)
}

/** The item that an axiom belongs to by what it is about; of several equal names by the first. */
export function itemOf(table: AxiomTable, axiom: number): Item {
  const bare = table.bare(axiom)
  const header = headerItems.get(table.nodes.kind(bare))
  if (header !== undefined) return header
  const [first] = subjectsOf(table, bare)
    .map((name): Iri => table.nameAt(name))
    .filter(name => !name.startsWith("_:"))
    .sort(compare)
  return first ?? otherAxioms
}
