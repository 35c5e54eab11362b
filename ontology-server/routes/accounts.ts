import { nameKey } from "../../protocol/ontologyFiles.ts"
import { checkPasswordRules } from "../../protocol/passwordRules.ts"
import type { SignedIn } from "../../protocol/routes/accounts.ts"
import type { Account } from "../accounts/AccountStore.ts"
import { newPassword } from "../accounts/Accounts.ts"
import type { Mail } from "../accounts/Postbox.ts"
import { isPassword } from "../accounts/passwords.ts"
import { rolesOf } from "../accounts/Sessions.ts"
import { Slowdown } from "../accounts/Slowdown.ts"
import { clientAddress } from "../http/clientAddress.ts"
import type { RequestContext, Router } from "../http/Router.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"
import { emailAddress, usableName } from "../store/names.ts"
import type { User } from "../store/User.ts"

const second = 1000

/**
 * Signing in and what people do with their own account. No answer, nor the time it takes, tells a stranger whether
 * an account exists.
 */
export function accountRoutes(router: Router, { web }: Services): void {
  if (!web) return
  const { accounts, sessions, maintenance, postbox, mails, confirmAddresses } = web

  const guesses = { byName: new Slowdown(5, 20 * second), byAddress: new Slowdown(30, 5 * second) }
  const mailings = { byName: new Slowdown(5, 60 * second), byAddress: new Slowdown(30, 20 * second) }

  const signedIn = (account: Account): SignedIn => ({
    jwt: sessions.begin(account),
    email: account.email,
    roles: rolesOf(account.isAdministrator),
    isAdmin: account.isAdministrator,
  })

  router.on(
    "POST /api/auth/login",
    async context => {
      const name = context.body.text("username")
      const forgive = slowDown(guesses, context, name)
      const password = context.body.text("password")
      const account = accounts.holder(name)
      const isOwn = await isPassword(password, account?.passwordHash)
      if (!account || !isOwn) {
        // Also for a name that has an account: else a sign-up, tried out here, would tell that it has one.
        if (!(await isPassword(password, accounts.newcomer(name)?.passwordHash)))
          throw new Refusal("invalid", "Invalid username or password")
        forgive()
        throw new Refusal(
          "forbidden",
          "Account not verified. Please open the link that we have mailed to you.",
        )
      }
      forgive()
      maintenance.refuse(account)
      return signedIn(account)
    },
    { open: true },
  )

  router.on(
    "POST /api/auth/signup",
    async context => {
      const { body } = context
      const name = usableName(body.text("username"), "user")
      if (name.includes("@")) throw new Refusal("invalid", "A user name cannot contain “@”.")
      const email = emailAddress(body.text("email"))
      const password = acceptablePassword(body.text("password"))
      slowDown(mailings, context, email)
      if (!confirmAddresses) maintenance.refuse({ email, isAdministrator: false })
      if (!confirmAddresses && (accounts.find(name) || accounts.find(email)))
        throw new Refusal("conflict", "This user name or e-mail address is in use already.")
      const account = await accounts.create({
        name,
        email,
        isAdministrator: false,
        isConfirmed: !confirmAddresses,
        ...(await newPassword(password)),
      })
      if (!confirmAddresses) return signedIn(account)
      postbox.sendUnnoticed(() => confirmationMail(account))
      return { email, message: "Please check your email to verify your account." }
    },
    { open: true },
  )

  router.on(
    "GET /api/auth/verify-email",
    async ({ query }) => {
      const account = await accounts.redeemLink(query.text("token"), "confirmAddress")
      return { ...signedIn(account), username: account.name }
    },
    { open: true },
  )

  router.on(
    "POST /api/auth/resend-verification",
    context => {
      const name = context.body.text("email")
      slowDown(mailings, context, name)
      postbox.sendUnnoticed(async () => {
        const account = accounts.newcomer(name)
        return account && confirmationMail(account)
      })
      return { message: "If this account waits for its verification, a new link is on its way." }
    },
    { open: true },
  )

  router.on(
    "POST /api/auth/forgot-password",
    context => {
      const name = context.body.text("email")
      slowDown(mailings, context, name)
      postbox.sendUnnoticed(async () => {
        const account = accounts.find(name)
        return account && mails.resetPassword(account, await accounts.newLink(account, "resetPassword"))
      })
      return { message: "If the email exists in our system, a password reset link has been sent." }
    },
    { open: true },
  )

  router.on(
    "POST /api/auth/reset-password",
    async ({ body }) => {
      const secret = body.text("token").trim()
      accounts.behindLink(secret, "resetPassword")
      const password = acceptablePassword(body.text("password"))
      await accounts.redeemLink(secret, "resetPassword", await newPassword(password))
      return { message: "Password reset successfully!" }
    },
    { open: true },
  )

  router.on("PUT /api/auth/update-role", ({ user }) => {
    const { isAdministrator } = user
    return {
      jwt: sessions.begin(accountOf(user), user.workspaceId),
      roles: rolesOf(isAdministrator),
      isAdmin: isAdministrator,
    }
  })

  router.on("GET /api/auth/refresh", ({ user }) => ({
    jwt: sessions.begin(accountOf(user), user.workspaceId),
  }))

  router.on("POST /api/auth/change-password", async context => {
    const { body, user } = context
    const forgive = slowDown(guesses, context, user.id)
    if (!(await isPassword(body.text("currentPassword"), accountOf(user).passwordHash)))
      throw new Refusal("invalid", "The current password is wrong.")
    forgive()
    await accounts.change(user.id, await newPassword(acceptablePassword(body.text("newPassword"))))
    return { message: "Password changed successfully! Signing out..." }
  })

  async function confirmationMail(account: Account): Promise<Mail> {
    const holder = accounts.holder(account.email)
    if (holder) return mails.addressInUse(holder)
    const named = { ...account, name: accounts.freeName(account) }
    return mails.confirmAddress(named, await accounts.newLink(account, "confirmAddress"))
  }

  function accountOf({ id }: User): Account {
    const account = accounts.get(id)
    if (!account) throw new Refusal("signedOut", "Please sign in again.")
    return account
  }
}

interface Slowdowns {
  readonly byName: Slowdown
  readonly byAddress: Slowdown
}

/** Counts a try for the name and for the sender's address; the answer takes it back. */
function slowDown(
  { byName, byAddress }: Slowdowns,
  { request, response }: RequestContext,
  name: string,
): () => void {
  const tries = [
    { slowdown: byName, who: nameKey(name) },
    { slowdown: byAddress, who: clientAddress(request) },
  ]
  for (const { slowdown, who } of tries) {
    const seconds = Math.ceil(slowdown.wait(who) / second)
    if (seconds === 0) continue
    response.setHeader("Retry-After", seconds)
    throw new Refusal("tooMany", `There were too many attempts. Please try again in ${seconds} seconds.`)
  }
  return () => {
    for (const { slowdown, who } of tries) slowdown.forgive(who)
  }
}

function acceptablePassword(password: string): string {
  const broken = checkPasswordRules(password)
  if (broken) throw new Refusal("invalid", broken)
  return password
}
