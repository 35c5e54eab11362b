import type { Ontology } from "../owl/Ontology.ts"
import { Graph, type Term } from "../owl/rdf/Graph.ts"
import { readGraph } from "../owl/rdf/readGraph.ts"
import { addTo } from "./mentioning.ts"

/** An axiom by its number, and a place in the text that helps to tell it. */
interface ToldAxiom {
  readonly axiom: number
  readonly place: number
}

/**
 * Reads some statements of an RDF text as part of the whole ontology, and says what is told where. An axiom with annotations is
 * told twice: without them by its own statement, with them by the node that annotates it.
 */
export function readPlaces(ontology: Ontology, read: (graph: Graph) => void): ToldAxiom[] {
  const graph = new Graph(ontology.table, 64, true)
  read(graph)
  const told: ToldAxiom[] = []
  const known = new Uint8Array(graph.size)
  const byTriple: (readonly [axiom: number, triple: number])[] = []
  readGraph(
    graph,
    { state: () => true },
    {
      surroundings: ontology,
      tell(axiom, triple) {
        byTriple.push([axiom, triple])
        known[triple] = 1
      },
    },
  )
  const places = graph.places!.items
  const subjects = graph.subjects.items
  const objects = graph.objects.items
  const ofNode = new Map<Term, number[]>()
  for (let triple = 0; triple < graph.size; triple++) {
    const subject = subjects[triple]!
    if (subject < 0) addTo(ofNode, subject, triple)
  }
  for (const [axiom, triple] of byTriple) {
    told.push({ axiom, place: places[triple]! })
    // The nodes of an expression may stand in statements of their own.
    const seen = new Set<Term>()
    const waiting = [subjects[triple]!, objects[triple]!]
    for (let node = waiting.pop(); node !== undefined; node = waiting.pop()) {
      if (node >= 0 || seen.has(node)) continue
      seen.add(node)
      for (const each of ofNode.get(node) ?? []) {
        if (known[each] === 1) continue
        told.push({ axiom, place: places[each]! })
        waiting.push(objects[each]!)
      }
    }
  }
  return told
}
