/*
 * Lays out the bar at the top of the start screen and keeps no state of its own. Most clicks go to
 * callbacks of the dashboard; the feedback buttons open their page directly, and the desktop
 * download is announced as a page event. The host decides what is offered: on the desktop, the
 * controls for workspaces, download and logout are left out.
 */
import {
  ArrowLeft,
  ArrowLeftRight,
  BookOpen,
  Bug,
  Download,
  Lightbulb,
  LogOut,
  Plus,
  Settings,
  ShieldCheck,
} from "lucide-react"
import { firePageEvent } from "../../../protocol/pageEvents.ts"
import { openFeedbackPage } from "../../core/addresses/feedbackRoutes.ts"
import { isDesktopApp } from "../../core/hostEnvironment.ts"
import { VersionBadge } from "../../core/VersionBadge.tsx"
import { AppLogo } from "../../ui/AppLogo.tsx"
import { Button } from "../../ui/Button.tsx"
import { IconButton } from "../../ui/IconButton.tsx"
import { TextButton } from "../../ui/TextButton.tsx"
import { ScreenHeader } from "../ScreenHeader.tsx"

interface ProjectDashboardHeaderProps {
  readonly title: string
  readonly appVersion: string
  readonly username: string
  /**
   * Decides whether there is a button for new projects at all. isEmpty only changes its look.
   */
  readonly canCreateProjects: boolean
  /** The page itself asks for the first project then. */
  readonly isEmpty: boolean
  readonly onCreateProject: () => void
  /**
   * In the browser three controls lead here: the arrow before the logo, the link in the subtitle
   * and the icon among the actions.
   */
  readonly onSwitchWorkspace: () => void
  /** Only for administrators. */
  readonly onAdminSettings: (() => void) | undefined
  readonly onSettings: () => void
  readonly onUserGuide: () => void
  readonly onLogout: () => void
}

/**
 * An undefined onAdminSettings is what hides the administrators' button, so the caller must pass a
 * function only to those who may use it. For an empty list the create button turns secondary, so
 * that it doesn't compete with the one on the page.
 */
export function ProjectDashboardHeader({
  title,
  appVersion,
  username,
  canCreateProjects,
  isEmpty,
  onCreateProject,
  onSwitchWorkspace,
  onAdminSettings,
  onSettings,
  onUserGuide,
  onLogout,
}: ProjectDashboardHeaderProps) {
  // An empty version is falsy and adds nothing, so no lone "v" appears before the real one
  // arrives; "1.2.0" would add " v1.2.0".
  const line = `Kelvarin Studio Project Dashboard${appVersion && ` v${appVersion}`} · Welcome, ${username}`
  return (
    <ScreenHeader
      leading={
        <>
          {!isDesktopApp() && (
            <IconButton
              label="Back to Workspace"
              icon={<ArrowLeft size={18} />}
              onClick={onSwitchWorkspace}
            />
          )}
          <AppLogo size={24} />
        </>
      }
      title={title}
      subtitle={
        isDesktopApp() ? (
          line
        ) : (
          <>
            {line} ·{" "}
            <TextButton title="Click to switch workspace" onClick={onSwitchWorkspace}>
              Switch workspace
            </TextButton>
          </>
        )
      }
    >
      <VersionBadge variant="header" className="mr-1.5 max-sm:hidden" />
      {canCreateProjects && (
        <Button
          look={isEmpty ? "secondary" : "primary"}
          icon={<Plus size={15} />}
          title="Create New Project"
          onClick={onCreateProject}
        >
          <span className="max-sm:sr-only">New Project</span>
        </Button>
      )}
      {!isDesktopApp() && (
        <IconButton
          label="Switch Workspace"
          icon={<ArrowLeftRight size={16} />}
          onClick={onSwitchWorkspace}
        />
      )}
      <IconButton label="User Guide" icon={<BookOpen size={16} />} onClick={onUserGuide} />
      <IconButton label="Report Issue" icon={<Bug size={16} />} onClick={() => openFeedbackPage("bug")} />
      <IconButton
        label="Request a Feature"
        icon={<Lightbulb size={16} />}
        onClick={() => openFeedbackPage("feature")}
      />
      {!isDesktopApp() && (
        <IconButton
          label="Download Desktop App"
          icon={<Download size={16} />}
          onClick={() => firePageEvent("navigate-desktop-download")}
        />
      )}
      {onAdminSettings && (
        <IconButton label="Admin Settings" icon={<ShieldCheck size={16} />} onClick={onAdminSettings} />
      )}
      <IconButton label="Settings" icon={<Settings size={16} />} onClick={onSettings} />
      {!isDesktopApp() && <IconButton label="Logout" icon={<LogOut size={16} />} onClick={onLogout} />}
    </ScreenHeader>
  )
}
