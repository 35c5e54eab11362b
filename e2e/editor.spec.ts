/*
 * Drives the ontology editor through a real page and checks that what a user does to a small wine
 * ontology shows in the tree and outlives a killed server. The helper at the end wraps one page
 * and returns locators and two actions, which both tests share. The steps of the first test run on
 * the same page and build on one another: rows opened, renamed or moved in one step are expected
 * so in the next, so their order matters. The second test starts from the same text and leaves the
 * mouse alone once the file is open.
 */
import type { Page } from "@playwright/test"
import { compose, expect, storeFile, test } from "./application.ts"

/**
 * Seven classes, of which Sparkling has two parents, so that it can lose one and keep the other.
 * The label of :Party differs from its local name, so rows are matched by label.
 */
const ontology = `
@prefix : <http://example.org/wine#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
<http://example.org/wine> a owl:Ontology .
:Drink a owl:Class ; rdfs:label "Drink" .
:Beer a owl:Class ; rdfs:label "Beer" ; rdfs:subClassOf :Drink .
:Wine a owl:Class ; rdfs:label "Wine" ; rdfs:subClassOf :Drink .
:Riesling a owl:Class ; rdfs:label "Riesling" ; rdfs:subClassOf :Wine .
:Sparkling a owl:Class ; rdfs:label "Sparkling" ; rdfs:subClassOf :Wine , :Party .
:Party a owl:Class ; rdfs:label "Party supply" .
:Food a owl:Class ; rdfs:label "Food" .
:madeFrom a owl:ObjectProperty ; rdfs:label "made from" .
`

test("an ontology is browsed, edited, saved and found again", async ({ window: page, server }) => {
  await storeFile(server, "Cellar", "wine.ttl", ontology)
  const { openFile, row, rows, kind, create, button } = editorOf(page)
  // The page was open before the file was stored, so it is loaded again to list the project.
  await page.reload()
  await page.getByText("Cellar").click()
  await openFile()
  await expect(rows).toHaveText(["owl:Thing", "Drink", "Food", "Party supply"])
  await expect(kind("Classes")).toContainText("7")

  await test.step("search", async () => {
    const search = page.getByPlaceholder("Search classes...")
    await search.fill("riesl")
    // Only Riesling matches. Drink and Wine are shown as the way to it, while Beer and Sparkling
    // stay out.
    await expect(rows).toHaveText(["owl:Thing", "Drink", "Wine", "Riesling"])
    // What the search has opened closes with it.
    await search.fill("")
    await expect(rows).toHaveText(["owl:Thing", "Drink", "Food", "Party supply"])
    // Drink has to be opened first, because Wine has no row until then.
    for (const name of ["Drink", "Wine"]) {
      await row(name).click()
      await page.keyboard.press("ArrowRight")
    }
    // Sparkling stands here once, since its other parent, Party supply, is still closed.
    await expect(rows).toHaveText([
      "owl:Thing",
      "Drink",
      "Beer",
      "Wine",
      "Riesling",
      "Sparkling",
      "Food",
      "Party supply",
    ])
  })

  await test.step("rename in place", async () => {
    // The typed text has to replace the old name. Rows are matched exactly, so a name such as
    // "BeerAle" would not pass.
    await row("Beer").getByText("Beer").dblclick()
    await page.keyboard.type("Ale")
    await page.keyboard.press("Enter")
    await expect(row("Ale")).toBeVisible()
    await expect(row("Beer")).toBeHidden()
  })

  await test.step("a class dragged away from one parent keeps the other", async () => {
    await row("Sparkling").dragTo(row("Food"))
    await row("Wine").click()
    // Closing Wine hides Riesling, so the one Sparkling in the next list can only be the row under
    // Food.
    await page.keyboard.press("ArrowLeft")
    await expect(rows).toHaveText(["owl:Thing", "Drink", "Ale", "Wine", "Food", "Sparkling", "Party supply"])
    await row("Party supply").click()
    await page.keyboard.press("ArrowRight")
    // One row under Food and one under Party supply: a class has a row below each opened parent.
    await expect(row("Sparkling")).toHaveCount(2)
  })

  await test.step("new classes", async () => {
    await row("Wine").click()
    await create("Add subclass", "Red Wine")
    // Wine was closed before, so adding a subclass has opened it. Its children are now Red Wine
    // and Riesling, without the Sparkling that was dragged away.
    await expect(rows).toHaveText([
      "owl:Thing",
      "Drink",
      "Ale",
      "Wine",
      "Red Wine",
      "Riesling",
      "Food",
      "Sparkling",
      "Party supply",
      "Sparkling",
    ])
    await create("Add sibling class", "Cider")
    // The selection has stayed on Wine when Red Wine was made, so the sibling stands beside Wine:
    // owl:Thing is level 1, Drink 2, Cider 3.
    await expect(row("Cider")).toHaveAttribute("aria-level", "3")
  })

  await test.step("a name that cannot be had stays in the dialog with the reason", async () => {
    await button("Add subclass").click()
    const dialog = page.getByRole("dialog")
    await dialog.getByLabel("Class Name").fill("http://example.org/A<B")
    await dialog.getByRole("button", { name: "Create" }).click()
    await expect(dialog.getByRole("alert")).toContainText("An IRI cannot hold “<”.")
    await expect(dialog.getByLabel("Class Name")).toHaveValue("http://example.org/A<B")
    // The dialog has to go, or it would take the input of the steps that follow.
    await dialog.getByRole("button", { name: "Cancel" }).click()
  })

  await test.step("entities of the other kinds", async () => {
    await kind("Object properties").click()
    await row("made from").click()
    await create("Add sub property", "made only from")
    await expect(row("made only from")).toHaveAttribute("aria-level", "3")
    await kind("Individuals").click()
    await create("Add individual", "Mosel 2021")
    await expect(row("Mosel 2021")).toBeVisible()
    await kind("Datatypes").click()
    await create("Add datatype", "Stars")
    await expect(row("Stars")).toBeVisible()
  })

  await test.step("undo and redo", async () => {
    // The last edit was the datatype Stars. It must be redone as well, because the restart step
    // looks for it.
    await page.keyboard.press("Control+z")
    await expect(row("Stars")).toBeHidden()
    await page.keyboard.press("Control+y")
    await expect(row("Stars")).toBeVisible()
  })

  await test.step("saved work is there after a restart", async () => {
    await button("File").click()
    await page.getByRole("menuitem", { name: /^Save/ }).click()
    await expect(page.getByText("Your changes were saved.").first()).toBeVisible()
    await button("Cellar").click()
    await expect(button("wine.ttl")).toBeVisible()
    // SIGKILL leaves the process no chance to write anything on its way out, so what is found
    // later was stored before.
    await server.stop("SIGKILL")
    await server.start()
    await openFile()
    // Seven classes from the file plus Red Wine and Cider. The rename and the drag do not change
    // the number.
    await expect(kind("Classes")).toContainText("9")
    await row("Drink").click()
    await page.keyboard.press("ArrowRight")
    await expect(row("Ale")).toBeVisible()
    await expect(row("Cider")).toBeVisible()
    for (const [name, entity] of [
      ["Object properties", "made only from"],
      ["Individuals", "Mosel 2021"],
      ["Datatypes", "Stars"],
    ] as const) {
      await kind(name).click()
      // The lookahead passes over a field whose placeholder goes on with "ontology". Searching
      // also opens the way to "made only from", which lies below "made from".
      await page.getByPlaceholder(/^Search (?!ontology)/).fill(entity)
      await expect(row(entity)).toBeVisible()
    }
  })
})

test("classes are found, created, renamed and deleted by keyboard alone", async ({
  window: page,
  server,
}) => {
  await storeFile(server, "Cellar", "wine.ttl", ontology)
  const { openFile, row, rows } = editorOf(page)
  await page.reload()
  await page.getByText("Cellar").click()
  await openFile()
  const { keyboard } = page
  await page.getByRole("tree").focus()
  // The first key lands on owl:Thing, the second on Drink, and the third opens it.
  for (const key of ["ArrowDown", "ArrowDown", "ArrowRight"]) await keyboard.press(key)
  // Without this wait the next ArrowDown could go to Food, the row after Drink while its children
  // are not there.
  await expect(row("Beer")).toBeVisible()
  for (const key of ["ArrowDown", "Control+e"]) await keyboard.press(key)
  await keyboard.type("Stout")
  await keyboard.press("Enter")
  await expect(page.getByRole("dialog")).toBeHidden()
  await expect(rows).toHaveText(["owl:Thing", "Drink", "Beer", "Stout", "Wine", "Food", "Party supply"])
  // The selection is still on Beer after its subclass was made, so one step down reaches Stout.
  await keyboard.press("ArrowDown")
  await keyboard.press("F2")
  await keyboard.type("Porter")
  await keyboard.press("Enter")
  await expect(row("Porter")).toBeVisible()
  await keyboard.press("F2")
  // The name comes in two parts, one composed and one typed, and Enter must take both.
  await compose(page, "黒ビール")
  await keyboard.type(" (Porter)")
  await keyboard.press("Enter")
  await expect(row("黒ビール (Porter)")).toBeVisible()
  await keyboard.press("ArrowUp")
  await expect(row("Beer")).toHaveAttribute("aria-selected", "true")
  await keyboard.press("ArrowDown")
  await keyboard.press("Control+Backspace")
  await expect(page.getByRole("alertdialog")).toContainText("Delete 黒ビール")
  // Two tabs lead to the button that confirms the deletion.
  for (const key of ["Tab", "Tab", "Enter"]) await keyboard.press(key)
  await expect(row("黒ビール (Porter)")).toBeHidden()
})

/** What a user does in the editor. */
function editorOf(page: Page) {
  // Locators are looked up each time they are used, so they can be made before the file is open
  // and still hold after a reload.
  const rows = page.getByRole("treeitem")
  const button = (name: string) => page.getByRole("button", { name, exact: true })
  return {
    rows,
    button,
    // Exact, or "Wine" would also match "Red Wine".
    row: (name: string) => page.getByRole("treeitem", { name, exact: true }),
    // Not exact, because the button's text also carries the number of entities.
    kind: (name: string) => page.getByRole("navigation").getByRole("button", { name }),
    async openFile() {
      await button("wine.ttl").click()
      await expect(rows.first()).toBeVisible()
    },
    // The name is typed without choosing a field, so the dialog has to focus its own. Waiting
    // until it is gone keeps later keys from landing in it.
    async create(action: string, name: string) {
      await button(action).click()
      await page.keyboard.type(name)
      await page.keyboard.press("Enter")
      await expect(page.getByRole("dialog")).toBeHidden()
    },
  }
}
