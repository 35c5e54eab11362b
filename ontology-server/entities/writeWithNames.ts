import type { ClassExpression, EntityKind, Iri, ObjectPropertyExpression } from "../owl/axioms.ts"
import { expressionText } from "../owl/expressionText.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"

/** Entities by the name that a text gives them. */
export type NamedEntities = Readonly<Record<string, { readonly iri: Iri; readonly type: string }>>

type WriteExpression = (expression: ClassExpression | ObjectPropertyExpression) => string

/** A text made of expressions, with what its names stand for. */
export function writeWithNames(
  open: OpenOntology,
  compose: (write: WriteExpression) => string,
): { readonly definition: string; readonly names: NamedEntities } {
  const named = new Map<string, { iri: Iri; type: string }>()
  const nameOf = (iri: Iri) => {
    const text = open.names.write(iri)
    const type = entityWord(open, iri)
    if (type) named.set(text, { iri, type })
    return text
  }
  const definition = compose(expression => expressionText(expression, nameOf))
  return { definition, names: Object.fromEntries(named) }
}

/** The kind of an entity as the page's links name it. */
export function entityWord({ names }: OpenOntology, iri: Iri): string | undefined {
  const [kind] = names.kindsOf(iri)
  return kind && pageWords[kind]
}

const pageWords: Readonly<Record<EntityKind, string>> = {
  Class: "class",
  ObjectProperty: "objectProperty",
  DataProperty: "dataProperty",
  AnnotationProperty: "annotationProperty",
  Datatype: "datatype",
  NamedIndividual: "individual",
}
