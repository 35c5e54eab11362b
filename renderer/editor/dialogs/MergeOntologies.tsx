import { screenOnDemand } from "../../ui/screenOnDemand.tsx"
import { useEditorScreen } from "../model/EditorScreenContext.ts"
import type { ScreenDialog } from "./ScreenDialog.ts"

const MergeWizard = screenOnDemand(
  async () => (await import("../../collaboration/merging/MergeWizard.tsx")).MergeWizard,
)

export const mergeOntologies: ScreenDialog = {
  Dialog({ onClose }) {
    const { projectId, title, initialProjectId, files, onMergeComplete } = useEditorScreen(model => ({
      projectId: model.currentProjectId ?? "",
      title:
        model.activeFileName ||
        model.myFiles.find(({ id }) => id === model.currentProjectId)?.filename ||
        "Unknown",
      initialProjectId: model.parentProjectId ?? undefined,
      files: model.projectFiles,
      onMergeComplete: model.onMergeComplete,
    }))
    return (
      <MergeWizard
        isOpen
        projectId={projectId}
        projectTitle={title}
        initialProjectId={initialProjectId}
        availableFiles={files.length > 0 ? files : [{ id: projectId, filename: title }]}
        onMergeComplete={onMergeComplete}
        onClose={onClose}
      />
    )
  },
}
