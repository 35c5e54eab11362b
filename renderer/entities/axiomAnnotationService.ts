import { apiClient, unwrapData } from "../core/apiClient.ts"
import { announceAppliedMutation } from "../core/committedChanges.ts"
import { draftParams, isDraftRequestMode } from "../editing/drafts/draftRequests.ts"

/** An annotation on an axiom, not on an entity. */
export interface AxiomAnnotation {
  readonly property: string
  readonly value: string
}

/** Names an axiom by the row that shows it. */
export interface AxiomPlace {
  /** The entity whose editor shows the axiom. */
  readonly entityIri: string
  readonly relatedIri: string
  /** The title of the section in which the row stands. */
  readonly sectionName?: string | undefined
}

interface AxiomAnnotationEdit extends AxiomPlace {
  readonly annotationProperty: string
  readonly value: string
}

function urlOf(projectId: string, fields: Readonly<Record<string, string | undefined>> = {}): string {
  const query = new URLSearchParams()
  for (const [name, value] of Object.entries({ ...fields, ...draftParams() })) {
    if (value !== undefined) query.append(name, value)
  }
  const url = `/api/ontology/${encodeURIComponent(projectId)}/axiom-annotations`
  return query.size > 0 ? `${url}?${query}` : url
}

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
    const answer = await apiClient.get(urlOf(projectId, { entityIri, relatedIri, sectionName }))
    return unwrapData<{ annotations?: readonly AxiomAnnotation[] }>(answer).annotations ?? []
  },

  async addAnnotation(projectId: string, edit: AxiomAnnotationEdit): Promise<void> {
    await apiClient.post(urlOf(projectId), edit)
    announce(projectId, "addAxiomAnnotation", edit)
  },

  async deleteAnnotation(projectId: string, edit: AxiomAnnotationEdit): Promise<void> {
    const { entityIri, relatedIri, annotationProperty, value, sectionName } = edit
    await apiClient.delete(
      urlOf(projectId, { entityIri, relatedIri, annotationProperty, value, sectionName }),
    )
    announce(projectId, "deleteAxiomAnnotation", edit)
  },
}
