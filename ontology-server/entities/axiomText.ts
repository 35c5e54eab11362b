/*
 * Renders an axiom as a line of text for people to read. The statement itself comes from one
 * switch over the axiom's type, and the annotations the axiom carries follow in brackets. The same
 * name writer is handed down through expressions, facts, rules and literals, so a caller who
 * passes another one changes how names appear throughout the line.
 */
import type {
  Annotation,
  AnnotationValue,
  Axiom,
  ClassExpression,
  DataRange,
  Iri,
  ObjectPropertyExpression,
} from "../owl/axioms.ts"
import { expressionText, factText, literalText, type NameWriter } from "../owl/expressionText.ts"
import { functionalWriter } from "../owl/writeFunctional.ts"
import { ruleText } from "../owl/writeManchester.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"

type Expression = ClassExpression | DataRange | ObjectPropertyExpression

/** An axiom for people, in Manchester syntax with labels: "Drink SubClassOf contains some Fruit". */
export function axiomText(open: NamedOntology, axiom: Axiom, nameOf: NameWriter = open.names.write): string {
  const text = statementText(axiom, nameOf)
  // Not every kind of axiom has this field, hence the test with "in". Two annotations on a
  // statement give "A SubClassOf B (p v, q w)".
  const annotations = "annotations" in axiom ? (axiom.annotations ?? []) : []
  if (annotations.length === 0) return text
  return `${text} (${annotations.map(each => annotationText(each, nameOf)).join(", ")})`
}

function statementText(axiom: Axiom, nameOf: NameWriter): string {
  const write = (expression: Expression) => expressionText(expression, nameOf)
  // The separator carries the meaning when a list has exactly two members: "A EquivalentTo B".
  // With three, the infix form is dropped for "EquivalentClasses: A, B, C".
  const all = (expressions: readonly Expression[], separator = ", ") => expressions.map(write).join(separator)
  /** Two stand on both sides of the word. */
  const among = (members: readonly Expression[], word: string, type: string) =>
    members.length === 2 ? all(members, ` ${word} `) : `${type}: ${all(members)}`

  switch (axiom.type) {
    case "Declaration":
      return `${axiom.kind}: ${nameOf(axiom.entity)}`
    case "AnnotationAssertion":
      // The assertion has a property and a value of its own, so it passes for an annotation here.
      // Annotations on the assertion are a different matter and are added by axiomText.
      return `${nameOf(axiom.subject)} ${annotationText(axiom, nameOf)}`
    case "OntologyAnnotation":
      return annotationText(axiom, nameOf)
    case "SubClassOf":
      return `${write(axiom.subClass)} SubClassOf ${write(axiom.superClass)}`
    case "EquivalentClasses":
      return among(axiom.classes, "EquivalentTo", axiom.type)
    case "DisjointClasses":
      return among(axiom.classes, "DisjointWith", axiom.type)
    case "DisjointUnion":
      return `${nameOf(axiom.class)} DisjointUnionOf ${all(axiom.classes)}`
    case "HasKey":
      return `${write(axiom.class)} HasKey ${all([...axiom.objectProperties, ...axiom.dataProperties])}`
    case "DatatypeDefinition":
      return `${nameOf(axiom.datatype)} EquivalentTo ${write(axiom.range)}`
    case "SubObjectPropertyOf":
    case "SubDataPropertyOf":
    case "SubAnnotationPropertyOf":
      return `${write(axiom.subProperty)} SubPropertyOf ${write(axiom.superProperty)}`
    case "SubPropertyChainOf":
      // The order of a chain matters and is kept: "hasParent o hasBrother SubPropertyOf hasUncle".
      return `${all(axiom.chain, " o ")} SubPropertyOf ${write(axiom.superProperty)}`
    case "EquivalentObjectProperties":
    case "EquivalentDataProperties":
      // A shortened heading replaces axiom.type, so that object and data properties read alike
      // when there are more than two.
      return among(axiom.properties, "EquivalentTo", "EquivalentProperties")
    case "DisjointObjectProperties":
    case "DisjointDataProperties":
      return among(axiom.properties, "DisjointWith", "DisjointProperties")
    case "InverseObjectProperties":
      return all(axiom.properties, " InverseOf ")
    case "ObjectPropertyDomain":
    case "DataPropertyDomain":
    case "AnnotationPropertyDomain":
      return `${write(axiom.property)} Domain ${write(axiom.domain)}`
    case "ObjectPropertyRange":
    case "DataPropertyRange":
    case "AnnotationPropertyRange":
      return `${write(axiom.property)} Range ${write(axiom.range)}`
    case "ClassAssertion":
      return `${nameOf(axiom.individual)} Type ${write(axiom.class)}`
    case "SameIndividual":
      return among(axiom.individuals, "SameAs", axiom.type)
    case "DifferentIndividuals":
      return among(axiom.individuals, "DifferentFrom", axiom.type)
    case "ObjectPropertyAssertion":
    case "NegativeObjectPropertyAssertion":
    case "DataPropertyAssertion":
    case "NegativeDataPropertyAssertion":
      // Four types share this line and nothing in it tells a negative assertion from a positive
      // one; that rests with factText, which gets the whole axiom.
      return `${nameOf(axiom.subject)} ${factText(axiom, nameOf)}`
    case "Rule":
      return ruleText(axiom, nameOf)
    case "Comment":
      return `# ${axiom.text}`
    case "OntologyIri":
    case "VersionIri":
    case "Import":
    case "Prefix":
    case "Triple":
      // These have no wording of their own here and come out in functional syntax, though still
      // with names from nameOf.
      return functionalWriter({ shorten: nameOf }).axiom(axiom)
    default:
      // What remains are the characteristics of a property, told by the type without its ending:
      // FunctionalDataProperty gives "p Functional", TransitiveObjectProperty "p Transitive". A
      // new axiom type needs its own case above unless this form suits it.
      return `${write(axiom.property)} ${axiom.type.replace(/(?:Object|Data)Property$/, "")}`
  }
}

function annotationText({ property, value }: Annotation, nameOf: NameWriter): string {
  return `${nameOf(property)} ${valueText(value, nameOf)}`
}

/**
 * A string is an IRI and gets a readable name; anything else is a literal. The function
 * annotationText in annotationsOf.ts differs, as it returns the raw value.
 */
function valueText(value: AnnotationValue | Iri, nameOf: NameWriter): string {
  return typeof value === "string" ? nameOf(value) : literalText(value, nameOf)
}
