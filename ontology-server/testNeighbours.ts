/*
 * Replaces `SharedOntology.restore` and `Ontology.prototype.apply` for the whole process, so that
 * tests run beside a second ontology on the same table. Restoring creates the neighbour, and each
 * later edit reaches it first.
 */
import type { Axiom, AxiomChanges, Iri } from "./owl/axioms.ts"
import { Ontology } from "./owl/Ontology.ts"
import { rdfs } from "./owl/vocabulary.ts"
import { SharedOntology } from "./store/SharedOntology.ts"

/**
 * Limits how many names of a restored ontology are talked about, so that opening a large one stays
 * affordable.
 */
const mostNames = 500
/**
 * Weak keys let an ontology go together with its neighbour once nobody holds it.
 */
const neighbours = new WeakMap<Ontology, Ontology>()

/**
 * From now on every ontology that is opened shares its table with another one, which has each edit before it, in another
 * order, and says more about each name. Nobody must notice.
 */
export function giveNeighbours(): void {
  const { restore } = SharedOntology
  SharedOntology.restore = async (...stored) => {
    const open = await restore.apply(SharedOntology, stored)
    const neighbour = open.ontology.copy()
    neighbours.set(open.ontology, neighbour)
    const names = [...open.ontology.table.names()].slice(0, mostNames)
    for (const name of names) talkAbout(neighbour, open.ontology.table.nameAt(name))
    return open
  }
  const { apply } = Ontology.prototype
  // An ontology without a neighbour goes straight to the original method, and so do the neighbours
  // themselves.
  Ontology.prototype.apply = function (changes: AxiomChanges) {
    const neighbour = neighbours.get(this)
    for (const axiom of neighbour ? changes.added.toReversed() : []) {
      neighbour!.add(axiom)
      for (const name of namesIn(axiom)) talkAbout(neighbour!, name)
    }
    return apply.call(this, changes)
  }
}

/**
 * Puts the axiom into an ontology of its own and reads the names off that table.
 */
function namesIn(axiom: Axiom): Iri[] {
  const { table } = Ontology.of([axiom])
  return [...table.names()].map(name => table.nameAt(name))
}

function talkAbout(neighbour: Ontology, name: Iri): void {
  const other = `${name}-neighbour`
  neighbour.add({ type: "SubClassOf", subClass: name, superClass: other })
  neighbour.add({ type: "SubClassOf", subClass: other, superClass: name })
  for (const subject of [name, other])
    neighbour.add({
      type: "AnnotationAssertion",
      property: rdfs("label"),
      subject,
      value: { value: name.replace(/^.*[#/]/, "") },
    })
}
