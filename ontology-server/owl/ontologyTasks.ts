import { Refusal } from "../Refusal.ts"
import type { OntologyFormat } from "./formats.ts"
import { Ontology, type PackedOntology } from "./Ontology.ts"
import { ontologyBytes } from "./ontologyText.ts"
import { parseOntology } from "./parseOntology.ts"

/** Large texts are kept as bytes that every thread can read without a copy. */
const largeText = 1_000_000
/** Whoever has asked for a record takes it over value by value, and lets nobody else have a turn meanwhile. */
const mostValues = 2_000_000

function shared(bytes: Uint8Array): Uint8Array {
  const copy = new Uint8Array(new SharedArrayBuffer(bytes.length))
  copy.set(bytes)
  return copy
}

export function bufferOn({ buffer, byteOffset, byteLength }: Uint8Array): Buffer {
  return Buffer.from(buffer, byteOffset, byteLength)
}

/** Long work on ontologies and their texts, to be done in a thread of its own. */
export const ontologyTasks = {
  /** A JSON record whose large texts come as bytes. */
  parseRecord(bytes: Uint8Array): unknown {
    let count = 0
    const record = JSON.parse(bufferOn(bytes).toString(), (_, value) => {
      count++
      return typeof value === "string" && value.length > largeText ? shared(Buffer.from(value)) : value
    })
    if (count > mostValues) throw new Refusal("tooLarge", "This is too much to be sent at once.")
    return record
  },

  read(
    source: string | Uint8Array,
    format?: OntologyFormat,
    address?: string,
  ): { readonly ontology: PackedOntology; readonly format: OntologyFormat } {
    const read = parseOntology(source, format, address)
    return { ontology: read.ontology.pack(true), format: read.format }
  },

  write(ontology: PackedOntology, format: OntologyFormat): Uint8Array {
    return shared(ontologyBytes(new Ontology(ontology), format))
  },
}

export type OntologyTasks = typeof ontologyTasks
