import type {
  AnnotationLiteral,
  Annotations,
  DatatypeDefinition,
  EntityName,
  IndividualDetails,
  IndividualItem,
  PropertyItem,
  UsageEntry,
} from "../entities.ts"
import type { Done, Edited, NotReady } from "./answers.ts"
import type { Scope } from "./classes.ts"

/** Properties, individuals and datatypes. */
export interface EntityRoutes {
  /** Object and data properties in one list. */
  "GET /api/ontology/properties/{pid}": {
    query: { scope?: Scope }
    answer: { data: readonly PropertyItem[] } | NotReady
  }
  "GET /api/ontology/annotation-properties/{pid}": {
    query: { scope?: Scope }
    answer: { data: readonly PropertyItem[] } | NotReady
  }
  "GET /api/ontology/object-properties/{pid}": { answer: { data: readonly EntityName[] } | NotReady }
  "GET /api/ontology/data-properties/{pid}": { answer: { data: readonly EntityName[] } | NotReady }
  "GET /api/ontology/properties/detail/{pid}": { query: { iri: string }; answer: PropertyItem }
  "GET /api/ontology/{pid}/object-properties/{iri}": { answer: PropertyItem }
  "GET /api/ontology/{pid}/data-properties/{iri}": { answer: PropertyItem }
  "GET /api/ontology/{pid}/annotation-properties/{iri}": { answer: PropertyItem }
  /** With `iri` the details of one individual, with `classIri` those of one class. */
  "GET /api/ontology/individuals/{pid}": {
    query: { iri?: string; classIri?: string; limit?: number; scope?: Scope }
    answer: { data: readonly IndividualItem[] } | IndividualDetails | NotReady
  }
  "GET /api/ontology/individual-details/{pid}": {
    query: { individualIri: string }
    answer: IndividualDetails
  }
  "GET /api/ontology/{pid}/individuals/{iri}": { answer: IndividualDetails }
  "GET /api/ontology/datatypes/{pid}": {
    query: { scope?: Scope }
    answer: { data: readonly (EntityName & Pick<Annotations, "annotations">)[] } | NotReady
  }
  "GET /api/ontology/properties/usage/{pid}": { query: { propertyIri: string }; answer: Usages }
  "GET /api/ontology/individuals/usage/{pid}": { query: { individualIri: string }; answer: Usages }
  "GET /api/ontology/datatypes/usage/{pid}": { query: { datatypeIri: string }; answer: Usages }
  "GET /api/ontology/annotation-properties/{pid}/usage": { query: { propertyIri: string }; answer: Usages }

  "GET /api/ontology/datatypes/definitions/{pid}": {
    query: { datatypeIri: string }
    answer: Done & { data: readonly DatatypeDefinition[] }
  }
  "POST /api/ontology/datatypes/definitions/{pid}": {
    body: Pick<DatatypeDefinition, "datatypeIri" | "expression" | "definitionType">
    answer: Edited & { data: DatatypeDefinition }
  }
  "DELETE /api/ontology/datatypes/definitions/{pid}/{id}": { answer: Edited }

  /** An axiom is named by the row that shows it. */
  "GET /api/ontology/{pid}/axiom-annotations": {
    query: AxiomPlace
    answer: { annotations: readonly AxiomAnnotation[] }
  }
  "POST /api/ontology/{pid}/axiom-annotations": { body: AxiomAnnotationEdit; answer: Edited }
  "DELETE /api/ontology/{pid}/axiom-annotations": { query: AxiomAnnotationEdit; answer: Edited }
}

interface Usages {
  readonly data: readonly UsageEntry[]
}

/** An annotation on an axiom, not on an entity. */
export type AxiomAnnotation = AnnotationLiteral

/** Names an axiom by the row that shows it. */
export interface AxiomPlace {
  /** The entity whose editor shows the axiom. */
  readonly entityIri: string
  readonly relatedIri: string
  /** The title of the section in which the row stands. */
  readonly sectionName?: string | undefined
}

export interface AxiomAnnotationEdit extends AxiomPlace {
  readonly annotationProperty: string
  readonly value: string
  /** Tell apart what reads the same. */
  readonly language?: string | undefined
  readonly datatype?: string | undefined
}
