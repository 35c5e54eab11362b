/*
 * Drives the desktop application from outside and checks what it does with files on this computer.
 * A test writes Turtle text into a shared temporary folder, hands the file over by start argument,
 * second start, system event, file input or dialog, and then looks at the page, the file on disk
 * or the exit code. Projects and drafts are made directly on the server, behind the page, so a
 * reload has to come before the page is asked for them. Native dialogs, windows and notifications
 * are reached through `desktop.control`, the rest through the page.
 */
import { execFileSync } from "node:child_process"
import { appendFileSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { Page } from "@playwright/test"
import { launchDesktop } from "../chromium-shell/testInterface.ts"
import { expect, pageAddress, type Server, startDesktop, storeFile, test } from "./application.ts"

/**
 * Made while the module loads, because the first group already calls `saveDocument` when its tests
 * are declared, before one of them runs.
 */
const documents = mkdtempSync(join(tmpdir(), "kelvarin-documents-"))
/**
 * "Red" occurs once in this text, so `replace("Red", …)` renames the class completely. The line
 * break at the end lets the git test append further statements.
 */
const ontology = `@prefix owl: <http://www.w3.org/2002/07/owl#> .
<http://example.org/wine> a owl:Ontology .
<http://example.org/wine#Red> a owl:Class .
`
/**
 * Writes the same starting text whatever was there, so a test that reuses a name such as wine.ttl
 * begins afresh.
 */
const saveDocument = (name: string) => {
  writeFileSync(join(documents, name), ontology)
  return join(documents, name)
}

// This process may run several of the tests, in any order.
process.once("exit", () => rmSync(documents, { recursive: true, force: true }))

test.describe("started with a file", () => {
  // A switch stands beside the path, and the dashboard is still expected to name wine.ttl.
  test.use({ desktopArguments: [saveDocument("wine.ttl"), "--some-switch"] })

  test("the dashboard offers it, also after a reload; it goes into a project once and opens, also at the next start", async ({
    window: page,
    desktop,
    desktopArguments,
    folder,
    server,
  }) => {
    await createProject(server, "Cellar")
    await expect(page.getByText("File Ready to Upload: wine.ttl")).toBeVisible()
    await page.reload()
    await expect(page.getByText("File Ready to Upload: wine.ttl")).toBeVisible()
    await bringIntoProject(page)
    // The folder has a random name, so the end of the path is what can be compared.
    expect(await page.evaluate(() => window.desktopBridge?.getActiveFilePath())).toMatch(/wine\.ttl$/)
    // From now on the file only comes to the front.
    await page.reload()
    // An absent text also counts as hidden, so the server is asked as well: a `fileCount` of 1
    // after another load with the same argument shows that the file was not added twice.
    await expect(page.getByText("File Ready to Upload")).toBeHidden()
    const { projects } = await server.request<{ projects: unknown }>("/api/projects/my")
    expect(projects).toMatchObject([{ name: "Cellar", fileCount: 1 }])

    await desktop.end()
    // The same folder, server and arguments meet a project that holds the file by now. The row has
    // to appear without a click on the project.
    const again = startDesktop(folder, server, desktopArguments)
    const next = await again.page(pageAddress())
    await expect(next.getByRole("treeitem", { name: "Red" })).toBeVisible()
    await again.end()
  })
})

test("a second start and the system hand their files to the window that is open", async ({
  window: page,
  desktop,
  folder,
}) => {
  // Waits until the dashboard is drawn before files are handed to it.
  await expect(page.getByRole("heading", { name: "My projects" })).toBeVisible()
  saveDocument("beer.ttl")
  // This start names the data folder of the application that is running, so it passes its file on
  // and ends with 0. "beer.ttl" is relative and can be found only together with `workingFolder`,
  // which has to travel along.
  const second = launchDesktop({
    userData: join(folder, "desktop"),
    arguments: ["beer.ttl"],
    workingFolder: documents,
  })
  expect(await second.exited).toBe(0)
  await expect(page.getByText("File Ready to Upload: beer.ttl")).toBeVisible()
  await desktop.control.openFile(saveDocument("bread.ttl"))
  await expect(page.getByText("File Ready to Upload: bread.ttl")).toBeVisible()
  // Neither way of handing over a file may open another window.
  expect(await desktop.control.windows()).toHaveLength(1)
})

// The second value is what the server reports after the exit: saving uses the draft up, while
// leaving without saving keeps it, so the edit is not lost.
for (const [answer, keepsDraft] of [
  ["Save & Exit", false],
  ["Exit Without Saving", true],
] as const) {
  test(`closing with unsaved changes asks: Cancel, then ${answer}`, async ({
    window: page,
    desktop,
    server,
  }) => {
    const ontologyId = await createUnsavedChange(server)
    // Used twice, because a cancelled closing must leave the window able to ask again.
    const close = async () => {
      await desktop.control.closeWindow("Kelvarin Studio")
      await expect(page.getByText("You have unsaved changes")).toBeVisible()
    }
    await page.reload()
    await openInEditor(page)

    await close()
    await page.getByRole("button", { name: "Cancel" }).click()
    await expect(page.getByText("You have unsaved changes")).toBeHidden()

    await close()
    await desktop.control.answerDialog(answer)
    // The server outlives the application, so the draft can be asked for once the process has
    // ended.
    expect(await desktop.exited).toBe(0)
    const status = await server.request(`/api/desktop/draft-status/${ontologyId}`)
    expect(status).toEqual({ hasDraft: keepsDraft })
  })
}

test("developer tools and undo belong to the application, not to the page", async ({
  window: page,
  desktop,
}) => {
  // Both lists hang on `window`, where a later `evaluate` can read them. Keys with longer names,
  // such as "Control" or "F12", are left out by the length of 1.
  await page.evaluate(() => {
    const [keys, actions]: string[][] = [[], []]
    Object.assign(window, { heard: { keys, actions } })
    addEventListener("keydown", event => event.key.length === 1 && keys?.push(event.key))
    window.desktopBridge?.onMenuUndoRedo(action => actions?.push(action))
  })
  // The splash may still be there.
  const developerTools = async () => (await desktop.control.windows()).at(-1)?.developerTools
  // Taken before F12 is pressed, so the check holds whether the tools start open or closed.
  const before = await developerTools()
  // Control+z gives undo, Control+Shift+Z and Control+y give redo, and none of these reaches the
  // page. Control+Shift+Y and Control+Alt+z are no shortcuts of the application, so the page hears
  // "Y" and "z". The held z below adds one undo for its two key-downs.
  for (const keys of [
    "F12",
    "Control+z",
    "Control+Shift+Z",
    "Control+y",
    "Control+Shift+Y",
    "Control+Alt+z",
  ]) {
    await page.keyboard.press(keys)
  }
  await page.keyboard.down("Control")
  // The second one is a key that is held down.
  for (const _ of [1, 2]) await page.keyboard.down("z")
  expect(await developerTools()).toBe(!before)
  // The actions arrive through the bridge in their own time, hence the polling.
  await expect
    .poll(() => page.evaluate(() => Reflect.get(window, "heard")))
    .toEqual({ keys: ["Y", "z"], actions: ["undo", "redo", "redo", "undo"] })
})

test("an export goes into the file that the user chooses, and asks before it undoes another program's changes", async ({
  window: page,
  desktop,
  server,
}) => {
  // Despite its name this is the joined id of project and file, which the export request expects
  // under `projectId`.
  const projectId = await createUnsavedChange(server)
  const exported = join(documents, "exported.ttl")
  // The dialog is expected to propose the name from the request in the folder that bottle.ttl was
  // opened from.
  const proposal = join(documents, "wine.ttl")
  // The export is started without waiting, since its answer comes only after the dialogs. The
  // promise goes back inside an object: returned bare, it would be awaited by the async function,
  // and the caller could not answer the dialogs that follow.
  const exportAgain = async (path: string) => {
    const outcome = page.evaluate(exportWine, projectId)
    await expect.poll(() => desktop.control.dialog()).toMatchObject({ type: "save", proposal })
    await desktop.control.answerDialog(path)
    return { outcome }
  }
  const opened = saveDocument("bottle.ttl")
  await desktop.control.openFile(opened)
  const first = await exportAgain(exported)
  expect(await first.outcome).toBe("downloadOntologyComplete")
  // This text is the annotation from the draft, so the export includes edits that are not saved
  // yet.
  expect(readFileSync(exported, "utf8")).toContain("Red and white")

  // The application knows one path from exporting and the other from opening. Both must lead to
  // the second question once their content has changed outside, and Cancel there must leave that
  // content alone.
  for (const path of [exported, opened]) {
    writeFileSync(path, "# Pulled from others")
    const second = await exportAgain(path)
    await expect
      .poll(() => desktop.control.dialog())
      .toMatchObject({ message: expect.stringContaining("is there already") })
    await desktop.control.answerDialog("Replace")
    await expect
      .poll(() => desktop.control.dialog())
      .toMatchObject({ message: expect.stringContaining("Another program has changed") })
    await desktop.control.answerDialog("Cancel")
    expect(await second.outcome).not.toBe("downloadOntologyComplete")
    expect(readFileSync(path, "utf8")).toBe("# Pulled from others")
  }
})

test("what git makes of an open file is taken over with its deletions, or put together with own edits", async ({
  window: page,
  desktop,
  server,
}) => {
  const repository = mkdtempSync(join(documents, "git-"))
  const path = join(repository, "wine.ttl")
  // Name and address are given with the command, so a commit works on a machine without git
  // settings. A failing command throws and ends the test.
  const git = (...command: string[]) =>
    execFileSync("git", ["-c", "user.name=Ana", "-c", "user.email=ana@example.org", ...command], {
      cwd: repository,
    })
  // Besides the ontology itself, first holds Red and White, second Red and Sparkling, third
  // Crimson and Sparkling.
  const versions = {
    first: `${ontology}<http://example.org/wine#White> a owl:Class .\n`,
    second: `${ontology}<http://example.org/wine#Sparkling> a owl:Class .\n`,
    third: `${ontology.replace("Red", "Crimson")}<http://example.org/wine#Sparkling> a owl:Class .\n`,
  }
  git("init", "--quiet")
  // Tagging each commit lets the test move the file between these states by name.
  for (const [name, content] of Object.entries(versions)) {
    writeFileSync(path, content)
    git("add", "wine.ttl")
    git("commit", "--quiet", "--message", name)
    git("tag", name)
  }
  git("checkout", "--quiet", "first")

  const row = (name: string) => page.getByRole("treeitem", { name })
  const question = page.getByRole("alertdialog", { name: /Another program has changed “wine.ttl”/ })
  // The window does not really lose the focus here, so the event is sent by hand; it makes the
  // application look at the file again.
  const comeBack = () => page.evaluate(() => window.dispatchEvent(new Event("focus")))
  await createProject(server, "Cellar")
  await page.reload()
  await desktop.control.openFile(path)
  await expect(page.getByText("File Ready to Upload: wine.ttl")).toBeVisible()
  await bringIntoProject(page)
  await expect(row("White")).toBeVisible()

  git("checkout", "--quiet", "second")
  await comeBack()
  // The project still equals what the file said before the checkout, so there are no own edits to
  // compare.
  await expect(question.getByRole("button", { name: "Compare" })).toBeHidden()
  await question.getByRole("button", { name: "Take the File's Version" }).click()
  await expect(row("Sparkling")).toBeVisible()
  await expect(row("White")).toBeHidden()
  // One undo takes back the whole takeover, the deletion of White as well as the new Sparkling.
  await page.keyboard.press("Control+z")
  await expect(row("White")).toBeVisible()
  await expect(row("Sparkling")).toBeHidden()

  // The project says something else than the file by now.
  git("checkout", "--quiet", "third")
  await comeBack()
  await expect(question).toBeVisible()
  // Dismissing the question settles nothing: opening the file again brings it back.
  await page.keyboard.press("Escape")
  await desktop.control.openFile(path)
  await question.getByRole("button", { name: "Compare" }).click()
  await page.getByRole("button", { name: "Use This Text" }).click()
  // Both sides started from second. The undo amounts to adding White and deleting Sparkling, and
  // git renamed Red to Crimson. Put together, that leaves White and Crimson.
  for (const name of ["White", "Crimson"]) await expect(row(name)).toBeVisible()
  for (const name of ["Red", "Sparkling"]) await expect(row(name)).toBeHidden()
  await comeBack()
  // Saving reaches the project; the file on disk changes when its own button is pressed.
  await page.keyboard.press("Control+s")
  await page.getByRole("button", { name: "Update wine.ttl" }).click()
  await expect.poll(() => readFileSync(path, "utf8")).toMatch(/#Crimson.*#White/s)

  // It is offered as long as the file says something else.
  const offer = page.getByRole("button", { name: "Update wine.ttl" })
  // Undo and save make the project differ from the file, so the offer returns. Redo and save make
  // them equal again, and it goes.
  await page.keyboard.press("Control+z")
  await expect(row("Red")).toBeVisible()
  await page.keyboard.press("Control+s")
  await expect(offer).toBeVisible()
  await page.keyboard.press("Control+Shift+Z")
  await expect(row("Crimson")).toBeVisible()
  await page.keyboard.press("Control+s")
  await expect
    .poll(() => desktop.control.notifications())
    .toContainEqual(expect.objectContaining({ title: "Saved" }))
  await expect(offer).toBeHidden()
})

test("the question at closing offers to update the file on this computer", async ({
  window: page,
  desktop,
  server,
}) => {
  const path = saveDocument("port.ttl")
  await createProject(server, "Cellar")
  await page.reload()
  await expect(page.getByText("Cellar")).toBeVisible()
  await desktop.control.openFile(path)
  await expect(page.getByText("File Ready to Upload: port.ttl")).toBeVisible()
  await bringIntoProject(page)
  await page.getByRole("treeitem", { name: "Red" }).click()
  await page.getByRole("button", { name: "Delete selected entity" }).click()
  await page.getByRole("alertdialog").getByRole("button", { name: "Delete" }).click()
  await expect(page.getByRole("treeitem", { name: "Red" })).toBeHidden()
  await desktop.control.closeWindow("Kelvarin Studio")
  await expect(page.getByText("port.ttl on your computer")).toBeVisible()
  await desktop.control.answerDialog("Update File & Exit")
  expect(await desktop.exited).toBe(0)
  // The process has ended, so the deletion must have been written to the file before the exit.
  expect(readFileSync(path, "utf8")).not.toContain("Red")
})

test("a new file is known by the place that it was exported to", async ({
  window: page,
  desktop,
  server,
}) => {
  await createProject(server, "Cellar")
  await page.reload()
  await page.getByText("Cellar").click()
  await page.getByRole("button", { name: "New File" }).last().click()
  await page.keyboard.type("grapes.ttl")
  await page.keyboard.press("Enter")
  await page.getByRole("button", { name: "File", exact: true }).click()
  await page.getByRole("menuitem", { name: "Export As…" }).click()
  await page.getByRole("menuitem", { name: "Turtle (.ttl)" }).click()
  await expect.poll(() => desktop.control.dialog()).toMatchObject({ type: "save" })
  const path = join(documents, "grapes.ttl")
  await desktop.control.answerDialog(path)
  // Without this wait the line appended below could be written before the export and be
  // overwritten by it.
  await expect
    .poll(() => desktop.control.notifications())
    .toContainEqual(expect.objectContaining({ title: "Export Complete" }))
  await expect(page.getByRole("button", { name: "File", exact: true })).toBeFocused()
  // Uses the `owl:` prefix without declaring it, so it relies on the exported text having done so.
  appendFileSync(path, "<http://example.org/grapes#Riesling> a owl:Class .\n")
  await page.evaluate(() => window.dispatchEvent(new Event("focus")))
  await page.getByRole("button", { name: "Take the File's Version" }).click()
  await expect(page.getByRole("treeitem", { name: "Riesling" })).toBeVisible()
})

test("an uploaded file is known by its place: what others make of it is noticed", async ({
  window: page,
  server,
}) => {
  await createProject(server, "Cellar")
  await page.reload()
  await page.getByText("Cellar").click()
  const path = saveDocument("rosé.ttl")
  await chooseFile(page, path)
  await page.getByRole("button", { name: "rosé.ttl", exact: true }).click()
  await expect(page.getByRole("treeitem", { name: "Red" })).toBeVisible()
  // The project still says Red while the file says Pink, and keeping the project's version must
  // leave Red in the tree.
  writeFileSync(path, ontology.replace("Red", "Pink"))
  await page.evaluate(() => window.dispatchEvent(new Event("focus")))
  await page.getByRole("button", { name: "Keep the Project's Version" }).click()
  await expect(page.getByRole("treeitem", { name: "Red" })).toBeVisible()
})

/** Playwright would hand over a copy, which has no place. */
async function chooseFile(page: Page, path: string): Promise<void> {
  // The DevTools protocol takes a path and the handle of an element, so the browser opens the real
  // file. The input has to be attached first, or the query finds nothing and yields no handle; it
  // need not be visible.
  const session = await page.context().newCDPSession(page)
  await page.locator("input[type=file]").first().waitFor({ state: "attached" })
  const { result } = await session.send("Runtime.evaluate", {
    expression: 'document.querySelector("input[type=file]")',
  })
  await session.send("DOM.setFileInputFiles", { files: [path], objectId: result.objectId ?? "" })
}

/** Runs in the page; gives the type of the answer. */
function exportWine(projectId: string): Promise<string> {
  // Listens before it posts, so the answer cannot be missed. Listeners of earlier calls stay, but
  // resolving a settled promise again has no effect.
  return new Promise(resolve => {
    addEventListener("message", ({ data }) => data.type.startsWith("downloadOntology") && resolve(data.type))
    const request = { projectId, filename: "wine.ttl", format: "turtle", requestId: 1 }
    window.vscode?.postMessage({ type: "downloadOntology", ...request })
  })
}

/** The file that waits on the dashboard opens as soon as it is there. */
async function bringIntoProject(page: Page): Promise<void> {
  await page.getByText("Cellar").click()
  await expect(page.getByRole("treeitem", { name: "Red" })).toBeVisible()
}

/**
 * Unlike a file that waits on the dashboard, one that is already in the project has to be clicked.
 */
async function openInEditor(page: Page): Promise<void> {
  await page.getByText("Cellar").click()
  await page.getByRole("button", { name: "wine.ttl", exact: true }).click()
  await expect(page.getByRole("treeitem", { name: "Red" })).toBeVisible()
}

async function createProject(server: Server, name: string): Promise<string> {
  const { project } = await server.request<{ project: { projectId: string } }>("/api/projects", {
    workspaceId: "desktop-workspace-local",
    name,
    description: "",
    shareWith: null,
  })
  return project.projectId
}

/** An ontology with an edit that is not in its file yet; gives its id. */
async function createUnsavedChange(server: Server): Promise<string> {
  // The edit is sent with `draft=true`, so the stored wine.ttl stays as it was and the server
  // holds a draft beside it.
  const { projectId, fileId } = await storeFile(server, "Cellar", "wine.ttl", ontology)
  const id = `${projectId}--${fileId}`
  await server.request(`/api/ontology/warm/${id}`, {})
  await server.request(`/api/ontology/metadata/${id}/annotations?draft=true`, {
    propertyIri: "rdfs:comment",
    value: "Red and white",
  })
  return id
}
