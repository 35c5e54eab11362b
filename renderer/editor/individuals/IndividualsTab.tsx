/*
 * Joins the class tree with the instance list, or a hint while no project or class is chosen.
 */
import { Boxes } from "lucide-react"
import { EmptyState } from "../../ui/EmptyState.tsx"
import { HierarchyPane } from "../layout/HierarchyPane.tsx"
import { useEditorScreen } from "../model/EditorScreenContext.ts"
import { ClassInstances } from "./ClassInstances.tsx"

/** The class tree beside the individuals of the selected class. */
export function IndividualsTab() {
  const { copy, instancesClass } = useEditorScreen(model => ({
    copy: model.copy,
    instancesClass: model.instancesClass,
  }))
  // The key combines project, draft state and class id, so a change in one of them mounts
  // ClassInstances anew instead of carrying over the previous class's answer.
  return (
    <>
      <HierarchyPane />
      {copy.projectId && instancesClass ? (
        <ClassInstances
          key={[copy.projectId, copy.isDraft, instancesClass.id].join(" ")}
          copy={copy}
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
