/*
 * Wires the file dialog to the editor screen's store. Lists and settings reach it through a
 * selector, so they follow the store, while its actions go back through store functions. The files
 * of the parent project are fetched on drawing and again on request, and the search text lives in
 * the store, not in the dialog.
 */
import { useEffect } from "react"
import { OpenFileDialog } from "../../dialogs/OpenFileDialog.tsx"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import type { ScreenDialog } from "./ScreenDialog.ts"

/**
 * All three go null together, so that no leftover name stands beside a missing id.
 */
const noOpenFile = { currentProjectId: null, currentFileId: null, currentFileName: null }

export const openFile: ScreenDialog = {
  outlivesOntology: true,
  Dialog({ onClose }) {
    const store = useEditorScreenStore()
    const props = useEditorScreen(model => ({
      search: model.fileSearch,
      myFiles: model.myFiles,
      sharedFiles: model.sharedFiles,
      projectFiles: model.projectFiles,
      parentProjectId: model.parentProjectId,
      // A file that could not be opened can be chosen again.
      ...(model.loadFailure
        ? noOpenFile
        : {
            currentProjectId: model.currentProjectId,
            currentFileId: model.currentFileId,
            currentFileName: model.activeFileName,
          }),
      importMode: model.importMode,
      partitionStrategy: model.partitionStrategy,
      onSwitchFile: model.handleSwitchFile,
      onDeleteFile: model.user?.workspaceId ? undefined : model.requestDeleteProjectFile,
    }))
    const { parentProjectId } = props
    const { fetchProjectFiles, handleLoadProjectFile, openLocalFile } = store.getState()
    // Runs when the dialog appears and when the parent project changes. The void keeps the promise
    // from being returned to React, which would take it for a cleanup function.
    useEffect(() => void fetchProjectFiles(parentProjectId), [fetchProjectFiles, parentProjectId])
    return (
      <OpenFileDialog
        {...props}
        isOpen
        onSearchChange={fileSearch => store.setState({ fileSearch })}
        onLoadProjectFile={(fileId, fileName) => void handleLoadProjectFile(fileId, fileName)}
        onOpenLocalFile={() => void openLocalFile()}
        onRefresh={parentProjectId ? () => void fetchProjectFiles(parentProjectId) : undefined}
        onClose={onClose}
      />
    )
  },
}
