/*
 * Fills in the header of an empty ontology: its IRIs, annotations, prefixes, an import and a
 * general axiom. The import is another ontology written to disk beside the test, and the axiom is
 * about a class from it, so the import must be loaded before the axiom is entered. At the end the
 * file is saved, the server killed and started again, and both the page and the server's export
 * are checked for what was entered.
 */
import { writeFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, exportOf, openNewFile, pressEnter, test } from "./application.ts"

/**
 * Its IRI has nothing to do with the path it is stored under, and this difference is checked in
 * the export.
 */
const food = `
@prefix : <http://example.org/food#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
<http://example.org/food> a owl:Ontology .
:Cheese a owl:Class .
`

test("an ontology says what it is, and an import that cannot be had is repaired", async ({
  window: page,
  server,
  folder,
}) => {
  const { projectId, fileId } = await openNewFile(page, server, "Menu", "menu.ttl", "")
  // The space in the name is a case of its own: the path must be taken as it is typed.
  const path = join(folder, "my food.ttl")
  await writeFile(path, food)
  const tab = page.getByRole("tab", { name: "Active ontology" })
  const dialog = page.getByRole("dialog")
  const press = (name: string) => page.getByRole("button", { name, exact: true }).click()
  const { keyboard } = page
  await tab.click()

  await test.step("IRI and version", async () => {
    await press("Edit Ontology IRIs")
    await dialog.getByLabel("Ontology IRI", { exact: true }).fill("http://example.org/menu")
    await dialog.getByLabel("Ontology Version IRI").fill("http://example.org/menu/1")
    await keyboard.press("Enter")
    await expect(page.getByRole("link", { name: "http://example.org/menu" })).toBeVisible()
  })

  await test.step("two annotations, of which one is in a language with a long name", async () => {
    // An empty language gives a plain literal without a tag, as for "Menu" below.
    const annotate = async (value: string, language: string) => {
      await page.getByRole("region", { name: "Annotations" }).getByRole("button", { name: "Add" }).click()
      await dialog.getByRole("textbox", { name: "Value" }).fill(value)
      await dialog.getByLabel("Language Tag").fill(language)
      await keyboard.press("Control+Enter")
      await expect(dialog).toBeHidden()
    }
    await annotate("菜单", "zh-Hans")
    await annotate("Menu", "")
    await expect(page.getByText("Language: zh-Hans")).toBeVisible()
  })

  await test.step("a prefix, beside one that goes again", async () => {
    // The first prefix stays and shortens the names in the axiom further down. The second is there
    // to be deleted.
    for (const name of ["food", "spare"]) {
      await press("Add Prefix")
      await dialog.getByLabel("Prefix").fill(name)
      await dialog.getByLabel("Namespace IRI").fill(`http://example.org/${name}#`)
      await keyboard.press("Enter")
      await expect(page.getByRole("cell", { name: `${name}:`, exact: true })).toBeVisible()
    }
    await pressEnter(page.getByRole("button", { name: "Delete spare:" }))
    // The pressed button disappears with its row, so the focus has to go somewhere useful or a
    // keyboard user would lose their place.
    await expect(page.getByRole("button", { name: "Add Prefix" })).toBeFocused()
  })

  await test.step("an import that cannot be had, then the right one", async () => {
    await page.getByRole("tab", { name: "Ontology Imports" }).click()
    await press("Add Import")
    // One letter too many, "my food.ttls", so that no such file exists.
    await dialog.getByLabel("Import IRI or File Path").fill(`${path}s`)
    await keyboard.press("Enter")
    // Both the wrong and the right path contain "food", so this locator finds the import before
    // and after it is edited.
    const row = page.getByRole("listitem").filter({ hasText: "food" })
    await expect(row).toContainText("The file does not exist.")
    await row.hover()
    await row.getByRole("button", { name: "Edit import" }).click()
    await dialog.getByLabel("Import IRI or File Path").fill(path)
    await keyboard.press("Enter")
    // The classes of the import can be used from here on.
    await expect(row).toContainText("Loaded")
  })

  await test.step("an axiom between expressions", async () => {
    await page.getByRole("tab", { name: "General Class Axioms" }).click()
    await press("Add Axiom")
    // Cheese is declared in the imported file only, as this ontology has no classes of its own.
    await dialog.getByLabel("SubClass Expression").fill("not Cheese")
    await dialog.getByLabel("SuperClass Expression").fill("Cheese")
    await keyboard.press("Control+Enter")
    await expect(dialog).toBeHidden()
    await expect(page.getByRole("list", { name: "General Class Axioms" })).toContainText(
      "not Cheese SubClassOf Cheese",
    )
  })

  await page.getByRole("button", { name: "File", exact: true }).click()
  await page.getByRole("menuitem", { name: /^Save/ }).click()
  await expect(page.getByText("Your changes were saved.").first()).toBeVisible()
  // Killed rather than asked to stop, so nothing can be stored at the last moment.
  await server.stop("SIGKILL")
  await server.start()
  await page.reload()
  await tab.click()
  await expect(page.getByRole("region", { name: "Ontology header" })).toContainText(
    "http://example.org/menu/1",
  )
  // Other lines and the order do not matter here. The import is written with the IRI that the
  // loaded ontology gives itself, not with the path that was typed, and Cheese is shortened by the
  // prefix added above.
  expect(await exportOf(server, `${projectId}--${fileId}`)).toEqual(
    expect.arrayContaining([
      'Annotation(rdfs:label "Menu")',
      'Annotation(rdfs:label "菜单"@zh-Hans)',
      "Ontology(<http://example.org/menu>",
      "Prefix(food:=<http://example.org/food#>)",
      "SubClassOf(ObjectComplementOf(food:Cheese) food:Cheese)",
      "Import(<http://example.org/food>)",
    ]),
  )
})
