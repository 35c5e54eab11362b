/*
 * Frames the view of one class: header, presence banner, tabs, and the panels for the chosen tab.
 * The selected tab and the rename dialog live here, above the keyed panels, so they outlast the
 * remounting of the panels when another class or view is chosen.
 */
import { Pencil } from "lucide-react"
import { useCallback, useState } from "react"
import { navigateToEntity } from "../editing/navigateToEntity.ts"
import { IconButton } from "../ui/IconButton.tsx"
import { Tabs } from "../ui/Tabs.tsx"
import { ClassPanels, type ClassTab } from "./ClassPanels.tsx"
import { type ClassItem, OWL_NOTHING, OWL_THING } from "./classItem.ts"
import { EntityHeader } from "./EntityHeader.tsx"
import { EntityPresenceBanner } from "./EntityPresenceBanner.tsx"
import type { EntityEditorProps } from "./entityEditorProps.ts"
import type { Navigate } from "./ManchesterDefinition.tsx"
import { UsageTab } from "./UsageTab.tsx"
import { useEntityRename } from "./useEntityRename.tsx"

/** Everything that the ontology says about a class. */
export function ClassEditor(props: EntityEditorProps<ClassItem>) {
  const { item, projectId, viewMode = "asserted", selectedReasoner = "HERMIT" } = props
  const [activeTab, setActiveTab] = useState<ClassTab>("description")
  const rename = useEntityRename({ ...props, kind: "Classes", entityType: "Class" })
  // Keeps its identity until the project changes, so children that depend on it are not disturbed
  // by each render.
  const onNavigate: Navigate = useCallback(
    (entityIRI, entityType) => navigateToEntity({ projectId, entityIRI, entityType }),
    [projectId],
  )
  // Counts the keys, whatever lies under each: two keys give " (2)" and an empty object " (0)",
  // while missing annotations add nothing to the tab's label.
  const annotationCount = item.annotations && ` (${Object.keys(item.annotations).length})`
  // The two built-in classes get no button for changing IRI and label.
  const isBuiltIn = item.id === OWL_THING || item.id === OWL_NOTHING
  const subject = { projectId, classIri: item.id, viewMode, selectedReasoner }

  // A new key discards the state of `ClassPanels` and starts it afresh. The reasoner counts only
  // in the inferred view; in the asserted one that part is a constant "false", so choosing another
  // reasoner there causes no new reading. `UsageTab` has no key and stays mounted, told by
  // `isShown` whether it is in sight.
  return (
    <section aria-label="Class editor" className="relative flex min-h-0 min-w-0 flex-1 flex-col bg-surface">
      <EntityHeader
        kind="Classes"
        label={item.label}
        iri={item.id}
        actions={
          !isBuiltIn && (
            <IconButton label="Edit IRI and Label" icon={<Pencil size={15} />} onClick={rename.open} />
          )
        }
      />
      <EntityPresenceBanner entityId={item.id} />
      <Tabs
        label="Class editor"
        tabs={[
          { id: "annotations", label: <>Annotations{annotationCount}</> },
          { id: "description", label: "Description" },
          { id: "usage", label: "Usage" },
        ]}
        selected={activeTab}
        onSelect={setActiveTab}
      />
      <ClassPanels
        {...props}
        key={[projectId, item.id, viewMode, viewMode === "inferred" && selectedReasoner, props.syncMode].join(
          " ",
        )}
        subject={subject}
        activeTab={activeTab}
        onNavigate={onNavigate}
      />
      <UsageTab
        classIri={item.id}
        projectId={projectId}
        label={item.label}
        isShown={activeTab === "usage"}
        onNavigate={onNavigate}
      />
      {rename.dialog}
    </section>
  )
}
