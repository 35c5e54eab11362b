/*
 * Drives one page through the project list, the file list, the entity views, the other tabs and
 * the reasoner, and expects barriersOn to report nothing on each screen. The ontology goes to the
 * server first, so the interface only has to open it. A click or a wait brings each screen up
 * before it is checked. The steps build on each other: each starts from the tab, selection and
 * closed dialogs that the one before has left.
 */
import { expect, storeFile, test } from "./application.ts"
import { barriersOn, followSystemMode } from "./barriers.ts"

/**
 * Painting and Artist are disjoint, so whatever is a Painting is also not an Artist. Fresco is
 * defined as just that, Painting and not Artist, so a reasoner finds the two classes equivalent.
 * The row "Painting ≡ Fresco" at the end of the test depends on these axioms.
 */
const ontology = `
@prefix : <http://example.org/museum#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
<http://example.org/museum> a owl:Ontology ; rdfs:label "Museum"@en .
:madeBy a owl:ObjectProperty . :year a owl:DatatypeProperty .
:Artist a owl:Class . :Sculptor a owl:Class ; rdfs:subClassOf :Artist .
:Painting a owl:Class ; rdfs:comment "Paint on a surface."@en ; owl:disjointWith :Artist ;
  rdfs:subClassOf [ a owl:Restriction ; owl:onProperty :madeBy ; owl:someValuesFrom :Artist ] .
:Fresco owl:equivalentClass [ a owl:Class ; owl:intersectionOf (:Painting [ a owl:Class ; owl:complementOf :Artist ]) ] .
:NightWatch a :Painting ; :madeBy :Rembrandt ; :year 1642 .
`

test("everything on the main screens can be read and reached, in both colour modes", async ({
  window: page,
  server,
}) => {
  await storeFile(server, "Museum", "museum.ttl", ontology)
  await followSystemMode(page)
  const button = (name: string) => page.getByRole("button", { name, exact: true })
  const row = (name: string) => page.getByRole("treeitem", { name, exact: true })
  // A soft expectation marks the test as failed but lets it go on, so one run can report several
  // screens. The screen's name in the message tells them apart.
  const isFree = async (screen: string) =>
    expect.soft(await barriersOn(page), `barriers on the screen “${screen}”`).toEqual([])

  await expect(button("Museum")).toBeVisible()
  await isFree("projects")
  await button("Museum").click()
  await expect(button("museum.ttl")).toBeVisible()
  await isFree("files")
  await button("museum.ttl").click()

  await row("Painting").click()
  await expect(page.getByRole("list", { name: "SubClass Of", exact: true })).toBeVisible()
  await isFree("description of a class")
  for (const tab of ["Usage", "Annotations"]) {
    await page.getByRole("tab", { name: tab }).click()
    await isFree(tab)
  }
  await button("Add subclass").click()
  await isFree("dialog")
  // The dialog has to be gone before the shortcut for the search is pressed.
  await page.keyboard.press("Escape")
  await page.keyboard.press("Control+f")
  await page.getByRole("combobox", { name: "Search query" }).fill("Paint")
  await expect(page.getByRole("dialog").getByRole("option").first()).toBeVisible()
  await isFree("search")
  await page.keyboard.press("Escape")

  await page.getByRole("button", { name: /^Individuals/ }).click()
  await row("NightWatch").click()
  await expect(page.getByRole("list", { name: "Object property assertions" })).toBeVisible()
  await isFree("individual")

  for (const tab of [
    "Active ontology",
    "Individuals by class",
    "DL Query",
    "SPARQL Query",
    "Reasoner",
    "Code View",
  ]) {
    await page.getByRole("tab", { name: tab }).click()
    await expect(page.getByRole("tab", { name: tab })).toHaveAttribute("aria-selected", "true")
    // A selected tab may still be fetching its content, and a check made too early would judge a
    // half-filled panel.
    await page.waitForLoadState("networkidle")
    await isFree(tab)
  }

  await page.getByRole("tab", { name: "Reasoner" }).click()
  await button("Start reasoner").click()
  await expect(button("Stop reasoner")).toBeVisible()
  await isFree("what a reasoner has found")
  await page.getByRole("tab", { name: "Entities" }).click()
  await page.getByRole("button", { name: /^Classes/ }).click()
  await button("Inferred").click()
  await row("Painting ≡ Fresco").click()
  await isFree("inferred tree")
})
