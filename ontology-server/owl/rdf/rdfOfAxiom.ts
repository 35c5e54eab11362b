/*
 * Translates one axiom into RDF without naming blank nodes. The main switch picks a shape: triples
 * about a subject, or a whole node when the axiom has no subject of its own, as with negative
 * assertions and rules. Class expressions, data ranges, properties and rule atoms are turned into
 * nested values by recursive helpers, with arrays standing for RDF lists. Annotations are left to
 * the caller, which tells the two shapes apart with `Array.isArray`.
 */
import type {
  AnnotationValue,
  ClassExpression,
  DataRange,
  Iri,
  Literal,
  ObjectPropertyExpression,
  OwlAxiom,
  RuleAtom,
  TripleStatement,
  Variable,
} from "../axioms.ts"
import { owl, rdf, rdfs, swrl, xsd } from "../vocabulary.ts"

/** A name ("_:…" for a blank node that others refer to), a literal, a blank node of its own, or a list. */
export type RdfValue = Iri | Literal | RdfNode | readonly RdfValue[]
/**
 * Has no name, which sets it apart from a "_:…" string: nothing else can refer to it. Code that
 * walks values recognises it by its `properties` key.
 */
interface RdfNode {
  readonly properties: readonly RdfProperty[]
}
export type RdfProperty = readonly [predicate: Iri, value: RdfValue]

export interface RdfTriple {
  readonly subject: Iri | RdfNode
  readonly predicate: Iri
  readonly value: RdfValue
}

/** What an axiom is in RDF: triples about a subject, or a blank node as a whole. Its annotations are not in it. */
export function rdfOfAxiom(axiom: OwlAxiom | TripleStatement): RdfTriple[] | RdfNode {
  switch (axiom.type) {
    case "Declaration":
      return triple(axiom.entity, rdf("type"), entityTypes[axiom.kind])
    case "SubClassOf":
      // A subclass that is an expression makes the subject a node. `rdfResources` then adds this
      // triple's property to the node's own properties.
      return triple(rdfOfClass(axiom.subClass), rdfs("subClassOf"), rdfOfClass(axiom.superClass))
    case "EquivalentClasses":
      return pairs(axiom.classes.map(rdfOfClass), owl("equivalentClass"))
    case "DisjointClasses":
      return disjoint(axiom.classes.map(rdfOfClass), owl("disjointWith"), "AllDisjointClasses")
    case "DisjointUnion":
      return triple(axiom.class, owl("disjointUnionOf"), axiom.classes.map(rdfOfClass))
    case "HasKey":
      // Both kinds of property share one list, object properties first. The list itself does not
      // say where the data properties begin.
      return triple(rdfOfClass(axiom.class), owl("hasKey"), [
        ...axiom.objectProperties.map(rdfOfProperty),
        ...axiom.dataProperties,
      ])
    case "SubObjectPropertyOf":
    case "SubDataPropertyOf":
    case "SubAnnotationPropertyOf":
      return triple(
        rdfOfProperty(axiom.subProperty),
        rdfs("subPropertyOf"),
        rdfOfProperty(axiom.superProperty),
      )
    case "SubPropertyChainOf":
      // The super-property is the subject here, the reverse of `subPropertyOf`, because the chain
      // is a list and stands as the value.
      return triple(
        rdfOfProperty(axiom.superProperty),
        owl("propertyChainAxiom"),
        axiom.chain.map(rdfOfProperty),
      )
    case "EquivalentObjectProperties":
    case "EquivalentDataProperties":
      return pairs(axiom.properties.map(rdfOfProperty), owl("equivalentProperty"))
    case "DisjointObjectProperties":
    case "DisjointDataProperties":
      return disjoint(
        axiom.properties.map(rdfOfProperty),
        owl("propertyDisjointWith"),
        "AllDisjointProperties",
      )
    case "InverseObjectProperties":
      return pairs(axiom.properties.map(rdfOfProperty), owl("inverseOf"))
    case "ObjectPropertyDomain":
    case "DataPropertyDomain":
      return triple(rdfOfProperty(axiom.property), rdfs("domain"), rdfOfClass(axiom.domain))
    case "AnnotationPropertyDomain":
      return triple(axiom.property, rdfs("domain"), axiom.domain)
    case "ObjectPropertyRange":
      return triple(rdfOfProperty(axiom.property), rdfs("range"), rdfOfClass(axiom.range))
    case "DataPropertyRange":
      return triple(axiom.property, rdfs("range"), rdfOfRange(axiom.range))
    case "AnnotationPropertyRange":
      return triple(axiom.property, rdfs("range"), axiom.range)
    case "FunctionalObjectProperty":
    case "InverseFunctionalObjectProperty":
    case "TransitiveObjectProperty":
    case "SymmetricObjectProperty":
    case "AsymmetricObjectProperty":
    case "ReflexiveObjectProperty":
    case "IrreflexiveObjectProperty":
    case "FunctionalDataProperty":
      // Object and data variants share one OWL class: "InverseFunctionalObjectProperty" becomes
      // "InverseFunctionalProperty", and "FunctionalDataProperty" becomes "FunctionalProperty".
      // Which kind is meant then shows only from the property itself.
      return triple(
        rdfOfProperty(axiom.property),
        rdf("type"),
        owl(axiom.type.replace(/(?:Object|Data)Property$/, "Property")),
      )
    case "DatatypeDefinition":
      return triple(axiom.datatype, owl("equivalentClass"), rdfOfRange(axiom.range))
    case "ClassAssertion":
      return triple(axiom.individual, rdf("type"), rdfOfClass(axiom.class))
    case "SameIndividual":
      return pairs(axiom.individuals, owl("sameAs"))
    case "DifferentIndividuals":
      return disjoint(axiom.individuals, owl("differentFrom"), "AllDifferent")
    case "ObjectPropertyAssertion":
      // A predicate must be a name, so an assertion on an inverse is turned round: inverse of
      // hasChild from Ann to Bob becomes Bob hasChild Ann.
      return typeof axiom.property === "string"
        ? triple(axiom.subject, axiom.property, axiom.target)
        : triple(axiom.target, axiom.property.property, axiom.subject)
    case "DataPropertyAssertion":
    case "AnnotationAssertion":
      return triple(axiom.subject, axiom.property, axiom.value)
    case "NegativeObjectPropertyAssertion":
      // The property is a value here and not a predicate, so an inverse can stay as a node and the
      // individuals keep their places.
      return node(
        "NegativePropertyAssertion",
        [owl("sourceIndividual"), axiom.subject],
        [owl("assertionProperty"), rdfOfProperty(axiom.property)],
        [owl("targetIndividual"), axiom.target],
      )
    case "NegativeDataPropertyAssertion":
      return node(
        "NegativePropertyAssertion",
        [owl("sourceIndividual"), axiom.subject],
        [owl("assertionProperty"), axiom.property],
        [owl("targetValue"), axiom.value],
      )
    case "Rule":
      // Written out because `node` puts its type in the OWL namespace, while Imp belongs to SWRL.
      return {
        properties: [
          [rdf("type"), swrl("Imp")],
          [swrl("body"), atomList(axiom.body)],
          [swrl("head"), atomList(axiom.head)],
        ],
      }
    case "Triple":
      return triple(axiom.subject, axiom.predicate, axiom.object)
  }
}

/**
 * The cast is needed because `rdfOfClass` and `rdfOfProperty` are declared to return any RdfValue,
 * though they give only names and nodes. A literal or list must not be passed as subject.
 */
function triple(subject: RdfValue, predicate: Iri, value: RdfValue): RdfTriple[] {
  return [{ subject: subject as Iri | RdfNode, predicate, value }]
}

/** Triples for two members, a node of its own for more. */
function disjoint(members: readonly RdfValue[], predicate: Iri, type: string): RdfTriple[] | RdfNode {
  // Only a length of exactly two gives a triple; a single member also goes into a node, as a list
  // of one.
  return members.length === 2 ? pairs(members, predicate) : node(type, [owl("members"), members])
}

/**
 * Keys are the kinds used in axioms, values the RDF classes. Two differ from the simple pattern:
 * DataProperty is called DatatypeProperty, and Datatype comes from RDFS.
 */
const entityTypes = {
  Class: owl("Class"),
  ObjectProperty: owl("ObjectProperty"),
  DataProperty: owl("DatatypeProperty"),
  AnnotationProperty: owl("AnnotationProperty"),
  Datatype: rdfs("Datatype"),
  NamedIndividual: owl("NamedIndividual"),
}

function node(type: string, ...properties: readonly RdfProperty[]): RdfNode {
  return { properties: [[rdf("type"), owl(type)], ...properties] }
}

/** Relates the first named member to each of the others, or to itself when it is the only one. */
function pairs(members: readonly RdfValue[], predicate: Iri): RdfTriple[] {
  // A name is preferred as subject, so [node, A, B] gives A–node and A–B. Without a name the first
  // node serves. There must be at least one member.
  const subject = (members.find(member => typeof member === "string") ?? members[0]) as Iri | RdfNode
  // Names compare by text and nodes by identity, so [A, A] leaves no others and falls back to
  // relating A to itself.
  const others = members.filter(member => member !== subject)
  return (others.length > 0 ? others : [subject]).map(value => ({ subject, predicate, value }))
}

function rdfOfProperty(property: ObjectPropertyExpression): RdfValue {
  // The inverse gets no `rdf:type`; its single property is what identifies it.
  return typeof property === "string" ? property : { properties: [[owl("inverseOf"), property.property]] }
}

function rdfOfClass(expression: ClassExpression): RdfValue {
  if (typeof expression === "string") return expression
  switch (expression.type) {
    case "ObjectIntersectionOf":
      return node("Class", [owl("intersectionOf"), expression.operands.map(rdfOfClass)])
    case "ObjectUnionOf":
      return node("Class", [owl("unionOf"), expression.operands.map(rdfOfClass)])
    case "ObjectComplementOf":
      return node("Class", [owl("complementOf"), rdfOfClass(expression.operand)])
    case "ObjectOneOf":
      return node("Class", [owl("oneOf"), expression.individuals])
    case "ObjectSomeValuesFrom":
      // Object and data restrictions share these predicates. They differ in how the filler is
      // translated, as a class here and as a data range below.
      return restriction(expression, "someValuesFrom", rdfOfClass(expression.filler))
    case "ObjectAllValuesFrom":
      return restriction(expression, "allValuesFrom", rdfOfClass(expression.filler))
    case "DataSomeValuesFrom":
      return restriction(expression, "someValuesFrom", rdfOfRange(expression.filler))
    case "DataAllValuesFrom":
      return restriction(expression, "allValuesFrom", rdfOfRange(expression.filler))
    case "ObjectHasValue":
    case "DataHasValue":
      return restriction(expression, "hasValue", expression.value)
    case "ObjectHasSelf":
      return restriction(expression, "hasSelf", { value: "true", datatype: xsd("boolean") })
    case "ObjectMinCardinality":
    case "ObjectMaxCardinality":
    case "ObjectExactCardinality": {
      // A filler of owl:Thing restricts nothing and is left out. At least 2 hasChild gives
      // minCardinality "2"; with the filler Person, `Number(true)` picks index 1,
      // minQualifiedCardinality "2", and onClass Person is added.
      const isQualified = expression.filler !== owl("Thing")
      const filler: RdfProperty[] = isQualified ? [[owl("onClass"), rdfOfClass(expression.filler)]] : []
      return restriction(
        expression,
        cardinalities[expression.type][Number(isQualified)]!,
        countOf(expression),
        ...filler,
      )
    }
    case "DataMinCardinality":
    case "DataMaxCardinality":
    case "DataExactCardinality": {
      // rdfs:Literal is the data counterpart of owl:Thing, so it too counts as no filler.
      const isQualified = expression.filler !== rdfs("Literal")
      const filler: RdfProperty[] = isQualified ? [[owl("onDataRange"), rdfOfRange(expression.filler)]] : []
      return restriction(
        expression,
        cardinalities[expression.type][Number(isQualified)]!,
        countOf(expression),
        ...filler,
      )
    }
  }
}

function restriction(
  { property }: { readonly property: ObjectPropertyExpression },
  predicate: string,
  value: RdfValue,
  ...more: readonly RdfProperty[]
): RdfNode {
  return node("Restriction", [owl("onProperty"), rdfOfProperty(property)], [owl(predicate), value], ...more)
}

/**
 * Position 0 is the unqualified predicate and position 1 the qualified one, as they are indexed by
 * a boolean turned into a number. Object and data restrictions share the pairs.
 */
const minimum = ["minCardinality", "minQualifiedCardinality"]
const maximum = ["maxCardinality", "maxQualifiedCardinality"]
const exactly = ["cardinality", "qualifiedCardinality"]
/** The predicate without and with a filler. */
const cardinalities = {
  ObjectMinCardinality: minimum,
  ObjectMaxCardinality: maximum,
  ObjectExactCardinality: exactly,
  DataMinCardinality: minimum,
  DataMaxCardinality: maximum,
  DataExactCardinality: exactly,
}

function countOf({ cardinality }: { readonly cardinality: number }): Literal {
  return { value: String(cardinality), datatype: xsd("nonNegativeInteger") }
}

function rdfOfRange(range: DataRange): RdfValue {
  if (typeof range === "string") return range
  // Plays the part of `node` for data ranges, whose type is rdfs:Datatype and not an OWL class.
  const datatype = (...properties: readonly RdfProperty[]): RdfNode => ({
    properties: [[rdf("type"), rdfs("Datatype")], ...properties],
  })
  switch (range.type) {
    case "DataIntersectionOf":
      return datatype([owl("intersectionOf"), range.operands.map(rdfOfRange)])
    case "DataUnionOf":
      return datatype([owl("unionOf"), range.operands.map(rdfOfRange)])
    case "DataComplementOf":
      return datatype([owl("datatypeComplementOf"), rdfOfRange(range.operand)])
    case "DataOneOf":
      return datatype([owl("oneOf"), range.values])
    case "DatatypeRestriction":
      // Each facet is a node of its own with a single property, so an integer from 1 to 5 becomes
      // a list of two nodes, one for each bound.
      return datatype(
        [owl("onDatatype"), range.datatype],
        [owl("withRestrictions"), range.facets.map(({ facet, value }) => ({ properties: [[facet, value]] }))],
      )
  }
}

/**
 * The array stands for a plain RDF list; `flatTriples` writes an empty one as `rdf:nil`.
 */
function atomList(atoms: readonly RuleAtom[]): RdfValue {
  return atoms.map(rdfOfAtom)
}

function rdfOfAtom(atom: RuleAtom): RdfNode {
  // Hides the outer `node` within this function so that atom types land in the SWRL namespace.
  const node = (type: string, ...properties: readonly RdfProperty[]): RdfNode => ({
    properties: [[rdf("type"), swrl(type)], ...properties],
  })
  const pair = ({ first, second }: { first: Argument; second: Argument }): RdfProperty[] => [
    [swrl("argument1"), argument(first)],
    [swrl("argument2"), argument(second)],
  ]
  switch (atom.type) {
    case "ClassAtom":
      return node(
        "ClassAtom",
        [swrl("classPredicate"), rdfOfClass(atom.class)],
        [swrl("argument1"), argument(atom.argument)],
      )
    case "DataRangeAtom":
      return node(
        "DataRangeAtom",
        [swrl("dataRange"), rdfOfRange(atom.range)],
        [swrl("argument1"), argument(atom.argument)],
      )
    case "ObjectPropertyAtom":
      // The RDF name differs from the axiom's: ObjectPropertyAtom is written as
      // IndividualPropertyAtom, and DataPropertyAtom below as DatavaluedPropertyAtom. `readAtom`
      // in the rule reader maps them back, so both sides must change together.
      return node(
        "IndividualPropertyAtom",
        [swrl("propertyPredicate"), rdfOfProperty(atom.property)],
        ...pair(atom),
      )
    case "DataPropertyAtom":
      return node("DatavaluedPropertyAtom", [swrl("propertyPredicate"), atom.property], ...pair(atom))
    case "BuiltInAtom":
      // A built-in takes a varying number of arguments, so they form an ordered list instead of
      // argument1 and argument2.
      return node(
        "BuiltinAtom",
        [swrl("builtin"), atom.builtIn],
        [swrl("arguments"), atom.arguments.map(argument)],
      )
    case "SameIndividualAtom":
    case "DifferentIndividualsAtom":
      // For these two the axiom's type is also the SWRL name and can be used directly.
      return node(atom.type, ...pair(atom))
  }
}

type Argument = AnnotationValue | Variable

/**
 * Literals are objects too, so the `type` key is what marks a variable; the `typeof` test comes
 * first because `in` throws on a string. Only the bare name remains, so a reader needs the
 * separate declaration from `ruleResources` to know it is a variable.
 */
function argument(value: Argument): RdfValue {
  return typeof value === "object" && "type" in value ? value.name : value
}
