import type { Annotation, AnnotationValue, Iri } from "../owl/axioms.ts"
import { withPlainBlanks } from "../owl/plainSigns.ts"
import { owl, xsd } from "../owl/vocabulary.ts"
import { Refusal } from "../Refusal.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"
import { refuseLongName } from "./refuseLongName.ts"

interface SentValue {
  readonly value: string
  readonly language?: string
  /** A prefixed name or an IRI; without any ":" it is a language tag. */
  readonly datatype?: string
  /** "literal" where the datatype alone would mean an IRI. */
  readonly valueType?: string
}

/** The value that a dialog describes. A language wins over a datatype; a text typed as an IRI is one. */
export function readAnnotationValue(open: NamedOntology, { value, ...sent }: SentValue): AnnotationValue {
  const { language, datatype, isText } = readTags(open, sent)
  if (language) return { value, language }
  // A name with a prefix would become an IRI that nobody means.
  const iri = datatype === xsd("anyURI") && !isText && open.names.expand(withPlainBlanks(value).trim())
  if (iri) return iri
  return !datatype || datatype === xsd("string") ? { value } : { value, datatype }
}

/** An annotation as other programs expect it: for them “true” as a text does not mark an entity as deprecated. */
export function asExpected<Kind extends Annotation>(annotation: Kind): Kind {
  const { property, value } = annotation
  const isTruthValue =
    property === owl("deprecated") && typeof value !== "string" && /^\s*(true|false)\s*$/i.test(value.value)
  return isTruthValue
    ? { ...annotation, value: { value: value.value.trim().toLowerCase(), datatype: xsd("boolean") } }
    : annotation
}

export interface SentTags {
  readonly language?: string
  readonly datatype?: Iri
  readonly isText?: boolean
}

/** Language and datatype of a request, neither of which need be there. */
export function readTags(
  { names }: NamedOntology,
  { language = "", datatype = "", valueType = "" }: Omit<SentValue, "value">,
): SentTags {
  if (language !== "") return { language }
  if (datatype === "") return {}
  if (!datatype.includes(":")) return { language: datatype }
  const iri = names.expand(datatype)
  if (iri === undefined) throw new Refusal("invalid", `“${datatype}” is no datatype.`)
  if (names.kindsOf(iri).length === 0) refuseLongName(iri)
  return { datatype: iri, ...(valueType === "literal" && { isText: true }) }
}
