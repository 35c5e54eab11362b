import type { OntologyCopy } from "../core/ontologyCopy.ts"
import type { EntityItem, EntityKind, UpdateEntity } from "../ontology/entityItem.ts"
import type { PropertyItem } from "../ontology/propertyItem.ts"
import type { OpenPicker } from "../pickers/pickerSources.ts"
import type { AnnotationAction } from "./AnnotationList.tsx"

export type EditorTabId = "annotations" | "description" | "usage"

/** What the entity editors are given by the screen around them. */
export interface EntityEditorPanelProps {
  readonly selectedItem: EntityItem | null
  /** The kind of entity that the screen shows. */
  readonly entitiesTab: EntityKind
  /** The ontology as the user works on it: what is read and edited belongs there. */
  readonly copy: OntologyCopy
  readonly onUpdate: UpdateEntity
  readonly onAddAnnotation: () => void
  readonly onEditAnnotation: AnnotationAction
  readonly onDeleteAnnotation: AnnotationAction
  readonly objectProperties: readonly PropertyItem[]
  readonly dataProperties: readonly PropertyItem[]
  readonly openPicker: OpenPicker
  /** Reads the lists of object and data properties, when the opening did not bring them. */
  readonly onRefreshProperties: () => void
  /** "inferred" shows what a reasoner adds, too. */
  readonly viewMode?: "asserted" | "inferred"
  readonly selectedReasoner?: string
  readonly isViewOnly?: boolean
  readonly onViewOnlyAction?: () => void
  /** The tab that was open last in an editor of this kind. */
  readonly chosenTab?: EditorTabId | undefined
  readonly onChooseTab?: (tab: EditorTabId) => void
}

/** What each of the editors gets: the panel's own, with an entity that is there. */
export interface EntityEditorProps extends Omit<EntityEditorPanelProps, "selectedItem" | "entitiesTab"> {
  /** What its tree or list knows of it. */
  readonly item: EntityItem
}
