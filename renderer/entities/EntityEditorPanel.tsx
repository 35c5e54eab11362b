import { Boxes } from "lucide-react"
import { EmptyState } from "../ui/EmptyState.tsx"
import { AnnotationList } from "./AnnotationList.tsx"
import { ClassEditor } from "./ClassEditor.tsx"
import { EntityHeader } from "./EntityHeader.tsx"
import type { EntityEditorPanelProps } from "./entityEditorProps.ts"

/** The editor of the selected entity. */
export function EntityEditorPanel(props: EntityEditorPanelProps) {
  const { selectedItem, entitiesTab, projectId: project } = props
  const projectId = project ?? ""
  if (!selectedItem) {
    return (
      <EmptyState className="flex-1" icon={<Boxes size={40} strokeWidth={1.25} />} title="Ontology Editor">
        Select an entity from the hierarchy panel on the left to view its details and make edits.
      </EmptyState>
    )
  }
  if (entitiesTab === "Classes") return <ClassEditor {...props} item={selectedItem} projectId={projectId} />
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
