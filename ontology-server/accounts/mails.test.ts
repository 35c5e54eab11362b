/*
 * Checks which workspace names an invitation mail repeats and which give way to a neutral phrase,
 * in subject and text alike.
 */
import { expect, test } from "vitest"
import type { Invitation } from "./AccountStore.ts"
import { mailTexts } from "./mails.ts"

const invitation: Invitation = {
  id: "1",
  workspaceId: "lab",
  email: "victim@x.org",
  role: "MEMBER",
  status: "PENDING",
  invitedBy: { name: "Eve", email: "eve@x.org" },
  createdAt: "2027-01-01T00:00:00.000Z",
}

test.each([
  ["Pizza Lab 2.0", true],
  ["Win at evil.example", false],
  ["Win at evil\uFF0Eexample", false],
  ["https://1.2.3.4", false],
  [`Your account is blocked. ${"Call this number now. ".repeat(3)}`, false],
])("whether an invitation names the workspace “%s”: %s", (name, isNamed) => {
  const { subject, text } = mailTexts(() => "https://studio.example").invitation(invitation, name)
  expect([subject.includes(name), text.includes(name)]).toEqual([isNamed, isNamed])
  expect(subject).toContain(isNamed ? "Eve invites you to “" : "Eve invites you to a workspace")
})
