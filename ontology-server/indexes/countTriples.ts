import { type AxiomTable, kindOf, nodeKinds } from "../owl/AxiomTable.ts"
import { owl, rdfs } from "../owl/vocabulary.ts"

const { NAME, SET, LIST, LITERAL, TYPED_LITERAL, ANNOTATION, ANNOTATED } = nodeKinds

/** Triples that an axiom or expression has of its own, and for each member of its lists. */
const ownTriples: Readonly<Record<string, readonly [own: number, perMember?: number]>> = {
  ObjectIntersectionOf: [2, 2],
  ObjectUnionOf: [2, 2],
  ObjectComplementOf: [2],
  ObjectOneOf: [2, 2],
  DataIntersectionOf: [2, 2],
  DataUnionOf: [2, 2],
  DataComplementOf: [2],
  DataOneOf: [2, 2],
  DatatypeRestriction: [3, 2],
  ObjectSomeValuesFrom: [3],
  ObjectAllValuesFrom: [3],
  ObjectHasValue: [3],
  ObjectHasSelf: [3],
  DataSomeValuesFrom: [3],
  DataAllValuesFrom: [3],
  DataHasValue: [3],
  EquivalentClasses: [-1, 1],
  EquivalentObjectProperties: [-1, 1],
  EquivalentDataProperties: [-1, 1],
  SameIndividual: [-1, 1],
  DisjointUnion: [1, 2],
  HasKey: [1, 2],
  SubPropertyChainOf: [1, 2],
  NegativeObjectPropertyAssertion: [4],
  NegativeDataPropertyAssertion: [4],
  Rule: [3, 2],
  /** Rules share their variables, which have one triple each: too few to keep an account of. */
  Variable: [0],
  ClassAtom: [3],
  DataRangeAtom: [3],
  ObjectPropertyAtom: [4],
  DataPropertyAtom: [4],
  BuiltInAtom: [3, 2],
  SameIndividualAtom: [3],
  DifferentIndividualsAtom: [3],
  Prefix: [0],
  Comment: [0],
}
const byKind = new Map(Object.entries(ownTriples).map(([type, counts]) => [kindOf(type), counts]))
/** One triple between two members, a list for more. */
const pairs = new Set(
  ["DisjointClasses", "DisjointObjectProperties", "DisjointDataProperties", "DifferentIndividuals"].map(
    kindOf,
  ),
)
const cardinalities = new Set(
  ["ObjectMin", "ObjectMax", "ObjectExact", "DataMin", "DataMax", "DataExact"].map(type =>
    kindOf(`${type}Cardinality`),
  ),
)
/** Axioms that have a node of their own. */
const standalone = new Set(
  ["Rule", "NegativeObjectPropertyAssertion", "NegativeDataPropertyAssertion"].map(kindOf),
)

/** Axioms that hold no expressions: most of any ontology. */
const single = new Set(["Declaration", "AnnotationAssertion", "DataPropertyAssertion", "Triple"].map(kindOf))

/** How many RDF triples say what the axiom or expression with this number says. */
export function countTriples(table: AxiomTable, node: number): number {
  return single.has(table.nodes.kind(node)) ? 1 : countParts(table, node)
}

function countParts(table: AxiomTable, node: number): number {
  const { nodes } = table
  const kind = nodes.kind(node)
  if (kind === NAME || kind === LITERAL || kind === TYPED_LITERAL || kind === ANNOTATION) return 1
  if (kind === ANNOTATED) return countAnnotated()
  let count = 0
  let members = 0
  for (let index = 0; index < nodes.size(node); index++) {
    const operand = nodes.operand(node, index)
    if (operand < 0) continue
    const operandKind = nodes.kind(operand)
    if (operandKind === SET || operandKind === LIST) {
      members += nodes.size(operand)
      for (let member = 0; member < nodes.size(operand); member++)
        count += countExpression(nodes.operand(operand, member))
    } else count += countExpression(operand)
  }
  if (pairs.has(kind)) return count + (members === 2 ? 1 : 2 + 2 * members)
  if (cardinalities.has(kind)) return count + (isUnqualified(nodes.operand(node, 2)) ? 3 : 4)
  const [own, perMember = 0] = byKind.get(kind) ?? [1]
  return count + own + perMember * members

  function countExpression(part: number): number {
    const partKind = nodes.kind(part)
    const isPlain = partKind === NAME || partKind === LITERAL || partKind === TYPED_LITERAL
    return isPlain ? 0 : countTriples(table, part)
  }

  function isUnqualified(filler: number): boolean {
    return filler === table.findName(owl("Thing")) || filler === table.findName(rdfs("Literal"))
  }

  /** The annotations hang on a node that names the axiom's triple, unless the axiom has a node of its own. */
  function countAnnotated(): number {
    const bare = nodes.operand(node, 0)
    const annotations = nodes.operand(node, 1)
    const bareKind = nodes.kind(bare)
    const hasNode =
      standalone.has(bareKind) || (pairs.has(bareKind) && nodes.size(nodes.operand(bare, 0)) > 2)
    let count = countTriples(table, bare) + (hasNode ? 0 : 4)
    for (let index = 0; index < nodes.size(annotations); index++)
      count += countTriples(table, nodes.operand(annotations, index))
    return count
  }
}
