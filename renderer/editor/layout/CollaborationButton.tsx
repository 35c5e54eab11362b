import { Check, Users } from "lucide-react"
import { useCollaboration } from "../../collaboration/CollaborationContext.tsx"
import { readStoredDeploymentType } from "../../core/sessionCleanup.ts"
import { Badge } from "../../ui/Badge.tsx"
import { Button } from "../../ui/Button.tsx"
import { classNames } from "../../ui/classNames.ts"
import { Tooltip } from "../../ui/Tooltip.tsx"
import { isShared as isProjectShared } from "../model/access.ts"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"

/** Opens the panel that shows who else is there. Only the cloud service has others. */
export function CollaborationButton() {
  const store = useEditorScreenStore()
  const { projectId, isOpen, isShared } = useEditorScreen(model => ({
    projectId: model.currentProjectId,
    isOpen: model.collaborationPanelOpen,
    isShared: isProjectShared(model),
  }))
  const { activeUsers } = useCollaboration().state
  if (readStoredDeploymentType() !== "cloud" || !projectId) return null

  const count = [...activeUsers.values()].filter(user => user.projectId === projectId).length
  const state = count > 1 ? `${count} users` : isShared ? "Shared file" : "Enable sharing to collaborate"
  return (
    <Tooltip text={`Toggle Collaboration Panel (${state})`}>
      <Button
        look="quiet"
        size="small"
        aria-pressed={isOpen}
        icon={<Users size={13} />}
        className={classNames(isOpen && "bg-accent-tint", isShared && "text-success")}
        onClick={() => store.setState({ collaborationPanelOpen: !isOpen })}
      >
        <span className="max-[90rem]:sr-only">Collaboration</span>
        {count > 1 ? <Badge>{count}</Badge> : isShared && <Check size={13} aria-hidden />}
      </Button>
    </Tooltip>
  )
}
