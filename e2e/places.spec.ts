/*
 * Runs the page against a live server to check that history and reload follow the address, and
 * that a form outlives a server that dies. The first test stores its project by request and then
 * moves between start screen and library; the second goes through the dialog, because what was
 * typed there is the point. Both wait for visible results before the next step.
 */
import { expect, test } from "./application.ts"

const wine = { workspaceId: "desktop-workspace-local", name: "Wine / food", description: "", shareWith: null }

test("back, forward and reload lead to the place that the address names", async ({ server, window }) => {
  await server.request("/api/projects", wine)
  await window.reload()
  const startScreen = window.getByRole("heading", { name: "My projects" })
  const library = window.getByRole("heading", { name: wine.name })
  await window.getByText(wine.name).click()
  await expect(library).toBeVisible()
  // The slash inside the name has to be written as %2F; a bare one would split the name into two
  // path segments.
  expect(window.url()).toContain("/projects/Wine%20%2F%20food")
  await window.reload()
  await expect(library).toBeVisible()
  await window.goBack()
  await expect(startScreen).toBeVisible()
  await window.reload()
  await expect(startScreen).toBeVisible()
  await window.goForward()
  await expect(library).toBeVisible()
})

test("a server that stops loses nothing that was typed", async ({ server, window }) => {
  await window.getByRole("button", { name: "New Project" }).click()
  const dialog = window.getByRole("dialog")
  await dialog.getByLabel("Project Name").fill("Cellar")
  await server.stop("SIGKILL")
  await dialog.getByRole("button", { name: "Create Project" }).click()
  await expect(dialog.getByText("Network error. Check your connection and try again.")).toBeVisible()
  await server.start()
  // Nothing is filled in again here, so the second attempt succeeds only if the dialog has kept
  // "Cellar" through the failure.
  await dialog.getByRole("button", { name: "Create Project" }).click()
  await expect(dialog).toBeHidden()
  await expect(window.getByText("Cellar")).toBeVisible()
})
