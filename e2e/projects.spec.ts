/*
 * Takes the project list and a project's file library through their daily use: creating,
 * uploading, dropping, replacing, renaming and deleting. The tests share small helpers that create
 * a project, find a file's row and hand over files built in memory, so no fixture files are
 * needed. Many steps type without clicking a field first, and so also check that the page puts the
 * focus where the next key belongs.
 */
import type { Page } from "@playwright/test"
import { expect, test } from "./application.ts"

const ontology = (name: string) =>
  `@prefix owl: <http://www.w3.org/2002/07/owl#> .
<http://example.org/${name}> a owl:Ontology .
<http://example.org/${name}#Thing> a owl:Class .
`

test("from nothing to an open ontology", async ({ window }) => {
  await createProject(window, "Create Your First Project", "Cellar")
  await window.getByRole("button", { name: "Cellar", exact: true }).click()
  await expect(window.getByText("No files yet")).toBeVisible()

  await chooseFile(window, "wine.ttl", ontology("wine"))
  const wine = file(window, "wine.ttl")
  await expect(wine.getByRole("button", { name: "Open" })).toBeVisible()

  await dropFiles(window, ["red.ttl", "white.ttl"])
  await expect(file(window, "red.ttl").getByRole("button", { name: "Open" })).toBeVisible()
  await expect(file(window, "white.ttl").getByRole("button", { name: "Open" })).toBeVisible()

  await window.getByRole("button", { name: "New File" }).click()
  // No field is clicked, so New File has to put the focus into the name field itself. The name has
  // no extension here, and the address is then expected to contain drink.owl; "notes.ttl" further
  // down brings its own.
  await window.keyboard.type("food & drink")
  await window.keyboard.press("Enter")
  await expect(window).toHaveURL(/projects\/Cellar\/.*drink\.owl/)

  await window.getByRole("button", { name: "Cellar", exact: true }).click()
  // The locator made before leaving the library still works, because it is looked up afresh at
  // each use.
  await wine.getByRole("button", { name: "wine.ttl", exact: true }).click()
  await expect(window).toHaveURL(/projects\/Cellar\/.*wine\.ttl/)

  await window.getByRole("button", { name: "Cellar", exact: true }).click()
  await window.getByRole("button", { name: "New File" }).click()
  await window.keyboard.type("notes.ttl")
  await window.keyboard.press("Enter")
  await expect(window.getByText("This ontology has no classes yet")).toBeVisible()
  // The fresh file has no class to select, so this also checks that a first class can be created
  // from an empty ontology.
  await window.keyboard.press("Control+e")
  await window.keyboard.type("Note")
  await window.keyboard.press("Enter")
  await expect(window.getByRole("treeitem", { name: "Note", exact: true })).toBeVisible()
})

test("a file that cannot be used says why, and a mended one takes its place", async ({ window }) => {
  await createProject(window, "Create Your First Project", "Cellar")
  await window.getByRole("button", { name: "Cellar", exact: true }).click()
  // The IRI that opens with "<" is never closed, so parsing fails in the first line, and the
  // message has to name that line.
  await chooseFile(window, "wine.ttl", "this is no <ontology")
  const wine = file(window, "wine.ttl")
  await expect(wine.getByText(/^Import failed: .*line 1/)).toBeVisible()

  // The failed file still holds its name, so the mended one meets a conflict and takes its place
  // only after Replace.
  await chooseFile(window, "wine.ttl", ontology("wine"))
  const problem = window.getByRole("alert").filter({ hasText: "wine.ttl was not added" })
  await expect(problem).toContainText("already exists in this project")
  await problem.getByRole("button", { name: "Replace" }).click()
  await expect(wine.getByRole("button", { name: "Open" })).toBeVisible()
  await expect(problem).toBeHidden()
})

test("projects are found, renamed and deleted by keyboard alone", async ({ window, server }) => {
  for (const name of ["Wine", "Beer", "Bread"])
    await server.request("/api/projects", {
      workspaceId: "desktop-workspace-local",
      name,
      description: "",
      shareWith: null,
    })
  await window.reload()
  const keyboard = window.keyboard
  await window.getByPlaceholder("Search projects...").focus()
  // Case must not matter: of Wine, Beer and Bread only Beer contains "be", which gives the count
  // of 1.
  await keyboard.type("BE")
  await expect(window.getByRole("heading", { name: "Projects (1)" })).toBeVisible()

  await window.getByRole("button", { name: "Beer", exact: true }).focus()
  await keyboard.press("Tab")
  await keyboard.press("Enter")
  await keyboard.press("ArrowDown")
  await keyboard.press("Enter")
  await expect(window.getByRole("dialog", { name: "Rename Project" })).toBeVisible()
  // Bread is taken by another project, so the dialog must refuse it. This works only if the old
  // name is selected when the dialog opens; otherwise the keys would add to "Beer" and give a name
  // that nobody holds.
  await keyboard.type("Bread")
  await keyboard.press("Enter")
  await expect(window.getByRole("dialog").getByRole("alert")).toContainText("Bread")
  // After the refusal the typed name is still in the field and has to be selected before another
  // can replace it.
  await keyboard.press("Control+a")
  await keyboard.type("Better beer")
  await keyboard.press("Enter")
  await expect(window.getByRole("button", { name: "Better beer", exact: true })).toBeVisible()

  await window.getByRole("button", { name: "Actions for Better beer" }).press("Enter")
  // End jumps to the last entry of the menu, which is the one that deletes.
  await keyboard.press("End")
  await keyboard.press("Enter")
  const question = window.getByRole("alertdialog", { name: "Delete Project" })
  await expect(question).toContainText("Better beer")
  // The question does not open with the focus on the button that deletes; one Tab leads there.
  await keyboard.press("Tab")
  await keyboard.press("Enter")
  await expect(question).toBeHidden()
  // The search for "BE" is still in force. "Better beer" matched it too, so its deletion leaves an
  // empty result although Wine and Bread still exist.
  await expect(window.getByText("No projects found matching your search")).toBeVisible()
})

/**
 * The caller names the button that opens the dialog. Waiting until the dialog is gone keeps the
 * next step from acting on a page that is still covered.
 */
async function createProject(window: Page, button: string, name: string) {
  await window.getByRole("button", { name: button }).click()
  await window.getByLabel("Project Name").fill(name)
  await window.getByRole("button", { name: "Create Project" }).click()
  await expect(window.getByRole("dialog")).toBeHidden()
}

/**
 * Finds the row by the button that bears exactly the file's name, so that text elsewhere in a row,
 * such as an error message, cannot match.
 */
function file(window: Page, name: string) {
  return window.getByRole("listitem").filter({ has: window.getByRole("button", { name, exact: true }) })
}

async function chooseFile(window: Page, name: string, content: string) {
  const upload = window.getByRole("button", { name: "Upload File" })
  await expect(upload).toBeEnabled()
  // The wait for the chooser has to begin before the click; if the click were awaited first, the
  // event could pass unnoticed.
  const [chooser] = await Promise.all([window.waitForEvent("filechooser"), upload.click()])
  await chooser.setFiles({ name, mimeType: "text/turtle", buffer: Buffer.from(content) })
}

async function dropFiles(window: Page, names: readonly string[]) {
  const files = names.map(name => ({ name, content: ontology(name) }))
  // A DataTransfer with files can exist only inside the browser, so it is built there, and a
  // handle to that one object goes along with both events.
  const dataTransfer = await window.evaluateHandle(dropped => {
    const transfer = new DataTransfer()
    for (const { name, content } of dropped) transfer.items.add(new File([content], name))
    return transfer
  }, files)
  const library = window.getByRole("main")
  await library.dispatchEvent("dragenter", { dataTransfer })
  await expect(window.getByText("Drop files to add them to Cellar")).toBeVisible()
  await library.dispatchEvent("drop", { dataTransfer })
}
