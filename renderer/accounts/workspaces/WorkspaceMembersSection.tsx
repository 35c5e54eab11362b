/*
 * Lists the people of a workspace, pending invitations among them, and offers on each row what the
 * current user may do there. The section hands the same facts about the user to every row, and the
 * row combines them with its own status and roles to choose its buttons. Clicks go to the handlers
 * in actions. Nothing here changes the list itself, which comes in through teamMembers.
 */
import { LogOut, Trash2, UserPlus } from "lucide-react"
import { roleLabel } from "../../core/roles.ts"
import { Badge } from "../../ui/Badge.tsx"
import { Button } from "../../ui/Button.tsx"
import { classNames } from "../../ui/classNames.ts"
import { IconButton } from "../../ui/IconButton.tsx"
import { isOwnerRow, type useWorkspaceMemberActions } from "./useWorkspaceMemberActions.ts"
import { WorkspaceRoleBadge } from "./WorkspaceRoleBadge.tsx"
import type { WorkspaceMemberRowData } from "./workspaceMembers.ts"

/**
 * What a row needs beyond its own data. The section collects these as a rest object and spreads it
 * into each row, so a field added here reaches the rows without further wiring.
 */
interface RowFacts {
  /**
   * While undefined it matches no row's address, so no row shows the You badge or the Leave
   * button.
   */
  readonly currentUserEmail: string | undefined
  /**
   * Decides whether ownership can be handed over from a row.
   */
  readonly isWorkspaceOwner: boolean
  /**
   * Governs inviting, removing others and cancelling invitations alike.
   */
  readonly canInviteMembers: boolean
  /**
   * Derived from the hook, so the type follows whatever the hook returns.
   */
  readonly actions: ReturnType<typeof useWorkspaceMemberActions>
}

interface WorkspaceMembersSectionProps extends RowFacts {
  readonly teamMembers: readonly WorkspaceMemberRowData[]
  readonly onInvite: () => void
}

/** Who works in the workspace, and who is invited. */
export function WorkspaceMembersSection({ teamMembers, onInvite, ...facts }: WorkspaceMembersSectionProps) {
  return (
    <section
      aria-labelledby="workspace-members"
      className="flex max-h-[38%] shrink-0 flex-col border-t border-line bg-surface"
    >
      <header className="flex shrink-0 items-center gap-3 px-5 py-2">
        <h2 id="workspace-members" className="font-semibold">
          Workspace Members ({teamMembers.length})
        </h2>
        <InviteMemberButton canInviteMembers={facts.canInviteMembers} onInvite={onInvite} />
      </header>
      {teamMembers.length === 0 ? (
        <p className="px-5 pb-3 text-muted">No workspace members yet</p>
      ) : (
        <ul className="min-h-0 max-w-3xl overflow-y-auto px-5 pb-2">
          {teamMembers.map(row => (
            <WorkspaceMemberRow key={row.id} row={row} {...facts} />
          ))}
        </ul>
      )}
    </section>
  )
}

/**
 * The explanation sits on a span around the button, so that showing it does not depend on a
 * disabled button reacting to the pointer.
 */
function InviteMemberButton({
  canInviteMembers,
  onInvite,
}: {
  readonly canInviteMembers: boolean
  readonly onInvite: () => void
}) {
  return (
    <span
      title={
        canInviteMembers
          ? "Invite a new workspace member"
          : "Only workspace owners and admins can invite members"
      }
    >
      <Button icon={<UserPlus size={14} />} disabled={!canInviteMembers} onClick={onInvite}>
        Invite Member
      </Button>
    </span>
  )
}

/**
 * An active owner's row gets no buttons, a pending row at most the one that cancels it. The user's
 * own active row offers Leave, which calls the same handler as removing someone else. For example,
 * an admin who is not the owner sees Remove but not Make Owner on another active member.
 */
function WorkspaceMemberRow({
  row,
  currentUserEmail,
  isWorkspaceOwner,
  canInviteMembers,
  actions,
}: RowFacts & { readonly row: WorkspaceMemberRowData }) {
  // An empty username makes the address stand in for it: as the source of the avatar letter, as
  // the main line and in the label of the remove button.
  const { username = "", email, roles } = row
  const isOwn = email === currentUserEmail
  // Relies on the status being in upper case, as nothing converts it here.
  const isPending = row.status === "PENDING"
  // Shared condition of Make Owner and Remove. Each adds its own permission: the first needs the
  // workspace owner, the second the right to invite.
  const isOtherActive = !isOwn && !isPending && !isOwnerRow(row)
  return (
    <li className="flex min-h-10 flex-wrap items-center gap-x-3 gap-y-1 border-t border-line py-1 first:border-t-0">
      <span
        aria-hidden
        className={classNames(
          "flex size-7 shrink-0 items-center justify-center rounded-full font-medium",
          isPending ? "bg-warning/12 text-warning" : "bg-accent-tint text-accent",
        )}
      >
        {(username || email).charAt(0).toUpperCase()}
      </span>
      <div className="min-w-0 flex-1 basis-32">
        {username && <div className="truncate font-medium">{username}</div>}
        <div className={classNames("truncate", username ? "text-sm text-faint" : "font-medium")}>{email}</div>
      </div>
      <div className="ml-auto flex shrink-0 items-center gap-2">
        {isPending && <Badge tone="warning">Pending</Badge>}
        {roles.map(role => (
          <WorkspaceRoleBadge key={role} role={role} text={roleLabel(role).toUpperCase()} />
        ))}
        {isOwn && <Badge>You</Badge>}
        {isOtherActive && isWorkspaceOwner && (
          <Button
            size="small"
            title="Transfer workspace ownership to this member"
            onClick={() => actions.handleTransferWorkspaceOwnership(row)}
          >
            Make Owner
          </Button>
        )}
        {isOtherActive && canInviteMembers && (
          <IconButton
            danger
            label={`Remove ${username || email}`}
            tooltip="Remove member"
            icon={<Trash2 size={15} />}
            onClick={() => actions.handleRemoveMember(row)}
          />
        )}
        {isOwn && !isOwnerRow(row) && !isPending && (
          <Button
            size="small"
            title="Leave this workspace"
            icon={<LogOut size={13} />}
            onClick={() => actions.handleRemoveMember(row)}
          >
            Leave
          </Button>
        )}
        {isPending && canInviteMembers && (
          <IconButton
            danger
            label={`Cancel the invitation for ${email}`}
            tooltip="Cancel invitation"
            icon={<Trash2 size={15} />}
            onClick={() => actions.handleCancelInvitation(row)}
          />
        )}
      </div>
    </li>
  )
}
