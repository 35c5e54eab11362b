/*
 * Follows one individual through the tab that lists the instances of a class: it is made below
 * Wine, gets a value and an annotation, is moved to Beer, deleted, and brought back by an undo.
 * Most of it is done with keys, so the checks on focus and selection between the steps matter as
 * much as those on content. The export at the end shows that the undo restores the individual with
 * all that was said about it.
 */
import { expect, exportOf, openNewFile, pressEnter, test } from "./application.ts"

/**
 * Merlot is stated to be a RedWine and nothing else, so Wine has no direct instance but one that
 * follows from the class hierarchy.
 */
const cellar = `
@prefix : <http://example.org/wine#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
<http://example.org/wine> a owl:Ontology .
:Wine a owl:Class .
:RedWine a owl:Class ; rdfs:subClassOf :Wine .
:Beer a owl:Class .
:year a owl:DatatypeProperty .
:merlot a owl:NamedIndividual , :RedWine ; rdfs:label "Merlot" .
`

test("individuals of a class are made, described and moved by keyboard", async ({ window: page, server }) => {
  const { projectId, fileId } = await openNewFile(page, server, "Cellar", "wine.ttl", cellar)
  const { keyboard } = page
  const dialog = page.getByRole("dialog")
  const row = (name: string) => page.getByRole("treeitem", { name, exact: true })
  const instance = (name: string) => page.getByRole("option", { name })
  const section = (name: string) => page.getByRole("region", { name, exact: true })
  await expect(row("Wine")).toBeVisible()

  await page.getByRole("tab", { name: "Entities" }).focus()
  // The arrow key moves to the next tab and opens it as well.
  await keyboard.press("ArrowRight")
  await row("Wine").click()
  await expect(page.getByText("No instances found for Wine.")).toBeVisible()
  await page.getByRole("tab", { name: "Direct instances (0)" }).focus()
  await keyboard.press("ArrowRight")
  // The neighbouring tab counts instances of subclasses too, and marks Merlot as one that was not
  // stated for Wine itself.
  await expect(instance("Merlot")).toContainText("Inferred")

  await test.step("made", async () => {
    await page.getByRole("button", { name: "+ Add Individual" }).focus()
    await keyboard.press("Enter")
    await keyboard.type("Riesling")
    await keyboard.press("Enter")
    // Two: Merlot, which is inferred, and the new Riesling, which is direct.
    await page.getByRole("tab", { name: "All (2)" }).click()
    await expect(instance("Riesling")).toHaveAttribute("aria-selected", "true")
  })

  await test.step("described", async () => {
    await pressEnter(section("Data property assertions").getByRole("heading").getByRole("button"))
    await dialog.getByRole("treeitem", { name: "year" }).click()
    // Entered without a datatype, so it is exported as the plain literal "2021".
    await dialog.getByLabel("Value").fill("2021")
    await dialog.getByRole("button", { name: "OK" }).click()
    await expect(section("Data property assertions")).toContainText("year = 2021")
    await pressEnter(page.getByRole("button", { name: "Add annotation" }))
    await dialog.getByRole("textbox", { name: "Value" }).fill("dry")
    await keyboard.press("Control+Enter")
    await expect(page.getByText("dry", { exact: true })).toBeVisible()
  })

  await test.step("moved", async () => {
    await section("Types").getByText("Wine").hover()
    await pressEnter(section("Types").getByRole("button", { name: "Edit" }))
    await expect(dialog).toBeVisible()
    // The typed text goes to the dialog's search. The first Enter moves on to the tree with the
    // match, and only the second one takes it.
    await keyboard.type("beer")
    await keyboard.press("Enter")
    await expect(dialog.getByRole("tree")).toBeFocused()
    await keyboard.press("Enter")
    await expect(dialog).toBeHidden()
    // Wine is still the selected class, so the individual leaves its list, and the details beside
    // it have nothing left to show.
    await expect(instance("Riesling")).toBeHidden()
    await expect(page.getByText("Select an individual to see details.")).toBeVisible()
    await row("Beer").click()
    await instance("Riesling").click()
    await keyboard.press("Delete")
    await expect(page.getByText("No instances found for Beer.")).toBeVisible()
  })
  // One undo takes back just the deletion. The move to Beer, made before it, remains.
  await keyboard.press("Control+z")
  await expect(instance("Riesling")).toBeVisible()
  // The deletion removed several axioms at once, and all three of these must have come back
  // together.
  expect(await exportOf(server, `${projectId}--${fileId}`)).toEqual(
    expect.arrayContaining([
      "ClassAssertion(:Beer :Riesling)",
      'DataPropertyAssertion(:year :Riesling "2021")',
      'AnnotationAssertion(rdfs:label :Riesling "dry")',
    ]),
  )
})
