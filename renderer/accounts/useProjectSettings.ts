/*
 * Keeps a draft of a project's name and description beside the record it was opened from, and
 * sends just the fields that differ. Opening copies the record into the draft, saving compares the
 * two, and a finished save closes the settings and reloads the surrounding data through loadData.
 * Name and description go out as separate requests, name first, so a save can succeed by half.
 */
import { useCallback, useState } from "react"
import { apiClient } from "../core/apiClient.ts"
import { apiErrorText } from "../core/apiErrorText.ts"
import { fetchProject, type ProjectRecord, renameProject } from "./projects.ts"
import type { ShowToast } from "./useDashboardNotices.ts"

export type ProjectSettingsTab = "general" | "members" | "danger"

/** The project whose settings are open, and the edits of its name and description. */
export function useProjectSettings(showToast: ShowToast, loadData: () => Promise<void>) {
  const [projectSettingsModal, setProjectSettingsModal] = useState<ProjectRecord | null>(null)
  const [editingProjectName, setEditingProjectName] = useState("")
  const [editingProjectDescription, setEditingProjectDescription] = useState("")
  const [projectSettingsTab, setProjectSettingsTab] = useState<ProjectSettingsTab>("general")
  const [savingProject, setSavingProject] = useState(false)
  const [saveError, setSaveError] = useState<string | null>(null)

  const openProjectSettings = useCallback((project: ProjectRecord) => {
    setProjectSettingsModal(project)
    setEditingProjectName(project.name)
    // A missing description is edited as an empty string. The save makes the same substitution
    // before it compares, so an untouched draft sends no request.
    setEditingProjectDescription(project.description ?? "")
    setProjectSettingsTab("general")
    setSaveError(null)
  }, [])

  const closeProjectSettings = useCallback(() => setProjectSettingsModal(null), [])

  /** Shows what changed, unless the user has left the project's settings meanwhile. */
  const refreshProjectSettings = async (projectId: string) => {
    const project = await fetchProject(projectId)
    // The drafts are left alone, so text not yet saved survives a refresh of the record.
    setProjectSettingsModal(open => (open?.projectId === projectId ? project : open))
    void loadData()
  }

  const handleSaveProjectSettings = async () => {
    const project = projectSettingsModal
    if (!project || savingProject) return
    const name = editingProjectName.trim()
    setSavingProject(true)
    setSaveError(null)
    // Tells the catch block that the server already has the new name, so the surrounding data must
    // be reloaded although the save as a whole failed.
    let isRenamed = false
    try {
      // The trimmed name is compared, so a stored "Website" typed as "Website " sends nothing. The
      // description below is compared as typed, spaces included.
      if (name !== project.name) {
        await renameProject(project.projectId, name)
        isRenamed = true
        // The next save compares with what is stored by now, also when the description is refused.
        setProjectSettingsModal(open => open && { ...open, name })
      }
      if (editingProjectDescription !== (project.description ?? "")) {
        await apiClient.patch(`/api/projects/${project.projectId}`, {
          description: editingProjectDescription,
        })
      }
      showToast("Project settings saved successfully", "success")
      closeProjectSettings()
      void loadData()
    } catch (error) {
      console.error("Error saving project settings:", error)
      const reason = apiErrorText(error, "Failed to save project settings")
      setSaveError(reason)
      showToast(reason, "error")
      if (isRenamed) void loadData()
    } finally {
      setSavingProject(false)
    }
  }

  return {
    projectSettingsModal,
    editingProjectName,
    setEditingProjectName,
    editingProjectDescription,
    setEditingProjectDescription,
    projectSettingsTab,
    setProjectSettingsTab,
    savingProject,
    saveError,
    openProjectSettings,
    closeProjectSettings,
    refreshProjectSettings,
    handleSaveProjectSettings,
  }
}
