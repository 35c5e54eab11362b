/*
 * Opens a session from a password, a new account or a mailed link, and adapts the user's role to
 * the deployment. A token that the server hands out is adopted before its user goes into the
 * store. Login and signup then settle the role for the stored deployment type, which decides
 * whether a workspace has to be chosen. The counter `signOuts`, read before a role request and
 * compared after it, drops answers that come once the session has ended.
 */
import { apiClient, type DeploymentType } from "../apiClient.ts"
import { apiErrorText } from "../apiErrorText.ts"
import { readField } from "../readField.ts"
import { computeNeedsWorkspaceSelection, isAdminRole, userOf, withoutWorkspace } from "./AuthUser.ts"
import { adoptToken } from "./adoptToken.ts"
import { requestMessage, requestRole, type SignInAnswer, signInAnswer } from "./authRequests.ts"
import type { SessionOperations } from "./SessionModel.ts"
import { readStoredDeploymentType } from "./sessionCleanup.ts"

export type SignupResult =
  | { readonly requiresVerification: false }
  | {
      readonly requiresVerification: true
      readonly email: string
      readonly message: string
      /** False where somebody else has to pass the link on. */
      readonly isMailed: boolean
    }

export interface SigningIn {
  login(usernameOrEmail: string, password: string): Promise<void>
  signup(username: string, email: string, password: string): Promise<SignupResult>
  forgotPassword(email: string): Promise<string>
  resetPassword(resetToken: string, password: string): Promise<string>
  resendVerification(emailOrUsername: string): Promise<string>
  /** Gives the user's e-mail address. */
  verifyEmailAndLogin(verificationToken: string): Promise<string>
  /** Tells the server which deployment the user works with; the role may change with it. */
  updateUserRole(deploymentType: DeploymentType): Promise<void>
}

/** How somebody comes to a session: by name and password, by a new account, or by a link in a mail. */
export const signingIn: SessionOperations<SigningIn> = (set, get) => {
  function enter(token: string): void {
    adoptToken(token)
    // Until the host has first answered, this lets a sign-in on the form win over an older token
    // that the host reports for somebody else.
    set({ hasSignedIn: true })
  }

  // Replaces the user's token, roles and admin flag together and leaves the rest, such as the
  // workspace. Without a user in the store the role is dropped.
  function takeRole(role: { token: string; roles: readonly string[]; isAdmin: boolean }): void {
    const { user } = get()
    if (!user) return
    adoptToken(role.token)
    set({ user: { ...user, ...role } })
  }

  // A failed role request does not undo the sign-in: the roles in the sign-in answer decide
  // instead. An empty role answer, or a sign-out meanwhile, leaves `needsWorkspaceSelection` as it
  // was.
  async function settleRole(
    name: string,
    answer: SignInAnswer,
    workspaceId: string | undefined,
  ): Promise<void> {
    const deploymentType = readStoredDeploymentType()
    const { signOuts } = get()
    let isAdministrator = answer.isAdmin === true || isAdminRole(answer.roles)
    if (deploymentType) {
      try {
        const role = await requestRole(name, deploymentType)
        if (!role || get().signOuts !== signOuts) return
        takeRole(role)
        isAdministrator = role.isAdmin || isAdminRole(role.roles)
      } catch (error) {
        console.error("[AuthContext] Failed to update role after sign-in:", error)
        if (get().signOuts !== signOuts) return
      }
    }
    set({
      needsWorkspaceSelection: computeNeedsWorkspaceSelection(deploymentType, isAdministrator, workspaceId),
    })
  }

  return {
    async login(usernameOrEmail, password) {
      try {
        const answer = signInAnswer(
          await apiClient.request("POST /api/auth/login", { body: { username: usernameOrEmail, password } }),
        )
        if (!answer.token) throw new Error(answer.error ?? "No token received from server")
        enter(answer.token)
        const user = userOf(answer.token, { email: answer.email, isAdmin: answer.isAdmin })
        // On true the store already holds the user with the workspace's token; going on would
        // overwrite that with a user who has no workspace.
        if (await get().enterLastWorkspace(user)) return
        // Has to come before `settleRole`, because `takeRole` ignores the new role while the store
        // holds no user.
        set({ user, sessionExpiredMessage: null })
        await settleRole(usernameOrEmail, answer, user.workspaceId)
      } catch (error) {
        console.error("[AuthContext]  Login failed:", error)
        if (get().showMaintenance(error)) return
        const reason = apiErrorText(error, "Invalid username or password")
        // Adds the prefix only once: "Account locked" becomes "Login failed: Account locked",
        // while a reason that already contains it passes unchanged.
        throw new Error(reason.includes("Login failed:") ? reason : `Login failed: ${reason}`)
      }
    },

    async signup(username, email, password) {
      try {
        const answer = signInAnswer(
          await apiClient.request("POST /api/auth/signup", { body: { username, email, password } }),
        )
        // An error counts even when a token comes with it. Without an error, a missing token means
        // that the address must be verified first.
        if (answer.error) throw new Error(answer.error)
        if (!answer.token) {
          return {
            requiresVerification: true,
            email: answer.email ?? email,
            isMailed: answer.isMailed,
            message:
              answer.message ?? "Registration successful! Please check your email to verify your account.",
          }
        }
        enter(answer.token)
        const user = userOf(answer.token, { email, isAdmin: answer.isAdmin }, { roles: answer.roles })
        set({ user: withoutWorkspace(user), sessionExpiredMessage: null })
        await settleRole(username, answer, user.workspaceId)
        return { requiresVerification: false }
      } catch (error) {
        console.error("[AuthContext] Signup failed:", error)
        // Thrown unchanged so that the caller can still read `requiresVerification`, which a new
        // Error made from a text would lose.
        if (readField(error, "requiresVerification")) throw error
        // Here false says only that no verification is asked for, not that somebody is signed in;
        // the maintenance screen tells the user why.
        if (get().showMaintenance(error)) return { requiresVerification: false }
        throw new Error(apiErrorText(error, "Could not create account"))
      }
    },

    // The success text leaves open whether an account has this address.
    forgotPassword: email =>
      requestMessage(apiClient.request("POST /api/auth/forgot-password", { body: { email } }), {
        success: "If the email exists in our system, a password reset link has been sent.",
        failure: "Failed to process request",
      }),
    // Adopts no token, so the new password does not sign anybody in by itself.
    resetPassword: (token, password) =>
      requestMessage(apiClient.request("POST /api/auth/reset-password", { body: { token, password } }), {
        success: "Password reset successfully!",
        failure: "Failed to reset password",
      }),
    // A user name is sent in the field `email` too.
    resendVerification: email =>
      requestMessage(apiClient.request("POST /api/auth/resend-verification", { body: { email } }), {
        success: "Verification email sent.",
        failure: "Failed to resend verification email",
      }),

    // Errors go straight to the caller, without the maintenance check that login and signup make.
    async verifyEmailAndLogin(verificationToken) {
      const answer = signInAnswer(
        await apiClient.request("GET /api/auth/verify-email", { query: { token: verificationToken } }),
      )
      if (!answer.token) throw new Error(answer.error ?? "Verification failed - no token received")
      enter(answer.token)
      const { username, email, roles, isAdmin } = answer
      const user = userOf(answer.token, { isAdmin }, { username, email, roles })
      // No role is requested on this way in: whoever has no workspace must choose one, whatever
      // the deployment type or admin flag.
      set({ user, needsWorkspaceSelection: !user.workspaceId, sessionExpiredMessage: null })
      return user.email
    },

    async updateUserRole(deploymentType) {
      const { user, signOuts } = get()
      if (!user) throw new Error("No user logged in")
      try {
        const role = await requestRole(user.username, deploymentType)
        if (!role || get().signOuts !== signOuts) return
        takeRole(role)
        set({
          needsWorkspaceSelection: computeNeedsWorkspaceSelection(
            deploymentType,
            role.isAdmin || isAdminRole(role.roles),
            get().user?.workspaceId,
          ),
        })
      } catch (error) {
        // The failure reaches the caller here, whereas `settleRole` logs it and goes on.
        console.error("[AuthContext] Failed to update user role:", error)
        throw error
      }
    },
  }
}
