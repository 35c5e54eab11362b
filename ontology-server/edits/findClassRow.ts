import { isSameExpression } from "../entities/axiomId.ts"
import { ancestorRows, type ClassAxiomType, type ClassRow, classRows } from "../entities/classRows.ts"
import type { ClassExpression, Iri } from "../owl/axioms.ts"
import { SyntaxFault } from "../owl/SyntaxFault.ts"
import { Refusal } from "../Refusal.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"
import { readClass } from "./naming.ts"

/**
 * The row of the class editor that a request means: by its id, by what stands on the other side, or by its text.
 * Conditions that are only part of a definition are refused.
 */
export function findClassRow(
  open: NamedOntology,
  type: ClassAxiomType,
  iri: Iri,
  sent: string | ClassExpression,
  text = "",
): ClassRow | undefined {
  const rows = classRows(open, iri, type)
  const byId = rows.find(({ id }) => id === sent)
  if (byId) return byId
  const expression = typeof sent === "string" ? readQuietly(open, sent) : sent
  const found =
    rows.find(({ other }) => expression !== undefined && isSameExpression(other, expression)) ??
    rows.find(({ other }) => text !== "" && open.names.expression(other) === text)
  if (found) return found
  const part = ancestorRows(open, iri).find(
    ({ id, condition, isFromDefinition, ancestor }) =>
      isFromDefinition &&
      // Whoever is only above an ancestor is not meant: nothing puts the class there directly.
      (typeof condition !== "string" || ancestor === iri) &&
      (id === sent || (expression !== undefined && isSameExpression(condition, expression))),
  )
  if (part) refuseDefinitionPart(open, part.ancestor)
  return undefined
}

export function refuseDefinitionPart(open: NamedOntology, iri: Iri): never {
  throw new Refusal(
    "conflict",
    `This condition is part of the definition of ${open.names.label(iri)}. Edit the definition.`,
  )
}

/** What cannot be read is on no row. */
function readQuietly(open: NamedOntology, text: string): ClassExpression | undefined {
  try {
    return text === "" || text.startsWith("_:") ? undefined : readClass(open, text)
  } catch (error) {
    if (error instanceof SyntaxFault) return undefined
    throw error
  }
}
