/*
 * Plays one long visit to the page inside a code editor, from signing in to signing out. The
 * fixtures start the editor and a fake language model, and hand the editor's origin to the team's
 * server as an allowed one. The steps share one window and one session, so each needs the state
 * that the former left behind. What the page entrusts to the editor is checked from outside, in
 * the editor's `keys` and `exports`.
 */
import type { FrameLocator } from "@playwright/test"
import { tokenFor } from "../ontology-server/testPeople.ts"
import { type FakeModel, startFakeModel } from "../scripts/fakeModel/startFakeModel.ts"
import { type CodeEditor, startCodeEditor } from "./codeEditor.ts"
import { expect, type Team, test as team } from "./team.ts"

const menu = `@prefix : <http://example.org/menu#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
<http://example.org/menu> a owl:Ontology .
:Soup a owl:Class ; rdfs:comment "Eaten with a spoon." .
`
const password = "Abcdefg1!"

const test = team.extend<{ readonly editor: CodeEditor; readonly model: FakeModel }>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads the pattern
  editor: async ({}, use) => {
    const editor = await startCodeEditor()
    await use(editor)
    await editor.close()
  },
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads the pattern
  model: async ({}, use) => {
    const model = await startFakeModel()
    await use(model)
    await model.close()
  },
  // Depending on `editor` makes Playwright start it first; its port, and with it the origin, is
  // unknown until then.
  allowedOrigins: async ({ editor }, use) => use([editor.origin]),
  people: { ann: "OWNER", ben: null },
})

test("in a code editor one signs in, edits, asks a plugin and the assistant, and exports; a stranger's frame gets nowhere", async ({
  team,
  editor,
  model,
}) => {
  await team.shareFile("ann", "Menu", "menu.ttl", menu)
  // The page's own form asks for a password, so one has to be set before the page is opened.
  await choosePassword(team, "ann")
  const window = await team.openPage("/config.js")
  const page = await editor.open(window, team.address, model.settings)

  await test.step("she signs in on the page's own form", async () => {
    await page.getByPlaceholder("Enter your username").fill("ann")
    await page.getByPlaceholder("Enter your password").fill(password)
    await button(page, "Sign In").click()
    await page.getByText("Lab", { exact: true }).click()
    // In such a frame the browser refuses the system's own picker.
    await Promise.all([window.waitForEvent("filechooser"), button(page, "Browse…").click()])
    await button(page, "Menu").click()
    await button(page, "menu.ttl").click()
    await expect(row(page, "Soup")).toBeVisible()
  })

  await test.step("whatever the frame of another extension says, she stays who and where she is", async () => {
    const stranger = window.frameLocator("#stranger").locator("html")
    const messages = [
      { type: "storedAuthToken", token: tokenFor("ben") },
      { type: "loggedOut" },
      { type: "pendingFileUpload", fileName: "theirs.ttl", fileContent: "", fileSize: 0 },
      { type: "loadingFailed", error: "Not from here" },
    ]
    // This runs inside the stranger's frame. From there `parent` is the editor's window and its
    // first frame is the page, which thus gets messages of the right form from the wrong sender.
    await stranger.evaluate((_, sent) => {
      for (const message of sent) parent.frames[0]?.postMessage(message, "*")
    }, messages)
  })

  await test.step("an edit, which a plugin sees", async () => {
    await row(page, "Soup").click()
    await button(page, "Add subclass").click()
    await page.getByLabel("Class Name").fill("Ramen")
    await window.keyboard.press("Enter")
    await expect(row(page, "Ramen")).toBeVisible()
    // Looked at only after an edit has gone through. Right after the messages were sent, the text
    // could be missing merely because they had not been handled yet.
    await expect(page.getByText("Not from here")).toHaveCount(0)
    await page.getByRole("tab", { name: "SPARQL Query" }).click()
    // Ramen exists only through the edit just made, so the query has to see that edit and not just
    // the file as it was shared.
    await page.getByRole("textbox", { name: "Query" }).fill("SELECT ?soup { ?soup rdfs:subClassOf :Soup }")
    await button(page, "Run").click()
    await expect(page.getByRole("cell", { name: "Ramen" })).toBeVisible()
  })

  await test.step("a question to a language model, with a key that the editor keeps", async () => {
    await page.getByRole("tab", { name: "Code View" }).click()
    await button(page, "Turtle").click()
    await button(page, "Ask AI").click()
    const panel = page.getByRole("region", { name: "Ask AI" })
    await panel.getByRole("button", { name: /^Add API key/ }).click()
    await panel.getByRole("tab", { name: "Anthropic Claude" }).click()
    await panel.getByLabel("Anthropic Claude API key").fill("claude-key")
    await window.keyboard.press("Enter")
    await expect(panel.getByRole("button", { name: "Change key" })).toBeVisible()
    await window.keyboard.press("Escape")
    // Read once without polling, as the button "Change key" has already shown that the key was
    // taken.
    expect(editor.keys.assistant).toBe("claude-key")
    await panel.getByRole("combobox", { name: "Message to the assistant" }).fill("explain :Soup")
    await window.keyboard.press("Enter")
    // The question does not contain this sentence; it is the comment on Soup in the file.
    await expect(panel.getByRole("log")).toContainText("Eaten with a spoon.")
  })

  await test.step("an export", async () => {
    await button(page, "File").click()
    await page.getByRole("menuitem", { name: "Export As…" }).click()
    await page.getByRole("menuitem", { name: "Turtle (.ttl)" }).click()
    // The click returns before the editor has fetched the file and stored it, hence the polling.
    await expect.poll(() => editor.exports.get("menu.ttl")).toContain("Ramen")
  })

  await test.step("loaded anew, the page comes back to the file", async () => {
    await page.locator("body").evaluate(body => {
      // The mark vanishes with the old document. Without waiting for that, the row could be found
      // in the page as it was before the reload.
      body.id = "former"
      location.reload()
    })
    await expect(page.locator("#former")).toHaveCount(0)
    await expect(row(page, "Soup")).toBeVisible()
  })

  await test.step("signing out leaves the editor no key", async () => {
    await button(page, "Logout").click()
    await expect(page.getByPlaceholder("Enter your username")).toBeVisible()
    // The editor starts with `hasZotero` true and an assistant key was saved above, so both values
    // show that the page had them cleared.
    expect(editor.keys).toEqual({ assistant: "", hasZotero: false })
  })
})

/**
 * Matches exactly, because "Menu" would otherwise also find "menu.ttl": by default case is ignored
 * and a part of the name is enough.
 */
const button = (page: FrameLocator, name: string) => page.getByRole("button", { name, exact: true })
const row = (page: FrameLocator, name: string) => page.getByRole("treeitem", { name, exact: true })

/**
 * Goes the way of a forgotten password: asks for the mail, takes the token from its link up to the
 * next white space, and sets the password with it. A refused reset stops the test here and not
 * later at the sign-in form.
 */
async function choosePassword({ address, linkMailedTo }: Team, name: string): Promise<void> {
  const post = (path: string, body: object) =>
    fetch(`${address}/api/auth/${path}`, {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify(body),
    })
  await post("forgot-password", { email: `${name}@x.org` })
  const token = /token=(\S+)/.exec(await linkMailedTo(`${name}@x.org`))?.[1]
  expect((await post("reset-password", { token, password })).ok).toBe(true)
}
