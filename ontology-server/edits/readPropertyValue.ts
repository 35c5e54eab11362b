import { findStated } from "../entities/findStated.ts"
import type { Iri, Literal } from "../owl/axioms.ts"
import { ExpressionReader } from "../owl/readExpression.ts"
import { TokenReader } from "../owl/TokenReader.ts"
import { namespaces } from "../owl/vocabulary.ts"
import type { NamedOntology } from "../store/OpenOntology.ts"

const integer = /^[+-]?\d+$/
const notNegative = /^\+?\d+$/
const floating = /^([+-]?(\d+(\.\d*)?|\.\d+)([eE][+-]?\d+)?|[+-]?INF|NaN)$/
const zone = "(Z|[+-]\\d\\d:\\d\\d)?"

/** How the values of the usual datatypes look. */
const patterns: Readonly<Record<string, RegExp>> = {
  integer,
  int: integer,
  long: integer,
  short: integer,
  byte: integer,
  nonNegativeInteger: notNegative,
  unsignedInt: notNegative,
  unsignedLong: notNegative,
  positiveInteger: /^\+?0*[1-9]\d*$/,
  negativeInteger: /^-0*[1-9]\d*$/,
  nonPositiveInteger: /^(-\d+|0+)$/,
  decimal: /^[+-]?(\d+(\.\d*)?|\.\d+)$/,
  double: floating,
  float: floating,
  boolean: /^(true|false|1|0)$/,
  date: new RegExp(`^-?\\d{4,}-\\d\\d-\\d\\d${zone}$`),
  dateTime: new RegExp(`^-?\\d{4,}-\\d\\d-\\d\\dT\\d\\d:\\d\\d:\\d\\d(\\.\\d+)?${zone}$`),
  time: new RegExp(`^\\d\\d:\\d\\d:\\d\\d(\\.\\d+)?${zone}$`),
  gYear: new RegExp(`^-?\\d{4,}${zone}$`),
  anyURI: /^\S*$/,
}

/** A value typed for a data property: written out with quotes, else in the one datatype that the property has. */
export function readPropertyValue(open: NamedOntology, property: Iri, text: string): Literal {
  if (/^".*"(@[\w-]+|\^\^\S+)?$/s.test(text)) {
    const tokens = new TokenReader(text)
    return new ExpressionReader(tokens, open.names).readLiteral()
  }
  return typedValue(open, property, text)
}

/** The text in the property's only stated datatype when it is valid there, else plain text. */
export function typedValue(open: NamedOntology, property: Iri, value: string): Literal {
  const ranges = findStated(open, "DataPropertyRange", "property", property).map(({ axiom }) => axiom.range)
  const [datatype, ...others] = new Set(ranges)
  if (typeof datatype !== "string" || others.length > 0 || !datatype.startsWith(namespaces.xsd))
    return { value }
  const isValid = patterns[datatype.slice(namespaces.xsd.length)]?.test(value.trim())
  return isValid ? { value: value.trim(), datatype } : { value }
}
