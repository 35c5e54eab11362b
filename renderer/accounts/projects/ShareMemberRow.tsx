/*
 * Draws one candidate in the share list, with a check box and a role menu. Nothing is stored here:
 * ticking and role changes go to the parent, which returns the new state as props. A privileged
 * member gets a fixed check box and the plain word "Editor" in place of the menu.
 */
import type { WorkspaceMember } from "../../../protocol/routes/workspaces.ts"
import { type ShareRole, shareRoles } from "../../core/roles.ts"
import { Badge } from "../../ui/Badge.tsx"
import { CheckBox } from "../../ui/CheckBox.tsx"
import { classNames } from "../../ui/classNames.ts"
import { Select } from "../../ui/Select.tsx"
import { isPrivilegedMember, privilegedRoleLabel } from "./projectSharing.ts"

interface ShareMemberRowProps {
  readonly member: WorkspaceMember
  /** The member has access in any case. */
  readonly privileged: boolean
  /**
   * Also enables the role menu, since someone not chosen has no entry whose role could change.
   */
  readonly isSelected: boolean
  readonly role: ShareRole
  readonly onToggle: () => void
  readonly onRoleChange: (role: ShareRole) => void
}

export function ShareMemberRow({
  member,
  privileged,
  isSelected,
  role,
  onToggle,
  onRoleChange,
}: ShareMemberRowProps) {
  // The badge follows the member's workspace role, not the privileged flag, so an admin is
  // labelled even where inclusion is not automatic.
  return (
    <li className={classNames("flex items-center gap-3 rounded px-2 py-1.5", privileged && "bg-notable/10")}>
      <CheckBox
        checked={isSelected}
        disabled={privileged}
        onChange={onToggle}
        className="min-w-0 flex-1 has-disabled:opacity-100"
        label={
          <span className="flex items-center gap-1.5">
            <span className="truncate">{member.username}</span>
            {isPrivilegedMember(member) && <Badge>{privilegedRoleLabel(member)}</Badge>}
          </span>
        }
        hint={<span className="block truncate">{member.email}</span>}
      />
      {privileged ? (
        <span className="w-28 shrink-0 px-2 text-sm text-muted">Editor</span>
      ) : (
        <Select
          aria-label={`Role of ${member.username}`}
          className="w-28 shrink-0"
          value={role}
          disabled={!isSelected}
          onChange={event => {
            // Looking the string up in the list yields a value typed as a share role; the inner
            // role hides the prop of the same name.
            const chosen = shareRoles.find(({ role }) => role === event.target.value)
            if (chosen) onRoleChange(chosen.role)
          }}
        >
          {shareRoles.map(({ role, label }) => (
            <option key={role} value={role}>
              {label}
            </option>
          ))}
        </Select>
      )}
    </li>
  )
}
