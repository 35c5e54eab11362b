import { apiClient } from "../core/apiClient.ts"
import { headerEdit } from "../core/committedChanges.ts"

/** States an axiom between two class expressions, or puts it in the place of the one with the given id. */
export async function stateGeneralAxiom(
  projectId: string,
  subClass: string,
  superClass: string,
  replacedId?: string,
): Promise<void> {
  const fault = findAxiomFault(subClass, superClass)
  if (fault) throw new Error(fault)
  const body = { subClass, superClass }
  if (replacedId === undefined) {
    await apiClient.request("POST /api/ontology/metadata/{pid}/gci", {
      params: { pid: projectId },
      body,
      edit: headerEdit,
    })
  } else {
    // The id finds the axiom, wherever it stands by now.
    await apiClient.request("PUT /api/ontology/metadata/{pid}/gci/{index}", {
      params: { pid: projectId, index: "0" },
      body: { ...body, oldValue: replacedId },
      edit: headerEdit,
    })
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
