/*
 * Derives the visible screen and the matching address from one set of facts, without changing
 * anything. chooseScreen and computeRoute are separate lists of checks in which the first match
 * wins, so the order of lines is the precedence. Both share the helpers for verification,
 * workspace choice and project choice; a new condition usually has to be weighed in both lists.
 */
import type { AppRoute } from "../core/addresses/AppRoute.ts"
import type { DeploymentType } from "../core/apiAddress.ts"
import type { AppState } from "../core/appState.ts"
import type { AuthContextValue } from "../core/session.ts"

/** All that decides what the user sees. */
export interface AppFacts {
  readonly app: AppState
  readonly auth: Pick<AuthContextValue, "user" | "loading" | "needsWorkspaceSelection" | "maintenanceActive">
  readonly isDesktop: boolean
  readonly storedDeploymentType: DeploymentType | undefined
}

export type ScreenName =
  | "VerificationScreen"
  | "MaintenancePage"
  | "DesktopDownloadPage"
  | "StartupScreen"
  | "InviteAcceptPage"
  | "ResetPasswordPage"
  | "DeploymentChooser"
  | "AdminSettingsPanel"
  | "WorkspaceSelection"
  | "ProjectDashboard"
  | "ProjectLibrary"
  | "Dashboard"
  | "VerifyEmailNotice"
  | "ForgotPasswordPage"
  | "LoginForm"
  | "SignupForm"

export function shouldShowWorkspaceSelection(facts: AppFacts): boolean {
  const { app, auth, isDesktop, storedDeploymentType } = facts
  if (isDesktop) return false
  // An explicit request wins even for a user who already has a workspace.
  if (app.forceShowWorkspace) return true
  if (!auth.user || app.skipWorkspaceRequested || auth.user.workspaceId) return false
  // Reached only by a signed-in user without a workspace who has not asked to skip the choice.
  return app.deploymentType === "cloud" || storedDeploymentType === "cloud" || auth.needsWorkspaceSelection
}

/** The one screen that is shown: the first whose condition holds. */
export function chooseScreen(facts: AppFacts): ScreenName {
  const { app, auth, isDesktop, storedDeploymentType } = facts
  const { user } = auth
  const hasFile = app.selectedFileId !== null

  if (showsVerification(app)) return "VerificationScreen"
  if (auth.maintenanceActive) return "MaintenancePage"
  // Stands before the loading check, so the page opened by its own address need not wait for the
  // session. The request further down does wait, and also needs a deployment.
  if (!isDesktop && app.downloadRouteOpen) return "DesktopDownloadPage"
  if (auth.loading) return "StartupScreen"
  if (app.inviteToken && !app.showAuthForInvitation) return "InviteAcceptPage"
  if (!user && app.authScreen === "resetPassword" && app.resetToken) return "ResetPasswordPage"
  if (!app.deploymentType) return "DeploymentChooser"
  if (!isDesktop && app.downloadPageRequested) return "DesktopDownloadPage"
  if (user?.isAdmin) return "AdminSettingsPanel"
  // Comes before the workspace check so that the editor can open without a workspace; its
  // placeholder id is not null and counts as a file.
  if (user && hasFile) return "Dashboard"
  if (user && shouldShowWorkspaceSelection(facts)) return "WorkspaceSelection"
  if (user?.workspaceId) return choosesProject(app) ? "ProjectDashboard" : "ProjectLibrary"
  // Catches users for whom the choice was declined above. With cloud stored,
  // skipWorkspaceRequested set and no file open, the selection still appears.
  if (user) return storedDeploymentType === "cloud" ? "WorkspaceSelection" : "ProjectDashboard"

  // Nobody is signed in from here on. The values "login" and "signup" fall to the default, where
  // isLoginView decides.
  switch (app.authScreen) {
    case "verifyEmail":
      return "VerifyEmailNotice"
    case "forgotPassword":
      return "ForgotPasswordPage"
    case "resetPassword":
      return "ResetPasswordPage"
    default:
      return app.isLoginView ? "LoginForm" : "SignupForm"
  }
}

/** The address of what is shown; the first row that holds. */
export function computeRoute(facts: AppFacts): AppRoute {
  const { app, auth, storedDeploymentType } = facts
  const { user } = auth
  const { inviteToken, showAuthForInvitation, isLoginView } = app
  const project = { projectId: app.selectedProjectId, projectName: app.selectedProjectName }

  if (showsVerification(app)) return { view: "login", isLoginView: true }
  if (!app.deploymentType) return { view: "deployment", deploymentType: null }
  // After a step back or forward the address stays the one the browser went to. handleRouteChange
  // sets this to null when the page navigates itself; otherwise it would mask later changes.
  if (app.restoredRoute) return app.restoredRoute
  if (inviteToken && !showAuthForInvitation) return { view: "invitation", inviteToken, showAuthForInvitation }
  if (user && app.selectedFileId !== null) {
    return { view: "dashboard", ...project, fileId: app.selectedFileId, fileName: app.selectedFileName }
  }
  if (user && shouldShowWorkspaceSelection(facts)) return { view: "workspace" }
  if (user?.workspaceId)
    return { view: choosesProject(app) ? "projectDashboard" : "projectLibrary", ...project }
  if (user) {
    // Mirrors the fallback in chooseScreen, so both must change together.
    return storedDeploymentType === "cloud"
      ? { view: "workspace" }
      : { view: "projectDashboard", projectId: null, projectName: "" }
  }
  // The invitation travels along, so it is not lost while its user signs in or up.
  return { view: isLoginView ? "login" : "signup", isLoginView, inviteToken, showAuthForInvitation }
}

function showsVerification(app: AppState): boolean {
  // A token alone is not enough: status "idle" ends the screen, while "success" and "error" keep
  // it.
  return app.verifyToken !== null && app.verifyStatus !== "idle"
}

/** A waiting file brings the project dashboard back, so that the user says which project gets it. */
function choosesProject(app: AppState): boolean {
  // With p1 selected and a file waiting this is true, so the dashboard shows instead of p1's
  // library.
  return app.selectedProjectId === null || app.pendingFile !== null
}
