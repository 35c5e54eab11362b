import type { AxiomAnnotation, AxiomAnnotationEdit, AxiomPlace } from "../../protocol/routes/entities.ts"
import { apiClient } from "../core/apiClient.ts"
import { announceAppliedMutation } from "../core/committedChanges.ts"
import { isDraftRequestMode } from "../core/draftRequests.ts"

function announce(projectId: string, type: string, { entityIri }: AxiomPlace): void {
  announceAppliedMutation(projectId, [{ type, iri: entityIri }], undefined, isDraftRequestMode())
}

export const axiomAnnotationService = {
  async getAnnotations(
    projectId: string,
    entityIri: string,
    relatedIri: string,
    sectionName?: string,
  ): Promise<readonly AxiomAnnotation[]> {
    const { annotations } = await apiClient.request("GET /api/ontology/{pid}/axiom-annotations", {
      params: { pid: projectId },
      query: { entityIri, relatedIri, sectionName },
    })
    return annotations ?? []
  },

  async addAnnotation(projectId: string, edit: AxiomAnnotationEdit): Promise<void> {
    await apiClient.request("POST /api/ontology/{pid}/axiom-annotations", {
      params: { pid: projectId },
      body: edit,
    })
    announce(projectId, "addAxiomAnnotation", edit)
  },

  async deleteAnnotation(projectId: string, edit: AxiomAnnotationEdit): Promise<void> {
    await apiClient.request("DELETE /api/ontology/{pid}/axiom-annotations", {
      params: { pid: projectId },
      query: edit,
    })
    announce(projectId, "deleteAxiomAnnotation", edit)
  },
}
