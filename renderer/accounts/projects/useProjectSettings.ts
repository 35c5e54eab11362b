/*
 * Holds a copy of the project whose settings are open, next to separate drafts of its name and
 * description. Opening fills the drafts from the project; saving compares them with the copy and
 * sends name and description as two requests, each only if changed. Later changes to the project
 * list bring new members into the copy but leave the drafts alone. Answers that arrive late are
 * applied by project id, so they can't reopen closed settings or overwrite another project's.
 */
import { useCallback, useEffect, useState } from "react"
import { apiClient } from "../../core/apiClient.ts"
import { apiErrorText } from "../../core/apiErrorText.ts"
import type { ShowToast } from "../useDashboardNotices.ts"
import { fetchProject, type ProjectRecord, renameProject } from "./projects.ts"

export type ProjectSettingsTab = "general" | "members" | "danger"

/** What was refused, and why. */
interface SaveError {
  readonly field: "name" | "description"
  readonly reason: string
}

/** The project whose settings are open, and the edits of its name and description. */
export function useProjectSettings(
  projects: readonly ProjectRecord[],
  showToast: ShowToast,
  loadData: () => Promise<void>,
) {
  // Null means that the settings are closed. Otherwise it is also the baseline against which a
  // save looks for changes.
  const [projectSettingsModal, setProjectSettingsModal] = useState<ProjectRecord | null>(null)
  const [editingProjectName, setEditingProjectName] = useState("")
  const [editingProjectDescription, setEditingProjectDescription] = useState("")
  const [projectSettingsTab, setProjectSettingsTab] = useState<ProjectSettingsTab>("general")
  const [savingProject, setSavingProject] = useState(false)
  const [saveError, setSaveError] = useState<SaveError | null>(null)

  useEffect(() => {
    // The updater form reads the newest state, so the effect needn't depend on the open project. A
    // project that has vanished from the list stays open as it was.
    setProjectSettingsModal(open => {
      const listed = projects.find(({ projectId }) => projectId === open?.projectId)
      // Name and description stay those that the user began with: a save sends only what differs from them.
      return open && listed ? { ...open, members: listed.members } : open
    })
  }, [projects])

  const openProjectSettings = useCallback((project: ProjectRecord) => {
    setProjectSettingsModal(project)
    setEditingProjectName(project.name)
    setEditingProjectDescription(project.description ?? "")
    setProjectSettingsTab("general")
    setSaveError(null)
  }, [])

  const closeProjectSettings = useCallback(() => setProjectSettingsModal(null), [])

  /** Does nothing when the user has left the project's settings meanwhile. */
  const replaceOpenProject = (projectId: string, project: ProjectRecord | null) =>
    setProjectSettingsModal(open => (open?.projectId === projectId ? project : open))

  const refreshProjectSettings = async (projectId: string) => {
    // A failed fetch rejects to the caller, and the open copy then stays unchanged.
    replaceOpenProject(projectId, await fetchProject(projectId))
    void loadData()
  }

  const handleSaveProjectSettings = async () => {
    const project = projectSettingsModal
    if (!project || savingProject) return
    const { projectId } = project
    // Only the name is trimmed: " Wine " against a stored "Wine" counts as unchanged and sends no
    // rename.
    const name = editingProjectName.trim()
    setSavingProject(true)
    setSaveError(null)
    // Follows the request under way, so that the catch can tell which of the two was refused.
    let field: SaveError["field"] = "name"
    try {
      if (name !== project.name) {
        await renameProject(projectId, name)
        // The next save compares with what is stored by now, also when the description is refused.
        replaceOpenProject(projectId, { ...project, name })
      }
      field = "description"
      // A missing description equals an empty draft here, just as when the drafts were filled;
      // otherwise an untouched field would be sent.
      if (editingProjectDescription !== (project.description ?? "")) {
        await apiClient.request("PATCH /api/projects/{projectId}", {
          params: { projectId },
          body: { description: editingProjectDescription },
        })
      }
      showToast("Project settings saved successfully", "success")
      replaceOpenProject(projectId, null)
      void loadData()
    } catch (error) {
      console.error("Error saving project settings:", error)
      const reason = apiErrorText(error, "Failed to save project settings")
      // If the name was accepted and the description refused, this marks "description", the
      // settings stay open, and the next save sends the description alone.
      setSaveError({ field, reason })
      showToast(reason, "error")
      // The new name is stored all the same.
      if (field === "description" && name !== project.name) void loadData()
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
