import type { EntityName } from "../../../protocol/entities.ts"
import { apiClient } from "../../core/apiClient.ts"

/** A name as it stands in an expression: one with blanks needs quotes. */
export function quotedName(name: string): string {
  return /^[\p{L}\p{N}_-]+$/u.test(name) ? name : `'${name.replace(/['\\]/g, "\\$&")}'`
}

/** How an expression names this class and no other; by its IRI when nothing shorter will do. */
export async function findExpressionName(projectId: string, { id, label }: EntityName): Promise<string> {
  const { offers } = await apiClient
    .request("POST /api/ontology/{pid}/expression/complete", {
      params: { pid: projectId },
      body: { expression: label },
    })
    .catch(() => ({ offers: [] }))
  return offers.find(({ iri }) => iri === id)?.text ?? `<${id}>`
}
