import { type AppRoute, editorWithoutFile } from "../core/addresses/AppRoute.ts"
import { type AppState, type AppStore, noFile, noProject } from "../core/appState.ts"
import { sessionStore } from "../core/browserStorage.ts"
import { isDesktopApp } from "../core/hostEnvironment.ts"
import { rememberLastOpened } from "../core/session/authRequests.ts"
import { clearLastOpenedState } from "../core/session/sessionCleanup.ts"

/** Makes the application follow a route: one that the page goes to itself, or a step back or forward. */
export function handleRouteChange(store: AppStore, asked: AppRoute, fromBrowserNav = false): void {
  console.log("[App] Route:", asked.view, fromBrowserNav ? "(back or forward)" : "")
  const { resetToken, ...route } = withKnownIds(asked, store.getState())
  if (!fromBrowserNav) rememberIds(route)
  if (route.view === "workspace" || route.view === "projectDashboard") forgetLastOpened()
  store.setState({
    restoredRoute: fromBrowserNav ? route : null,
    askedRoute: route,
    ...carriedFields(route),
    ...clearedFields(route),
    ...(resetToken ? { resetToken, authScreen: "resetPassword" } : {}),
    forceShowWorkspace: route.view === "workspace",
  })
}

/** Drops the last place everywhere, so that nobody is taken back there. */
export function forgetLastOpened(): void {
  clearLastOpenedState()
  rememberLastOpened()
  window.vscode?.postMessage({ type: "clearLastProjectState" })
}

function carriedFields(route: AppRoute): Partial<AppState> {
  const carried = {
    deploymentType: route.deploymentType,
    selectedProjectId: route.projectId,
    selectedProjectName: route.projectName,
    selectedFileId: route.fileId,
    selectedFileName: route.fileName,
    isLoginView: route.isLoginView,
    inviteToken: route.inviteToken,
    showAuthForInvitation: route.showAuthForInvitation,
  }
  return Object.fromEntries(Object.entries(carried).filter(([, value]) => value !== undefined))
}

function clearedFields(route: AppRoute): Partial<AppState> {
  switch (route.view) {
    case "login":
    case "signup":
      return { authScreen: route.view }
    case "projectDashboard":
      return { ...(route.projectId ? {} : noProject), ...(route.fileId ? {} : noFile) }
    case "projectLibrary":
      return route.fileId ? {} : noFile
    case "workspace":
      return noFile
    case "deployment":
      // The desktop works with its own server only.
      return route.deploymentType || isDesktopApp() ? {} : { deploymentType: null }
    case "dashboard":
      return route.projectId || route.projectName
        ? {}
        : {
            skipWorkspaceRequested: true,
            ...(route.fileId ? {} : { selectedFileId: editorWithoutFile }),
          }
    default:
      return {}
  }
}

/** The ids that this tab has seen for names; null for a name that stands for several things. */
type NameMap = Readonly<Record<string, string | null>>

const projectIds = "project_name_id_map"
const fileIds = "file_name_id_map"

/** A route may name its project and file only; a name without a known id must not get the id of what is open. */
function withKnownIds(route: AppRoute, app: AppState): AppRoute {
  const { projectName, fileName } = route
  const isOpenProject = projectName === app.selectedProjectName
  const isOpenFile = isOpenProject && fileName === app.selectedFileName
  const knownProject = isOpenProject ? app.selectedProjectId : knownId(projectIds, projectName ?? "")
  const projectId = route.projectId ?? knownProject
  return {
    ...route,
    ...(projectName && !route.projectId && !isOpenProject ? { projectId } : {}),
    ...(fileName && !route.fileId && !isOpenFile
      ? { fileId: projectId && knownId(fileIds, nameInProject(projectId, fileName)) }
      : {}),
  }
}

function rememberIds({ projectName, projectId, fileName, fileId }: AppRoute): void {
  if (projectName && projectId) rememberId(projectIds, projectName, projectId)
  if (projectId && fileName && fileId) rememberId(fileIds, nameInProject(projectId, fileName), fileId)
}

/** Files of two projects may have one name. */
const nameInProject = (projectId: string, fileName: string) => `${projectId}/${fileName}`

function knownId(key: string, name: string): string | null {
  const ids = readNames(key)
  return (Object.hasOwn(ids, name) && ids[name]) || null
}

function rememberId(key: string, name: string, id: string): void {
  const ids = readNames(key)
  const isAmbiguous = Object.hasOwn(ids, name) && ids[name] !== id
  sessionStore.set(key, JSON.stringify({ ...ids, [name]: isAmbiguous ? null : id }))
}

function readNames(key: string): NameMap {
  const stored = sessionStore.getJson(key)
  return typeof stored === "object" && stored !== null ? { ...stored } : {}
}
