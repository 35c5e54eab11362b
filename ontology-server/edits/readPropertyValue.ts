import { findStated } from "../entities/findStated.ts"
import type { Iri, Literal } from "../owl/axioms.ts"
import { isValueOf } from "../owl/datatypeMap.ts"
import { ExpressionReader } from "../owl/readExpression.ts"
import { TokenReader } from "../owl/TokenReader.ts"
import { namespaces, xsd } from "../owl/vocabulary.ts"
import type { NamedOntology } from "../store/OpenOntology.ts"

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
  const isSpecial = typeof datatype === "string" && datatype !== xsd("string") && others.length === 0
  return isSpecial && datatype.startsWith(namespaces.xsd) && isValueOf(datatype, value)
    ? { value: value.trim(), datatype }
    : { value }
}
