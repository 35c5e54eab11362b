import type { ReactNode } from "react"
import type { OntologyCopy } from "../core/ontologyCopy.ts"
import type { DatatypeItem } from "../ontology/datatypeItem.ts"
import type { EntityKind } from "../ontology/entityItem.ts"
import type { IndividualItem } from "../ontology/individualItem.ts"
import type { PropertyItem } from "../ontology/propertyItem.ts"
import type { ClassSource } from "./ClassTreePicker.tsx"
import type { CreateInTree } from "./NewEntityBar.tsx"
import type { SearchedOntology } from "./useTreeSearch.ts"

/** The object and data properties to pick from, as lists and as trees. */
export interface PropertySource extends SearchedOntology {
  readonly objectProperties: readonly PropertyItem[]
  readonly dataProperties: readonly PropertyItem[]
  readonly objectPropertyHierarchy?: readonly PropertyItem[] | undefined
  readonly dataPropertyHierarchy?: readonly PropertyItem[] | undefined
  readonly onAddObjectProperty?: CreateInTree | undefined
  readonly onAddDataProperty?: CreateInTree | undefined
  readonly onDeleteProperty?: (() => void) | undefined
}

/** Everything that the open ontology has to pick from. */
export interface PickerSources {
  readonly copy: OntologyCopy | undefined
  readonly classes: ClassSource
  readonly properties: PropertySource & {
    readonly objectPropertyHierarchy: readonly PropertyItem[]
    readonly dataPropertyHierarchy: readonly PropertyItem[]
  }
  readonly annotationProperties: readonly PropertyItem[]
  readonly datatypes: readonly DatatypeItem[]
  readonly individuals: readonly IndividualItem[]
  /** The IRI and the label of a new entity that the user calls so; in the ontology's namespace unless told. */
  readonly nameEntity: (
    kind: EntityKind,
    name: string,
    base?: string,
  ) => Promise<{ readonly iri: string; readonly label: string }>
  readonly refreshProperties: () => Promise<void>
}

/**
 * Opens a picker over the screen. `draw` gives the dialog; it is asked again whenever the sources change, and the
 * dialog is gone once it calls `onClose`.
 */
export type OpenPicker = (draw: (sources: PickerSources, onClose: () => void) => ReactNode) => void
