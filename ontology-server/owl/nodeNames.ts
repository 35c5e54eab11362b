import { AxiomTable } from "./AxiomTable.ts"
import { type Axiom, type AxiomChanges, type Iri, isOwlAxiom } from "./axioms.ts"
import { isMadeName } from "./blankName.ts"
import { Ontology } from "./Ontology.ts"
import { Graph, type Term } from "./rdf/Graph.ts"
import { GraphIndex } from "./rdf/GraphIndex.ts"
import { isList } from "./rdf/NestedNodes.ts"
import { type RdfProperty, type RdfValue, rdfOfAxiom } from "./rdf/rdfOfAxiom.ts"
import { replaceIris } from "./replaceIri.ts"

/**
 * The same changes with new names for the nodes without a name of their own: these are called after what they say and where they
 * stand, and only under such a name do texts write them without one.
 */
export function withNewNodeNames(ontology: Ontology, { added, removed }: AxiomChanges): AxiomChanges {
  const { table } = ontology
  const nodes = nodesAround(ontology, removed)
  if (nodes.size === 0) return { added, removed }
  const staying = new Set([...nodes].flatMap(node => ontology.nodesNaming(table.findName(node))))
  for (const axiom of removed) staying.delete(table.find(axiom))
  const names = newNodeNames([...added, ...[...staying].map(axiom => ontology.read(axiom))], nodes)
  const moved = [...staying].filter(isMoved).map(axiom => ontology.read(axiom))
  return {
    added: [...added, ...moved].map(axiom => replaceIris(axiom, names)),
    removed: [...removed, ...moved],
  }

  function isMoved(axiom: number): boolean {
    let found = false
    table.eachNameIn(axiom, name => {
      const iri = table.nameAt(name)
      found ||= (names.get(iri) ?? iri) !== iri
    })
    return found
  }
}

/** The nodes without a name of their own that stand in some axioms, with all that they lead to and that leads to them. */
function nodesAround(ontology: Ontology, axioms: Iterable<Axiom>): ReadonlySet<Iri> {
  const { table } = ontology
  const nodes = new Set<Iri>()
  const collect = (axiom: number) =>
    table.eachNameIn(axiom, name => {
      const iri = table.nameAt(name)
      if (isMadeName(iri)) nodes.add(iri)
    })
  for (const axiom of axioms) collect(table.find(axiom))
  // It grows while it is gone through.
  for (const node of nodes) ontology.nodesNaming(table.findName(node)).forEach(collect)
  return nodes
}

/** What the nodes without a name are called in axioms that say all there is of them. */
export function ownNodeNames(axioms: readonly Axiom[]): ReadonlyMap<Iri, Iri> {
  const { table } = Ontology.of(axioms)
  const nodes = new Set([...table.names()].map(name => table.nameAt(name)).filter(isMadeName))
  return nodes.size > 0 ? newNodeNames(axioms, nodes) : new Map()
}

/** Axioms by other names for some entities, all given at once; such nodes are called after that. */
export function underNames(axioms: readonly Axiom[], names: ReadonlyMap<Iri, Iri>): readonly Axiom[] {
  const replaced = axioms.map(axiom => replaceIris(axiom, names))
  const isChanged = replaced.some((axiom, place) => JSON.stringify(axiom) !== JSON.stringify(axioms[place]))
  if (!isChanged) return axioms
  const nodeNames = ownNodeNames(replaced)
  return nodeNames.size === 0 ? replaced : replaced.map(axiom => replaceIris(axiom, nodeNames))
}

/** What readers call such nodes after what these axioms say of them, by their present names. */
function newNodeNames(axioms: readonly Axiom[], nodes: ReadonlySet<Iri>): ReadonlyMap<Iri, Iri> {
  const table = new AxiomTable()
  const graph = new Graph(table)
  const blanks = new Map<Iri, Term>()
  for (const axiom of axioms) {
    if (!isOwlAxiom(axiom) && axiom.type !== "Triple") continue
    const statements = rdfOfAxiom(axiom)
    if (!Array.isArray(statements)) addNode(statements.properties)
    else
      for (const { subject, predicate, value } of statements)
        graph.add(termOf(subject), table.name(predicate), termOf(value))
  }
  const index = new GraphIndex(graph)
  return new Map([...blanks].map(([name, blank]) => [name, table.nameAt(index.individual(blank)!)]))

  function termOf(value: RdfValue): Term {
    if (typeof value === "string") return value.startsWith("_:") ? blankOf(value) : table.name(value)
    if (isList(value)) return graph.list(value.map(termOf))
    if ("properties" in value) return addNode(value.properties)
    const { language, datatype } = value
    return table.literal(value.value, language, datatype === undefined ? undefined : table.name(datatype))
  }

  function addNode(properties: readonly RdfProperty[]): Term {
    const node = graph.blank()
    for (const [predicate, value] of properties) graph.add(node, table.name(predicate), termOf(value))
    return node
  }

  function blankOf(name: Iri): Term {
    if (!nodes.has(name)) return graph.blank(name.slice(2))
    const known = blanks.get(name) ?? graph.blank()
    blanks.set(name, known)
    return known
  }
}
