/*
 * Drives the Code View of one Turtle file through the running application: typing, saving,
 * undoing, searching and copying, mostly with real key presses. A test first puts its text on the
 * server with `storeFile`, then `openSource` opens it by the fixed names "Cellar" and "wine.ttl"
 * and hands back the locators that the test works with. Keys go to whatever has the focus, so
 * `edit` has to run before anything is typed. Results are read from the page, the clipboard or,
 * where exact text counts, from the server's stored content.
 */
import type { Page } from "@playwright/test"
import { expect, storeFile, test } from "./application.ts"

/**
 * The remark "# brewed" is no part of the ontology's statements, so it tells whether a save or an
 * undo kept the author's own text or wrote the file anew. The four spaces before `rdfs:label` are
 * counted by the first test.
 */
const ontology = `
@prefix : <http://example.org/wine#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
<http://example.org/wine> a owl:Ontology .
:Beer a owl:Class ; # brewed
    rdfs:label "Beer" ;
    rdfs:subClassOf [
        a owl:Class ; owl:complementOf :Wine
    ] .
:Wine a owl:Class ; rdfs:label "Wine" .
`

test("a label changed in the source shows in the tree, and the source follows when it is undone there", async ({
  window: page,
  server,
}) => {
  await storeFile(server, "Cellar", "wine.ttl", ontology)
  const { tab, row, button, line, edit, notice } = await openSource(page)
  await page.getByTitle("Fold", { exact: true }).click()
  await edit()
  // The text field lies over its lines.
  await line('"Beer"').click({ force: true })
  await page.keyboard.press("Home")
  // The prefix is 16 characters long, four of them spaces, so from the line's start the caret
  // comes to stand right before the B. Typing "Craft " there makes the label "Craft Beer".
  for (let count = 0; count < '    rdfs:label "'.length; count++) await page.keyboard.press("ArrowRight")
  await page.keyboard.type("Craft ")
  await page.keyboard.press("Control+s")
  await expect(notice("Your changes were saved.")).toBeVisible()

  await tab("Entities").click()
  await expect(row("Craft Beer")).toBeVisible()
  await row("Craft Beer").click()
  // The focus is in the tree by now, so this undoes the saved change of the ontology and not the
  // typing in the text field.
  await page.keyboard.press("Control+z")
  await expect(row("Beer")).toBeVisible()
  await tab("Code View").click()
  await expect(line('"Beer"')).toBeVisible()
  // The undo came from outside the source, yet it may change only the label: the remark has to
  // survive it.
  await expect(line("# brewed")).toBeVisible()
  await button("Functional").click()
  await expect(notice("Only the file’s own format keeps comments")).toBeVisible()
})

test("edited source is never lost: not to a mistake, another tab or format, an edit elsewhere or a closed window", async ({
  window: page,
  server,
  desktop,
}) => {
  const { projectId, fileId } = await storeFile(server, "Cellar", "wine.ttl", ontology)
  const { tab, row, button, line, edit, notice } = await openSource(page)
  await edit()
  await page.keyboard.press("Control+End")
  // `Class` without a prefix is no Turtle term, so the save below must be refused and the text
  // kept.
  await page.keyboard.type(":Cider a Class .")
  await page.keyboard.press("Control+s")
  await expect(page.getByText(/^1 syntax error — lines: \d+$/)).toBeVisible()
  await expect(page.locator(".error-line")).toContainText(":Cider a Class .")

  // Another format would replace the text, so the page asks first; "Keep Editing" leaves
  // everything as it was.
  await button("Manchester").click()
  await button("Keep Editing").click()
  await desktop.control.closeWindow("Kelvarin Studio")
  // The question is a dialog of the desktop and not of the page, so no locator finds it and it is
  // polled for.
  await expect
    .poll(() => desktop.control.dialog())
    .toMatchObject({ message: "Something that you have typed is not saved" })
  await desktop.control.answerDialog("Go Back")
  await tab("Entities").click()
  // Another session adds a class while the mistyped text is still unsaved. The next save therefore
  // starts from an outdated source.
  await server.request(`/api/ontology/mutations/${projectId}--${fileId}`, {
    ops: [{ type: "createClass", iri: "http://example.org/wine#Ale", label: "Ale" }],
    userId: "somebody",
    username: "Somebody",
    sessionId: "elsewhere",
  })
  await tab("Code View").click()
  // Coming back from the other tab must return the focus too, because the following keys are sent
  // without a click.
  await expect(page.getByRole("textbox", { name: "Source text" })).toBeFocused()
  await page.keyboard.press("Control+End")
  // Seven steps back from the end pass over "Class ." and stop before the C, so that "owl:" turns
  // the line into ":Cider a owl:Class .".
  for (let count = 0; count < 7; count++) await page.keyboard.press("ArrowLeft")
  await page.keyboard.type("owl:")
  await page.keyboard.press("Control+s")
  await button("Compare").click()
  const difference = page.getByRole("dialog").getByRole("region").filter({ hasText: "Changed by others" })
  await expect(difference).toContainText(":Ale a owl:Class")
  await button("Use This Text").click()
  // The text taken over now holds the other session's class beside the typed one. It is not stored
  // yet, hence the second save.
  await expect(line(":Ale a owl:Class")).toBeVisible()
  await page.getByRole("button", { name: "Save", exact: true }).click()
  await expect(notice("Your changes were saved.")).toBeVisible()
  await tab("Entities").click()
  await expect(row("Ale")).toBeVisible()
  await expect(row("Cider")).toBeVisible()
})

test("a source of many lines is edited anywhere, also where the field does not reach", async ({
  window: page,
  server,
}) => {
  const classes = Array.from(
    { length: 3000 },
    (_, index) => `:C${index} a owl:Class ; rdfs:label "C${index}" .`,
  )
  const { projectId, fileId } = await storeFile(
    server,
    "Cellar",
    "wine.ttl",
    `${[ontology, ...classes].join("\n")}\n`,
  )
  const { line, edit, notice } = await openSource(page)
  // Asks the server anew at each call, so it shows what was really saved and not what the page
  // holds.
  const stored = async () =>
    (await server.request<{ content: string }>(`/api/ontology/${projectId}--${fileId}/content?format=turtle`))
      .content
  const before = await stored()
  // The text ends with a line break, so the last of these lines is empty. That is why the caret at
  // the very end stands in column 1 of line `count`.
  const count = before.split("\n").length
  const position = page.getByRole("status").filter({ hasText: /^Ln / })
  await edit()
  await page.keyboard.press("Control+End")
  await expect(position).toHaveText(`Ln ${count}, Col 1`)
  await page.keyboard.type(":Last a owl:Class .")
  // The caret stays there while the user looks elsewhere, and the next key goes there.
  await page.getByRole("region", { name: "Source" }).evaluate(view => view.scrollTo(0, 20_000))
  // Playwright also calls an element visible when it is merely scrolled out of view. Hidden means
  // here that the line is not drawn at all.
  await expect(line(":Last a owl:Class .")).toBeHidden()
  // This adds the one line by which the text grows: from here on its end is at line `count + 1`.
  await page.keyboard.press("Enter")
  await expect(line(":Last a owl:Class .")).toBeVisible()
  await page.keyboard.press("Control+a")
  await page.keyboard.press("Control+x")
  // An empty text still has one line.
  await expect(page.locator(".code-line")).toHaveCount(1)
  await page.keyboard.press("Control+v")
  await expect(position).toHaveText(`Ln ${count + 1}, Col 1`)
  // Moves the caret away from the pasted text, so that undo has to find the place by itself.
  await page.keyboard.press("Control+Home")
  await page.keyboard.press("PageDown")
  // The first undo takes back the paste and leaves the empty text; the second takes back the cut
  // and brings all lines again.
  await page.keyboard.press("Control+z")
  await expect(page.locator(".code-line")).toHaveCount(1)
  await page.keyboard.press("Control+z")
  await expect(position).toHaveText(`Ln ${count + 1}, Col 1`)
  await page.keyboard.press("Control+s")
  await expect(notice("Your changes were saved.")).toBeVisible()
  const after = (await stored()).split("\n")
  // `before` is one string, so empty lines count as known. Only the typed line may be new, and the
  // length below shows that none was lost or doubled.
  expect(after.filter(text => !before.includes(text))).toEqual([":Last a owl:Class ."])
  expect(after.length).toBe(count + 1)

  // A context menu keeps the end of the press that opened it.
  await expect(line(":Last a owl:Class .")).toBeVisible()
  const view = page.getByRole("region", { name: "Source" })
  await view.hover()
  // No release follows, as with a real context menu. Scrolling must still take the last line out
  // of the drawn ones, as it would without a pressed button.
  await page.mouse.down({ button: "right" })
  await view.evaluate(element => element.scrollTo(0, 20_000))
  await expect(line(":Last a owl:Class .")).toBeHidden()
})

test("a source of many lines is read, searched and copied", async ({ window: page, server }) => {
  // The remark "# n" stands in line n + 1, which the line numbers below rely on.
  const remarks = Array.from({ length: 3000 }, (_, index) => `# ${index}`)
  const source = [...remarks, ontology].join("\n")
  await storeFile(server, "Cellar", "wine.ttl", source)
  const { line, button } = await openSource(page, "# 0")
  await page.getByRole("textbox", { name: "Search in code" }).fill("# 1")
  const results = page.getByRole("region", { name: "Search results" })
  const currentMatch = results.locator("[aria-current]")
  await expect(currentMatch).toContainText("Line 2")
  for (let count = 0; count < 20; count++) await button("Next match").click()
  await expect(currentMatch).toContainText("Line 110")
  await expect(currentMatch).toBeInViewport({ ratio: 1 })
  await expect(line("# 109")).toBeInViewport()

  await page.getByPlaceholder("Line #").fill("480")
  await button("Go").click()
  await expect(line("# 479")).toBeInViewport()
  const loadMore = page.getByRole("button", { name: /^Load More/ })
  const before = await loadMore.innerText()
  await loadMore.click()
  await expect(loadMore).not.toHaveText(before)
  await expect(line("# 979")).toBeInViewport()

  await page.context().grantPermissions(["clipboard-read", "clipboard-write"])
  await line("# 979").click()
  await page.keyboard.press("Control+a")
  await page.keyboard.press("Control+c")
  // The whole source is expected, including the thousands of lines that were never scrolled to.
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe(source)
})

test("what is typed line by line stands in its line, however far the text scrolls", async ({
  window: page,
  server,
}) => {
  const remarks = Array.from({ length: 600 }, (_, index) => `# ${index}`)
  const source = [...remarks, ontology].join("\n")
  const { projectId, fileId } = await storeFile(server, "Cellar", "wine.ttl", source)
  const { edit, notice } = await openSource(page, "# 0")
  await edit()
  await page.keyboard.press("Control+Home")
  // Each round puts one "#" before a remark and goes to the start of the next line. A key that
  // landed in a wrong line would show in the comparison below.
  for (let line = 0; line < 400; line++)
    for (const key of ["#", "ArrowDown", "Home"]) await page.keyboard.press(key, { delay: 15 })
  await page.keyboard.press("Control+s")
  await expect(notice("Your changes were saved.")).toBeVisible()
  const path = `/api/ontology/${projectId}--${fileId}/content?format=turtle`
  const { content } = await server.request<{ content: string }>(path)
  // The first 400 remarks gain a letter, as "# 399" becomes "## 399", while "# 400" and those
  // after it stay. The ontology behind them is left out.
  expect(content.split("\n").slice(0, 600)).toEqual(
    remarks.map((remark, index) => (index < 400 ? `#${remark}` : remark)),
  )
})

test("a line of half a megabyte is read and typed into like any other", async ({ window: page, server }) => {
  // Two letters and 100,000 numbers of five digits make 500,002 characters without a line break.
  const long = `# ${Array.from({ length: 100_000 }, (_, index) => `${index}`.padStart(5, "0")).join("")}`
  const { projectId, fileId } = await storeFile(server, "Cellar", "wine.ttl", `${long}\n${ontology}`)
  await page.context().grantPermissions(["clipboard-read", "clipboard-write"])
  const copied = async () => {
    await page.keyboard.press("Control+c")
    return page.evaluate(() => navigator.clipboard.readText())
  }
  const { edit, notice } = await openSource(page, "# 00000")
  // Selects from the start of the first row to the end of the third, as drawn for reading.
  await page.locator(".code-lines").evaluate(lines => {
    const [first, , third] = lines.querySelectorAll(".line-content")
    if (first && third) getSelection()?.setBaseAndExtent(first, 0, third, third.childNodes.length)
  })
  // Three rows of 120 characters: the copy must not contain breaks where the line is merely
  // wrapped.
  expect(await copied()).toBe(long.slice(0, 360))
  await edit()
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key)
  }
  // Behind the third of the rows in which the line is shown, and before the fourth.
  await press("Control+Home", "ArrowDown", "ArrowDown", "ArrowDown", "Backspace", "x")
  // "End" leads behind the fourth row, to position 480, where "y" takes the place of the deleted
  // digit. The last two keys select about a row.
  await press("End", "Delete", "y", "Home", "Shift+ArrowDown")
  const row = await copied()
  expect([row.length > 100, row.includes("\n")]).toEqual([true, false])
  // Cutting and pasting the same stretch must change nothing, so the final comparison finds just
  // the two typed letters.
  await press("Control+x", "Control+v")
  await press("Control+s")
  await expect(notice("Your changes were saved.")).toBeVisible()
  const path = `/api/ontology/${projectId}--${fileId}/content?format=turtle`
  const { content } = await server.request<{ content: string }>(path)
  const [saved = ""] = content.split("\n")
  expect(saved.length).toBe(long.length)
  // Compares letter by letter at equal positions. One letter too many or too few would shift the
  // rest and fill this list.
  expect([...saved].flatMap((letter, at) => (letter === long[at] ? [] : `${at} ${letter}`))).toEqual([
    "359 x",
    "480 y",
  ])
})

/** Opens the project's file and its Turtle source. */
async function openSource(page: Page, beginning = "@prefix owl:") {
  const button = (name: string) => page.getByRole("button", { name, exact: true })
  const tab = (name: string) => page.getByRole("tab", { name })
  // The project was stored through the server and not through this page, which therefore loads
  // again.
  await page.reload()
  await page.getByText("Cellar").click()
  await button("wine.ttl").click()
  await expect(page.getByRole("treeitem").first()).toBeVisible()
  await tab("Code View").click()
  await button("Turtle").click()
  // Matches any part of a line, so a text has to be chosen that just one drawn line contains, or
  // `first()` be added.
  const line = (text: string) => page.locator(".code-line", { hasText: text })
  // Only drawn lines can be found, so a source that begins with something else needs its own
  // `beginning`.
  await expect(line(beginning).first()).toBeVisible()
  return {
    tab,
    button,
    line,
    row: (name: string) => page.getByRole("treeitem", { name, exact: true }),
    notice: (text: string) => page.getByText(text).first(),
    async edit() {
      await page.getByRole("main").getByRole("button", { name: "Edit" }).click()
      // Callers go on with bare key presses, which would be lost if the field did not have the
      // focus yet.
      await expect(page.getByRole("textbox", { name: "Source text" })).toBeFocused()
    },
  }
}
