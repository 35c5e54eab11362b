/*
 * Moves the store between the screens for signing in, verifying an address and answering an
 * invitation. Most actions only set fields, from which chooseScreen then picks the screen; two go
 * through navigateTo instead. An invitation's token stays in the store while its user signs in,
 * and showAuthForInvitation decides whether the invitation or the form is in front.
 */
import { updateBaseUrl } from "../core/apiClient.ts"
import { type AppStore, noFile, noProject } from "../core/appState.ts"
import { localStore } from "../core/browserStorage.ts"
import { readField, readText } from "../core/readField.ts"
import type { WorkspaceGrant } from "../core/session/authRequests.ts"
import { clearLastOpenedState } from "../core/session/sessionCleanup.ts"
import type { Session } from "../core/session.ts"
import type { RouterActions } from "./useRouter.ts"

/**
 * Both fields are needed: authScreen must name no special screen, and isLoginView then picks login
 * over signup.
 */
const loginForm = { authScreen: "login", isLoginView: true } as const
const noInvitation = { inviteToken: null, inviteEmail: null, showAuthForInvitation: false } as const

/** The ways between the screens that come before a workspace: signing in, links from mails, invitations. */
export function createEntryActions(
  store: AppStore,
  session: Session,
  navigateTo: RouterActions["navigateTo"],
) {
  return {
    toggleAuthForm(): void {
      const isLoginView = !store.getState().isLoginView
      const view = isLoginView ? "login" : "signup"
      store.setState({ authScreen: view })
      navigateTo({ view, isLoginView })
    },

    openForgotPassword(): void {
      store.setState({ authScreen: "forgotPassword" })
    },

    openVerifyEmailNotice(verificationEmail: string): void {
      store.setState({ verificationEmail, authScreen: "verifyEmail" })
    },

    backToSignIn(): void {
      store.setState({ ...loginForm, resetToken: null })
    },

    /** Confirms the address whose link has opened the page, once. */
    async verifyEmail(): Promise<void> {
      const { verifyToken, verifyStatus } = store.getState()
      // After success or error the status is no longer "verifying", so a later call stops here.
      // The token stays, which keeps the verification screen up to show the result.
      if (!verifyToken || verifyStatus !== "verifying") return
      try {
        const verifiedEmail = await session.getState().verifyEmailAndLogin(verifyToken)
        store.setState({ verifiedEmail, verifyStatus: "success" })
      } catch (error) {
        console.error("[App] Email verification failed:", error)
        store.setState({
          verifiedEmail: readText(readField(error, "data"), "email") ?? "",
          verifyStatus: "error",
          verifyError: readText(error, "message") ?? "Verification failed",
        })
      }
    },

    continueAfterVerification(): void {
      const { deploymentType, verifiedEmail } = store.getState()
      // A mail link can open the page before any deployment was chosen. Cloud is then stored and
      // made the base address before the login form appears.
      if (!deploymentType) {
        localStore.set("deploymentType", "cloud")
        updateBaseUrl("cloud")
      }
      store.setState({
        ...loginForm,
        deploymentType: deploymentType ?? "cloud",
        verificationEmail: verifiedEmail,
        verifyToken: null,
        verifyStatus: "idle",
      })
    },

    handleInvitationLoginRequired(inviteEmail: string): void {
      // Somebody else may be signed in. The invitation waits until its own user is.
      if (session.getState().user) session.getState().logout()
      // The token is kept; showAuthForInvitation alone makes chooseScreen pass over the invitation
      // page.
      store.setState({ ...loginForm, inviteEmail, showAuthForInvitation: true })
    },

    handleInvitationSignupRequired(inviteEmail: string): void {
      store.setState({ authScreen: "signup", isLoginView: false, inviteEmail, showAuthForInvitation: true })
    },

    backToInvitation(): void {
      navigateTo({ view: "invitation", showAuthForInvitation: false })
    },

    async handleInvitationAccepted(joined: WorkspaceGrant): Promise<void> {
      console.log("[App] Joined the workspace:", joined.workspaceId)
      // Comes first, so that a rejected selection leaves the invitation in the store and reaches
      // the caller.
      await session.getState().selectWorkspace(joined)
      clearLastOpenedState()
      // The old project and file go, and restoredRoute too, because computeRoute would return it
      // ahead of the new place.
      store.setState({
        ...noInvitation,
        ...noProject,
        ...noFile,
        forceShowWorkspace: false,
        restoredRoute: null,
      })
    },

    handleInvitationError(): void {
      console.log("[App] The invitation could not be accepted")
      store.setState({ ...noInvitation, ...loginForm })
    },

    takeInvitation(inviteToken: string): void {
      // Resets the flag as well, since a true left from an earlier invitation would hide this one.
      store.setState({ inviteToken, showAuthForInvitation: false })
    },

    clearInvitation(): void {
      store.setState(noInvitation)
    },
  }
}
