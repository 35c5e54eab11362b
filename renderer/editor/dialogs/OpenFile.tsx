import { useEffect } from "react"
import { OpenFileDialog } from "../../dialogs/OpenFileDialog.tsx"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"

export function OpenFile() {
  const store = useEditorScreenStore()
  const props = useEditorScreen(model => ({
    isOpen: model.openFileDialogOpen,
    myFiles: model.myFiles,
    sharedFiles: model.sharedFiles,
    projectFiles: model.projectFiles,
    parentProjectId: model.parentProjectId,
    currentProjectId: model.currentProjectId,
    currentFileId: model.currentFileId,
    currentFileName: model.activeFileName,
    importMode: model.importMode,
    partitionStrategy: model.partitionStrategy,
    onSwitchFile: model.handleSwitchFile,
    onDeleteFile: model.user?.workspaceId ? undefined : model.requestDeleteProjectFile,
  }))
  const { isOpen, parentProjectId } = props
  const refresh = () => void store.getState().fetchProjectFiles(parentProjectId)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each opening shows what is there by then
  useEffect(() => {
    if (isOpen && parentProjectId) refresh()
  }, [isOpen, parentProjectId])
  return (
    <OpenFileDialog
      {...props}
      onLoadProjectFile={(fileId, fileName) => void store.getState().handleLoadProjectFile(fileId, fileName)}
      onRefresh={parentProjectId ? refresh : undefined}
      onClose={() => store.setState({ openFileDialogOpen: false })}
    />
  )
}
