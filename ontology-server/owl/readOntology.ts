import { decodeText } from "./decodeText.ts"
import type { OntologyFormat } from "./formats.ts"
import { Graph } from "./Graph.ts"
import { headComment } from "./headComment.ts"
import { Ontology } from "./Ontology.ts"
import { readFunctional } from "./readFunctional.ts"
import { readGraph } from "./readGraph.ts"
import { readTurtle } from "./readTurtle.ts"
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
    case "turtle":
    case "ntriples": {
      const ontology = new Ontology(undefined, text.length / 30)
      const graph = new Graph(ontology.table, text.length / 30)
      const { prefixes, isNTriples } = readTurtle(text, graph)
      const comment = headComment(text)
      if (comment) ontology.add({ type: "HeadComment", text: comment })
      prefixes.addTo(ontology)
      readGraph(graph, ontology)
      return { ontology, format: isNTriples ? "ntriples" : "turtle" }
    }
    default:
      throw new Error(`Reading ${format} is being written.`)
  }
}
