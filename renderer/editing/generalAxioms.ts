import { apiClient } from "../core/apiClient.ts"
import { headerEdit } from "../core/committedChanges.ts"
import { notificationService } from "../core/notificationService.ts"
import type { OntologyCopy } from "../core/ontologyCopy.ts"

/**
 * States an axiom between two class expressions, or puts it in the place of the one with the given id. The user is told, since it may
 * stand nowhere on the screen.
 */
export async function stateGeneralAxiom(
  copy: OntologyCopy,
  subClass: string,
  superClass: string,
  replacedId?: string,
): Promise<void> {
  const fault = findAxiomFault(subClass, superClass)
  if (fault) throw new Error(fault)
  const body = { subClass, superClass }
  if (replacedId === undefined) {
    await apiClient.request("POST /api/ontology/metadata/{pid}/gci", {
      copy,
      body,
      edit: headerEdit,
    })
    notificationService.success("Axiom Added", "General class axiom added successfully.")
  } else {
    // The id finds the axiom, wherever it stands by now.
    await apiClient.request("PUT /api/ontology/metadata/{pid}/gci/{index}", {
      copy,
      params: { index: "0" },
      body: { ...body, oldValue: replacedId },
      edit: headerEdit,
    })
    notificationService.success("Axiom Updated", "General class axiom updated successfully.")
  }
}

/** What can be said of the two sides without the ontology's names; the server reads the rest. */
export function findAxiomFault(subClass: string, superClass: string): string | undefined {
  if (!subClass.trim()) return "Axiom definition cannot be empty."
  if (![subClass, superClass].every(hasBalancedParentheses)) {
    return "Axiom definition has unbalanced parentheses."
  }
  return superClass.trim() ? undefined : "Super class IRI cannot be blank."
}

function hasBalancedParentheses(expression: string): boolean {
  let depth = 0
  // Names and literals may hold any character.
  for (const character of expression.replace(/'[^']*'|"[^"]*"|<[^<>\s]*>/g, "")) {
    if (character === "(") depth++
    if (character === ")" && --depth < 0) return false
  }
  return depth === 0
}
