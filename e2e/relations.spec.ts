/*
 * Enters nine statements about properties and individuals through the dialogs, then compares the
 * ontology's export before and after, line by line. The steps fill the sections one after the
 * other, each through small helpers that select an entity and open, edit or confirm a section. At
 * the end as many undos as there were edits must restore the first export, and as many redos the
 * second.
 */
import { expect, exportOf, openNewFile, test } from "./application.ts"

/**
 * Two properties are labelled "has part" and two individuals "Anna", one of each in either
 * namespace, so a label alone does not tell them apart. RedSoup has two parents and therefore
 * appears twice in the class tree.
 */
const kitchen = `@prefix : <http://example.org/kitchen#> .
@prefix stock: <http://example.org/stock#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
@prefix xsd: <http://www.w3.org/2001/XMLSchema#> .
<http://example.org/kitchen> a owl:Ontology .
:Food a owl:Class .
:Starter a owl:Class .
:RedSoup a owl:Class ; rdfs:label "Red soup" ; rdfs:subClassOf :Food , :Starter .
:cookedBy a owl:ObjectProperty ; rdfs:label "cooked by" ; rdfs:domain :Food .
:hasPart a owl:ObjectProperty ; rdfs:label "has part" .
stock:hasPart a owl:ObjectProperty ; rdfs:label "has part" .
:price a owl:DatatypeProperty ; rdfs:range xsd:integer .
:source a owl:AnnotationProperty .
:anna a owl:NamedIndividual ; rdfs:label "Anna" .
stock:anna a owl:NamedIndividual ; rdfs:label "Anna" .
:borscht a owl:NamedIndividual , :Food ; rdfs:label "борщ" .
`

/** What the edits put in the place of the first domain and the first range. */
const meant = [
  "AnnotationPropertyRange(:source xsd:string)",
  'DataPropertyAssertion(:price :borscht "7"^^xsd:integer)',
  'DataPropertyRange(:price DatatypeRestriction(xsd:integer xsd:minInclusive "0"^^xsd:integer))',
  "DifferentIndividuals(:borscht stock:anna)",
  "DisjointObjectProperties(:cookedBy ObjectInverseOf(stock:hasPart))",
  "ObjectPropertyAssertion(:hasPart :borscht :anna)",
  "ObjectPropertyDomain(:cookedBy :RedSoup)",
  "SubObjectPropertyOf(:cookedBy stock:hasPart)",
  "SubObjectPropertyOf(ObjectPropertyChain(:hasPart :cookedBy) :cookedBy)",
]

test("properties and individuals are related, taken back and related again", async ({
  window: page,
  server,
}) => {
  const { projectId, fileId } = await openNewFile(page, server, "Kitchen", "kitchen.ttl", kitchen)
  // Asks the server anew at each call, so it shows what has been stored and not what the page
  // displays.
  const exported = () => exportOf(server, `${projectId}--${fileId}`)
  const { keyboard } = page
  const dialog = page.getByRole("dialog")
  const section = (name: string) => page.getByRole("region", { name, exact: true })
  const add = (name: string) => section(name).getByRole("heading").getByRole("button").click()
  const ok = async () => {
    // Some dialogs confirm with OK, others with a button that counts the picked entries. Waiting
    // for the dialog to close makes a refused edit fail here; the step that expects a refusal
    // therefore clicks OK by itself.
    await dialog.getByRole("button", { name: /^(OK|Add \(1\))$/ }).click()
    await expect(dialog).toBeHidden()
  }
  const select = async (kind: string, name: string) => {
    await page.getByRole("navigation").getByRole("button", { name: kind }).click()
    await page.getByRole("treeitem", { name, exact: true }).click()
  }
  const edit = async (sectionName: string, text: string) => {
    // The pointer is put on the statement first, as a user would do it. The click then needs
    // exactly one Edit button in the section, for Playwright refuses to click when several match.
    await section(sectionName).getByText(text).hover()
    await section(sectionName).getByRole("button", { name: /^Edit/ }).click()
  }
  await expect(page.getByRole("treeitem", { name: "Food", exact: true })).toBeVisible()
  // The baseline for both comparisons at the end; it has to be taken before the first edit.
  const before = await exported()

  await test.step("another domain, from the keyboard; the class has two parents", async () => {
    await select("Object properties", "cooked by")
    await edit("Domains (Intersection)", "Food")
    await keyboard.type("soup")
    // One row below Food and one below Starter, both for the same class.
    await expect(dialog.getByRole("treeitem", { name: "Red soup" })).toHaveCount(2)
    // The first Enter moves the focus from the search field to the tree, and the second takes the
    // class that is selected there. Awaiting the focus in between keeps the second from arriving
    // too early.
    await keyboard.press("Enter")
    await expect(dialog.getByRole("tree")).toBeFocused()
    await keyboard.press("Enter")
    await expect(section("Domains (Intersection)")).toContainText("Red soup")
    await expect(section("Domains (Intersection)")).not.toContainText("Food")
  })

  await test.step("of two properties with one name the picked one", async () => {
    await add("Disjoint With")
    // The rows tell the namesakes apart by the end of their IRI. With the box for the inverse
    // checked, the result is ObjectInverseOf(stock:hasPart).
    await dialog.getByText("stock#hasPart").click()
    await dialog.getByLabel("Inverse Property").check()
    await ok()
    await add("SuperProperty Of (Chain)")
    // The order of the clicks is the order of the chain: hasPart, then cookedBy.
    await dialog.getByRole("button", { name: /kitchen#hasPart/ }).click()
    await dialog.getByRole("button", { name: "cooked by" }).click()
    await ok()
    await page.getByRole("treeitem", { name: "cooked by" }).click({ button: "right" })
    await page.getByRole("menuitem", { name: "Set parent" }).click()
    // The double click both picks the parent and confirms it, so no OK follows.
    await dialog.getByText("stock#hasPart").dblclick()
    await expect(section("SubProperty Of")).toContainText("stock:hasPart")
  })

  await test.step("a refused range leaves the old one and what was typed", async () => {
    await select("Data properties", "price")
    await edit("Ranges (Intersection)", "integer")
    await dialog.getByRole("tab", { name: "Data range expression" }).click()
    // Neither a number nor the closing bracket follows, so the expression cannot be read.
    await dialog.getByRole("textbox").fill("xsd:integer[>= ")
    await dialog.getByRole("button", { name: "OK" }).click()
    await expect(dialog.getByRole("alert")).toBeVisible()
    // The old range must still be stored: a replacement may not delete first and then fail.
    expect(await exported()).toContain("DataPropertyRange(:price xsd:integer)")
    await dialog.getByRole("textbox").fill("")
    // The test enters no facet here, so the bound of 0 that is expected among the results comes
    // from what this tab proposes.
    await dialog.getByRole("tab", { name: "Faceted restriction" }).click()
    await ok()
    await select("Annotation properties", "source")
    await page.getByRole("tab", { name: "Description" }).click()
    await add("Range (intersection)")
    await dialog.getByRole("treeitem", { name: "xsd:string" }).click()
    await ok()
  })

  await test.step("what is said about an individual", async () => {
    await select("Individuals", "борщ")
    await add("Different Individual From")
    await dialog.getByText("stock#anna").click()
    await ok()
    await add("Object property assertions")
    await dialog.getByText("kitchen#hasPart").click()
    await dialog.getByLabel("Individual").fill("Anna")
    // The name fits :anna and stock:anna, so the dialog must ask instead of choosing one. The
    // option that is then clicked stands for :anna.
    await expect(dialog.getByRole("alert")).toContainText("Several entities are called “Anna”")
    await page.getByRole("option", { name: "Anna :anna", exact: true }).click()
    await ok()
    await add("Data property assertions")
    await dialog.getByRole("treeitem", { name: "price" }).click()
    await dialog.getByLabel("Value").fill("7")
    // The datatype is part of the literal: the export must say "7"^^xsd:integer.
    await dialog.getByLabel("Datatype").selectOption("xsd:integer")
    await ok()
    await expect(section("Data property assertions")).toContainText("price = 7")
  })

  const related = await exported()
  // The filter keeps the order of the export, so this also requires the export to be sorted. The
  // expected lines are copied before sorting, because sort changes an array in place.
  expect(related.filter(line => !before.includes(line))).toEqual([...meant].sort())
  // Only the two replaced statements may be gone; everything else from the baseline must have
  // survived.
  expect(before.filter(line => !related.includes(line))).toEqual([
    "DataPropertyRange(:price xsd:integer)",
    "ObjectPropertyDomain(:cookedBy :Food)",
  ])
  // Nine expected lines stand for nine edits, hence nine undos. The two replacements each remove
  // one line and add another, but must count as a single step.
  for (const _ of meant) await keyboard.press("Control+z")
  // The key presses return before the server has carried out the undos, so the export is asked for
  // until it matches.
  await expect.poll(exported).toEqual(before)
  for (const _ of meant) await keyboard.press("Control+Shift+z")
  await expect.poll(exported).toEqual(related)
})
