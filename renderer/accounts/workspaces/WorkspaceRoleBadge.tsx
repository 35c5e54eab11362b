import { classNames } from "../../ui/classNames.ts"
import { roleBadgeClass } from "./workspaceMembers.ts"

/** A role in the workspace, in its colour; `text` where it goes by another name. */
export function WorkspaceRoleBadge({
  role,
  text = role,
}: {
  readonly role: string | undefined
  readonly text?: string | undefined
}) {
  if (!role) return null
  return (
    <span
      className={classNames(
        "inline-flex h-[18px] shrink-0 items-center rounded-sm px-1.5 text-xs font-medium",
        roleBadgeClass(role),
      )}
    >
      {text}
    </span>
  )
}
