import { createStore, type StoreApi } from "zustand/vanilla"
import type { AppRoute } from "./addresses/AppRoute.ts"
import { isDownloadRoute } from "./addresses/feedbackRoutes.ts"
import { readInvitationFromUrl } from "./addresses/invitationLink.ts"
import { type DeploymentType, resolveDeploymentType } from "./apiAddress.ts"
import { localStore } from "./browserStorage.ts"
import { isDesktopApp } from "./hostEnvironment.ts"
import type { PickedFile } from "./pickOntologyFile.ts"

export type AuthScreen = "login" | "signup" | "verifyEmail" | "forgotPassword" | "resetPassword"

/** What the application root remembers of the user's way; who the user is stands in the session. */
export interface AppState {
  readonly isLoginView: boolean
  readonly selectedProjectId: string | null
  readonly selectedProjectName: string
  /** `editorWithoutFile` for the editor without a file. */
  readonly selectedFileId: string | null
  readonly selectedFileName: string
  readonly inviteToken: string | null
  readonly inviteEmail: string | null
  readonly showAuthForInvitation: boolean
  /** A local file that waits for the user to choose its project. */
  readonly pendingFile: PickedFile | null
  /** A local file that is being stored in the project which the user has just chosen for it. */
  readonly arrivingFile: ArrivingFile | null
  readonly deploymentType: DeploymentType | null
  readonly forceShowWorkspace: boolean
  readonly skipWorkspaceRequested: boolean
  /** Where a step back or forward leads; wins over the rest for a moment, until the state has followed. */
  readonly restoredRoute: AppRoute | null
  /** The last place that was asked for, another object each time: whoever waits sees that the user has moved on. */
  readonly askedRoute: AppRoute | null
  readonly authScreen: AuthScreen
  readonly verificationEmail: string
  readonly verifyToken: string | null
  readonly verifyStatus: "idle" | "verifying" | "success" | "error"
  readonly verifiedEmail: string
  readonly verifyError: string
  readonly resetToken: string | null
  readonly downloadRouteOpen: boolean
  readonly downloadPageRequested: boolean
}

export interface ArrivingFile {
  readonly projectId: string
  readonly file: PickedFile
  /** Why it was not stored: the project's library offers another try. */
  readonly failure?: string
}

export type AppStore = StoreApi<AppState>

export const noProject = { selectedProjectId: null, selectedProjectName: "" } as const
export const noFile = { selectedFileId: null, selectedFileName: "" } as const

export function createAppState(): AppStore {
  const deploymentType = isDesktopApp() ? "self-hosted" : resolveDeploymentType()
  localStore.set("deploymentType", deploymentType)
  const invitation = readInvitationFromUrl()
  const verifyToken = readVerifyToken()
  return createStore<AppState>()(() => ({
    isLoginView: true,
    ...noProject,
    ...noFile,
    inviteToken: invitation.token,
    inviteEmail: invitation.email,
    showAuthForInvitation: false,
    pendingFile: null,
    arrivingFile: null,
    deploymentType,
    forceShowWorkspace: false,
    skipWorkspaceRequested: false,
    restoredRoute: null,
    askedRoute: null,
    authScreen: "login",
    verificationEmail: "",
    verifyToken,
    verifyStatus: verifyToken ? "verifying" : "idle",
    verifiedEmail: "",
    verifyError: "",
    resetToken: null,
    downloadRouteOpen: isDownloadRoute(),
    downloadPageRequested: false,
  }))
}

/** Of the link in the mail that follows a sign-up. */
function readVerifyToken(): string | null {
  const { pathname, search } = window.location
  return pathname.startsWith("/verify-email") ? new URLSearchParams(search).get("token") : null
}
