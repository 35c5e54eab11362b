import { Boxes } from "lucide-react"
import { EmptyState } from "../../ui/EmptyState.tsx"
import { HierarchyPane } from "../layout/HierarchyPane.tsx"
import { useEditorScreen } from "../model/EditorScreenContext.ts"
import { ClassInstances } from "./ClassInstances.tsx"

/** The class tree beside the individuals of the selected class. */
export function IndividualsTab() {
  const { projectId, instancesClass } = useEditorScreen(model => ({
    projectId: model.currentProjectId,
    instancesClass: model.instancesClass,
  }))
  return (
    <>
      <HierarchyPane />
      {projectId && instancesClass ? (
        <ClassInstances
          key={`${projectId} ${instancesClass.id}`}
          projectId={projectId}
          classItem={instancesClass}
        />
      ) : (
        <EmptyState
          className="flex-1"
          icon={<Boxes size={28} />}
          title="Select a class to view its instances."
        />
      )}
    </>
  )
}
