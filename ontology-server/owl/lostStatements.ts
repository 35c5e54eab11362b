/*
 * Counts what an export in a given format keeps from other programs. Triples that are no axioms
 * are the common part; for OBO and Manchester syntax the axioms without a usual form there are
 * added. The OBO count is taken from the written text, the Manchester count from the ontology
 * itself, so the latter has to agree with what `writeManchester` hides.
 */
import { nodeKinds } from "./AxiomTable.ts"
import { declarationIn } from "./axiomBlocks.ts"
import { type Axiom, type AxiomType, axiomFields } from "./axioms.ts"
import { axiomFormats, type OntologyFormat } from "./formats.ts"
import type { Ontology } from "./Ontology.ts"
import { wholeAxiom } from "./obo/writeObo.ts"
import { rdf, rdfs } from "./vocabulary.ts"
import { namesNobody } from "./writeManchester.ts"
import { writeOntology } from "./writeOntology.ts"

/** How many statements other programs do not find in an export. The formats of OWL hold no RDF beside the axioms. */
export async function lostStatements(ontology: Ontology, format: OntologyFormat): Promise<number> {
  if (!axiomFormats.includes(format)) return 0
  // A triple that types something as `rdfs:Class` or `rdf:Property` may stand for a declaration;
  // those that do are taken off the count of lost data.
  const types = [rdfs("Class"), rdf("Property")].flatMap(type => ontology.find("Triple", "object", type))
  const data = ontology.count("Triple") - types.filter(triple => declarationIn(triple, ontology)).length
  if (format === "obo") return data + (await countWhole(ontology))
  return format === "manchester" ? data + countHidden(ontology) : data
}

/** What OBO has no words for: each such axiom has a line of its own, which few programs read. */
async function countWhole(ontology: Ontology): Promise<number> {
  const text = Buffer.from(await writeOntology(ontology, "obo"))
  // The line break in front limits matches to the beginning of a line, so the same words inside a
  // value are not counted.
  const line = `\n${wholeAxiom}`
  let count = 0
  for (let at = text.indexOf(line); at >= 0; at = text.indexOf(line, at + 1)) count++
  return count
}

/** What Manchester syntax has no form for: `writeManchester` puts it into comments. */
function countHidden(ontology: Ontology): number {
  // Narrows the search by name: “FunctionalObjectProperty” is looked through,
  // “ObjectPropertyAssertion” is not. A new type that `isHidden` should judge must pass this
  // pattern too.
  const types = (Object.keys(axiomFields) as AxiomType[]).filter(
    type => ontology.count(type) > 0 && /^(?!.*Assertion).*(?:ObjectProperty|Chain|HasKey|Rule)/.test(type),
  )
  let count = 0
  for (const type of types) for (const axiom of ontology.axioms(type)) if (isHidden(axiom)) count++
  const { table } = ontology
  for (const type of ["Declaration", "DatatypeDefinition"] as const)
    for (const node of ontology.nodes(type)) if (table.bare(node) !== node) count++
  for (const node of ontology.nodes("AnnotationAssertion")) {
    const value = table.nodes.operand(table.bare(node), 2)
    if (table.nodes.kind(value) === nodeKinds.NAME && table.textAt(value).startsWith("_:")) count++
  }
  // A set, because one axiom can name several blank nodes and must still count once.
  const nameless = new Set<number>()
  for (const name of table.names())
    if (table.textAt(name).startsWith("_:"))
      for (const node of ontology.nodesNaming(name)) if (namesNobody(ontology.read(node))) nameless.add(node)
  return count + nameless.size
}

/**
 * Frames begin with a name, so an axiom about an expression, such as a functional
 * `ObjectInverseOf`, has no place in one. A rule is hidden if either side is empty.
 */
function isHidden(axiom: Axiom): boolean {
  switch (axiom.type) {
    case "Rule":
      return axiom.body.length === 0 || axiom.head.length === 0
    case "HasKey":
      return typeof axiom.class !== "string"
    case "SubObjectPropertyOf":
      return typeof axiom.subProperty !== "string"
    case "SubPropertyChainOf":
      return typeof axiom.superProperty !== "string"
    default:
      return "property" in axiom && typeof axiom.property !== "string"
  }
}
