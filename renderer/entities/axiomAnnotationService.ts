import type { AxiomAnnotation, AxiomAnnotationEdit } from "../../protocol/routes/entities.ts"
import { apiClient } from "../core/apiClient.ts"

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
      edit: [{ type: "addAxiomAnnotation", iri: edit.entityIri }],
    })
  },

  async deleteAnnotation(projectId: string, edit: AxiomAnnotationEdit): Promise<void> {
    await apiClient.request("DELETE /api/ontology/{pid}/axiom-annotations", {
      params: { pid: projectId },
      query: edit,
      edit: [{ type: "deleteAxiomAnnotation", iri: edit.entityIri }],
    })
  },
}
