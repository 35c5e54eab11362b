import { apiClient } from "../core/apiClient.ts"
import { resolveUserIdentity } from "../core/hostEnvironment.ts"
import type { OntologyCopy } from "../core/ontologyCopy.ts"
import { applyMutations } from "./applyMutations.ts"
import { combinedEdits } from "./combinedEdits.ts"

/**
 * The edits that the page makes to an ontology's entities. Every edit takes the copy to which it belongs first and resolves once
 * the server has applied it; a refused one rejects with a text for the user and a `reason`.
 */
export const mutationService = {
  applyMutations,
  ...combinedEdits,

  async renameEntity(copy: OntologyCopy, oldIri: string, newIri: string, label?: string): Promise<void> {
    await apiClient.request("POST /api/ontology/entity/{pid}/rename", {
      copy,
      query: resolveUserIdentity(),
      body: { oldIri, newIri, label },
      edit: [{ type: "renameEntity", iri: newIri }],
    })
  },

  async addDlQueryClass(
    copy: OntologyCopy,
    expression: string,
    className: string,
    named: { readonly iri: string; readonly label: string },
  ): Promise<void> {
    const identity = resolveUserIdentity()
    await apiClient.request("POST /api/ontology/{pid}/dl/add", {
      copy,
      body: { expression, className, userEmail: identity.userId, ...identity, ...named },
      edit: [{ type: "addDlQueryClass", ...named }],
    })
  },

  /**
   * The classes below a class on all levels; `truncated` when there are too many to list. Those that only their definition puts there
   * count `withDefined`.
   */
  getDescendants: (copy: OntologyCopy, parentIri: string, withDefined = false) =>
    apiClient.request("GET /api/ontology/classes/descendants/{pid}", {
      copy,
      query: { parentIri, withDefined },
    }),
}
