import { isAxiomKind, kindOf, nodeKinds } from "../owl/AxiomTable.ts"
import type { ClassExpression, GeneralAxiom, Iri } from "../owl/axioms.ts"
import type { Ontology } from "../owl/Ontology.ts"

const SUBCLASS = kindOf("SubClassOf")
const pairs = new Set([kindOf("EquivalentClasses"), kindOf("DisjointClasses")])

/** The stated class axioms that are about no single class, but name this one. */
export function generalAxiomsNaming(ontology: Ontology, iri: Iri): GeneralAxiom[] {
  const { nodes } = ontology.table
  const isName = (node: number) => nodes.kind(node) === nodeKinds.NAME
  const start = ontology.table.findName(iri)
  const found: number[] = []
  const seen = new Set<number>()
  const waiting = start < 0 ? [] : [start]
  for (let node = waiting.pop(); node !== undefined; node = waiting.pop())
    nodes.eachUse(node, owner => {
      if (seen.has(owner)) return
      seen.add(owner)
      const kind = nodes.kind(owner)
      if (!isAxiomKind(kind)) waiting.push(owner)
      else if (kind === SUBCLASS ? !isName(nodes.operand(owner, 0)) : pairs.has(kind) && hasNoName(owner)) {
        if (ontology.states(owner)) found.push(owner)
      }
    })
  // Numbers of these types stand for axioms of these types.
  return found.sort(ontology.order.compare).map(node => ontology.table.read(node) as GeneralAxiom)

  function hasNoName(axiom: number): boolean {
    const members = nodes.operand(axiom, 0)
    for (let index = 0; index < nodes.size(members); index++)
      if (isName(nodes.operand(members, index))) return false
    return true
  }
}

/** The two sides of such an axiom as a text: "{sub} SubClassOf {super}". */
export function generalAxiomText(
  axiom: GeneralAxiom,
  write: (expression: ClassExpression) => string,
): string {
  if (axiom.type === "SubClassOf") return `${write(axiom.subClass)} SubClassOf ${write(axiom.superClass)}`
  const word = axiom.type === "EquivalentClasses" ? "EquivalentTo" : "DisjointWith"
  return axiom.classes.map(write).join(` ${word} `)
}
