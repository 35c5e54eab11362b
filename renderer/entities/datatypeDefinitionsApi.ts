import type { DatatypeDefinition } from "../../protocol/entities.ts"
import { apiClient } from "../core/apiClient.ts"
import { announceAppliedMutation } from "../core/committedChanges.ts"
import { readField } from "../core/readField.ts"
import { isDraftRequestMode, withDraftUser } from "../editing/drafts/draftRequests.ts"

const address = "/api/ontology/datatypes/definitions"

/** What a reply brings, which says for itself whether the request succeeded. */
function unwrapSuccessReply<Content>(reply: unknown): Content {
  const record = typeof readField(reply, "success") === "boolean" ? reply : readField(reply, "data")
  if (readField(record, "success") !== true) {
    throw new Error(String(readField(record, "error") || "Request failed"))
  }
  return readField(record, "data") as Content
}

/** The stored definitions of an ontology's own datatypes. */
export const datatypeDefinitionsApi = {
  async listDefinitions(projectId: string, datatypeIri: string): Promise<readonly DatatypeDefinition[]> {
    const url = `${address}/${projectId}?datatypeIri=${encodeURIComponent(datatypeIri)}`
    return unwrapSuccessReply(await apiClient.get(withDraftUser(url)))
  },

  async createDefinition(
    projectId: string,
    datatypeIri: string,
    expression: string,
    definitionType: DatatypeDefinition["definitionType"],
  ): Promise<DatatypeDefinition> {
    const url = withDraftUser(`${address}/${projectId}`)
    const definition = unwrapSuccessReply<DatatypeDefinition>(
      await apiClient.post(url, { datatypeIri, expression, definitionType }),
    )
    announce(projectId, "createDatatypeDefinition", datatypeIri)
    return definition
  },

  async deleteDefinition(projectId: string, definitionId: string): Promise<void> {
    unwrapSuccessReply(await apiClient.delete(withDraftUser(`${address}/${projectId}/${definitionId}`)))
    announce(projectId, "deleteDatatypeDefinition")
  },
}

function announce(projectId: string, type: string, iri?: string): void {
  announceAppliedMutation(projectId, [{ type, ...(iri && { iri }) }], undefined, isDraftRequestMode())
}
