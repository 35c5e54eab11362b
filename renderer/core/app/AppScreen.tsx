import { Construction } from "lucide-react"
import { Activity, lazy, type ReactNode, Suspense } from "react"
import type { AuthContextValue } from "../session.ts"
import type { AppActions } from "./appActions.ts"
import type { AppState } from "./appState.ts"
import { FullPage } from "./FullPage.tsx"
import { MaintenancePage } from "./MaintenancePage.tsx"
import type { ScreenName } from "./placeInApp.ts"
import type { ProjectAndFileChoice } from "./projectAndFileChoice.ts"
import { StartupScreen } from "./StartupScreen.tsx"

// Each screen is loaded when it is first shown.
const DeploymentChooser = lazy(async () => ({
  default: (await import("../../accounts/DeploymentChooser.tsx")).DeploymentChooser,
}))
const ProjectDashboard = lazy(async () => ({
  default: (await import("../../accounts/ProjectDashboard.tsx")).ProjectDashboard,
}))
const ProjectLibrary = lazy(async () => ({
  default: (await import("../../accounts/ProjectLibrary.tsx")).ProjectLibrary,
}))

interface AppScreenProps {
  readonly screen: ScreenName
  readonly isUnderMaintenance: boolean
  readonly app: AppState
  readonly auth: AuthContextValue
  readonly choice: ProjectAndFileChoice
  readonly actions: AppActions
}

/**
 * Draws the chosen screen and ties it to the application. Maintenance only hides it: what was typed there is
 * still there afterwards.
 */
export function AppScreen({ isUnderMaintenance, ...props }: AppScreenProps) {
  const { maintenanceMessage, resumeAfterMaintenance } = props.auth
  return (
    <>
      <Activity mode={isUnderMaintenance ? "hidden" : "visible"}>
        <Suspense fallback={null}>{renderScreen(props)}</Suspense>
      </Activity>
      {isUnderMaintenance && (
        <MaintenancePage message={maintenanceMessage} onTryAgain={resumeAfterMaintenance} />
      )}
    </>
  )
}

function renderScreen({
  screen,
  app,
  choice,
  actions,
}: Omit<AppScreenProps, "isUnderMaintenance">): ReactNode {
  switch (screen) {
    case "StartupScreen":
      return <StartupScreen />
    case "DeploymentChooser":
      return <DeploymentChooser onSelect={actions.handleDeploymentSelected} />
    case "ProjectDashboard":
      return (
        <ProjectDashboard
          pendingFile={app.pendingFile}
          onSelectProject={choice.handleProjectSelected}
          onOpenLocalFile={choice.openLocalFileFromDashboard}
        />
      )
    case "ProjectLibrary":
      return (
        <ProjectLibrary
          projectId={app.selectedProjectId ?? ""}
          projectName={app.selectedProjectName}
          arrivingFile={
            app.arrivingFile?.projectId === app.selectedProjectId ? app.arrivingFile?.file : undefined
          }
          onBack={actions.goToProjectDashboard}
          onFileSelect={choice.handleFileSelected}
          onOpenEditor={actions.openEditorWithoutFile}
        />
      )
    default:
      return (
        <FullPage icon={<Construction size={28} />} title="Not available yet">
          <p className="text-muted">
            Signing in, workspaces and administration in a browser come with a later version. The desktop
            application works without them.
          </p>
        </FullPage>
      )
  }
}
