/*
 * Builds the callbacks by which screens move the user on, over the store, the session and the
 * router it is given. Most change the state first and navigate afterwards, as the screen is
 * derived from that state. Current values are read from the store and session at the time of each
 * call, so the callbacks can be kept across renders.
 */
import { editorWithoutFile } from "../core/addresses/AppRoute.ts"
import { clearRoute } from "../core/addresses/feedbackRoutes.ts"
import { apiClient, type DeploymentType, resolveGatewayUrl, updateBaseUrl } from "../core/apiClient.ts"
import { type AppStore, noFile, noProject } from "../core/appState.ts"
import { localStore } from "../core/browserStorage.ts"
import { isDesktopApp } from "../core/hostEnvironment.ts"
import { notificationService } from "../core/notificationService.ts"
import { failureStatus } from "../core/serverAnswers.ts"
import type { WorkspaceGrant } from "../core/session/authRequests.ts"
import type { Session } from "../core/session.ts"
import { createEntryActions } from "./entryActions.ts"
import { freshDashboard } from "./projectAndFileChoice.ts"
import type { RouterActions } from "./useRouter.ts"

export type AppActions = ReturnType<typeof createAppActions>

/** The ways between the screens that the screens themselves offer. */
export function createAppActions(
  store: AppStore,
  session: Session,
  { navigateTo }: Pick<RouterActions, "navigateTo">,
) {
  // A function of its own, because handleWorkspaceSelected ends with it too. Project and file are
  // cleared together, so no file stays selected without its project.
  function goToProjectDashboard(): void {
    store.setState({ ...noProject, ...noFile })
    navigateTo(freshDashboard)
  }

  return {
    ...createEntryActions(store, session, navigateTo),
    goToProjectDashboard,

    goToProjectLibrary(): void {
      const { selectedProjectId: projectId, selectedProjectName: projectName } = store.getState()
      navigateTo({ view: "projectLibrary", projectId, projectName, fileId: null, fileName: "" })
    },

    /** Whoever was removed from their workspace chooses another one. */
    async leaveLostWorkspace(): Promise<void> {
      // Both are read before the request: the id to compare afterwards, the name for the warning
      // once the workspace has been left.
      const { workspaceId, workspaceName } = session.getState().user ?? {}
      if (isDesktopApp() || !workspaceId) return
      // Success and failure both become a status, so the await does not throw for a refused
      // request.
      const status = await apiClient
        .request("GET /api/workspaces/{workspaceId}", { params: { workspaceId } })
        .then(() => 200, failureStatus)
      const isLost = status === 403 || status === 404
      // The user may have switched while the request ran. An answer about w1 must not throw them
      // out of w2.
      if (!isLost || session.getState().user?.workspaceId !== workspaceId) return
      session.getState().switchWorkspace()
      navigateTo({ view: "workspace" })
      const name = workspaceName ? `the workspace “${workspaceName}”` : "this workspace"
      notificationService.warning("Choose a workspace", `You no longer belong to ${name}.`)
    },

    goToWorkspace(): void {
      navigateTo({ view: "workspace" })
    },

    leaveDownloadPage(): void {
      // The route is cleared only if the page was opened by one; a page opened by request alone
      // leaves the address as it is.
      if (store.getState().downloadRouteOpen) clearRoute()
      store.setState({ downloadRouteOpen: false, downloadPageRequested: false })
    },

    // It does not navigate: the marker in the store is enough, as AppContent computes screen and
    // route from there.
    openEditorWithoutFile(): void {
      store.setState({ selectedFileId: editorWithoutFile, selectedFileName: "" })
    },

    // The choice is stored and the base address switched before the role is updated, so that
    // request already goes to the new deployment. A failed update is logged and does not undo the
    // choice.
    async handleDeploymentSelected(deploymentType: DeploymentType): Promise<void> {
      console.log("[App] Deployment selected:", deploymentType)
      store.setState({ deploymentType })
      localStore.set("deploymentType", deploymentType)
      updateBaseUrl(deploymentType)
      window.vscode?.postMessage({
        type: "setApiBaseUrl",
        url: resolveGatewayUrl(deploymentType),
        deploymentType,
      })
      const { user, updateUserRole } = session.getState()
      // Before sign-in there is no role to update, so the choice alone is kept.
      if (!user) return
      // The choice stays; the role follows at the next sign-in.
      await updateUserRole(deploymentType).catch(error =>
        console.error("[App] Failed to update user role:", error),
      )
    },

    // If selectWorkspace fails, the lines after it do not run: the workspace screen stays forced
    // if it was, and the project list is not opened.
    async handleWorkspaceSelected(grant: WorkspaceGrant): Promise<void> {
      store.setState({ skipWorkspaceRequested: false })
      await session.getState().selectWorkspace(grant)
      store.setState({ forceShowWorkspace: false, restoredRoute: null })
      goToProjectDashboard()
    },

    // Selection and invitation are cleared before the session ends, so the next sign-in does not
    // start in the former user's project.
    handleLogout(): void {
      store.setState({
        ...noProject,
        ...noFile,
        inviteToken: null,
        inviteEmail: null,
        forceShowWorkspace: false,
        skipWorkspaceRequested: false,
      })
      session.getState().logout()
    },
  }
}
