/*
 * Uploads an OBO file through the interface, adds a term in the tree, then renames another in the
 * source view. After the first save the stored file is compared with the uploaded text line by
 * line, and after the second the tree has to show what was typed in the source.
 */
import { readdir, readFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, test } from "./application.ts"

const example = new URL("../examples/clouds.obo", import.meta.url)

test("an OBO file is opened, edited in tree and source, and stays what it was apart from the edits", async ({
  window: page,
  folder,
}) => {
  const button = (name: string) => page.getByRole("button", { name, exact: true })
  const row = (name: string) => page.getByRole("treeitem", { name, exact: true })
  const text = await readFile(example, "utf8")
  // Searches everything below the server's folder for the file by its opening words, so the test
  // needs no knowledge of where it is stored. Only lines that the uploaded text lacks are
  // returned: what a new term has in common with the old text, such as a [Term] header, does not
  // appear.
  const storedLines = async () => {
    const entries = await readdir(join(folder, "server"), { recursive: true, withFileTypes: true })
    const files = entries.filter(entry => entry.isFile())
    // Some are gone by the time they are read.
    const contents = await Promise.all(
      files.map(file => readFile(join(file.parentPath, file.name), "utf8").catch(() => "")),
    )
    const stored = contents.find(content => content.startsWith("! What floats")) ?? ""
    return stored.split("\n").filter(line => !text.split("\n").includes(line))
  }

  await button("New Project").first().click()
  await page.getByLabel("Project Name").fill("Sky")
  await button("Create Project").click()
  await expect(page.getByRole("dialog")).toBeHidden()
  await page.getByText("Sky", { exact: true }).first().click()
  // The wait for the file chooser is set up before the click, since the event could otherwise pass
  // before anyone listens.
  const [chooser] = await Promise.all([page.waitForEvent("filechooser"), button("Upload File").click()])
  await chooser.setFiles({ name: "clouds.obo", mimeType: "text/plain", buffer: Buffer.from(text) })
  await button("clouds.obo").click()

  await row("cloud").click()
  // Opens the selected row, so that stratus below it can be clicked.
  await page.keyboard.press("ArrowRight")
  await row("stratus").click()
  await page.keyboard.press("Control+e")
  await page.getByLabel("Name").fill("Fog")
  await page.keyboard.press("Enter")
  await expect(row("Fog")).toBeVisible()
  await page.keyboard.press("Control+s")
  await expect(page.getByText("Your changes were saved.").first()).toBeVisible()
  // The new term is a child of stratus because that row was selected when the shortcut was
  // pressed. A rewritten line elsewhere in the file would show up here as a further entry.
  await expect
    .poll(storedLines)
    .toEqual([
      "id: http://purl.obolibrary.org/obo/cloud.owl#Fog",
      "name: Fog",
      "is_a: CLOUD:0000003 ! stratus",
    ])

  await page.getByRole("tab", { name: "Code View" }).click()
  await button("OBO").click()
  await expect(page.locator(".code-line", { hasText: "name: cumulus" })).toBeVisible()
  await page.getByRole("main").getByRole("button", { name: "Edit" }).click()
  // With force, Playwright clicks at the line's position even if another element lies on top of
  // it. End then moves the caret behind "cumulus", so the typed text makes the line "name: cumulus
  // humilis".
  await page.locator(".code-line", { hasText: "name: cumulus" }).click({ force: true })
  await page.keyboard.press("End")
  await page.keyboard.type(" humilis")
  await page.keyboard.press("Control+s")
  await expect(page.getByText("Your changes were saved.").first()).toBeVisible()
  await page.getByRole("tab", { name: "Entities" }).click()
  await expect(row("cumulus humilis")).toBeVisible()
})
