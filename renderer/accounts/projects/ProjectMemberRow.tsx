/*
 * Draws one member of a project with name, email, role and, for those who manage the project,
 * controls to change the role or remove the member. The row changes nothing itself: it passes the
 * project, the member and any chosen role to the parent's callbacks, and shows a new role once the
 * parent supplies an updated member.
 */
import { UserMinus } from "lucide-react"
import { displayProjectRole, normalizeProjectRole, roleLabel, shareRoles } from "../../core/roles.ts"
import { IconButton } from "../../ui/IconButton.tsx"
import { Select } from "../../ui/Select.tsx"
import type { ProjectSettingsModalProps } from "./ProjectSettingsModal.tsx"
import { canRemoveProjectMember, isWorkspaceLinkedEditor, type ProjectMember } from "./projects.ts"

interface ProjectMemberRowProps
  extends Pick<
    ProjectSettingsModalProps,
    "project" | "canManage" | "isWorkspaceOwner" | "isProjectOwner" | "onRoleChange" | "onRemoveMember"
  > {
  readonly member: ProjectMember
}

export function ProjectMemberRow({
  member,
  project,
  canManage,
  isWorkspaceOwner,
  isProjectOwner,
  onRoleChange,
  onRemoveMember,
}: ProjectMemberRowProps) {
  const { username, email, role, workspaceEditorLink } = member
  // The owner's role cannot be changed on the owner's own row; ownership moves by choosing "Make
  // Owner" on another member's row.
  const isOwner = role === "OWNER"
  // Depends on who is looking as well as on the member, because the viewer's standing as workspace
  // owner is passed in.
  const isLocked = isWorkspaceLinkedEditor(member, isWorkspaceOwner)
  // The list of roles is copied before it is reversed: reverse works in place, and the same array
  // feeds the other role menus. The remove button sits in a span of fixed width that stays even
  // when the button is absent, so the role menus line up from row to row.
  return (
    <li className="flex items-center gap-3 py-2">
      <span
        aria-hidden
        className="flex size-7 shrink-0 items-center justify-center rounded-full bg-accent-tint font-semibold text-accent"
      >
        {username.charAt(0).toUpperCase()}
      </span>
      <div className="min-w-0 flex-1">
        <div className="truncate font-medium">{username}</div>
        <div className="truncate text-sm text-faint">{email}</div>
        {workspaceEditorLink && (
          <div className="text-sm text-muted">
            {workspaceEditorLink === "WORKSPACE_OWNER"
              ? "Workspace owner — always on shared projects"
              : "Workspace admin — removable only by workspace owner"}
          </div>
        )}
      </div>
      {canManage ? (
        <Select
          aria-label={`Role of ${username}`}
          className="w-32"
          value={displayProjectRole(role)}
          disabled={isOwner || isLocked}
          onChange={event => {
            // A select yields a plain string, so it is turned into a known role first, and a value
            // that gives none is dropped without calling the parent.
            const chosen = normalizeProjectRole(event.target.value)
            if (chosen) onRoleChange(project, member, chosen)
          }}
        >
          {isOwner && <option value="OWNER">Owner</option>}
          {!isOwner && !isLocked && isProjectOwner && <option value="OWNER">Make Owner</option>}
          {[...shareRoles].reverse().map(({ role, label }) => (
            <option key={role} value={role}>
              {label}
            </option>
          ))}
        </Select>
      ) : (
        <span className="text-muted">{roleLabel(role)}</span>
      )}
      {canManage && (
        <span className="w-7 shrink-0">
          {canRemoveProjectMember(member, isWorkspaceOwner) && (
            <IconButton
              label={`Remove ${username}`}
              tooltip="Remove member"
              danger
              icon={<UserMinus size={15} />}
              onClick={() => onRemoveMember(project, member)}
            />
          )}
        </span>
      )}
    </li>
  )
}
