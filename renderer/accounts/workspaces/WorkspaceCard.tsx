/*
 * Draws a workspace as a list item whose name button is stretched over the card by an absolutely
 * placed pseudo-element, so that a click on the card reaches onSelect. The user's own membership
 * decides the look: a pending one turns the card into an invitation, any other shows the role
 * badge. The delete button appears for an owner who is not pending, and is positioned itself so
 * that it lies above the stretched button.
 */
import { Building2, Mail, Trash2 } from "lucide-react"
import type { WorkspaceMember, WorkspaceRecord } from "../../../protocol/routes/workspaces.ts"
import { countOf } from "../../core/countOf.ts"
import { Badge } from "../../ui/Badge.tsx"
import { classNames } from "../../ui/classNames.ts"
import { IconButton } from "../../ui/IconButton.tsx"
import { WorkspaceRoleBadge } from "./WorkspaceRoleBadge.tsx"

interface WorkspaceCardProps {
  readonly workspace: WorkspaceRecord
  /** The user's own entry among the members. */
  readonly own: WorkspaceMember | undefined
  /**
   * Also runs for a pending invitation: the card neither accepts nor declines by itself.
   */
  readonly onSelect: () => void
  /**
   * Called straight from the button; asking for confirmation is left to the parent.
   */
  readonly onDelete: () => void
}

/** One workspace. The whole card enters it; only its name is the button, so that it reads as one. */
export function WorkspaceCard({ workspace, own, onSelect, onDelete }: WorkspaceCardProps) {
  const { name, description, memberCount } = workspace
  // Case does not matter here. Without an own entry or a status this is false, and the card looks
  // like an ordinary workspace; with no role known, the badge renders nothing.
  const isPending = own?.status?.toUpperCase() === "PENDING"
  // Needs its capital letter, because JSX reads a lower-case tag as an HTML element.
  const Icon = isPending ? Mail : Building2
  return (
    <li
      className={classNames(
        "relative flex items-start gap-3 rounded-lg border bg-surface p-3",
        "has-[[data-open]:active]:bg-hover has-[[data-open]:focus-visible]:outline-2 has-[[data-open]:focus-visible]:outline-accent",
        isPending ? "border-warning" : "border-line hover:border-line-strong",
      )}
    >
      <span
        className={classNames(
          "flex size-8 shrink-0 items-center justify-center rounded",
          isPending ? "bg-warning/12 text-warning" : "bg-accent-tint text-accent",
        )}
      >
        <Icon size={17} aria-hidden />
      </span>
      <div className="flex min-w-0 flex-1 flex-col gap-0.5">
        <div className="flex min-w-0 items-center gap-2">
          <button
            type="button"
            data-open
            title={name}
            onClick={onSelect}
            className="min-w-0 truncate text-left font-semibold outline-none after:absolute after:inset-0 after:rounded-lg"
          >
            {name}
          </button>
          {isPending ? (
            <Badge tone="warning">Invitation Pending</Badge>
          ) : (
            <WorkspaceRoleBadge role={own?.role} />
          )}
        </div>
        {description && (
          <p className="line-clamp-2 wrap-break-word text-muted" title={description}>
            {description}
          </p>
        )}
        <p className="text-sm text-faint">{countOf(memberCount, "member")}</p>
        {isPending && <p className="text-sm text-warning">Click to accept or decline this invitation</p>}
      </div>
      {own?.role.toUpperCase() === "OWNER" && !isPending && (
        <IconButton
          danger
          className="relative"
          label={`Delete ${name}`}
          tooltip="Delete workspace"
          icon={<Trash2 size={15} />}
          onClick={onDelete}
        />
      )}
    </li>
  )
}
