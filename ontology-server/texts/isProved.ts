import { kindOf } from "../owl/AxiomTable.ts"
import type { EntityKind, Iri } from "../owl/axioms.ts"
import { axiomFormats, type OntologyFormat } from "../owl/formats.ts"
import { Graph } from "../owl/Graph.ts"
import { Ontology } from "../owl/Ontology.ts"
import { readFunctional } from "../owl/readFunctional.ts"
import { readGraph } from "../owl/readGraph.ts"
import { readManchester } from "../owl/readManchester.ts"
import { readObo } from "../owl/readObo.ts"
import { readOwlXml } from "../owl/readOwlXml.ts"
import { readRdfXml } from "../owl/readRdfXml.ts"
import { readTurtle } from "../owl/readTurtle.ts"
import { isStandardIri } from "../owl/vocabulary.ts"
import { isImplied } from "./isImplied.ts"
import type { BlockText, TextDifference } from "./TextBlock.ts"
import type { TextEdit } from "./TextEdit.ts"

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
  functional: (text, part) => readFunctional(text.toString(), "", part),
  manchester: (text, part) => readManchester(text.toString(), "", part),
  owlxml: (text, part) => readOwlXml(text, "", part),
  obo(text, part) {
    for (const axiom of readObo(text.toString()).axioms()) part.add(axiom)
  },
}

const DECLARATION = kindOf("Declaration")
/** The text itself must say of these what they are, unless they are used as such elsewhere. */
const typedKinds: readonly EntityKind[] = ["Class", "Datatype", "ObjectProperty", "DataProperty"]
const unread: ReadonlySet<number> = new Set((["Prefix", "HeadComment"] as const).map(kindOf))

/**
 * Whether some edits of a long text change what it says by just this difference, told from the blocks about the names in it. That is
 * seldom enough when the text leaves it to its readers what a name is: then all of it has to be read.
 */
export function isProved(
  blocks: BlockText,
  edits: readonly TextEdit[],
  format: OntologyFormat,
  ontology: Ontology,
  { surplus, missing }: TextDifference,
  which: ReadonlySet<Iri>,
): boolean {
  const read = readers[format]
  const { table } = ontology
  // Axioms say themselves what they name, RDF leaves it to declarations.
  const tellsKinds = axiomFormats.includes(format)
  const axioms = [...surplus, ...missing]
  if (!read || axioms.some(axiom => unread.has(table.nodes.kind(axiom)))) return false
  const names = new Set<number>()
  for (const axiom of axioms)
    table.eachNameIn(axiom, name => {
      const iri = table.nameAt(name)
      if (!isStandardIri(iri)) names.add(name)
    })
  const others: ReadonlySet<Iri> = new Set(tellsKinds ? [] : [...names].map(name => table.nameAt(name)))
  const { before, after } = blocks.excerpt(edits, which, others, ontology)
  const said = statedIn(before)
  const says = statedIn(after)
  const isNew = new Set(missing)
  const isGone = new Set(surplus)
  return (
    missing.every(axiom => says.has(axiom) && !said.has(axiom)) &&
    surplus.every(axiom => said.has(axiom) && !says.has(axiom)) &&
    [...says].every(
      axiom => said.has(axiom) || isNew.has(axiom) || isImplied(ontology.read(axiom), format, ontology),
    ) &&
    [...said].every(axiom => says.has(axiom) || isGone.has(axiom)) &&
    [...names].every(isKnown)
  )

  function statedIn(text: Buffer): ReadonlySet<number> {
    const part = new Ontology(undefined, 64, table)
    const since = part.changesFromNow()
    read!(text, part, ontology)
    return since.changed
  }

  function isKnown(name: number): boolean {
    return typedKinds.every(kind => {
      const declaration = table.nodes.find(DECLARATION, [table.text(kind), name])
      if (!ontology.isUsedAs(name, kind)) return !says.has(declaration)
      return (
        says.has(declaration) ||
        ((kind === "Class" || tellsKinds) && ontology.countUses(table.nameAt(name), kind) > 1)
      )
    })
  }
}
