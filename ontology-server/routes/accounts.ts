/*
 * Registers the routes for signing up, signing in, confirming an address, replacing a password and
 * renewing or ending a session. A handler reads its fields, throws a `Refusal` to stop, and
 * otherwise returns the record that becomes the answer. Open routes find the account by the name,
 * address or link that a visitor sends; the others get a `user` and work from its id. Where a
 * handler uses the brakes, it does so before a password is hashed or a mail is sent, so that
 * refused requests cost little.
 */
import { checkPasswordRules } from "../../protocol/passwordRules.ts"
import type { SignedIn } from "../../protocol/routes/accounts.ts"
import type { Account } from "../accounts/AccountStore.ts"
import { newPassword } from "../accounts/Accounts.ts"
import { isPassword } from "../accounts/passwords.ts"
import { rolesOf } from "../accounts/Sessions.ts"
import { whyUnreadable } from "../disk/readRecord.ts"
import { clientAddress } from "../http/clientAddress.ts"
import type { Router } from "../http/Router.ts"
import { emailAddress, usableName } from "../projects/names.ts"
import type { User } from "../projects/User.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"

/**
 * Signing in and what people do with their own account. No answer, nor the time it takes, tells a stranger whether
 * an account exists.
 */
export function accountRoutes(router: Router, { web }: Services): void {
  if (!web) return
  const { accounts, sessions, brakes, maintenance, postbox, linkMails, confirmAddresses } = web

  /** Nobody waits for a mail that no server sends. */
  const mailed = (text: string, link: string) =>
    postbox.sendsMails
      ? text
      : `This server sends no mails. Please ask your administrator for the link ${link}.`

  // Without a `user`, `begin` opens a session of its own, so two sign-ins can be signed out
  // independently. Call this only after all checks, since the token in the result lets its holder
  // in.
  const signedIn = (account: Account): SignedIn => ({
    jwt: sessions.begin(account),
    email: account.email,
    roles: rolesOf(account.isAdministrator),
    isAdmin: account.isAdministrator,
  })

  router.on(
    "POST /api/auth/login",
    async ({ body, request }) => {
      const name = body.text("username")
      refuseUnreadable(name)
      // Asked before the password is compared: once a name has had too many wrong guesses, even
      // the right password is refused until the wait is over.
      const attempt = brakes.guess(name, clientAddress(request))
      const password = body.text("password")
      const account = accounts.holder(name)
      const newcomer = accounts.newcomer(name)
      // Side by side, so that the time does not tell whether a sign-up, tried out here, has met somebody's account.
      const [isOwn, isNewcomers] = await Promise.all([
        isPassword(password, account?.passwordHash),
        newcomer && isPassword(password, newcomer.passwordHash),
      ])
      // Both ways through the `else` throw, so below it the account exists and the password was
      // its own.
      if (account && isOwn) attempt.succeeded()
      else {
        // Only someone who knows the password of a waiting sign-up learns that it waits: a wrong
        // one gets 400, the right one 403 until the mailed link is opened.
        if (!isNewcomers) throw new Refusal("invalid", "Invalid username or password")
        attempt.wasNoGuess()
        throw new Refusal(
          "forbidden",
          `Account not verified. ${mailed("Please open the link that we have mailed to you.", "that confirms your address")}`,
        )
      }
      // Whom maintenance shuts out depends on the account, so a refusal before the password check
      // would tell a stranger that the account exists.
      maintenance.refuse(account)
      return signedIn(account)
    },
    { open: true },
  )

  router.on(
    "POST /api/auth/signup",
    async ({ body, request }) => {
      const name = usableName(body.text("username"), "user")
      // Sign-in takes a name or an address in the same field, so a name must not be able to pass
      // for somebody's address.
      if (name.includes("@")) throw new Refusal("invalid", "A user name cannot contain “@”.")
      const email = emailAddress(body.text("email"))
      const password = acceptablePassword(body.text("password"))
      refuseUnreadable(email)
      brakes.mail(email, clientAddress(request))
      // Comes before `create`, so that no sign-up is stored while its link cannot go out.
      if (confirmAddresses) postbox.refuseWhileBroken()
      if (!confirmAddresses) maintenance.refuse({ email, isAdministrator: false })
      // Only without confirmation is a taken name refused openly. Otherwise the answer stays the
      // same and the mail tells: when “ann” is taken, the newcomer becomes “ann2”.
      if (!confirmAddresses && (accounts.find(name) || accounts.find(email) || accounts.isUnreadable(name)))
        throw new Refusal("conflict", "This user name or e-mail address is in use already.")
      const account = await accounts.create({
        name,
        email,
        isAdministrator: false,
        isConfirmed: !confirmAddresses,
        ...(await newPassword(password)),
      })
      if (!confirmAddresses) return signedIn(account)
      linkMails.sendUnnoticed("confirmAddress", () => account)
      return {
        email,
        message: mailed("Please check your email to verify your account.", "that confirms your address"),
        isMailed: postbox.sendsMails,
      }
    },
    { open: true },
  )

  router.on(
    "GET /api/auth/verify-email",
    async ({ query }) => {
      // A link works once; opening it again gets 400.
      const account = await accounts.redeemLink(query.text("token"), "confirmAddress")
      return { ...signedIn(account), username: account.name }
    },
    { open: true },
  )

  router.on(
    "POST /api/auth/resend-verification",
    ({ body, request }) => {
      const name = body.text("email")
      brakes.mail(name, clientAddress(request))
      postbox.refuseWhileBroken()
      // The lookup runs inside the callback and its result never reaches the answer, which is the
      // same whether or not a sign-up is waiting.
      linkMails.sendUnnoticed("confirmAddress", () => accounts.newcomer(name))
      return {
        message: mailed(
          "If this account waits for its verification, a new link is on its way.",
          "that confirms your address",
        ),
      }
    },
    { open: true },
  )

  router.on(
    "POST /api/auth/forgot-password",
    ({ body, request }) => {
      const name = body.text("email")
      refuseUnreadable(name)
      brakes.mail(name, clientAddress(request))
      postbox.refuseWhileBroken()
      linkMails.sendUnnoticed("resetPassword", () => accounts.find(name))
      return {
        message: mailed(
          "If the email exists in our system, a password reset link has been sent.",
          "to a new password",
        ),
      }
    },
    { open: true },
  )

  router.on(
    "POST /api/auth/reset-password",
    async ({ body }) => {
      const secret = body.text("token").trim()
      // Checks the link without using it up, so that after a password that breaks the rules, such
      // as “weak”, the same link still accepts a better one.
      accounts.behindLink(secret, "resetPassword")
      const password = acceptablePassword(body.text("password"))
      // The hash is ready before the link is redeemed. From then on the link is spent, and
      // sessions begun with the old password get 401.
      await accounts.redeemLink(secret, "resetPassword", await newPassword(password))
      return { message: "Password reset successfully!" }
    },
    { open: true },
  )

  // Changes no role: it reads the one that the user has and returns it with a renewed token.
  router.on("PUT /api/auth/update-role", ({ user }) => {
    const { isAdministrator } = user
    // Passing `user` keeps the new token in the session of the old one, so signing out with either
    // ends both.
    return {
      jwt: sessions.begin(accountOf(user), user),
      roles: rolesOf(isAdministrator),
      isAdmin: isAdministrator,
    }
  })

  router.on("POST /api/auth/logout", ({ user }) => sessions.end(user))

  router.on("GET /api/auth/refresh", ({ user }) => ({
    jwt: sessions.begin(accountOf(user), user),
  }))

  router.on("POST /api/auth/change-password", async ({ body, user, request }) => {
    const attempt = brakes.guess(user.id, clientAddress(request))
    // A wrong password throws before `wasNoGuess`, so the attempt still counts as a guess.
    if (!(await isPassword(body.text("currentPassword"), accountOf(user).passwordHash)))
      throw new Refusal("invalid", "The current password is wrong.")
    attempt.wasNoGuess()
    const password = await newPassword(acceptablePassword(body.text("newPassword")))
    // A link for a forgotten one, whoever asked for it, is of no more use.
    await accounts.change(user.id, () => ({ ...password, links: [] }))
    return { message: "Password changed successfully! Signing out..." }
  })

  function refuseUnreadable(nameOrEmail: string): void {
    if (accounts.isUnreadable(nameOrEmail))
      throw new Refusal("failed", `This account cannot be used. ${whyUnreadable}`)
  }

  // A signed-in user carries only an id here; if no account has it any more, the person is asked
  // to sign in again.
  function accountOf({ id }: User): Account {
    const account = accounts.get(id)
    if (!account) throw new Refusal("signedOut", "Please sign in again.")
    return account
  }
}

/**
 * Returns the password unchanged so that calls can be nested; the first argument to fail, such as
 * “short”, is refused with the text of the broken rule.
 */
function acceptablePassword(password: string): string {
  const broken = checkPasswordRules(password)
  if (broken) throw new Refusal("invalid", broken)
  return password
}
