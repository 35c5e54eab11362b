import { expect, openNewFile, test } from "./application.ts"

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
  await expect(row("Riesling")).toBeHidden()

  const search = page.getByRole("combobox", { name: "Search query" })
  await page.keyboard.press("Control+f")
  await expect(search).toBeFocused()
  await page.keyboard.type("moselle")
  await expect(hits).toContainText(["Riesling"])
  await page.keyboard.press("Enter")
  await expect(row("Riesling")).toHaveAttribute("aria-selected", "true")
  await expect(page.getByRole("dialog")).toBeHidden()

  await page.keyboard.press("Control+f")
  await page.keyboard.type("wi")
  await expect(hits).toHaveCount(2)
  await page.keyboard.press("ArrowDown")
  await page.keyboard.press("Enter")
  await expect(row("served with")).toHaveAttribute("aria-selected", "true")
})
