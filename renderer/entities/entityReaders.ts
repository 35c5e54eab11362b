import { ApiError, apiClient } from "../core/apiClient.ts"
import { readField } from "../core/readField.ts"
import { isBuiltin } from "../ontology/builtinEntities.ts"
import type { ClassDetails, ClassItem } from "../ontology/classItem.ts"
import type { DatatypeItem } from "../ontology/datatypeItem.ts"
import type { EntityKind, EntitySubject } from "../ontology/entityItem.ts"
import type { EntityRecord } from "../ontology/entityRecord.ts"
import type { IndividualItem } from "../ontology/individualItem.ts"
import type { PropertyItem } from "../ontology/propertyItem.ts"
import { loadClassDetails } from "./classes/classRequests.ts"
import { type ReadingRequest, readWhenReady } from "./readWhenReady.ts"

/** What an editor shows of an entity of each kind. */
export interface EntityContent {
  readonly Classes: ClassItem & ClassDetails
  readonly ObjectProperties: PropertyItem
  readonly DataProperties: PropertyItem
  readonly AnnotationProperties: PropertyItem
  readonly Individuals: IndividualItem
  readonly Datatypes: DatatypeItem
}

/** An entity as far as it is known: from its tree or list, then all that was read. */
export type ShownEntity<Kind extends EntityKind> = EntityRecord & Partial<EntityContent[Kind]>

interface EntityReader<Content> {
  /** Everything that the server knows of the entity itself. */
  readonly read: (subject: EntitySubject, signal: AbortSignal) => Promise<Partial<Content>>
  /** The annotations alone, where they come much sooner; the rest then waits until somebody looks at it. */
  readonly readAnnotations?: (subject: EntitySubject, signal: AbortSignal) => Promise<Partial<Content>>
  /** What a failure is about. */
  readonly context: string
}

const propertyReader: EntityReader<PropertyItem> = {
  read: record((iri, { query, ...request }) =>
    apiClient.request("GET /api/ontology/properties/detail/{pid}", { ...request, query: { iri, ...query } }),
  ),
  context: "Could not load the property",
}

export const entityReaders: { readonly [Kind in EntityKind]: EntityReader<EntityContent[Kind]> } = {
  Classes: {
    read: loadClassDetails,
    readAnnotations: record((classIri, { query, ...request }) =>
      apiClient.request("GET /api/ontology/classes/annotations/{pid}", {
        ...request,
        query: { classIri, ...query },
      }),
    ),
    context: "Could not load class axioms",
  },
  ObjectProperties: propertyReader,
  DataProperties: propertyReader,
  AnnotationProperties: propertyReader,
  Individuals: {
    read: record((individualIri, { query, ...request }) =>
      apiClient.request("GET /api/ontology/individual-details/{pid}", {
        ...request,
        query: { individualIri, ...query },
      }),
    ),
    context: "Could not load the individual",
  },
  Datatypes: {
    read: record((classIri, { query, ...request }) =>
      apiClient.request("GET /api/ontology/classes/details/{pid}", {
        ...request,
        query: { classIri, ...query },
      }),
    ),
    context: "Could not load the datatype",
  },
}

/** The IRI that an entity has now, when a reading failed because it was renamed. */
export function renamedTo(error: unknown): string | undefined {
  const iri = error instanceof ApiError && error.status === 404 && readField(error.data, "renamedTo")
  return typeof iri === "string" ? iri : undefined
}

function record<Content extends object>(ask: (iri: string, request: ReadingRequest) => Promise<Content>) {
  return async ({ copy, iri }: EntitySubject, signal: AbortSignal): Promise<Partial<Content>> => {
    try {
      return await readWhenReady(request => ask(iri, request), copy, signal)
    } catch (error) {
      // What comes with the language is offered before the ontology says anything about it.
      if (error instanceof ApiError && error.status === 404 && isBuiltin(iri)) return {}
      throw error
    }
  }
}
