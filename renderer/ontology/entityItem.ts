import type { OntologyCopy } from "../core/ontologyCopy.ts"
import type { ClassItem } from "./classItem.ts"
import type { DatatypeItem } from "./datatypeItem.ts"
import type { IndividualItem } from "./individualItem.ts"
import type { PropertyItem } from "./propertyItem.ts"

/** The kinds of entities, as the editor's tabs, trees and panels name them. */
export type EntityKind =
  "Classes" | "ObjectProperties" | "DataProperties" | "AnnotationProperties" | "Datatypes" | "Individuals"

/** Whatever can be selected in a tree or list of the editor. */
export type EntityItem = ClassItem | PropertyItem | IndividualItem | DatatypeItem

/** Which entity of which ontology, seen how. */
export interface EntitySubject<Kind extends EntityKind = EntityKind> {
  readonly copy: OntologyCopy
  readonly kind: Kind
  readonly iri: string
  readonly viewMode: "asserted" | "inferred"
  readonly selectedReasoner: string
}

/** What has changed of an entity: every field that it names; the others stay as they are. */
export type EntityChanges = Pick<EntityItem, "id"> &
  (Partial<ClassItem> | Partial<PropertyItem> | Partial<IndividualItem> | Partial<DatatypeItem>)

/**
 * Takes what has changed of an entity, loaded or edited, and merges it into the latest record of that IRI.
 * `previousId` is its former IRI; `kind` says which tree or list it stands in, whatever the user looks at by then.
 */
export type UpdateEntity = (
  changes: EntityChanges,
  markChanged?: boolean,
  previousId?: string,
  kind?: EntityKind,
) => void
