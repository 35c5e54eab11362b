/*
 * Draws one screen, chosen by name, and covers it with a notice during maintenance. `AppScreen`
 * keeps the maintenance flag to itself and hands the remaining props to `renderScreen`, which maps
 * the name to a component and wires it to state from `app` and handlers from `choice` and
 * `actions`. Some screens are loaded by dynamic import, and an effect fetches the likely next one
 * while the user is still on the one before it.
 */
import { Construction } from "lucide-react"
import { Activity, type ReactNode, Suspense, useEffect } from "react"
import { ProjectDashboard } from "../../accounts/ProjectDashboard.tsx"
import { FullPage } from "../../ui/FullPage.tsx"
import { screenOnDemand } from "../../ui/screenOnDemand.tsx"
import { isDesktopApp } from "../hostEnvironment.ts"
import type { AuthContextValue } from "../session.ts"
import type { AppActions } from "./appActions.ts"
import type { AppState } from "./appState.ts"
import { MaintenancePage } from "./MaintenancePage.tsx"
import type { ScreenName } from "./placeInApp.ts"
import type { ProjectAndFileChoice } from "./projectAndFileChoice.ts"
import { StartupScreen } from "./StartupScreen.tsx"

/**
 * Made once at module level: a component created during a render would be a new type each time,
 * and React would throw away its state.
 */
const Dashboard = screenOnDemand(async () => (await import("../../editor/Dashboard.tsx")).Dashboard)
const DeploymentChooser = screenOnDemand(
  async () => (await import("../../accounts/DeploymentChooser.tsx")).DeploymentChooser,
)
const ProjectLibrary = screenOnDemand(
  async () => (await import("../../accounts/ProjectLibrary.tsx")).ProjectLibrary,
)

interface AppScreenProps {
  /**
   * A name without a case of its own in `renderScreen` gets the "Not available yet" page.
   */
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
  const { screen } = props
  // Runs when the screen changes, not on every render. `void` drops the promise, so drawing never
  // waits for the preload.
  useEffect(() => {
    // Where the user goes next is ready by then.
    if (screen === "ProjectDashboard") void ProjectLibrary.preload()
    if (screen === "ProjectLibrary") void Dashboard.preload()
  }, [screen])
  // A hidden `Activity` keeps the state and DOM of its children but cleans up their effects until
  // it is visible again. The maintenance page is its sibling, since inside it would be hidden too.
  // While a screen's code is loading, the null fallback leaves the place empty.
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

/**
 * Called as a plain function, not as a component, so the screen sits directly under `Suspense`.
 * Going to another screen changes the component type there, so React unmounts the old screen and
 * its local state is lost.
 */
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
      // The arriving file is passed on only in the project it is meant for: if it is being stored
      // in project "a" and the user has opened "b", the library gets undefined.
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
    case "Dashboard":
      // `selectedFileId` can be null or `editorWithoutFile` as well as the id of a file.
      return (
        <Dashboard
          projectId={app.selectedProjectId}
          projectName={app.selectedProjectName}
          selectedFileId={app.selectedFileId}
          selectedFileName={app.selectedFileName}
          onFileSelected={choice.handleFileSelected}
          onBackToProjects={actions.goToProjectLibrary}
          onGoToProjectDashboard={actions.goToProjectDashboard}
          // The desktop application has no workspaces to choose from.
          onGoToWorkspace={isDesktopApp() ? undefined : actions.goToWorkspace}
        />
      )
    // Because of this branch, a new screen name compiles even without a case.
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
