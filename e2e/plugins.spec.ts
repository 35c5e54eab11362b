import { expect, openNewFile, test } from "./application.ts"

const menu = `
@prefix : <http://x.org/menu#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
<http://x.org/menu> a owl:Ontology .
:Soup a owl:Class ; rdfs:label "Soup" .
:Ramen a owl:Class ; rdfs:subClassOf :Soup ; rdfs:label "Ramen" .`

test("plugins answer in their tabs; a query sees the edit of a moment ago", async ({
  window: page,
  server,
}) => {
  await openNewFile(page, server, "Menu", "menu.ttl", menu)
  await page.getByRole("treeitem", { name: "Soup" }).click()
  await page.keyboard.press("Control+e")
  await page.getByLabel("Name").fill("Gazpacho")
  await page.keyboard.press("Enter")
  await expect(page.getByRole("treeitem", { name: "Gazpacho" })).toBeVisible()

  await page.getByRole("button", { name: "Help" }).click()
  await page.getByRole("menuitem", { name: /^Version/ }).click()
  await expect(page.getByRole("listitem").filter({ hasText: "Current" })).toHaveCount(1)
  await page.getByRole("button", { name: "Close", exact: true }).click()

  await page.getByRole("tab", { name: "SPARQL Query" }).click()
  const query = page.getByRole("textbox", { name: "Query" })
  await query.fill("SELECT ?soup { ?soup rdfs:subClassOf :Soup }")
  await page.keyboard.press("Control+Enter")
  await expect(page.getByRole("cell", { name: "Gazpacho" })).toBeVisible()
  await page.getByRole("tab", { name: "Reasoner" }).click()
  await page.getByRole("tab", { name: "SPARQL Query" }).click()
  await expect(page.getByText("2 rows")).toBeVisible()
  await query.fill("SELECT nonsense")
  await page.getByRole("button", { name: "Run" }).click()
  await expect(page.getByRole("alert")).toBeVisible()

  await page.getByRole("tab", { name: "Reasoner" }).click()
  await page.getByRole("button", { name: "Start reasoner" }).click()
  await expect(page.getByText("Classes that can have members")).toBeVisible()

  // What this copy does not carry says so and leaves the others alone.
  await page.getByRole("button", { name: "All tabs" }).click()
  await page.getByRole("menuitemcheckbox", { name: "Graph" }).click()
  await expect(page.getByText("Plugin not available")).toBeVisible()
})
