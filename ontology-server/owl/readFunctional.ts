/*
 * Reads OWL functional syntax in one pass, by recursive descent over a TokenReader, and builds
 * nodes directly in the table of the ontology. Prefixes come first, then the names of the
 * ontology, its imports and its annotations, then axioms up to the closing parenthesis. The inner
 * functions share the reader, the prefixes and the table, and those for axioms and parts return
 * numbers of table nodes. What an axiom or expression consists of is looked up in axiomFields and
 * expressionFields; readStatement has code of its own just for forms that are written differently.
 */
import { fieldsOf, kindOf, nodeKinds } from "./AxiomTable.ts"
import { type AxiomType, axiomFields, type EntityKind, expressionFields, type Field } from "./axioms.ts"
import { plainLiteral } from "./languageTag.ts"
import { Ontology } from "./Ontology.ts"
import { Prefixes } from "./Prefixes.ts"
import { wantedInstead } from "./partsByRole.ts"
import { quoted } from "./SyntaxFault.ts"
import { TokenReader } from "./TokenReader.ts"
import { owl, rdf, rdfs } from "./vocabulary.ts"

const entityKinds: readonly string[] = [
  "Class",
  "ObjectProperty",
  "DataProperty",
  "AnnotationProperty",
  "Datatype",
  "NamedIndividual",
] satisfies EntityKind[]

/**
 * Fields for parts that are read by hand instead of from axiomFields. The second item is the role
 * that readPart checks the part against.
 */
const objectProperty: Field = ["property", "objectProperty"]
const dataProperty: Field = ["property", "dataProperty"]
const keyedClass: Field = ["class", "class"]
const atom: Field = ["atom", "atom"]
const [, facetValue] = expressionFields.Facet
const annotationValue: Field = ["value", "any"]

/** Adds what the text, which may be in UTF-8, says to `ontology`. */
export function readFunctional(text: string | Buffer, address = "", ontology = new Ontology()): Ontology {
  const { table } = ontology
  const prefixes = new Prefixes()
  const tokens = new TokenReader(text, address)

  while (tokens.isWord("Prefix")) {
    tokens.advance()
    tokens.expect("(")
    // The colon is dropped: “ex:” is kept as “ex”, and a lone “:” as the empty prefix.
    const prefix = tokens.take("word", "a prefix").replace(/:$/, "")
    tokens.expect("=")
    const namespace = tokens.take("iri", "an IRI")
    tokens.expect(")")
    prefixes.set(prefix, namespace)
  }
  prefixes.addTo(ontology)
  if (!tokens.isWord("Ontology")) throw tokens.unexpected("“Ontology(”")
  tokens.advance()
  tokens.expect("(")
  // Both names are optional, and a second one is the version. The colon tells a name from a
  // keyword that may follow, such as Import.
  if (tokens.kind === "iri" || isPrefixedName()) {
    ontology.add({ type: "OntologyIri", iri: readIri() })
    if (tokens.kind === "iri" || isPrefixedName()) ontology.add({ type: "VersionIri", iri: readIri() })
  }
  while (tokens.isWord("Import")) {
    tokens.advance()
    tokens.expect("(")
    ontology.add({ type: "Import", iri: readIri() })
    tokens.expect(")")
  }
  while (tokens.isWord("Annotation")) {
    // An annotation with annotations of its own comes back wrapped. Its property and value are
    // taken out for the header node, and the wrapper's list is then put around that node, so
    // nested annotations are kept.
    const annotation = readAnnotation()
    const bare = table.bare(annotation)
    const header = table.node(
      kindOf("OntologyAnnotation"),
      table.nodes.operand(bare, 0),
      table.nodes.operand(bare, 1),
    )
    ontology.state(
      annotation === bare
        ? header
        : table.node(nodeKinds.ANNOTATED, header, table.nodes.operand(annotation, 1)),
    )
  }
  // At the end of the text readAxiom throws, as it finds no word, so a missing closing parenthesis
  // cannot keep this loop running.
  for (; !tokens.isSign(")"); tokens.forget()) ontology.state(readAxiom())
  tokens.advance()
  if (tokens.kind !== "end") throw tokens.unexpected("the end of the text")
  return ontology

  function isPrefixedName(): boolean {
    return tokens.kind === "word" && tokens.value.includes(":")
  }

  function readIri(): string {
    if (tokens.kind === "iri") return tokens.take("iri", "an IRI")
    const name = tokens.kind === "word" ? tokens.value : ""
    if (!name.includes(":")) throw tokens.unexpected("an IRI")
    // A blank name such as “_:x” has no prefix to look up and stays as written.
    const iri = name.startsWith("_:") ? name : prefixes.expand(name)
    if (iri === undefined) throw tokens.fault(`The prefix of ${quoted(name)} is not declared`)
    tokens.advance()
    return iri
  }

  function readAxiom(): number {
    const word = tokens.kind === "word" ? tokens.value : ""
    const type = word === "DLSafeRule" ? "Rule" : word
    // Own keys only: a word such as “toString” would otherwise be found on the prototype and pass
    // as an axiom.
    if (!Object.hasOwn(axiomFields, type)) throw tokens.unexpected("an axiom")
    tokens.advance()
    tokens.expect("(")
    const annotations = readAnnotations()
    const node = readStatement(type as AxiomType)
    tokens.expect(")")
    return table.annotated(node, annotations)
  }

  function readStatement(type: AxiomType): number {
    if (type === "Declaration") {
      const kind = tokens.take("word", "a kind of entity")
      if (!entityKinds.includes(kind)) throw tokens.fault(`${quoted(kind)} is no kind of entity`)
      tokens.expect("(")
      const entity = readIri()
      tokens.expect(")")
      return table.node(kindOf(type), table.text(kind), table.name(entity))
    }
    if (type === "SubObjectPropertyOf" && tokens.isWord("ObjectPropertyChain")) {
      tokens.advance()
      // A chain is a list because its order has meaning: parent then brother is not brother then
      // parent.
      const chain = table.list(readGroup(objectProperty))
      return table.node(kindOf("SubPropertyChainOf"), chain, readPart(objectProperty))
    }
    if (type === "HasKey") {
      const keyed = readPart(keyedClass)
      // Arguments are evaluated from left to right, so their order here has to be the order in the
      // text. Both groups need their parentheses, even when empty.
      return table.node(
        kindOf(type),
        keyed,
        table.set(readGroup(objectProperty)),
        table.set(readGroup(dataProperty)),
      )
    }
    if (type === "Rule") {
      const sides = ["Body", "Head"].map(side => {
        if (!tokens.isWord(side)) throw tokens.unexpected(quoted(side))
        tokens.advance()
        return table.set(readGroup(atom))
      })
      return table.node(kindOf(type), ...sides)
    }
    return table.node(kindOf(type), ...readFields(axiomFields[type]))
  }

  /** A number restriction may leave out what it counts. */
  function readFields(fields: readonly Field[]): number[] {
    // The callback consumes tokens, so the order of the fields is the order in which the text is
    // read. A field with many parts reads up to the closing parenthesis and leaves nothing for a
    // field after it.
    return fields.map(field => {
      const [name, role, many] = field
      if (many) {
        const parts = role === "facet" ? readFacets() : readParts(field)
        return many === "set" ? table.set(parts) : table.list(parts)
      }
      if (role === "number") {
        const number = tokens.take("word", "a number")
        // Fifteen digits are still exact as a JavaScript number. The conversion drops leading
        // zeros, so “007” and “7” give the same text.
        if (!/^\d{1,15}$/.test(number)) throw tokens.fault(`${quoted(number)} is no number`)
        return table.text(String(Number(number)))
      }
      // “ObjectMinCardinality(2 ex:p)” ends before its third field, which then becomes owl:Thing;
      // for data it becomes rdfs:Literal. Restrictions with two fields must name their filler.
      if (name === "filler" && fields.length === 3 && tokens.isSign(")"))
        return table.name(role === "class" ? owl("Thing") : rdfs("Literal"))
      return readPart(field)
    })
  }

  function readFacets(): number[] {
    const facets: number[] = []
    while (!tokens.isSign(")"))
      facets.push(table.node(kindOf("Facet"), table.name(readIri()), readPart(facetValue)))
    return facets
  }

  /** Parts up to the closing parenthesis, which stays. */
  function readParts(field: Field): number[] {
    const parts: number[] = []
    while (!tokens.isSign(")")) parts.push(readPart(field))
    return parts
  }

  function readGroup(field: Field): number[] {
    tokens.expect("(")
    const parts = readParts(field)
    tokens.expect(")")
    return parts
  }

  function readPart(field: Field): number {
    // Kept before reading, because the part is checked after the reader has passed it and the
    // fault should point at its beginning.
    const { start } = tokens
    const part = readAnyPart()
    const wanted = wantedInstead(table.nodes.kind(part), field)
    if (wanted !== undefined) throw tokens.fault(`Expected ${wanted} here`, start)
    return part
  }

  function readAnyPart(): number {
    if (tokens.kind === "string") return readLiteral()
    if (tokens.kind !== "word" || !Object.hasOwn(expressionFields, tokens.value)) return table.name(readIri())
    // Has to be looked up before advance, which moves tokens.value on to the next token.
    const kind = kindOf(tokens.value)
    tokens.advance()
    return tokens.nested(() => {
      tokens.expect("(")
      const node = table.node(kind, ...readFields(fieldsOf(kind)))
      tokens.expect(")")
      return node
    })
  }

  function readLiteral(): number {
    const value = tokens.take("string", "a text")
    if (tokens.kind === "language") return table.literal(value, tokens.take("language", "a language"))
    const datatype = tokens.skip("^^") ? readIri() : undefined
    if (datatype !== rdf("PlainLiteral"))
      return table.literal(value, undefined, datatype === undefined ? undefined : table.name(datatype))
    // This datatype holds the language within the text: “hello@en” becomes the text “hello” with
    // the language “en”, the same as if it were written with a language tag.
    const { value: text, language } = plainLiteral(value)
    return table.literal(text, language)
  }

  function readAnnotations(): number[] {
    const annotations: number[] = []
    while (tokens.isWord("Annotation")) annotations.push(readAnnotation())
    return annotations
  }

  function readAnnotation(): number {
    return tokens.nested(() => {
      tokens.advance()
      tokens.expect("(")
      const annotations = readAnnotations()
      const annotation = table.node(nodeKinds.ANNOTATION, table.name(readIri()), readPart(annotationValue))
      tokens.expect(")")
      return table.annotated(annotation, annotations)
    })
  }
}
