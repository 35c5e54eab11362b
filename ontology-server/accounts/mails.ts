/*
 * Builds the mails about accounts and invitations as plain objects and leaves sending them to the
 * caller. The site's address comes as a function that is called anew for each link, so a changed
 * address shows in the next mail. Account secrets and invitation ids become links in the same way,
 * and an invitation's mail contains the very link that `invitationLink` gives.
 */
import type { Account, Invitation } from "./AccountStore.ts"
import { daysToAnswer } from "./Invitations.ts"
import type { Mail } from "./Postbox.ts"

/** What the server writes to people. `site` is the page's address. */
export interface MailTexts {
  confirmAddress(account: Account, secret: string): Mail
  addressInUse(account: Account): Mail
  resetPassword(account: Account, secret: string): Mail
  invitation(invitation: Invitation, workspaceName: string): Mail
  invitationLink(invitation: Invitation): string
}

const longestName = 60

/**
 * Anybody can sign up or invite people under a name that is a message, or that mail programs would make a link of. Such a name is
 * not passed on to strangers.
 */
function harmless(name: string, otherwise: string): string {
  // NFKC first turns look-alikes such as a full-width dot or slash into the plain characters. A
  // dot counts only between a non-space and a letter: “evil.example” is replaced, “Lab 2.0” and
  // “Dr. Who” are kept.
  return name.length > longestName || /[/\\@]|\S\.\p{L}/u.test(name.normalize("NFKC")) ? otherwise : name
}

const ignore = "If this was not you, you need not do anything."

export function mailTexts(site: () => string): MailTexts {
  // Encoding keeps characters such as & or + in a secret from changing the query.
  const link = (path: string, secret: string) => `${site()}/${path}?token=${encodeURIComponent(secret)}`
  const invitationLink = ({ id }: Invitation) => link("invitation", id)
  return {
    invitationLink,
    // With an empty replacement, `&&` yields the empty string, so an unsuitable name drops its
    // whole sentence instead of leaving a gap in it.
    confirmAddress: ({ email, name }, secret) => ({
      to: email,
      subject: "Confirm your address for Kelvarin Studio",
      text: [
        `Somebody has signed up for Kelvarin Studio with this address.${harmless(name, "") && ` The user name is ${name}.`}`,
        `To confirm it, open this link within 24 hours:\n${link("verify-email", secret)}`,
        ignore,
      ].join("\n\n"),
    }),
    addressInUse: ({ email, name }) => ({
      to: email,
      subject: "You have an account of Kelvarin Studio already",
      text: [
        `Somebody has tried to sign up for Kelvarin Studio with this address. Your account's user name is ${name}.`,
        `Sign in here; if you do not know your password any more, choose “Forgot Password?”:\n${site()}/login`,
        ignore,
      ].join("\n\n"),
    }),
    resetPassword: ({ email, name }, secret) => ({
      to: email,
      subject: "A new password for Kelvarin Studio",
      text: [
        `Somebody has asked for a new password for your account ${name}.`,
        `To set one, open this link within an hour:\n${link("reset-password", secret)}`,
        ignore,
      ].join("\n\n"),
    }),
    invitation(invitation, workspaceName) {
      const { email, invitedBy } = invitation
      // The quotation marks go in with the name so that the replacement stands without them. They
      // count towards the length, which leaves 58 characters for the name.
      const workspace = harmless(`“${workspaceName}”`, "a workspace")
      return {
        to: email,
        subject: `${harmless(invitedBy.name, "Somebody")} invites you to ${workspace}`,
        text: [
          `${harmless(invitedBy.name, "Somebody")} (${invitedBy.email}) invites you to work together in ${workspace} in Kelvarin Studio.`,
          `To accept, open this link within ${daysToAnswer} days:\n${invitationLink(invitation)}`,
        ].join("\n\n"),
      }
    },
  }
}
