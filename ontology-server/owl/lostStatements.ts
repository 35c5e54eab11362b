import { nodeKinds } from "./AxiomTable.ts"
import { declarationIn } from "./axiomBlocks.ts"
import { type Axiom, type AxiomType, axiomFields } from "./axioms.ts"
import type { ExportFormat } from "./formats.ts"
import type { Ontology } from "./Ontology.ts"
import { rdf, rdfs } from "./vocabulary.ts"

/** How many statements other programs do not find in an export. The formats of OWL hold no RDF beside the axioms. */
export function lostStatements(ontology: Ontology, format: ExportFormat): number {
  if (format !== "functional" && format !== "owlxml" && format !== "manchester") return 0
  const types = [rdfs("Class"), rdf("Property")].flatMap(type => ontology.find("Triple", "object", type))
  const data = ontology.count("Triple") - types.filter(triple => declarationIn(triple, ontology)).length
  return format === "manchester" ? data + countHidden(ontology) : data
}

/** What Manchester syntax has no form for: `writeManchester` puts it into comments. */
function countHidden(ontology: Ontology): number {
  const types = (Object.keys(axiomFields) as AxiomType[]).filter(
    type => ontology.count(type) > 0 && /^(?!.*Assertion).*(?:ObjectProperty|Chain|HasKey|Rule)/.test(type),
  )
  let count = 0
  for (const type of types) for (const axiom of ontology.axioms(type)) if (isHidden(axiom)) count++
  const { table } = ontology
  for (const node of ontology.nodes("AnnotationAssertion")) {
    const value = table.nodes.operand(table.bare(node), 2)
    if (table.nodes.kind(value) === nodeKinds.NAME && table.textAt(value).startsWith("_:")) count++
  }
  return count
}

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
