import type { OntologyFormat } from "../owl/formats.ts"
import { Graph } from "../owl/Graph.ts"
import { Ontology } from "../owl/Ontology.ts"
import { readFunctional } from "../owl/readFunctional.ts"
import { readGraph } from "../owl/readGraph.ts"
import { readJsonLd } from "../owl/readJsonLd.ts"
import { readManchester } from "../owl/readManchester.ts"
import { readObo } from "../owl/readObo.ts"
import { readOwlXml } from "../owl/readOwlXml.ts"
import { readRdfXml } from "../owl/readRdfXml.ts"
import { readTurtle } from "../owl/readTurtle.ts"

type ReadPart = (text: Buffer, part: Ontology, surroundings: Ontology) => void

const graphReader =
  (read: (text: Buffer, graph: Graph) => unknown): ReadPart =>
  (text, part, surroundings) => {
    const graph = new Graph(part.table, text.length / 30)
    read(text, graph)
    readGraph(graph, part, { surroundings, tell() {} })
  }
const readers: Readonly<Partial<Record<OntologyFormat, ReadPart>>> = {
  turtle: graphReader(readTurtle),
  ntriples: graphReader(readTurtle),
  rdfxml: graphReader(readRdfXml),
  jsonld: graphReader((text, graph) => readJsonLd(text.toString(), graph)),
  functional: (text, part) => readFunctional(text, "", part),
  manchester: (text, part) => readManchester(text, "", part),
  owlxml: (text, part) => readOwlXml(text, "", part),
  obo(text, part) {
    for (const axiom of readObo(text).axioms()) part.add(axiom)
  },
}

export function isReadInParts(format: OntologyFormat): boolean {
  return readers[format] !== undefined
}

/** The numbers of the axioms that a part of a text states, whose names mean what they mean in the ontology. */
export function statedIn(text: Buffer, format: OntologyFormat, ontology: Ontology): ReadonlySet<number> {
  const part = new Ontology(undefined, 64, ontology.table)
  const since = part.changesFromNow()
  readers[format]?.(text, part, ontology)
  return since.changed
}
