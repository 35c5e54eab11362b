import type { Annotation, Iri, RuleAtom } from "../axioms.ts"
import { hashText } from "../blankName.ts"
import { entityBlocks, headerAnnotations } from "../entityBlocks.ts"
import type { Ontology } from "../Ontology.ts"
import { owl, rdf, swrl } from "../vocabulary.ts"
import { NestedNodes } from "./NestedNodes.ts"
import { type RdfProperty, type RdfTriple, rdfOfAxiom } from "./rdfOfAxiom.ts"

/** A subject with all that the text says about it in one place. */
export interface RdfResource {
  /** Empty for a blank node that nothing refers to. */
  readonly name: Iri
  readonly properties: readonly RdfProperty[]
}

/**
 * An ontology as RDF in the order of its text: header, entities, general axioms.
 * `nested` says whether the format can show a blank node within the statement that refers to it.
 */
export function* rdfResources(
  ontology: Ontology,
  options: { readonly nested: boolean },
): Generator<RdfResource> {
  const blocks = entityBlocks(ontology)
  const nested = new NestedNodes(ontology, options.nested ? blocks : [])
  yield* headerResources(ontology)
  for (const block of blocks) {
    if (nested.has(block.name)) continue
    const properties: RdfProperty[] = []
    const others: RdfResource[] = []
    /** Variants of one axiom with different annotations have their triple in common. */
    const annotated = new Set<string>()
    for (const axiom of block.axioms()) {
      const annotations = axiom.type === "Triple" ? [] : (axiom.annotations ?? [])
      const statements = rdfOfAxiom(axiom)
      if (!Array.isArray(statements)) {
        others.push(...annotatedNode(statements.properties, annotations))
        continue
      }
      for (const triple of statements) {
        const property: RdfProperty = [triple.predicate, nested.expand(triple.value)]
        const key = annotations.length === 0 ? "" : JSON.stringify(property)
        if (annotated.has(key)) continue
        if (key !== "") annotated.add(key)
        if (triple.subject === block.name) properties.push(property)
        else if (typeof triple.subject === "string")
          others.push({ name: triple.subject, properties: [property] })
        else others.push({ name: "", properties: [...triple.subject.properties, property] })
      }
      if (annotations.length > 0)
        for (const triple of statements)
          others.push(...annotatedNode(annotatedTriple("Axiom", triple), annotations))
    }
    if (properties.length > 0) yield { name: block.name, properties }
    yield* others
  }
  yield* ruleResources(ontology)
}

function* headerResources(ontology: Ontology): Generator<RdfResource> {
  const annotations = headerAnnotations(ontology)
  const [iri] = ontology.axioms("OntologyIri")
  const isAnnotated = annotations.some(each => each.annotations)
  const name = iri?.iri ?? (isAnnotated ? "_:ontology" : "")
  const properties: RdfProperty[] = [
    [rdf("type"), owl("Ontology")],
    ...[...ontology.axioms("VersionIri")].map((each): RdfProperty => [owl("versionIRI"), each.iri]),
    ...[...ontology.axioms("Import")].map((each): RdfProperty => [owl("imports"), each.iri]),
    ...statementsOf(annotations),
  ]
  // A text that only holds data has no header.
  if (iri || properties.length > 1) yield { name, properties }
  for (const { property, value, annotations: own = [] } of annotations)
    if (own.length > 0)
      yield* annotatedNode(annotatedTriple("Annotation", { subject: name, predicate: property, value }), own)
}

function annotatedTriple(
  type: "Axiom" | "Annotation",
  { subject, predicate, value }: RdfTriple,
): RdfProperty[] {
  return [
    [rdf("type"), owl(type)],
    [owl("annotatedSource"), subject],
    [owl("annotatedProperty"), predicate],
    [owl("annotatedTarget"), value],
  ]
}

/** Each once: the same annotation may come several times, annotated in different ways. */
function statementsOf(annotations: readonly Annotation[]): RdfProperty[] {
  const statements = new Map(
    annotations.map(({ property, value }): [string, RdfProperty] => [
      JSON.stringify([property, value]),
      [property, value],
    ]),
  )
  return [...statements.values()]
}

/** A node with annotations. It needs a name only when one of these has annotations of its own. */
function* annotatedNode(
  properties: readonly RdfProperty[],
  annotations: readonly Annotation[],
): Generator<RdfResource> {
  const isNested = annotations.some(each => each.annotations)
  const name = isNested ? `_:a${hashText(JSON.stringify([properties, annotations]))}` : ""
  yield {
    name,
    properties: [...properties, ...statementsOf(annotations)],
  }
  for (const { property, value, annotations: own = [] } of annotations)
    if (own.length > 0)
      yield* annotatedNode(annotatedTriple("Annotation", { subject: name, predicate: property, value }), own)
}

/** The names that RDF asks to be declared when rules use them. */
function* ruleResources(ontology: Ontology): Generator<RdfResource> {
  const types = new Map<Iri, Iri>()
  const collect = (atom: RuleAtom) => {
    if (atom.type === "BuiltInAtom") types.set(atom.builtIn, swrl("Builtin"))
    const parts =
      atom.type === "BuiltInAtom"
        ? atom.arguments
        : "first" in atom
          ? [atom.first, atom.second]
          : [atom.argument]
    for (const part of parts)
      if (typeof part === "object" && "type" in part) types.set(part.name, swrl("Variable"))
  }
  for (const rule of ontology.axioms("Rule")) [...rule.body, ...rule.head].forEach(collect)
  for (const [name, type] of types) yield { name, properties: [[rdf("type"), type]] }
}
