/*
 * Reads, creates and deletes the definitions of datatypes in one copy of an ontology. The replies
 * pass through unwrapSuccessReply, which turns a reported failure into an exception, so callers
 * need not look at the reply. The two changing requests also carry an edit entry that names the
 * operation.
 */
import type { DatatypeDefinition } from "../../protocol/entities.ts"
import { apiClient } from "../core/apiClient.ts"
import type { OntologyCopy } from "../core/ontologyCopy.ts"
import { readField } from "../core/readField.ts"

/** A reply says for itself whether the request succeeded. */
function unwrapSuccessReply<Reply extends object>(reply: Reply, isDone: boolean): Reply {
  // An error that is missing or empty gives the general message.
  if (!isDone) throw new Error(String(readField(reply, "error") || "Request failed"))
  return reply
}

/** The stored definitions of an ontology's own datatypes. */
export const datatypeDefinitionsApi = {
  async listDefinitions(copy: OntologyCopy, datatypeIri: string): Promise<readonly DatatypeDefinition[]> {
    const reply = await apiClient.request("GET /api/ontology/datatypes/definitions/{pid}", {
      copy,
      query: { datatypeIri },
    })
    // A list has no success field; being an array is what marks it as a good reply.
    return unwrapSuccessReply(reply, Array.isArray(reply))
  },

  async createDefinition(
    copy: OntologyCopy,
    datatypeIri: string,
    expression: string,
    definitionType: DatatypeDefinition["definitionType"],
  ): Promise<DatatypeDefinition> {
    // The type in the edit entry is what the page is told about once the change is committed.
    const reply = await apiClient.request("POST /api/ontology/datatypes/definitions/{pid}", {
      copy,
      body: { datatypeIri, expression, definitionType },
      edit: [{ type: "createDatatypeDefinition", iri: datatypeIri }],
    })
    return unwrapSuccessReply(reply, readField(reply, "success") === true)
  },

  async deleteDefinition(copy: OntologyCopy, definitionId: string): Promise<void> {
    const reply = await apiClient.request("DELETE /api/ontology/datatypes/definitions/{pid}/{id}", {
      copy,
      params: { id: definitionId },
      edit: [{ type: "deleteDatatypeDefinition" }],
    })
    unwrapSuccessReply(reply, reply.success)
  },
}
