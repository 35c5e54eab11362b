import { Boxes } from "lucide-react"
import { EmptyState } from "../ui/EmptyState.tsx"
import { ClassEditor } from "./ClassEditor.tsx"
import { EntityOverview } from "./EntityOverview.tsx"
import type { EntityEditorPanelProps } from "./entityEditorProps.ts"

/** The editor of the selected entity. */
export function EntityEditorPanel(props: EntityEditorPanelProps) {
  const { selectedItem, entitiesTab, projectId } = props
  if (!selectedItem) {
    return (
      <EmptyState className="flex-1" icon={<Boxes size={40} strokeWidth={1.25} />} title="Ontology Editor">
        Select an entity from the hierarchy panel on the left to view its details and make edits.
      </EmptyState>
    )
  }
  const editor = { ...props, item: selectedItem, projectId: projectId ?? "" }
  return entitiesTab === "Classes" ? (
    <ClassEditor {...editor} />
  ) : (
    <EntityOverview {...editor} kind={entitiesTab} />
  )
}
