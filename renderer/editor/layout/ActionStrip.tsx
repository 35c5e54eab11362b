import { ArrowLeft, Eye, FileText, LogOut, Palette } from "lucide-react"
import { useAuth } from "../../core/AuthContext.tsx"
import { isDesktopApp } from "../../core/hostEnvironment.ts"
import { Badge } from "../../ui/Badge.tsx"
import { Button } from "../../ui/Button.tsx"
import { IconButton } from "../../ui/IconButton.tsx"
import { Tooltip } from "../../ui/Tooltip.tsx"
import { isProjectViewer } from "../model/access.ts"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"

/** What concerns the screen as a whole, at the right of the tabs. */
export function ActionStrip() {
  const store = useEditorScreenStore()
  const { user, logout } = useAuth()
  const { activeFileName, projectName, canGoBack, isViewer } = useEditorScreen(model => ({
    activeFileName: model.activeFileName,
    projectName: model.projectName,
    canGoBack: model.onBackToProjects !== undefined,
    isViewer: isProjectViewer(model),
  }))
  return (
    <div className="ml-auto flex min-w-0 shrink-0 items-center gap-1.5 pr-2">
      <span className="hidden text-muted lg:inline">Welcome, {user?.username || "Guest"}</span>
      {activeFileName && (
        <Badge title={activeFileName}>
          <FileText size={11} aria-hidden />
          <span className="max-w-48 truncate">{activeFileName}</span>
        </Badge>
      )}
      {isViewer && (
        <Badge
          tone="info"
          title="You are viewing the published version of this ontology. Contact the project owner for edit access."
        >
          <Eye size={11} aria-hidden />
          Public View
        </Badge>
      )}
      <IconButton
        label="Theme Settings"
        icon={<Palette size={15} />}
        onClick={() => store.setState({ themeSettingsOpen: true })}
      />
      {canGoBack && (
        <Tooltip text="Back to Projects">
          <Button
            look="quiet"
            size="small"
            icon={<ArrowLeft size={13} />}
            onClick={() => void store.getState().handleBackToProjects()}
          >
            <span className="max-w-40 truncate">{projectName || "Projects"}</span>
          </Button>
        </Tooltip>
      )}
      {!isDesktopApp() && (
        <Button look="quiet" size="small" icon={<LogOut size={13} />} onClick={() => void logout()}>
          Logout
        </Button>
      )}
    </div>
  )
}
