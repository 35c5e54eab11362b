import { Boxes } from "lucide-react"
import { EmptyState } from "../ui/EmptyState.tsx"
import { type AnnotationAction, AnnotationList } from "./AnnotationList.tsx"
import type { ClassItem } from "./classItem.ts"
import { EntityHeader } from "./EntityHeader.tsx"
import type { EntityChanges, EntityItem, EntityKind } from "./entityItem.ts"
import type { PropertyItem } from "./propertyItem.ts"

/** What the entity editors are given by the screen around them. */
export interface EntityEditorPanelProps {
  readonly selectedItem: EntityItem | null
  /** The kind of entity that the screen shows. */
  readonly entitiesTab: EntityKind
  readonly projectId: string | null
  /**
   * Takes what has changed of an entity, loaded or edited, and merges it into the latest record of that IRI.
   * `previousId` is its former IRI, `kind` says which tree or list it stands in.
   */
  readonly onUpdate: (
    changes: EntityChanges,
    markChanged?: boolean,
    previousId?: string,
    kind?: EntityKind,
  ) => void
  readonly onAddAnnotation: () => void
  readonly onEditAnnotation: AnnotationAction
  readonly onDeleteAnnotation: AnnotationAction
  readonly classHierarchy: readonly ClassItem[]
  readonly objectProperties: readonly PropertyItem[]
  readonly dataProperties: readonly PropertyItem[]
  /** Reads the lists of object and data properties, when the opening did not bring them. */
  readonly onRefreshProperties: () => void
  readonly onRefreshIndividuals: () => Promise<void>
  /** For edits that announce nothing. */
  readonly markAsUnsaved: () => void
  readonly viewMode?: "asserted" | "inferred"
  readonly selectedReasoner?: string
  readonly isViewOnly?: boolean
  readonly onViewOnlyAction?: () => void
}

/** The editor of the selected entity. */
export function EntityEditorPanel(props: EntityEditorPanelProps) {
  const { selectedItem, entitiesTab } = props
  if (!selectedItem) {
    return (
      <EmptyState className="flex-1" icon={<Boxes size={40} strokeWidth={1.25} />} title="Ontology Editor">
        Select an entity from the hierarchy panel on the left to view its details and make edits.
      </EmptyState>
    )
  }
  return (
    <section aria-label="Selected entity" className="flex min-h-0 min-w-0 flex-1 flex-col bg-surface">
      <EntityHeader kind={entitiesTab} label={selectedItem.label} iri={selectedItem.id} />
      <div className="min-h-0 flex-1 overflow-y-auto border-t border-line">
        <AnnotationList
          annotations={selectedItem.annotations}
          literals={selectedItem.annotationLiterals}
          onDelete={props.onDeleteAnnotation}
          onEdit={props.onEditAnnotation}
          isViewOnly={props.isViewOnly}
          onViewOnlyAction={props.onViewOnlyAction}
        />
      </div>
    </section>
  )
}
