import { decodeText } from "./decodeText.ts"
import type { OntologyFormat } from "./formats.ts"
import { Ontology, type PackedOntology } from "./Ontology.ts"
import { ontologyText } from "./ontologyText.ts"
import { parseOntology } from "./parseOntology.ts"

export interface ReadTask {
  readonly task: "read"
  readonly source: string | Uint8Array
  readonly format?: OntologyFormat
}

export interface WriteTask {
  readonly task: "write"
  readonly ontology: PackedOntology
  readonly format: OntologyFormat
}

export interface ReadAnswer {
  readonly ontology: PackedOntology
  readonly format: OntologyFormat
}

export function read({ source, format }: ReadTask): ReadAnswer {
  const read = parseOntology(typeof source === "string" ? source : decodeText(source), format)
  return { ontology: read.ontology.pack(true), format: read.format }
}

export function write({ ontology, format }: WriteTask): Uint8Array {
  return Buffer.from(ontologyText(new Ontology(ontology), format))
}
