/*
 * Keeps the state of the share form and turns a submitted selection into one add request per
 * person. The setter stores a selection together with the id of the open project, and reading
 * compares that id, so a form left over from another project counts as closed. A submit resolves
 * the selection to entries, sends them in sequence, reports the outcome in a toast, clears the
 * form and then reloads the project's settings.
 */
import { useState } from "react"
import { apiClient } from "../../core/apiClient.ts"
import { apiErrorText } from "../../core/apiErrorText.ts"
import { countOf } from "../../core/countOf.ts"
import type { ShowToast } from "../useDashboardNotices.ts"
import { addableWorkspaceMembers, type WorkspaceMemberRowData } from "../workspaces/workspaceMembers.ts"
import { defaultShareSelection, type ShareEntry, type ShareSelection } from "./projectSharing.ts"
import type { ProjectRecord } from "./projects.ts"

/** The open share form and the project that it belongs to. */
interface ShareForm {
  readonly projectId: string
  readonly selection: ShareSelection
}

/** Shares the project whose settings are open with more people. */
export function useAddProjectMembers({
  projectSettingsModal,
  refreshProjectSettings,
  teamMembers,
  showToast,
}: {
  readonly projectSettingsModal: ProjectRecord | null
  readonly refreshProjectSettings: (projectId: string) => Promise<void>
  readonly teamMembers: readonly WorkspaceMemberRowData[]
  readonly showToast: ShowToast
}) {
  const [form, setForm] = useState<ShareForm | null>(null)
  // Goes up after each finished run, even when some people were refused, so that whatever depends
  // on it can start afresh.
  const [addMemberSelectorKey, setAddMemberSelectorKey] = useState(0)
  const [addingMembers, setAddingMembers] = useState(false)
  // People picked for one project must not stand ready in the settings of another.
  const ownForm = form?.projectId === projectSettingsModal?.projectId ? form : null
  const addMemberSelection = ownForm?.selection ?? defaultShareSelection

  const setAddMemberSelection = (selection: ShareSelection) => {
    if (projectSettingsModal) setForm({ projectId: projectSettingsModal.projectId, selection })
  }

  const handleAddSelectedMembers = async () => {
    const project = projectSettingsModal
    if (!project || addingMembers) return
    const { shareWith, members } = addMemberSelection
    // Sharing with nobody just closes the form, without a request or a toast.
    if (shareWith === "none") return setForm(null)
    // Picked people keep the role chosen for them. Otherwise everyone who can still be added gets
    // VIEWER, worked out at the moment of the submit.
    const entries: readonly ShareEntry[] =
      shareWith === "specific"
        ? members
        : addableWorkspaceMembers(project, teamMembers).map(({ email }) => ({ email, role: "VIEWER" }))
    if (entries.length === 0) {
      showToast("Select at least one member to add, or choose a different sharing option.", "warning")
      return
    }
    setAddingMembers(true)
    try {
      // Refusals come back as a number and not as an exception, so a partly failed run still
      // clears the form.
      showToast(...sharingOutcome(entries.length, await addMembers(project.projectId, entries)))
      setForm(null)
      setAddMemberSelectorKey(key => key + 1)
      await refreshProjectSettings(project.projectId)
    } catch (error) {
      console.error("Error adding project member(s):", error)
      showToast(apiErrorText(error, "Failed to add members"), "error")
    } finally {
      setAddingMembers(false)
    }
  }

  return {
    showAddMemberForm: ownForm !== null,
    closeAddMemberForm: () => setForm(null),
    addMemberSelection,
    setAddMemberSelection,
    addMemberSelectorKey,
    addingMembers,
    handleAddSelectedMembers,
  }
}

/** Adds one after the other; gives how many were refused. */
async function addMembers(projectId: string, entries: readonly ShareEntry[]): Promise<number> {
  let failed = 0
  for (const entry of entries) {
    // The try stands inside the loop so that one refused person doesn't keep the later ones from
    // being added.
    try {
      await apiClient.request("POST /api/projects/{projectId}/members", {
        params: { projectId },
        body: entry,
      })
    } catch {
      failed += 1
    }
  }
  return failed
}

/**
 * With 5 entries and 2 refusals this gives "Shared access with 3 of 5 members. 2 failed." as a
 * warning.
 */
function sharingOutcome(all: number, failed: number): Parameters<ShowToast> {
  if (failed > 0)
    return [`Shared access with ${all - failed} of ${all} members. ${failed} failed.`, "warning"]
  return [`Access shared with ${countOf(all, "member")} successfully`, "success"]
}
