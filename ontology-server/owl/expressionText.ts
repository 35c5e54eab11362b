/*
 * Turns expressions, literals and facts into Manchester syntax. `expressionText` calls itself for
 * nested parts and leaves values and facets to `literalText` and `facetText`, while `factText`
 * puts a property and its target together from the same pieces. No state is kept: the caller's
 * `nameOf` is handed down through the calls. Parentheses come from the enclosing expression, so
 * the outermost text has none around itself.
 */
import type {
  AxiomOf,
  ClassExpression,
  DataRange,
  Facet,
  Iri,
  Literal,
  ObjectPropertyExpression,
} from "./axioms.ts"
import { facetWord } from "./datatypeMap.ts"
import { owl, rdfs, xsd } from "./vocabulary.ts"

/** How a text shall name an entity. */
export type NameWriter = (iri: Iri) => string

/** A class expression, data range or property expression in Manchester syntax, with single blanks. */
export function expressionText(
  expression: ClassExpression | DataRange | ObjectPropertyExpression,
  nameOf: NameWriter,
): string {
  if (typeof expression === "string") return nameOf(expression)
  /** In parentheses where it would otherwise fall apart. */
  const part = (inner: ClassExpression | DataRange) => {
    const text = expressionText(inner, nameOf)
    // Names and what ends in its own bracket need no parentheses: “not {Tom}”, but “not (eats some
    // Fish)”.
    const isWhole =
      typeof inner === "string" || ["ObjectOneOf", "DataOneOf", "DatatypeRestriction"].includes(inner.type)
    return isWhole ? text : `(${text})`
  }
  const joined = (parts: readonly (ClassExpression | DataRange)[], word: string) =>
    parts.map(part).join(` ${word} `)
  switch (expression.type) {
    case "ObjectInverseOf":
      return `inverse(${nameOf(expression.property)})`
    case "ObjectIntersectionOf":
    case "DataIntersectionOf":
      return joined(expression.operands, "and")
    case "ObjectUnionOf":
    case "DataUnionOf":
      return joined(expression.operands, "or")
    case "ObjectComplementOf":
    case "DataComplementOf":
      return `not ${part(expression.operand)}`
    case "ObjectOneOf":
      return `{${expression.individuals.map(nameOf).join(", ")}}`
    case "DataOneOf":
      return `{${expression.values.map(value => literalText(value, nameOf)).join(", ")}}`
    case "DatatypeRestriction":
      return `${nameOf(expression.datatype)}[${expression.facets.map(facet => facetText(facet, expression.datatype, nameOf)).join(", ")}]`
    case "ObjectHasSelf":
      return `${expressionText(expression.property, nameOf)} Self`
    case "ObjectHasValue":
      return `${expressionText(expression.property, nameOf)} value ${nameOf(expression.value)}`
    case "DataHasValue":
      return `${nameOf(expression.property)} value ${literalText(expression.value, nameOf)}`
  }
  // Only restrictions with a quantifier get here, since the cases above have all returned. A new
  // type of expression needs either a case there or a word in `quantifiers`.
  const start = `${expressionText(expression.property, nameOf)} ${quantifiers[expression.type]}`
  if (!("cardinality" in expression)) return `${start} ${part(expression.filler)}`
  // Without a filler a count is over everything, so the two widest fillers are left out: “eats min
  // 1 Thing” becomes “eats min 1”. After “some” and “only” the filler stays, as the syntax needs
  // one there.
  const isCounted = expression.filler !== owl("Thing") && expression.filler !== rdfs("Literal")
  return `${start} ${expression.cardinality}${isCounted ? ` ${part(expression.filler)}` : ""}`
}

export const quantifiers = {
  ObjectSomeValuesFrom: "some",
  DataSomeValuesFrom: "some",
  ObjectAllValuesFrom: "only",
  DataAllValuesFrom: "only",
  ObjectMinCardinality: "min",
  DataMinCardinality: "min",
  ObjectMaxCardinality: "max",
  DataMaxCardinality: "max",
  ObjectExactCardinality: "exactly",
  DataExactCardinality: "exactly",
} as const

export function literalText({ value, language, datatype }: Literal, nameOf: NameWriter): string {
  // A bare number or truth value tells its datatype by its form alone, so the form is checked too.
  // The decimal 2.5 stands bare, but the decimal “2” keeps its quotes and datatype, because a bare
  // 2 is an integer.
  if (datatype === xsd("integer") && /^[+-]?\d+$/.test(value)) return value
  if (datatype === xsd("decimal") && /^[+-]?\d*\.\d+$/.test(value)) return value
  if (datatype === xsd("boolean") && /^(true|false)$/.test(value)) return value
  const text = `"${value.replace(/["\\]/g, "\\$&")}"`
  // The language comes before the datatype: a text that has one is written without “^^”.
  if (language) return `${text}@${language}`
  return datatype && datatype !== xsd("string") ? `${text}^^${nameOf(datatype)}` : text
}

type Assertion = AxiomOf<
  | "ObjectPropertyAssertion"
  | "NegativeObjectPropertyAssertion"
  | "DataPropertyAssertion"
  | "NegativeDataPropertyAssertion"
>

/** What is said of an individual: "likes Otto", "not age 7". */
export function factText(axiom: Assertion, nameOf: NameWriter): string {
  const target = "target" in axiom ? nameOf(axiom.target) : literalText(axiom.value, nameOf)
  const not = axiom.type.startsWith("Negative") ? "not " : ""
  return `${not}${expressionText(axiom.property, nameOf)} ${target}`
}

/** A value of the restricted datatype stands without quotes. */
function facetText({ facet, value }: Facet, datatype: Iri, nameOf: NameWriter): string {
  const sign = facetWord(facet)
  const isLimit = /[<>]/.test(sign)
  // Such a value needs no quotes even where `literalText` would add them: a date as the limit of a
  // range of dates is written as >= 2020-01-31. Blanks or quotes in the value rule this out.
  const isPlain = value.datatype === datatype && /^[\w.+:-]+$/.test(value.value)
  if (isPlain && isLimit) return `${sign} ${value.value}`
  const text = literalText(value, nameOf)
  // Quotes alone would mean the restricted datatype.
  const isOtherText = isLimit && text.endsWith('"') && datatype !== xsd("string")
  return `${sign} ${text}${isOtherText ? `^^${nameOf(xsd("string"))}` : ""}`
}
