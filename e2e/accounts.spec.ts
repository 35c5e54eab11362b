/*
 * Plays one continuous story with several people against one running server, from the first
 * sign-up to a deleted account. The steps depend on their order: the pages `olga` and `mia` stay
 * open between them, and a step begins wherever the former one left its page. `team` hands out
 * pages, the server's address and the links that were mailed, while the helpers below the test
 * find elements by exact name and fill in the forms that recur. What one person does is often
 * checked on the other's page, which shows that it has passed through the server.
 */
import type { Page } from "@playwright/test"
import { barriersOn, followSystemMode } from "./barriers.ts"
import { expect, type Team, test } from "./team.ts"

/**
 * Both sign up with this one. Mia's is replaced halfway through, Olga's stays until her account
 * ends.
 */
const password = "Abcdefg1!"
const wine = `@prefix owl: <http://www.w3.org/2002/07/owl#> .
<http://example.org/wine> a owl:Ontology .
<http://example.org/wine#Wine> a owl:Class .
`

test("a team from its first account to its last day", async ({ team }) => {
  const olga = await team.openPage()
  // Not a constant, because this page is closed when Mia is removed and the last step opens
  // another for her.
  let mia = await team.openPage()

  await test.step("Olga signs up and makes a workspace, a project and a file", async () => {
    await followSystemMode(olga)
    expect(await barriersOn(olga)).toEqual([])
    await button(olga, "Sign up").click()
    await signUp(olga, "olga", "olga@lab.org")
    await confirmAddress(team, olga, "olga@lab.org")
    expect(await barriersOn(olga)).toEqual([])
    await button(olga, "Create Your First Workspace").click()
    await olga.getByLabel("Workspace Name").fill("Lab")
    await olga.keyboard.press("Enter")
    await button(olga, "Create Your First Project").click()
    await olga.getByLabel("Project Name").fill("Cellar")
    // Shares the project with the whole workspace, so that Mia finds it right after she has
    // accepted, with no invitation to the project itself.
    await olga.getByRole("radio", { name: /^All Workspace Members/ }).check()
    await olga.keyboard.press("Enter")
    await button(olga, "Cellar").click()
    // The wait has to be set up before the click. Awaited after it, the event could already have
    // passed and the test would hang.
    const [chooser] = await Promise.all([
      olga.waitForEvent("filechooser"),
      button(olga, "Upload File").click(),
    ])
    await chooser.setFiles({ name: "wine.ttl", mimeType: "text/turtle", buffer: Buffer.from(wine) })
    await button(olga, "Open").click()
    await expect(classNamed(olga, "Wine")).toBeVisible()
  })

  await test.step("she invites Mia, who signs up from the invitation and edits", async () => {
    await backToProjects(olga, "Cellar")
    expect(await barriersOn(olga)).toEqual([])
    await button(olga, "Invite Member").click()
    await olga.getByLabel("Email Address").fill("mia@lab.org")
    await olga.getByLabel("Workspace role").selectOption("Admin")
    await button(olga, "Send Invitation").click()
    // The link must be read before "Done" closes the dialog. It is also needed later, to tell it
    // from the next link mailed to Mia.
    const invitation = await olga.getByLabel("Invitation link").inputValue()
    await button(olga, "Done").click()
    await expect(olga.getByText("Pending", { exact: true })).toBeVisible()

    await mia.goto(invitation)
    await button(mia, "Sign Up & Accept").click()
    // The address comes from the invitation, which is why `signUp` gets none for her.
    await expect(mia.getByPlaceholder("Email Address")).toHaveValue("mia@lab.org")
    await signUp(mia, "mia")
    // The invitation went to the same address, so it is named as the former link: wanted here is
    // the one that confirms the account.
    await confirmAddress(team, mia, "mia@lab.org", invitation)
    await button(mia, "Accept Invitation").click()
    await button(mia, "Cellar").click()
    await button(mia, "wine.ttl").click()
    await classNamed(mia, "Wine").click()
    await button(mia, "Add subclass").click()
    await mia.getByLabel("Class Name").fill("Red Wine")
    await mia.keyboard.press("Enter")
    await expect(classNamed(mia, "Red Wine")).toBeVisible()
  })

  await test.step("a new tab leads back to the file", async () => {
    // A tab of the same context shares cookies and storage with Mia's page. It therefore needs no
    // sign-in, and the bare address is enough to find the file again.
    const tab = await mia.context().newPage()
    await tab.goto(team.address)
    await expect(classNamed(tab, "Wine")).toBeVisible()
    await tab.close()
  })

  await test.step("the browser saves the ontology as a file, with her edit", async () => {
    await button(mia, "File").click()
    await mia.getByRole("menuitem", { name: "Export As…" }).click()
    const [download] = await Promise.all([
      mia.waitForEvent("download"),
      mia.getByRole("menuitem", { name: "Turtle (.ttl)" }).click(),
    ])
    // The parts are joined as bytes before they become text, since a character of several bytes
    // may be split between two of them.
    const content: Buffer[] = []
    for await (const part of await download.createReadStream()) content.push(part)
    expect(Buffer.concat(content).toString()).toContain("Red Wine")
  })

  await test.step("her session ends while she types; nothing is lost", async () => {
    await button(mia, "Add subclass").click()
    await mia.getByLabel("Class Name").fill("Rosé")
    // Ends the session behind this page while the name stands unsaved in its dialog. The page
    // itself is not touched.
    await setNewPassword(team, "mia", "mia@lab.org")
    // The page may notice by itself before she goes on: then there is nothing to press.
    await button(mia, "Create")
      .click({ timeout: 5000 })
      .catch(() => {})
    await expect(mia.getByText("Session expired. Please login again.")).toBeVisible()
    // Signs in where the page stands, without loading it anew, so that the dialog and its text can
    // still be there afterwards.
    await signIn(mia, "mia", "New=Passw0rd")
    await expect(mia.getByLabel("Class Name")).toHaveValue("Rosé")
    await button(mia, "Create").click()
    await expect(classNamed(mia, "Rosé")).toBeVisible()
  })

  await test.step("an administrator announces maintenance", async () => {
    const administrator = await team.openPage()
    await signIn(administrator, "admin", team.administratorPassword)
    const message = administrator.getByLabel("Custom message (shown to blocked users)")
    // The message is filled in before the switch is pressed, so that it is there when Olga's page
    // meets the maintenance.
    await message.fill("Back at noon")
    await administrator.getByRole("switch", { name: "Maintenance mode" }).click()
    await expect(administrator.getByText("Maintenance mode is ON")).toBeVisible()
    await olga.reload()
    await expect(olga.getByText("Back at noon")).toBeVisible()
    await administrator.getByRole("switch", { name: "Maintenance mode" }).click()
    await expect(administrator.getByText("Maintenance mode is OFF")).toBeVisible()
    // Mia's page may have met the maintenance too; both come back by themselves.
    await expect(olga.getByText("Workspace Members (2)")).toBeVisible()
    await expect(classNamed(mia, "Rosé")).toBeVisible()
  })

  await test.step("Mia is removed and out at once", async () => {
    await button(olga, "Remove mia").click()
    await olga.getByRole("alertdialog").getByRole("button", { name: "Remove" }).click()
    await expect(olga.getByText("Workspace Members (1)")).toBeVisible()
    // Mia's page still shows the file. Going back to the projects, without a reload, must be
    // enough to meet the refusal.
    await backToProjects(mia, "Cellar")
    await expect(mia.getByText("Couldn't open this workspace")).toBeVisible()
    await button(mia, "Switch Workspace").click()
    await expect(mia.getByText("You don't have any workspaces yet.")).toBeVisible()
    await mia.close()
  })

  await test.step("Olga deletes her account and hands the workspace over", async () => {
    // A new page has no session, so she signs in, with the password set during the earlier step.
    mia = await team.openPage()
    await signIn(mia, "mia", "New=Passw0rd")
    await expect(mia.getByText("You don't have any workspaces yet.")).toBeVisible()
    await button(olga, "Invite Member").click()
    await olga.getByLabel("Email Address").fill("mia@lab.org")
    await button(olga, "Send Invitation").click()
    await button(olga, "Done").click()
    // Her page was loaded before the invitation existed. Having an account by now, she accepts in
    // the application and needs no link.
    await mia.reload()
    await button(mia, "Lab").click()
    await button(mia, "Accept").click()
    // Mia has to be a member before Olga goes on: the workspace is handed to her by an option that
    // names her.
    await expect(mia.getByText("Workspace Members (2)")).toBeVisible()

    await button(olga, "Settings").click()
    await olga.getByRole("tab", { name: "Security" }).click()
    await button(olga, "Delete Account").click()
    await olga.getByLabel("Workspace: Lab").selectOption("Transfer to mia (mia@lab.org)")
    await button(olga, "Continue").click()
    // The button that opened the dialog has the same name, so the search is limited to the dialog.
    await olga.getByRole("alertdialog").getByRole("button", { name: "Delete Account" }).click()
    await expect(olga.getByText("Welcome to Kelvarin Studio")).toBeVisible()
    // Olga's password was never changed, so a refusal here means that the account is gone.
    await signIn(olga, "olga", password)
    await expect(olga.getByText("Login failed: Invalid username or password")).toBeVisible()
    await mia.reload()
    await expect(mia.getByText("Workspace Members (1)")).toBeVisible()
    await expect(mia.getByRole("listitem").filter({ hasText: "mia@lab.org" })).toContainText("OWNER")
  })
})

/**
 * Exact names matter: "Wine" would otherwise match "Red Wine" too, and Playwright refuses to act
 * on two matches. Standing below the test is no problem, as its body runs only after the module
 * has been loaded.
 */
const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true })
const classNamed = (page: Page, name: string) => page.getByRole("treeitem", { name, exact: true })

/**
 * To be called from inside the project, where its name is the button that offers the way back.
 */
async function backToProjects(page: Page, projectName: string) {
  await button(page, projectName).click()
  await button(page, "Back to projects").click()
}

/**
 * Ends at the notice about mails, with the address still unconfirmed. Without `address` the field
 * keeps what the page has put there.
 */
async function signUp(page: Page, name: string, address?: string) {
  await page.getByPlaceholder("Username").fill(name)
  if (address) await page.getByPlaceholder("Email Address").fill(address)
  // Without `exact` this would also find "Confirm Password".
  await page.getByPlaceholder("Password", { exact: true }).fill(password)
  await page.getByPlaceholder("Confirm Password").fill(password)
  await page.getByRole("checkbox").check()
  await button(page, "Sign Up").click()
  // Waiting for the answer ensures that the sign-up is done before a caller looks for the link.
  await expect(page.getByText("This server sends no mails.")).toBeVisible()
}

/**
 * Opens the link and goes on into the application. Callers continue without signing in.
 */
async function confirmAddress(team: Team, page: Page, address: string, formerLink?: string) {
  await page.goto(await team.linkMailedTo(address, formerLink))
  await button(page, "Login to Kelvarin Studio").click()
}

/**
 * Does not wait for the outcome, because it differs: the deleted account is refused here. Callers
 * check what they expect to see.
 */
async function signIn(page: Page, name: string, secret: string) {
  await page.getByPlaceholder("Enter your username").fill(name)
  await page.getByPlaceholder("Enter your password").fill(secret)
  await button(page, "Sign In").click()
}

/** In another browser, which ends all sessions. */
async function setNewPassword(team: Team, name: string, address: string) {
  // Noted before a new mail is requested. The address has had links before, and only one that
  // differs from this can be the reset link.
  const former = await team.linkMailedTo(address)
  const page = await team.openPage()
  await button(page, "Forgot Password?").click()
  await page.getByLabel("Email Address").fill(address)
  await button(page, "Send Reset Link").click()
  await page.goto(await team.linkMailedTo(address, former))
  // "Confirm New Password" contains this label, hence the exact match.
  await page.getByLabel("New Password", { exact: true }).fill("New=Passw0rd")
  await page.getByLabel("Confirm New Password").fill("New=Passw0rd")
  await button(page, "Reset Password").click()
  await button(page, "Sign In Now").click()
  await signIn(page, name, "New=Passw0rd")
  // Closing the page earlier could cut the sign-in short. Several elements may match the pattern,
  // so the first will do.
  await expect(page.getByText(/Workspace/).first()).toBeVisible()
  await page.close()
}
