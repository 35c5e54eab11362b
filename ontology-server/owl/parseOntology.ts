import { largeJsonText, largestJson } from "../../protocol/ontologyFiles.ts"
import { recognizeFormat } from "../../protocol/recognizeFormat.ts"
import { Refusal } from "../Refusal.ts"
import { inUtf8 } from "./decodeText.ts"
import type { OntologyFormat } from "./formats.ts"
import { Ontology } from "./Ontology.ts"
import { readObo } from "./obo/readObo.ts"
import type { Prefixes } from "./Prefixes.ts"
import { Graph } from "./rdf/Graph.ts"
import { readGraph } from "./rdf/readGraph.ts"
import { readJsonLd } from "./rdf/readJsonLd.ts"
import { readRdfXml } from "./rdf/readRdfXml.ts"
import { readTurtle } from "./rdf/readTurtle.ts"
import { readFunctional } from "./readFunctional.ts"
import { readManchester } from "./readManchester.ts"
import { readOwlXml } from "./readOwlXml.ts"
import { SyntaxFault } from "./SyntaxFault.ts"
import { undeclaredNames } from "./undeclaredNames.ts"

export interface ReadOntology {
  readonly ontology: Ontology
  /** What the text was written in: by it the file is written again. */
  readonly format: OntologyFormat
  /** Its readers know what some names are from their use alone. */
  readonly lacksDeclarations?: boolean
}

/**
 * Reads an ontology text at once, in this thread. What it names without a declaration gets one. `address` is where the text
 * comes from, which completes the references of a text that tells no base.
 */
export function parseOntology(
  source: string | Uint8Array,
  format?: OntologyFormat,
  address = "",
): ReadOntology {
  const read = parseStated(source, format, address)
  const undeclared = undeclaredNames(read.ontology)
  for (const declaration of undeclared) read.ontology.add(declaration)
  return { ...read, lacksDeclarations: undeclared.length > 0 }
}

/** The same without declarations that do not stand there. */
export function parseStated(
  source: string | Uint8Array,
  format: OntologyFormat = formatOf(source),
  address = "",
): ReadOntology {
  const bytes = inUtf8(source)
  try {
    return parseBytes(bytes, format, address)
  } catch (error) {
    throw (error instanceof SyntaxFault && conflictIn(bytes)) || error
  }
}

/** What a merge with conflicts leaves is the likeliest reason why a file can no longer be read. */
function conflictIn(bytes: Buffer): SyntaxFault | undefined {
  const mark = "<<<<<<< "
  const isFirst = bytes.indexOf(mark) === 0
  const before = isFirst ? -1 : bytes.indexOf(`\n${mark}`)
  const reason = "Git could not merge this place and has left both versions: keep one and delete the marks"
  return isFirst || before >= 0 ? SyntaxFault.inBytes(bytes, before + 1, reason) : undefined
}

function parseBytes(bytes: Buffer, format: OntologyFormat, address: string): ReadOntology {
  if (isNoText(bytes.subarray(0, 1000))) throw new SyntaxFault(noText, 1, 1)
  const zero = bytes.indexOf(0)
  if (zero >= 0)
    throw SyntaxFault.inBytes(bytes, zero, "This file is damaged: it holds zeros in place of text")
  if (format === "rdfxml")
    return { ontology: readRdf(bytes.length / 50, graph => readRdfXml(bytes, graph, address)), format }
  if (format === "owlxml") return { ontology: readOwlXml(bytes, address), format }
  if (format === "turtle" || format === "ntriples") return readTurtleText(bytes, address)
  if (format === "jsonld") {
    if (bytes.length > largestJson) throw new Refusal("invalid", largeJsonText)
    return {
      ontology: readRdf(bytes.length / 60, graph =>
        readJsonLd(new TextDecoder().decode(bytes), graph, address),
      ),
      format,
    }
  }
  // These formats have no way to hold one.
  const control = bytes.findIndex(byte => byte < 32 && (byte < 9 || byte > 13 || byte === 11 || byte === 12))
  if (control >= 0) throw SyntaxFault.inBytes(bytes, control, "A control character is not allowed here")
  switch (format) {
    case "functional":
      return { ontology: readFunctional(bytes, address), format }
    case "manchester":
      return { ontology: readManchester(bytes, address), format }
    case "obo":
      return { ontology: readObo(bytes), format }
  }
}

const noText = "This file is no text: it may be a picture or an archive"

/** Texts may hold a few control characters; other files are full of them, or have zeros too. */
function isNoText(start: Uint8Array): boolean {
  const count = start.filter(byte => byte < 32 && byte !== 0 && (byte < 9 || byte > 13)).length
  return count > 0 && (start.includes(0) || count > start.length / 30)
}

/** Comments and prefixes stand at the beginning. */
const longestHead = 1_000_000

function readTurtleText(bytes: Buffer, address: string): ReadOntology {
  let isNTriples = false
  const ontology = readRdf(bytes.length / 30, graph => {
    const read = readTurtle(bytes, graph, address)
    isNTriples = read.isNTriples
    const [head = ""] = /^(?:\s*#.*(?:\n|$))*/.exec(bytes.toString("utf8", 0, longestHead)) ?? []
    for (const line of isNTriples || graph.size === 0 ? head.split("\n") : []) {
      const [, prefix, namespace] = prefixComment.exec(line) ?? []
      if (prefix !== undefined && namespace !== undefined) read.prefixes.set(prefix, namespace)
    }
    return read.prefixes
  })
  return { ontology, format: isNTriples ? "ntriples" : "turtle" }
}

export function formatOf(source: string | Uint8Array): OntologyFormat {
  return recognizeFormat(
    typeof source === "string" ? source : inUtf8(source.subarray(0, longestHead)).toString(),
  )
}

/** How our N-Triples keep the prefixes of an ontology. */
export const prefixComment = /^# @prefix ([^\s:]*): <([^\s<>]*)> \.\s*$/

/** `expected` is a guess at how many axioms and parts will come. */
function readRdf(expected: number, read: (graph: Graph) => Prefixes): Ontology {
  const ontology = new Ontology(undefined, expected)
  const graph = new Graph(ontology.table, expected)
  const prefixes = read(graph)
  prefixes.addTo(ontology)
  readGraph(graph, ontology)
  return ontology
}
