/*
 * Checks the ways to find an entity by text: the search dialog over the whole ontology, the filter
 * above the class tree, the class picker and the suggestions in the expression editor. All work on
 * one small wine ontology, to which the second test adds labels with accents and a second
 * language. Each search ends in an action, so the tests also show that the hit can be used.
 */
import { expect, focusOn, openNewFile, test } from "./application.ts"

const ontology = `
@prefix : <http://example.org/wine#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
<http://example.org/wine> a owl:Ontology .
:Drink a owl:Class ; rdfs:label "Drink" .
:Wine a owl:Class ; rdfs:label "Wine" ; rdfs:subClassOf :Drink .
:Riesling a owl:Class ; rdfs:label "Riesling" ; rdfs:subClassOf :Wine ; rdfs:comment "Grown along the Moselle." .
:servedWith a owl:ObjectProperty ; rdfs:label "served with" .
`

test("anything is found with one key and opened where it stands, by keyboard alone", async ({
  window: page,
  server,
}) => {
  await openNewFile(page, server, "Cellar", "wine.ttl", ontology)
  const row = (name: string) => page.getByRole("treeitem", { name, exact: true })
  const hits = page.getByRole("dialog", { name: "Search ontology" }).getByRole("option")
  await expect(row("Drink")).toBeVisible()
  // Riesling lies two levels below Drink in a tree that is still closed, so selecting it later
  // means that the tree has been opened down to it.
  await expect(row("Riesling")).toBeHidden()

  const search = page.getByRole("combobox", { name: "Search query" })
  await page.keyboard.press("Control+f")
  await expect(search).toBeFocused()
  // The word occurs only in the comment of Riesling and with a capital letter, so neither labels
  // alone nor an exact comparison would find it.
  await page.keyboard.type("moselle")
  await expect(hits).toContainText(["Riesling"])
  await page.keyboard.press("Enter")
  await expect(row("Riesling")).toHaveAttribute("aria-selected", "true")
  await expect(page.getByRole("dialog")).toBeHidden()

  // Moves the focus out of the tree, so that finding it there at the end is the work of the
  // search.
  await focusOn(page.getByRole("button", { name: "Asserted" }))
  await page.keyboard.press("Control+f")
  // Two labels contain "wi": Wine and "served with". ArrowDown moves on to the second, a property,
  // so the page has to change from the classes to another tree.
  await page.keyboard.type("wi")
  await expect(hits).toHaveCount(2)
  await page.keyboard.press("ArrowDown")
  await page.keyboard.press("Enter")
  await expect(row("served with")).toHaveAttribute("aria-selected", "true")
  await expect(page.getByRole("tree")).toBeFocused()
})

test("a class is found by its label in another language and in any spelling", async ({
  window: page,
  server,
}) => {
  const labels = `:Tooth a owl:Class ; rdfs:label "tooth"@en , "Zähnchen"@de . :C7 a owl:Class ; rdfs:label "Café İzmir" .`
  await openNewFile(page, server, "Body", "body.ttl", `${ontology}\n${labels}`)
  const row = (name: string) => page.getByRole("treeitem", { name, exact: true })
  const search = page.getByPlaceholder("Search classes...")
  // The ä is typed here as a plain a followed by a combining mark, and the z is small; both must
  // still match "Zähnchen".
  await search.fill("za\u0308hn")
  await expect(row("Drink")).toBeHidden()
  await expect(row("tooth Zähnchen")).toBeVisible()
  // The plain i has to match the dotted capital İ, which ordinary lower-casing turns into an i
  // with a combining dot.
  await search.fill("cafe\u0301 izmir")
  await expect(row("tooth Zähnchen")).toBeHidden()
  await row("Café İzmir").click()

  await page
    .getByRole("region", { name: "SubClass Of", exact: true })
    .getByRole("heading")
    .getByRole("button")
    .click()
  const dialog = page.getByRole("dialog")
  await dialog.getByRole("textbox").fill("zähn")
  // owl:Thing does not match but stays as the parent of the hit. The hit shows both labels, though
  // only the German one was sought.
  await expect(dialog.getByRole("treeitem")).toHaveText(["owl:Thing", "toothZähnchen"])
  await page.getByRole("tab", { name: "Class expression editor" }).click()
  // The keys are sent one by one, as in real typing. Only the last word, "zäh", is to be
  // completed, and "not" must stay.
  await dialog.getByRole("textbox").pressSequentially("not zäh")
  await expect(page.getByRole("listbox", { name: "Suggestions" }).getByRole("option")).toHaveText([
    "toothZähnchen",
  ])
  await page.keyboard.press("Enter")
  // The suggestion was found by its German label, but the label that is inserted is "tooth".
  await expect(dialog.getByRole("textbox")).toHaveValue("not tooth")
})
