import type { OntologyFormat } from "../owl/formats.ts"
import { Ontology } from "../owl/Ontology.ts"
import { readObo } from "../owl/obo/readObo.ts"
import { Graph } from "../owl/rdf/Graph.ts"
import { readGraph } from "../owl/rdf/readGraph.ts"
import { readJsonLd } from "../owl/rdf/readJsonLd.ts"
import { readRdfXml } from "../owl/rdf/readRdfXml.ts"
import { readTurtle } from "../owl/rdf/readTurtle.ts"
import { readFunctional } from "../owl/readFunctional.ts"
import { readManchester } from "../owl/readManchester.ts"
import { readOwlXml } from "../owl/readOwlXml.ts"

/** Gives the numbers that the axioms of a text have in an ontology's table. */
type ReadPart = (text: Buffer, surroundings: Ontology) => ReadonlySet<number>

/** An ontology for a few axioms would need room for all that the table has. */
const graphReader =
  (read: (text: Buffer, graph: Graph) => unknown): ReadPart =>
  (text, surroundings) => {
    const stated = new Set<number>()
    const graph = new Graph(surroundings.table, text.length / 30)
    read(text, graph)
    readGraph(graph, { state: axiom => Boolean(stated.add(axiom)) }, { surroundings, tell() {} })
    return stated
  }
const axiomReader =
  (read: (text: Buffer, part: Ontology) => unknown): ReadPart =>
  (text, { table }) => {
    const part = new Ontology(undefined, 64, table)
    const since = part.changesFromNow()
    read(text, part)
    return since.changed
  }
const readers: Readonly<Partial<Record<OntologyFormat, ReadPart>>> = {
  turtle: graphReader(readTurtle),
  ntriples: graphReader(readTurtle),
  rdfxml: graphReader(readRdfXml),
  jsonld: graphReader((text, graph) => readJsonLd(text.toString(), graph)),
  functional: axiomReader((text, part) => readFunctional(text, "", part)),
  manchester: axiomReader((text, part) => readManchester(text, "", part)),
  owlxml: axiomReader((text, part) => readOwlXml(text, "", part)),
  obo: axiomReader((text, part) => {
    for (const axiom of readObo(text).axioms()) part.add(axiom)
  }),
}

export function isReadInParts(format: OntologyFormat): boolean {
  return readers[format] !== undefined
}

/** The numbers of the axioms that a part of a text states, whose names mean what they mean in the ontology. */
export function statedIn(text: Buffer, format: OntologyFormat, ontology: Ontology): ReadonlySet<number> {
  return readers[format]?.(text, ontology) ?? new Set()
}
