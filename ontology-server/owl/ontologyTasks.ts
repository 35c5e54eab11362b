import { inconsistencyOf } from "../reasoning/inconsistencyOf.ts"
import { atOnce } from "../timeSlices.ts"
import type { AxiomChanges } from "./axioms.ts"
import { differenceOf } from "./differenceOf.ts"
import { axiomFormats, type OntologyFormat } from "./formats.ts"
import { inPairs } from "./inPairs.ts"
import { Ontology, type PackedOntology } from "./Ontology.ts"
import { ontologyBytes } from "./ontologyText.ts"
import { areMany, type PackedChanges, packChanges } from "./PackedChanges.ts"
import { parseOntology } from "./parseOntology.ts"

/** What a new text makes of an ontology. */
export interface Revision {
  readonly changes: AxiomChanges | PackedChanges
  readonly oldSize: number
  readonly newSize: number
  /** Why the new text is inconsistent; missing when the old one was, too. */
  readonly inconsistency?: string
}

/** Large texts are kept as bytes that every thread can read without a copy. */
const largeText = 1_000_000

function shared(bytes: Uint8Array): Uint8Array {
  const copy = new Uint8Array(new SharedArrayBuffer(bytes.length))
  copy.set(bytes)
  return copy
}

function bufferOn({ buffer, byteOffset, byteLength }: Uint8Array): Buffer {
  return Buffer.from(buffer, byteOffset, byteLength)
}

const quoted = /"[^"\\]*(?:\\.[^"\\]*)*"/gs

/** Text fields know line feeds only. Values that stand in a text with other line ends, and were not edited, keep them. */
function withFormerLineEnds(before: Buffer, after: string): string {
  if (!before.includes("\r")) return after
  // Two values may differ in nothing else: they are told apart by their order.
  const former = new Map<string, string[]>()
  for (const value of before.toString().match(quoted) ?? []) {
    const lines = value.replace(/\r\n?/g, "\n")
    const alike = former.get(lines)
    if (alike) alike.push(value)
    else if (lines.includes("\n")) former.set(lines, [value])
  }
  return after.replace(quoted, value => former.get(value)?.shift() ?? value)
}

/** Long work on ontologies and their texts, to be done in a thread of its own. */
export const ontologyTasks = {
  /** A JSON record whose large texts come as bytes. */
  parseRecord(bytes: Uint8Array): unknown {
    return JSON.parse(bufferOn(bytes).toString(), (_, value) =>
      typeof value === "string" && value.length > largeText ? shared(Buffer.from(value)) : value,
    )
  },

  read(
    source: string | Uint8Array,
    format?: OntologyFormat,
  ): { readonly ontology: PackedOntology; readonly format: OntologyFormat } {
    const read = parseOntology(source, format)
    return { ontology: read.ontology.pack(true), format: read.format }
  },

  write(ontology: PackedOntology, format: OntologyFormat): Uint8Array {
    return shared(ontologyBytes(new Ontology(ontology), format))
  },

  /** `stored` is the format of the file that will hold the change. */
  revise(
    before: Uint8Array,
    after: string | Uint8Array,
    format: OntologyFormat,
    stored: OntologyFormat,
  ): Revision {
    const lines = (typeof after === "string" ? after : bufferOn(after).toString()).replace(/\r\n?/g, "\n")
    const text = withFormerLineEnds(bufferOn(before), lines)
    // Whoever deletes everything means an empty ontology, also where the format asks for a frame around it.
    const next = text.trim() === "" ? new Ontology() : parseOntology(text, format).ontology
    const last = parseOntology(before, format).ontology
    const inconsistency = inconsistencyOf(next)
    const { added, removed } = differenceOf(last, next)
    const changes = { added: axiomFormats.includes(stored) ? added : added.flatMap(inPairs), removed }
    return {
      changes: areMany(changes) ? atOnce(packChanges(changes)) : changes,
      oldSize: last.size,
      newSize: next.size,
      ...(inconsistency !== undefined && inconsistencyOf(last) === undefined && { inconsistency }),
    }
  },
}

export type OntologyTasks = typeof ontologyTasks
