/*
 * Checks that quick typing, undo, deletion and saving stay right when the server answers late.
 * openFarAway stores and opens a file and then delays each request to the server; holdEdits goes
 * further and stops the edits until the test lets them go, so that a test can act while an answer
 * is certainly outstanding. The tests then look at three things: what was stored, which row is
 * selected and where the keyboard focus lies.
 */
import type { Page } from "@playwright/test"
import { expect, storeFile, test } from "./application.ts"

const ontology = `
@prefix : <http://example.org/year#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
<http://example.org/year> a owl:Ontology .
:Season a owl:Class .
`

/** Opens the ontology; from then on each answer is as late as from another continent. */
async function openFarAway(page: Page, server: Parameters<typeof storeFile>[0], content = ontology) {
  // The file reaches the server by request and not through the page, so the page is reloaded to
  // list it.
  const { projectId, fileId } = await storeFile(server, "Year", "year.ttl", content)
  await page.reload()
  for (const name of ["Year", "year.ttl"]) await page.getByRole("button", { name, exact: true }).click()
  await expect(page.getByRole("treeitem").first()).toBeVisible()
  // The delay is set up only after the tree is visible, so opening the file is not slowed down. A
  // request may have lost its page by the time the 250 ms are over; continuing it then fails, and
  // that failure is ignored.
  await page.route(`${server.address}/**`, async route => {
    await new Promise(resolve => setTimeout(resolve, 250))
    await route.continue().catch(() => {})
  })
  return {
    row: (name: string) => page.getByRole("treeitem", { name, exact: true }),
    ontologyId: `${projectId}--${fileId}`,
  }
}

/** No edit is answered before the returned function is called. */
async function holdEdits(page: Page): Promise<() => void> {
  let answer = () => {}
  // The function given to a Promise runs at once, so answer is already the real resolver when it
  // is returned. Once called, it stays in effect: later edits pass without being held.
  const answered = new Promise<void>(resolve => {
    answer = resolve
  })
  await page.route("**/api/ontology/mutations/**", async route => {
    await answered
    // Routes are asked newest first, and fallback hands the request on to the older one. A
    // released edit therefore still gets the delay of openFarAway; continue would skip it.
    await route.fallback()
  })
  return answer
}

test("classes that are typed one after the other all stand below their parent", async ({
  window: page,
  server,
}) => {
  const { row } = await openFarAway(page, server)
  for (const view of ["Asserted", "Inferred"]) {
    await page.getByRole("button", { name: view, exact: true }).click()
    await row("Season").click()
    // The view becomes part of the name, as in "Spring Asserted", so the second round does not
    // repeat names from the first.
    const names = ["Spring", "Winter", "Autumn"].map(name => `${name} ${view}`)
    // In the asserted view all three names are typed before any of them is answered; in the
    // inferred view only the usual delay applies.
    const answer = view === "Asserted" ? await holdEdits(page) : undefined
    for (const name of names) {
      await page.keyboard.press("Control+e")
      await page.keyboard.type(name, { delay: 5 })
      await page.keyboard.press("Enter")
    }
    answer?.()
    // owl:Thing is level 1 and Season level 2, so level 3 means directly below Season. Had each
    // new class become the selection, the second would stand below the first, at level 4.
    for (const name of names) await expect(row(name)).toHaveAttribute("aria-level", "3")
    await expect(row("Season")).toHaveAttribute("aria-selected", "true")
    await expect(page.getByRole("tree")).toBeFocused()
  }

  for (const name of ["Thaw", "Mistake"]) {
    await page.keyboard.press("Control+e")
    await page.keyboard.type(name)
    await page.keyboard.press("Enter")
  }
  // Undo follows while the two edits may still be on their way. It must take back the later one,
  // Mistake, and leave Thaw.
  await page.keyboard.press("Control+z")
  await expect(page.getByRole("button", { name: "Undone · Create class Mistake" })).toBeVisible()
  await expect(row("Mistake")).toBeHidden()
  await expect(row("Thaw")).toBeVisible()

  await page.keyboard.press("Control+e")
  await page.keyboard.type("Frost")
  await page.keyboard.press("Enter")
  // F2 comes right after the new class is confirmed and must rename what is selected, Season, and
  // not Frost.
  await page.keyboard.press("F2")
  await expect(page.getByRole("textbox", { name: "New label" })).toHaveValue("Season")
  await page.keyboard.press("Escape")

  // What could not be saved is settled first.
  const refuse = await holdEdits(page)
  // The first name will be refused for its "<", but the second is typed before that answer is
  // known.
  for (const name of ["http://example.org/A<B", "Harvest"]) {
    await page.keyboard.press("Control+e")
    await page.keyboard.type(name)
    await page.keyboard.press("Enter")
  }
  refuse()
  const dialog = page.getByRole("dialog")
  // The refused name comes back in the dialog, with the focus in its field, so that it can be
  // corrected. Escape gives it up, and Harvest, typed after it, must still have been created.
  await expect(dialog.getByRole("alert")).toContainText("An IRI cannot hold “<”.")
  await expect(dialog.getByLabel("Class Name")).toBeFocused()
  await expect(dialog.getByLabel("Class Name")).toHaveValue("http://example.org/A<B")
  await page.keyboard.press("Escape")
  await expect(row("Harvest")).toHaveAttribute("aria-level", "3")
})

test("a dialog that is closed before its answer has come leaves all keys to the page", async ({
  window: page,
  server,
}) => {
  const { row } = await openFarAway(page, server)
  await row("Season").click()
  const answer = await holdEdits(page)
  // Unlike the quick typing above, this waits for the field to have the focus, so that a lost key
  // can only be due to the dialogs.
  const add = async (name: string) => {
    await page.keyboard.press("Control+e")
    await expect(page.getByRole("dialog").getByLabel("Class Name")).toBeFocused()
    await page.keyboard.type(name)
    await page.keyboard.press("Enter")
  }
  await add("Spring")
  // The pattern leaves the end of the word open, so it fits whether the button says Create or
  // Creating.
  await expect(page.getByRole("dialog").getByRole("button", { name: /Creat/ })).toHaveAttribute(
    "aria-busy",
    "true",
  )
  // Cancel closes the dialog but does not call back the edit that was sent: Spring is still
  // expected at the end.
  await page.getByRole("button", { name: "Cancel" }).click()
  await expect(page.getByRole("dialog")).toBeHidden()
  // The second dialog opens while the first answer is outstanding. The keys must go to it, and the
  // late answer may not disturb it.
  await add("Autumn")
  answer()
  for (const name of ["Spring", "Autumn"]) await expect(row(name)).toBeVisible()
})

test("what is said of owl:Thing stands there at once; undo waits for a deletion that is under way", async ({
  window: page,
  server,
}) => {
  const { row } = await openFarAway(page, server)
  await row("owl:Thing").click()
  const conditions = page.getByRole("region", { name: "SubClass Of", exact: true })
  await conditions.getByRole("heading").getByRole("button").click()
  await page.getByRole("dialog").getByRole("treeitem", { name: "Season" }).click()
  await page.getByRole("button", { name: "OK" }).click()
  await expect(conditions).toContainText("Season")

  // Held only from here on, so that the condition on owl:Thing is already settled.
  const answer = await holdEdits(page)
  await row("Season").click()
  await page.keyboard.press("Control+Backspace")
  const dialog = page.getByRole("alertdialog")
  // The question opens with the focus on the button that deletes, so Enter confirms it.
  await page.keyboard.press("Enter")
  await expect(dialog.getByRole("button", { name: "Delete" })).toHaveAttribute("aria-busy", "true")
  // The deletion has not been answered yet. Undo must wait for it and then restore Season, and not
  // take back the edit before it, the condition on owl:Thing.
  await page.keyboard.press("Control+z")
  answer()
  await expect(dialog).toBeHidden()
  await expect(page.getByRole("button", { name: "Undone · Delete class Season" })).toBeVisible()
  await expect(row("Season")).toBeVisible()
})

test("after a deletion the keyboard goes on where the class stood", async ({ window: page, server }) => {
  const classes = ["Autumn", "Spring", "Summer", "Winter"]
  const seasons = classes.map(name => `:${name} rdfs:subClassOf :Season .`).join("\n")
  const { row } = await openFarAway(page, server, ontology + seasons)
  await row("Season").click()
  await page.keyboard.press("ArrowRight")
  // With Autumn, Spring, Summer and Winter in the tree, Spring goes and ArrowDown leads to Summer;
  // then Summer goes and ArrowUp leads from its place to Autumn. Starting again from the top of
  // the tree would give other rows.
  for (const [gone, key, next] of [
    ["Spring", "ArrowDown", "Summer"],
    ["Summer", "ArrowUp", "Autumn"],
  ] as const) {
    await row(gone).click()
    await page.getByRole("button", { name: "Delete selected entity" }).click()
    await page.getByRole("alertdialog").getByRole("button", { name: "Delete" }).click()
    await expect(row(gone)).toBeHidden()
    await expect(page.getByRole("tree")).toBeFocused()
    await page.keyboard.press(key)
    await expect(row(next)).toHaveAttribute("aria-selected", "true")
  }

  const parents = page.getByRole("region", { name: "SubClass Of", exact: true })
  const heading = parents.getByRole("heading").getByRole("button")
  await heading.click()
  await page.getByRole("tab", { name: "Class expression editor" }).click()
  // The unfinished expression makes Escape ask before it closes the dialog. After Discard the
  // focus must return to the button that opened it.
  await page.getByRole("dialog").getByRole("textbox").fill("Season and")
  await page.keyboard.press("Escape")
  await page.getByRole("button", { name: "Discard" }).click()
  await expect(heading).toBeFocused()

  await parents.getByText("Season").hover()
  await parents.getByRole("button", { name: "Delete" }).click()
  await expect(parents).not.toContainText("Season")
  // The Delete button has vanished together with its row. The focus must land on a visible stop in
  // the page, or the keyboard would have lost its place.
  await expect(page.locator("[data-focus-stop]:focus")).toBeVisible()
})

test("what is saved includes the edits that are still on their way", async ({ window: page, server }) => {
  const { row, ontologyId } = await openFarAway(page, server)
  await row("Season").click()
  // The first round saves after a single edit. In the second, another edit and another save follow
  // while the first pair may still be under way.
  for (const names of [["Spring"], ["Autumn", "Winter"]]) {
    for (const name of names) {
      await page.keyboard.press("Control+e")
      await page.keyboard.type(name)
      await page.keyboard.press("Enter")
      // Sent directly after the Enter that creates the class, without waiting for its row, so the
      // save has to wait for that edit.
      await page.keyboard.press("Control+s")
    }
    for (const name of names) await expect(row(name)).toBeVisible()
    // A draft that remains would mean that an edit missed the save. Saving goes on after the rows
    // have appeared, so the status is polled.
    await expect
      .poll(() => server.request(`/api/desktop/draft-status/${ontologyId}`))
      .toEqual({ hasDraft: false })
  }
})
