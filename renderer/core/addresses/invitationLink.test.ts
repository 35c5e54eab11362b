/*
 * Checks where an invitation token is looked for: the page's own address wins over the surrounding
 * page's, and addresses for password reset or verification give none.
 */
import { expect, test } from "vitest"
import { readInvitationFromUrl } from "./invitationLink.ts"

test.each([
  ["/invitation?token=T", "", "T"],
  ["/?invite=T&email=ann@lab.org", "", "T"],
  ["/#/invite?invite=T", "", "T"],
  ["/#/projects?invite=T", "", null],
  ["/", "?token=P", "P"],
  ["/invitation?token=T", "?token=P", "T"],
  ["/verify-email?token=T", "?token=P", null],
  ["/reset-password?token=T", "", null],
])("%s in a page with %j", (address, parentQuery, token) => {
  expect(readInvitationFromUrl(new URL(address, "http://x.example"), parentQuery).token).toBe(token)
})
