/*
 * Opens one ontology, merges a second one into it through the wizard, and compares the tree and
 * the server's export before the merge, after it and after undo. The export taken at the start is
 * the measure for the undo, so it has to be read before the wizard runs.
 */
import { writeFileSync } from "node:fs"
import { join } from "node:path"
import { expect, exportOf, openNewFile, test } from "./application.ts"
import { barriersOn, followSystemMode } from "./barriers.ts"

/**
 * Both ontologies share the default prefix, so :Beer is the same class in each although the
 * ontologies have different addresses. Its labels "Beer" and "Bier" differ, which gives the one
 * conflict that the wizard is expected to count.
 */
const heads = `@prefix : <http://example.org/bar#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
`
const bar = `${heads}<http://example.org/bar> a owl:Ontology .
:Drink a owl:Class .
:Beer a owl:Class ; rdfs:label "Beer" ; rdfs:subClassOf :Drink .
`
const brewery = `${heads}<http://example.org/brewery> a owl:Ontology .
:Beer a owl:Class ; rdfs:label "Bier" ; rdfs:subClassOf :Drink .
:Ale a owl:Class ; rdfs:subClassOf :Beer .
`

test("another ontology is merged into the open one, stands in the tree at once, and undo takes it back", async ({
  window: page,
  server,
  folder,
}) => {
  await followSystemMode(page)
  const { projectId, fileId } = await openNewFile(page, server, "Bar", "bar.ttl", bar)
  const exported = () => exportOf(server, `${projectId}--${fileId}`)
  const row = (name: string) => page.getByRole("treeitem", { name, exact: true })
  await expect(row("Drink")).toBeVisible()
  const before = await exported()

  await page.getByRole("button", { name: "File", exact: true }).click()
  await page.getByRole("menuitem", { name: "Merge Ontologies" }).click()
  const wizard = page.getByRole("dialog", { name: "Merge Ontologies" })
  const press = (name: string) => wizard.getByRole("button", { name }).click()
  const file = join(folder, "brewery.ttl")
  writeFileSync(file, brewery)
  await wizard.locator("input[type=file]").setInputFiles(file)
  await press("Analyze")
  await expect(wizard.getByText("1 conflicts detected")).toBeVisible()
  await press("Configure Merge")
  await wizard.getByRole("radio", { name: /Manual Resolution/ }).check()
  expect(await barriersOn(page)).toEqual([])
  await press("Accept Source (Incoming)")
  await press("Execute Merge")
  await expect(wizard.getByText("Merge Completed Successfully!")).toBeVisible()
  await press("Done")

  // Bier stands below Drink and Ale below Bier, so the rows are expanded from the top down.
  await row("Drink")
    .getByRole("button", { name: /expand/i })
    .click()
  await row("Bier")
    .getByRole("button", { name: /expand/i })
    .click()
  await expect(row("Ale")).toBeVisible()
  // The quotes matter: the class's address still ends in Beer after the merge, and only the label
  // is written as "Beer".
  expect((await exported()).join("\n")).not.toContain('"Beer"')
  await page.keyboard.press("Control+z")
  await expect(row("Beer")).toBeVisible()
  // Polling calls the export anew until it equals the first one, as the server may take the undo
  // in later than the tree shows it.
  await expect.poll(exported).toEqual(before)
})
