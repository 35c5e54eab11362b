/*
 * Checks the order of precedence in chooseScreen and computeRoute by piling conditions up. Each
 * table row adds one condition to those of the rows before it, and the result must follow the
 * newest one. Moving a row therefore changes what it and its neighbours prove. Separate tests
 * cover the desktop and users without a workspace, where the choice depends on more than
 * precedence.
 */
import { expect, test } from "vitest"
import { createAppState } from "../core/appState.ts"
import { type AppFacts, chooseScreen, computeRoute } from "./placeInApp.ts"

/**
 * Only what differs from the defaults is given; facts() fills in the rest.
 */
interface Condition {
  readonly app?: Partial<AppFacts["app"]>
  readonly auth?: Partial<AppFacts["auth"]>
  readonly isDesktop?: boolean
  readonly storedDeploymentType?: AppFacts["storedDeploymentType"]
}

const user = { token: "t", userId: "u1", username: "Ann", email: "", roles: [], isAdmin: false }
const inWorkspace = { ...user, workspaceId: "w1" }
const project = { selectedProjectId: "p1", selectedProjectName: "Wine" }
const file = { selectedFileId: "f1", selectedFileName: "wine.owl" }
const pendingFile = { fileName: "a.owl", fileContent: "", fileSize: 0 }

/**
 * Merges app and auth field by field, so a later condition overrides single fields and keeps the
 * others: user from one row and loading from another both hold. The remaining facts are replaced
 * whole.
 */
function facts(...conditions: readonly Condition[]): AppFacts {
  // The inner objects are made anew at each call because Object.assign writes into them; shared
  // ones would leak conditions from case to case.
  const merged: Required<Omit<Condition, "storedDeploymentType">> = { app: {}, auth: {}, isDesktop: false }
  for (const { app, auth, ...rest } of conditions) {
    Object.assign(merged, rest)
    Object.assign(merged.app, app)
    Object.assign(merged.auth, auth)
  }
  // Defaults stand before the merged values in each spread, so any condition wins over them.
  const signedOut = { user: null, loading: false, needsWorkspaceSelection: false, maintenanceActive: false }
  return {
    storedDeploymentType: undefined,
    ...merged,
    app: { ...createAppState().getState(), ...merged.app },
    auth: { ...signedOut, ...merged.auth },
  }
}

/** From the screen that gives way to all others up to the one that gives way to none. */
const screens: readonly (readonly [string, Condition])[] = [
  ["LoginForm", { app: { deploymentType: "self-hosted" } }],
  ["ProjectDashboard", { auth: { user: inWorkspace } }],
  ["ProjectLibrary", { app: project }],
  ["ProjectDashboard", { app: { pendingFile } }],
  ["WorkspaceSelection", { app: { forceShowWorkspace: true } }],
  ["Dashboard", { app: file }],
  ["AdminSettingsPanel", { auth: { user: { ...inWorkspace, isAdmin: true } } }],
  ["DesktopDownloadPage", { app: { downloadPageRequested: true } }],
  ["DeploymentChooser", { app: { deploymentType: null, downloadPageRequested: false } }],
  ["InviteAcceptPage", { app: { inviteToken: "i1" } }],
  ["StartupScreen", { auth: { loading: true } }],
  ["DesktopDownloadPage", { app: { downloadRouteOpen: true } }],
  ["MaintenancePage", { auth: { maintenanceActive: true } }],
  ["VerificationScreen", { app: { verifyToken: "v1", verifyStatus: "verifying" } }],
]

// Some screens stand in the table twice, such as DesktopDownloadPage at 7 and 11, so the index
// tells the cases apart.
test.each(screens.map(([screen], index) => [screen, index] as const))(
  "%s shows although everything below it is due as well (%i)",
  (screen, index) => {
    // For index 2 this takes rows 0 to 2: self-hosted, a user in w1 and project p1, which gives
    // ProjectLibrary.
    const conditions = screens.slice(0, index + 1).map(([, condition]) => condition)
    expect(chooseScreen(facts(...conditions))).toBe(screen)
  },
)

const routes: readonly (readonly [object, Condition])[] = [
  [{ view: "signup", isLoginView: false }, { app: { deploymentType: "self-hosted", isLoginView: false } }],
  [{ view: "projectDashboard", projectId: null, projectName: "" }, { auth: { user } }],
  [{ view: "workspace" }, { storedDeploymentType: "cloud" }],
  [
    { view: "projectLibrary", projectId: "p1" },
    { app: project, auth: { user: inWorkspace } },
  ],
  [{ view: "projectDashboard", projectId: "p1" }, { app: { pendingFile } }],
  [{ view: "workspace" }, { app: { forceShowWorkspace: true } }],
  [{ view: "dashboard", projectId: "p1", fileId: "f1", fileName: "wine.owl" }, { app: file }],
  [{ view: "invitation", inviteToken: "i1" }, { app: { inviteToken: "i1" } }],
  [
    { view: "projectLibrary", projectId: "p2" },
    { app: { restoredRoute: { view: "projectLibrary", projectId: "p2" } } },
  ],
  [{ view: "deployment", deploymentType: null }, { app: { deploymentType: null } }],
  [{ view: "login", isLoginView: true }, { app: { verifyToken: "v1", verifyStatus: "verifying" } }],
]

test.each(routes.map(([route], index) => [route, index] as const))(
  "the address is %j (%i)",
  (route, index) => {
    const conditions = routes.slice(0, index + 1).map(([, condition]) => condition)
    // Only the listed fields are compared; a route may carry more, such as the project's name.
    expect(computeRoute(facts(...conditions))).toMatchObject(route)
  },
)

test("the desktop shows neither the choice of a workspace nor the download page", () => {
  // All three requests are set at once, and the web would follow them. On the desktop they are
  // passed over, and a user in w1 without a project lands on the project dashboard.
  const asked = { forceShowWorkspace: true, downloadRouteOpen: true, downloadPageRequested: true }
  const desktop: Condition = { isDesktop: true, storedDeploymentType: "cloud", auth: { user: inWorkspace } }
  expect(chooseScreen(facts(desktop, { app: asked }))).toBe("ProjectDashboard")
  expect(computeRoute(facts(desktop, { app: asked })).view).toBe("projectDashboard")
})

test.each([
  ["cloud", {}, "WorkspaceSelection"],
  ["self-hosted", {}, "ProjectDashboard"],
  ["self-hosted", { needsWorkspaceSelection: true }, "WorkspaceSelection"],
] as const)("a user without a workspace, %s, %j: %s", (storedDeploymentType, auth, screen) => {
  // The chosen and the stored deployment are kept equal here, so neither source contradicts the
  // other.
  const app = { deploymentType: storedDeploymentType }
  const place = facts({ storedDeploymentType, app, auth: { user, ...auth } })
  expect(chooseScreen(place)).toBe(screen)
  // An open file, even the editor without one, is tested before the workspace, so the missing
  // workspace no longer matters.
  expect(chooseScreen({ ...place, app: { ...place.app, selectedFileId: "__editor__" } })).toBe("Dashboard")
})
