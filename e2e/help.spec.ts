/*
 * Opens the bug report and the download page over a running editor and checks that both can be
 * left without harm to it. While the report is open it must be the only one to react to keys, and
 * the focus has to return to where it came from. The download page is visited with unsaved text in
 * the source view, which must still be there afterwards.
 */
import { expect, test } from "./team.ts"

const menu = `
@prefix : <http://x.org/menu#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
<http://x.org/menu> a owl:Ontology .
:Soup a owl:Class .`

test.use({ people: { ann: "OWNER" } })

test("reports and downloads cover the editor, take its keys, and leave it as it was", async ({ team }) => {
  await team.shareFile("ann", "Kitchen", "menu.ttl", menu)
  const page = await team.openPage("/projects/Kitchen/files/menu.ttl", "ann")
  // With Soup selected, the shortcut pressed later would have a class to act on.
  await page.getByRole("treeitem", { name: "Soup" }).click()
  await page.getByRole("button", { name: "Help" }).click()
  await page.getByRole("menuitem", { name: "Report Bug" }).click()
  await expect(page.getByText("Project: Kitchen")).toBeVisible()
  await expect(page.getByLabel(/^Title/)).toBeFocused()
  // Away from the text fields, so that no field takes the key in place of the page.
  await page.getByRole("button", { name: "Back to app" }).focus()
  // Else it would ask for a new class below Soup.
  await page.keyboard.press("Control+e")
  await expect(page.getByRole("dialog")).toHaveCount(1)
  await page.getByLabel(/^Title/).fill("It breaks")
  await page.getByLabel(/^Description/).fill("Whenever I stir")
  await page.getByRole("button", { name: "Submit Bug Report" }).click()
  await expect(page.getByText("Bug reported successfully!")).toBeVisible()
  await expect(page.getByRole("dialog")).toHaveCount(0)
  await expect(page.getByRole("button", { name: "Help" })).toBeFocused()

  await page.getByRole("tab", { name: "Code View" }).click()
  await page.getByRole("main").getByRole("button", { name: "Edit" }).click()
  // Appended after the last statement, where a Turtle comment leaves the ontology's content
  // unchanged.
  await page.getByRole("textbox", { name: "Source text" }).press("Control+End")
  await page.keyboard.type("# Not saved yet")
  await page.getByRole("link", { name: "Desktop" }).click()
  await expect(page.getByText("This server offers no installer yet.")).toBeVisible()
  await page.getByRole("button", { name: "Back to app" }).click()
  await expect(page.getByRole("textbox", { name: "Source text" })).toHaveValue(/# Not saved yet/)
})
