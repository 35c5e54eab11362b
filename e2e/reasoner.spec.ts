/*
 * Follows one modelling session with the reasoner from a hidden contradiction to a new defined
 * class, then checks an ontology that is inconsistent as a whole. The steps of the first test
 * build on each other: the class selected in one is explained in the next and repaired in the
 * third, and the reasoner started at the beginning must follow every later edit. The second test
 * starts from a few triples and never opens the reasoner's menu.
 */
import { readFile } from "node:fs/promises"
import type { Page } from "@playwright/test"
import { expect, exportOf, openNewFile, test } from "./application.ts"

const example = new URL("../examples/harbour.ttl", import.meta.url)

test("a hidden contradiction is found, understood and repaired, and a question becomes a class", async ({
  window: page,
  server,
}) => {
  const { projectId, fileId } = await openNewFile(
    page,
    server,
    "Harbour",
    "harbour.ttl",
    await readFile(example, "utf8"),
  )
  const { keyboard } = page
  const row = (name: string) => page.getByRole("treeitem", { name, exact: true })
  await expect(row("Vehicle")).toBeVisible()

  await test.step("the reasoner finds a class that can have no members", async () => {
    // The later steps edit the ontology without starting the reasoner again, so they depend on
    // this setting.
    await choose(page, "Synchronize reasoner")
    await choose(page, "Start reasoner")
    // Classes that can have no members are listed below owl:Nothing. ArrowRight opens that row,
    // and ArrowDown then selects Houseboat, whose details the next two steps read.
    await row("owl:Nothing").click()
    await keyboard.press("ArrowRight")
    await expect(row("Houseboat")).toBeVisible()
    await keyboard.press("ArrowDown")
    await expect(page.getByRole("heading", { name: "Houseboat", exact: true })).toBeVisible()
  })

  await test.step("it tells why", async () => {
    const conclusion = page.getByRole("region", { name: "Equivalent To" }).getByRole("listitem")
    await expect(conclusion).toContainText("owl:Nothing")
    await conclusion.getByRole("button", { name: "Explanation" }).press("Enter")
    const reasons = page.getByRole("region", { name: "Justification 1" }).getByRole("listitem")
    // Two of the reasons that have to come together: whatever has an address is a Building, and a
    // Boat is a Vehicle.
    await expect(reasons.filter({ hasText: "'has address' Domain Building" })).toBeVisible()
    await expect(reasons.filter({ hasText: "Boat SubClassOf Vehicle" })).toBeVisible()
    await keyboard.press("Escape")
    await expect(page.getByRole("dialog")).toBeHidden()
  })

  await test.step("once it is repaired, the red goes by itself", async () => {
    const condition = page
      .getByRole("region", { name: "SubClass Of", exact: true })
      .getByRole("listitem")
      .filter({ hasText: "has address" })
    // This takes away the condition by which Houseboat became a Building. The row of owl:Nothing
    // must then vanish without another command to the reasoner.
    await condition.getByRole("button", { name: "Delete" }).click()
    await expect(row("owl:Nothing")).toBeHidden()
  })

  await test.step("what has an engine? A class of its own", async () => {
    await page.getByRole("tab", { name: "DL Query" }).click()
    // The label contains a space and therefore stands in quotes within the expression.
    await page.getByRole("textbox", { name: "Class expression" }).fill("'has part' some Engine")
    await keyboard.press("Control+Enter")
    const found = (name: string) => page.getByRole("list", { name, exact: true }).getByRole("listitem")
    // Given a list, toHaveText demands exactly these entries in this order; an extra subclass
    // would fail as well.
    await expect(found("Subclasses")).toHaveText(["Ferry", "Motorboat", "Tugboat"])
    await expect(found("Instances")).toHaveText(["Albatross", "Berta"])
    await page.getByRole("button", { name: "Add to Ontology" }).click()
    // A class called Boat exists already, so the dialog must stay open with an alert. The fill
    // below then replaces the whole name.
    await keyboard.type("Boat")
    await keyboard.press("Enter")
    await expect(page.getByRole("dialog").getByRole("alert")).toBeVisible()
    await page.getByRole("textbox", { name: "Class Name" }).fill("Powered thing")
    await keyboard.press("Enter")
    await expect(page.getByRole("dialog")).toBeHidden()
    await expect(row("Powered thing")).toBeVisible()
  })

  // The export is a list of lines, so one line must equal this axiom entirely. The space in the
  // label has become an underscore in the IRI.
  expect(await exportOf(server, `${projectId}--${fileId}`)).toContain(
    "EquivalentClasses(:Powered_thing ObjectSomeValuesFrom(:hasPart :Engine))",
  )
  // The reasoner has taken the new class in, too.
  await page.getByRole("tab", { name: "Entities" }).click()
  // The new class has only its equivalence, and nobody placed Motorboat below it. Finding
  // Motorboat there shows that the reasoner has drawn the conclusion.
  await row("Powered thing").click()
  await keyboard.press("ArrowRight")
  await expect(row("Motorboat")).toBeVisible()
})

test("the inferred tree of an ontology that contradicts itself says so and leads to the reason", async ({
  window: page,
  server,
}) => {
  // Fish and Bird are disjoint, yet Nemo is both, so no state of affairs can satisfy the ontology.
  // From such an ontology everything follows, and an inferred tree would mean nothing.
  const contradiction = `
@prefix : <http://example.org/pond#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
<http://example.org/pond> a owl:Ontology .
:Fish a owl:Class ; owl:disjointWith :Bird . :Bird a owl:Class .
:Nemo a :Fish , :Bird .
`
  await openNewFile(page, server, "Pond", "pond.ttl", contradiction)
  await expect(page.getByRole("treeitem", { name: "Fish", exact: true })).toBeVisible()
  await page.getByRole("button", { name: "Inferred", exact: true }).click()
  await expect(page.getByText("The ontology contradicts itself", { exact: true })).toBeVisible()
  await page.getByRole("button", { name: "Explain inconsistent ontology" }).click()
  await expect(page.getByRole("dialog")).toContainText("Nemo")
})

/**
 * Opens the menu anew for each choice. The entry is sought inside the menu, since the button that
 * opens it and other parts of the page may bear similar words.
 */
async function choose(page: Page, entry: string) {
  await page.getByRole("button", { name: "Reasoner", exact: true }).click()
  await page.getByRole("menu", { name: "Reasoner" }).getByText(entry, { exact: true }).click()
}
