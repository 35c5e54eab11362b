/*
 * Toggles the collaboration panel and sums up its state in icon, colour, tooltip and badge. Panel
 * and sharing flags come from the editor store, users and connection from the collaboration
 * context.
 */
import { Check, Users, WifiOff } from "lucide-react"
import { useCollaboration } from "../../collaboration/CollaborationContext.tsx"
import { Badge } from "../../ui/Badge.tsx"
import { Button } from "../../ui/Button.tsx"
import { classNames } from "../../ui/classNames.ts"
import { Tooltip } from "../../ui/Tooltip.tsx"
import { isCloudDeployment, isShared as isProjectShared } from "../model/access.ts"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"

/** Opens the panel that shows who else is there. Only the cloud service has others. */
export function CollaborationButton() {
  const store = useEditorScreenStore()
  const { projectId, isOpen, isShared } = useEditorScreen(model => ({
    projectId: model.currentProjectId,
    isOpen: model.collaborationPanelOpen,
    isShared: isProjectShared(model),
  }))
  const { activeUsers, isOffline } = useCollaboration().state
  if (!isCloudDeployment() || !projectId) return null

  // Active users may be in other projects, so only those in this one count: of three with two
  // here, the tooltip says "2 users" and the badge 2.
  const count = [...activeUsers.values()].filter(user => user.projectId === projectId).length
  // The order matters: a lost connection outranks the count, which may then be out of date, and a
  // count above 1 outranks the sharing state. A single user gets no number.
  const state = isOffline
    ? "No live connection: what others do shows later"
    : count > 1
      ? `${count} users`
      : isShared
        ? "Shared file"
        : "Enable sharing to collaborate"
  return (
    <Tooltip text={`Toggle Collaboration Panel (${state})`}>
      <Button
        look="quiet"
        size="small"
        aria-pressed={isOpen}
        icon={isOffline ? <WifiOff size={13} /> : <Users size={13} />}
        className={classNames(
          isOpen && "bg-accent-tint",
          isOffline ? "text-warning" : isShared && "text-success",
        )}
        onClick={() => store.setState({ collaborationPanelOpen: !isOpen })}
      >
        <span className="max-[115rem]:sr-only">{isOffline ? "Offline" : "Collaboration"}</span>
        {isOffline ? null : count > 1 ? <Badge>{count}</Badge> : isShared && <Check size={13} aria-hidden />}
      </Button>
    </Tooltip>
  )
}
