/*
 * Collects names by walking an axiom or expression along the field tables, which tell the role of
 * each field. Only fields with a meaningful role are followed, so individuals and literal values
 * stay out.
 */
import {
  type Axiom,
  axiomFields,
  type ClassExpression,
  expressionFields,
  type Field,
  type Iri,
} from "../owl/axioms.ts"

const allFields: Readonly<Record<string, readonly Field[]>> = { ...expressionFields, ...axiomFields }
const meaningful: ReadonlySet<Field[1]> = new Set([
  "class",
  "objectProperty",
  "dataProperty",
  "range",
  "atom",
  "facet",
])

/** The classes, properties and datatypes that an axiom or expression names, at whatever depth. */
export function namesIn(part: Axiom | ClassExpression | object): Iri[] {
  const names = new Set<Iri>()
  const collectFrom = (value: unknown): void => {
    // Any string that gets here counts as a name; the check of roles below must come first.
    if (typeof value === "string") names.add(value)
    else if (Array.isArray(value)) value.forEach(collectFrom)
    else if (typeof value === "object" && value !== null && "type" in value) {
      const record: Readonly<Record<string, unknown>> = { ...value }
      // A type without an entry in the tables adds nothing.
      for (const [name, role] of allFields[String(value.type)] ?? [])
        if (meaningful.has(role)) collectFrom(record[name])
    }
  }
  collectFrom(part)
  return [...names]
}
