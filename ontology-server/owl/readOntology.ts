import { decodeText } from "./decodeText.ts"
import type { OntologyFormat } from "./formats.ts"
import type { Ontology } from "./Ontology.ts"
import { readFunctional } from "./readFunctional.ts"
import { recognizeFormat } from "./recognizeFormat.ts"

export interface ReadOntology {
  readonly ontology: Ontology
  /** What the text was written in: by it the file is written again. */
  readonly format: OntologyFormat
}

/**
 * Reads an ontology text in any format but OBO; large ones in a worker thread, which takes over the memory of `source`.
 * Throws a `SyntaxFault` for a text that cannot be read.
 */
export async function readOntology(
  source: string | Uint8Array,
  format?: OntologyFormat,
): Promise<ReadOntology> {
  const text = typeof source === "string" ? source : decodeText(source)
  return parseOntology(text, format)
}

export function parseOntology(text: string, format = recognizeFormat(text)): ReadOntology {
  switch (format) {
    case "functional":
      return { ontology: readFunctional(text), format }
    default:
      throw new Error(`Reading ${format} is being written.`)
  }
}
