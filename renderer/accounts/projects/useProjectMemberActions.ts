/*
 * Gives the two handlers that change who belongs to a project and in what role. Removal and a
 * transfer of ownership go through a confirmation dialog first, while other role changes are sent
 * at once. After the server accepts, a toast tells the result and the project's settings are read
 * again; failures end in an error toast.
 */
import type { ProjectRole } from "../../../protocol/roles.ts"
import { apiClient } from "../../core/apiClient.ts"
import { apiErrorText } from "../../core/apiErrorText.ts"
import type { ShowConfirm, ShowToast } from "../useDashboardNotices.ts"
import type { ProjectMember, ProjectRecord } from "./projects.ts"

/** Roles and removal of a project's members, in the settings of that project. */
export function useProjectMemberActions({
  showToast,
  showConfirm,
  refreshProjectSettings,
}: {
  readonly showToast: ShowToast
  readonly showConfirm: ShowConfirm
  readonly refreshProjectSettings: (projectId: string) => Promise<void>
}) {
  const handleRemoveProjectMember = (project: ProjectRecord, member: ProjectMember) =>
    showConfirm({
      title: "Remove Project Member",
      message: `Remove ${member.username} (${member.email}) from "${project.name}"? They will lose access to this project.`,
      type: "warning",
      confirmText: "Remove",
      // Runs only once the dialog is confirmed. The project and member are those passed when the
      // dialog was opened, even if other settings are open by now.
      onConfirm: async () => {
        try {
          await apiClient.request("DELETE /api/projects/{projectId}/members/{userId}", {
            params: { projectId: project.projectId, userId: member.userId },
          })
          showToast(`${member.username} has been removed from the project`, "success")
          // Nothing is changed locally: the shorter member list comes from the server.
          await refreshProjectSettings(project.projectId)
        } catch (error) {
          console.error("Error removing project member:", error)
          showToast(apiErrorText(error, "Failed to remove member"), "error")
        }
      },
    })

  // Shared by the direct path and the confirmed transfer. It catches its own errors, so a caller
  // may drop the promise.
  const changeRole = async (project: ProjectRecord, member: ProjectMember, role: ProjectRole) => {
    try {
      await apiClient.request("PATCH /api/projects/{projectId}/members/{userId}/role", {
        params: { projectId: project.projectId, userId: member.userId },
        body: { role },
      })
      showToast(
        role === "OWNER"
          ? `${member.username} is now the owner of "${project.name}"`
          : `${member.username}'s role updated to ${role}`,
        "success",
      )
      await refreshProjectSettings(project.projectId)
    } catch (error) {
      console.error("Error updating member role:", error)
      showToast(apiErrorText(error, "Failed to update member role"), "error")
    }
  }

  const handleUpdateProjectMemberRole = (
    project: ProjectRecord,
    member: ProjectMember,
    role: ProjectRole,
  ) => {
    // Making someone EDITOR, for example, is sent straight away, since it can be set back in the
    // same manner. OWNER falls through to the dialog, because the user gives up their own rights
    // with it.
    if (role !== "OWNER") return void changeRole(project, member, role)
    showConfirm({
      title: "Transfer Ownership",
      message: `Make ${member.username} (${member.email}) the owner of "${project.name}"? You will no longer be the owner and will not be able to delete this project or transfer its ownership.`,
      type: "warning",
      confirmText: "Transfer Ownership",
      onConfirm: () => changeRole(project, member, role),
    })
  }

  return { handleRemoveProjectMember, handleUpdateProjectMemberRole }
}
