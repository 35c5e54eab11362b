import type { EntityName } from "../../../protocol/entities.ts"
import { apiClient } from "../../core/apiClient.ts"
import type { OntologyCopy } from "../../core/ontologyCopy.ts"

/** How an expression names this class and no other; by its IRI when nothing shorter will do. */
export async function findExpressionName(copy: OntologyCopy, { id, label }: EntityName): Promise<string> {
  const { offers } = await apiClient
    .request("POST /api/ontology/{pid}/expression/complete", {
      copy,
      body: { expression: label },
    })
    .catch(() => ({ offers: [] }))
  return offers.find(({ iri }) => iri === id)?.text ?? `<${id}>`
}
