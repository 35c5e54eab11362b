import type { ClassExpression, EntityKind, Iri, ObjectPropertyExpression } from "../owl/axioms.ts"
import { expressionText } from "../owl/expressionText.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"

/** Entities by the name that a text gives them. */
export type NamedEntities = Readonly<Record<string, { readonly iri: Iri; readonly type: string }>>

type WriteExpression = (expression: ClassExpression | ObjectPropertyExpression) => string

/** A text made of expressions, with what its names stand for. */
export function writeWithNames(
  { names }: OpenOntology,
  compose: (write: WriteExpression) => string,
): { readonly definition: string; readonly names: NamedEntities } {
  const named = new Map<string, { iri: Iri; type: string }>()
  const nameOf = (iri: Iri) => {
    const text = names.write(iri)
    const [kind] = names.kindsOf(iri)
    if (kind) named.set(text, { iri, type: pageWords[kind] })
    return text
  }
  const definition = compose(expression => expressionText(expression, nameOf))
  return { definition, names: Object.fromEntries(named) }
}

/** The kinds as the page's links name them. */
const pageWords: Readonly<Record<EntityKind, string>> = {
  Class: "class",
  ObjectProperty: "objectProperty",
  DataProperty: "dataProperty",
  AnnotationProperty: "annotationProperty",
  Datatype: "datatype",
  NamedIndividual: "individual",
}
