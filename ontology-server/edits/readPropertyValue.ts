import { datatypeOfValues } from "../entities/propertyValues.ts"
import { readTags } from "../entities/readAnnotationValue.ts"
import type { Iri, Literal } from "../owl/axioms.ts"
import { isValueOf } from "../owl/datatypeMap.ts"
import { ExpressionReader } from "../owl/readExpression.ts"
import { TokenReader } from "../owl/TokenReader.ts"
import { rdf, xsd } from "../owl/vocabulary.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"
import type { EditOp } from "./EditRule.ts"

/** A value typed for a data property: written out with quotes, else as the property has its values. */
export function readPropertyValue(open: NamedOntology, property: Iri, text: string): Literal {
  if (/^".*"(@[\w-]+|\^\^\S+)?$/s.test(text)) {
    const tokens = new TokenReader(text)
    return new ExpressionReader(tokens, open.names).readLiteral()
  }
  return typedValue(open, property, text)
}

/** The value that a form describes; one without a datatype is read as the property has its values. */
export function sentValue(open: NamedOntology, property: Iri, op: EditOp): Literal {
  const { language, datatype } = readTags(open, op)
  const { value } = op
  if (language) return { value, language }
  if (!datatype) return typedValue(open, property, value)
  return datatype === rdf("PlainLiteral") ? { value } : { value, datatype }
}

function typedValue(open: NamedOntology, property: Iri, value: string): Literal {
  const datatype = datatypeOfValues(open, property)
  const isWritten = datatype && datatype !== xsd("string") && isValueOf(datatype, value)
  return isWritten ? { value: value.trim(), datatype } : { value }
}
