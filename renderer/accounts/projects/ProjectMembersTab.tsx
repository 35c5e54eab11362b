/*
 * Lists a project's members and lets those who manage the project share it with more people. The
 * sharing object passed in holds the form's visibility, the selection and the progress of the
 * request, while the share selector edits that selection and the button submits it. Each member
 * row receives the modal's props unchanged, so its callbacks lead straight to the modal's parent.
 */
import { UserPlus } from "lucide-react"
import { useAuth } from "../../core/AuthContext.tsx"
import { Button } from "../../ui/Button.tsx"
import { ProjectMemberRow } from "./ProjectMemberRow.tsx"
import type { ProjectSettingsModalProps } from "./ProjectSettingsModal.tsx"
import { ProjectShareSelector } from "./ProjectShareSelector.tsx"
import { shareSelectionFromVisibility } from "./projectSharing.ts"

export function ProjectMembersTab(props: ProjectSettingsModalProps) {
  const { project, sharing, workspaceId, canManage } = props
  const { user } = useAuth()
  // A project record may come without a member list, which is shown like an empty one.
  const members = project.members ?? []
  const { shareWith, members: chosen } = sharing.addMemberSelection

  const openForm = () => {
    // The owner does not count as another member. With only the owner in the list this is false;
    // with the owner and one more it is true, and the starting choice becomes "specific" even if
    // the project's visibility is neither "SPECIFIC" nor "WORKSPACE".
    const hasOtherMembers = members.some(member => member.userId !== project.ownerId)
    sharing.setAddMemberSelection(shareSelectionFromVisibility(project.visibility, hasOtherMembers))
  }

  // People already on the project are excluded from the selector by email. Sharing stays disabled
  // while a request runs, and also for "specific" with nobody chosen; "none" and "all" carry an
  // empty member array by design, so emptiness blocks only "specific".
  return (
    <div className="flex flex-col gap-3">
      <div className="flex items-start justify-between gap-4">
        <p className="text-muted">
          {canManage
            ? "Manage who has access to this project and their project-level role (separate from workspace role)."
            : "View who has access to this project and their project role."}
        </p>
        {canManage &&
          (sharing.showAddMemberForm ? (
            <Button onClick={sharing.closeAddMemberForm}>Cancel</Button>
          ) : (
            <Button icon={<UserPlus size={14} />} onClick={openForm}>
              Share with Members
            </Button>
          ))}
      </div>
      {canManage && sharing.showAddMemberForm && (
        <section className="flex flex-col gap-2.5 rounded border border-line bg-sunken p-3">
          <h3 className="text-sm font-medium text-muted">Share with</h3>
          <ProjectShareSelector
            workspaceId={workspaceId}
            currentUser={user}
            excludeEmails={members.map(member => member.email)}
            autoIncludePrivileged
            selection={sharing.addMemberSelection}
            onSelectionChange={sharing.setAddMemberSelection}
            refreshKey={sharing.addMemberSelectorKey}
            noMembersHint="All active workspace members are already on this project."
          />
          <Button
            look="primary"
            className="self-end"
            busy={sharing.addingMembers}
            disabled={sharing.addingMembers || (shareWith === "specific" && chosen.length === 0)}
            onClick={() => void sharing.handleAddSelectedMembers()}
          >
            {sharing.addingMembers ? "Sharing..." : "Share Access"}
          </Button>
        </section>
      )}
      {members.length === 0 ? (
        <p className="py-8 text-center text-muted">No members in this project yet</p>
      ) : (
        <ul className="flex flex-col divide-y divide-line">
          {members.map(member => (
            <ProjectMemberRow key={member.userId} member={member} {...props} />
          ))}
        </ul>
      )}
    </div>
  )
}
