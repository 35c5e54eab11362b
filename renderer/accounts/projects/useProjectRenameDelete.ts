/*
 * Renames a project through an inline edit and deletes one after a confirmation. The edit lives in
 * four states: which project is being renamed, the text typed so far, the last error and whether a
 * save is running. Both actions reload the dashboard's data once the server has accepted them,
 * without waiting for that reload.
 */
import { useCallback, useState } from "react"
import { apiClient } from "../../core/apiClient.ts"
import { apiErrorText } from "../../core/apiErrorText.ts"
import { unlinkDesktopFiles } from "../../core/desktop/desktopFiles.ts"
import type { ShowConfirm, ShowToast } from "../useDashboardNotices.ts"
import { type ProjectRecord, renameProject } from "./projects.ts"

export function useProjectRenameDelete({
  showToast,
  showConfirm,
  loadData,
  closeProjectSettings,
}: {
  readonly showToast: ShowToast
  readonly showConfirm: ShowConfirm
  readonly loadData: () => Promise<void>
  readonly closeProjectSettings: () => void
}) {
  // Null while no rename is open. The name kept here is the one the edit began with; typing
  // changes only newName.
  const [renaming, setRenaming] = useState<{ readonly projectId: string; readonly name: string } | null>(null)
  const [newName, setNewName] = useState("")
  const [renameError, setRenameError] = useState<string | null>(null)
  const [isSavingName, setIsSavingName] = useState(false)

  const startRename = useCallback((projectId: string, name: string) => {
    setRenaming({ projectId, name })
    setNewName(name)
    // A message from an earlier attempt must not show up beside the next project.
    setRenameError(null)
  }, [])

  const cancelRename = useCallback(() => {
    setRenaming(null)
    setNewName("")
  }, [])

  const handleRenameProject = async () => {
    const name = newName.trim()
    // A name of nothing but spaces is empty after trimming and isn't sent. The last test keeps a
    // second submit from sending the rename twice.
    if (!renaming || !name || isSavingName) return
    setIsSavingName(true)
    setRenameError(null)
    try {
      await renameProject(renaming.projectId, name)
      // Closes the edit only after success. When the request fails, the project and the typed text
      // stay, so the user can try again.
      cancelRename()
      void loadData()
    } catch (error) {
      console.error("Error renaming project:", error)
      setRenameError(`Failed to rename project: ${apiErrorText(error, "Please try again.")}`)
    } finally {
      setIsSavingName(false)
    }
  }

  const handleDeleteProject = useCallback(
    ({ projectId, name }: ProjectRecord) =>
      showConfirm({
        title: "Delete Project",
        message: `Are you sure you want to delete "${name}"? This will permanently delete all files and data associated with this project. This action cannot be undone.`,
        type: "danger",
        confirmText: "Delete Project",
        onConfirm: async () => {
          try {
            await apiClient.request("DELETE /api/projects/{projectId}", { params: { projectId } })
            // Comes after the request, so a project that the server refuses to delete keeps its
            // link to the desktop files.
            unlinkDesktopFiles(projectId)
            showToast(`Project "${name}" has been deleted`, "success")
            closeProjectSettings()
            void loadData()
          } catch (error) {
            console.error("Error deleting project:", error)
            showToast(apiErrorText(error, "Failed to delete project"), "error")
          }
        },
      }),
    [showConfirm, showToast, closeProjectSettings, loadData],
  )

  return {
    renaming,
    newName,
    // Typing clears the error, which belonged to the name that was refused.
    setNewName: (name: string) => {
      setNewName(name)
      setRenameError(null)
    },
    renameError,
    isSavingName,
    startRename,
    cancelRename,
    handleRenameProject,
    handleDeleteProject,
  }
}
