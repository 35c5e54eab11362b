/*
 * Reads, adds and deletes the annotations of an axiom, which is addressed by an entity, what it is
 * related to and optionally a section.
 */
import type { AxiomAnnotation, AxiomAnnotationEdit } from "../../protocol/routes/entities.ts"
import { apiClient } from "../core/apiClient.ts"
import type { OntologyCopy } from "../core/ontologyCopy.ts"

export const axiomAnnotationService = {
  async getAnnotations(
    copy: OntologyCopy,
    entityIri: string,
    relatedIri: string,
    sectionName?: string,
  ): Promise<readonly AxiomAnnotation[]> {
    const { annotations } = await apiClient.request("GET /api/ontology/{pid}/axiom-annotations", {
      copy,
      query: { entityIri, relatedIri, sectionName },
    })
    // An answer without a list reads as no annotations.
    return annotations ?? []
  },

  async addAnnotation(copy: OntologyCopy, edit: AxiomAnnotationEdit): Promise<void> {
    // Both changes name the entity in `edit`, not the related one; reading passes no `edit`.
    await apiClient.request("POST /api/ontology/{pid}/axiom-annotations", {
      copy,
      body: edit,
      edit: [{ type: "addAxiomAnnotation", iri: edit.entityIri }],
    })
  },

  async deleteAnnotation(copy: OntologyCopy, edit: AxiomAnnotationEdit): Promise<void> {
    // The annotation to delete travels in the query, whereas adding sends it as the body.
    await apiClient.request("DELETE /api/ontology/{pid}/axiom-annotations", {
      copy,
      query: edit,
      edit: [{ type: "deleteAxiomAnnotation", iri: edit.entityIri }],
    })
  },
}
