import type { EntityWord, NamedEntity, TextNames } from "../../protocol/entities.ts"
import type { EntityKind, Iri } from "../owl/axioms.ts"
import { expressionText } from "../owl/expressionText.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"
import type { RelationTarget } from "./propertyRelations.ts"

type WriteExpression = (expression: RelationTarget) => string

/** A text made of expressions, with what its names stand for. */
export function writeWithNames(
  open: NamedOntology,
  compose: (write: WriteExpression) => string,
): { readonly definition: string; readonly names: TextNames } {
  const named = new Map<string, NamedEntity>()
  const nameOf = (iri: Iri) => {
    const text = open.names.write(iri)
    const entity = namedEntity(open, iri)
    if (entity) named.set(text, entity)
    return text
  }
  const definition = compose(expression => expressionText(expression, nameOf))
  return { definition, names: Object.fromEntries(named) }
}

/** What rows stand for that are entities by their IRI, or expressions: the entities, and the names in expressions. */
export function namesInRows(open: NamedOntology, rows: readonly RelationTarget[]): TextNames {
  const iris = rows.flatMap(row => {
    if (typeof row === "string") return [row]
    return row.type === "ObjectInverseOf" ? [row.property] : []
  })
  const entities = [...new Set(iris)].flatMap(iri => {
    const entity = namedEntity(open, iri)
    return entity ? [[iri, entity] as const] : []
  })
  const expressions = rows.filter(row => typeof row !== "string" && row.type !== "ObjectInverseOf")
  const { names } = writeWithNames(open, write => expressions.map(write).join())
  return { ...names, ...Object.fromEntries(entities) }
}

/** The kind of an entity as the page's links name it. */
export function entityWord({ names }: NamedOntology, iri: Iri): EntityWord | undefined {
  const [kind] = names.kindsOf(iri)
  return kind && entityWords[kind]
}

function namedEntity(open: NamedOntology, iri: Iri): NamedEntity | undefined {
  const type = entityWord(open, iri)
  return type === undefined ? undefined : { iri, type, label: open.names.distinct(iri) }
}

/** What the page calls the kinds. */
export const entityWords: Readonly<Record<EntityKind, EntityWord>> = {
  Class: "class",
  ObjectProperty: "objectProperty",
  DataProperty: "dataProperty",
  AnnotationProperty: "annotationProperty",
  Datatype: "datatype",
  NamedIndividual: "individual",
}
