/*
 * Edits a property, an individual and a datatype in their editors and compares the server's export
 * of the ontology before and after. The export is a list of lines, so the test can demand that
 * exactly the intended lines were added and removed, and that undoing brings the first list back.
 * The steps share one page and one undo history, and the number of undos at the end depends on how
 * many edits they make.
 */
import { expect, exportOf, focusOn, openNewFile, pressEnter, test } from "./application.ts"

/**
 * The individual ann has two heights that differ in text and language: 5 followed by a quotation
 * mark, and a plain 5 tagged as English. The 500 generated documents, d0 to d499, are all written
 * by her, which gives one property 500 usages.
 */
const library = `@prefix : <http://example.org/library#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
@prefix xsd: <http://www.w3.org/2001/XMLSchema#> .
<http://example.org/library> a owl:Ontology .
:Person a owl:Class . :Document a owl:Class .
:wrote a owl:ObjectProperty ; rdfs:domain :Person ; rdfs:range :Document .
:cites a owl:ObjectProperty .
:knowsOf a owl:ObjectProperty ; owl:propertyChainAxiom ( :wrote :cites ) .
:height a owl:DatatypeProperty .
:Pages a rdfs:Datatype .
:ann a owl:NamedIndividual , :Person ; rdfs:label "Ann"@en ; :height "5\\"" , "5"@en .
${Array.from({ length: 500 }, (_, number) => `:d${number} a owl:NamedIndividual , :Document . :ann :wrote :d${number} .`).join("\n")}
`

/** What the edits leave. */
const meant = [
  'DatatypeDefinition(:Pages DatatypeRestriction(xsd:integer xsd:minInclusive "1"^^xsd:integer))',
  "Declaration(NamedIndividual(<http://example.org/library/id/Red_Book>))",
  "ObjectPropertyAssertion(:cites :ann <http://example.org/library/id/Red_Book>)",
  "SubObjectPropertyOf(ObjectPropertyChain(:wrote :cites :cites) :knowsOf)",
  "SymmetricObjectProperty(:cites)",
  'AnnotationAssertion(rdfs:label <http://example.org/library/id/Red_Book> "Red Book")',
]

test("each kind of entity is read and changed in its editor, and every edit undone", async ({
  window: page,
  server,
}) => {
  const { projectId, fileId } = await openNewFile(page, server, "Library", "library.ttl", library)
  const exported = () => exportOf(server, `${projectId}--${fileId}`)
  const { keyboard } = page
  const dialog = page.getByRole("dialog")
  const section = (name: string) => page.getByRole("region", { name, exact: true })
  // The button in a section's heading opens the dialog for a new entry.
  const add = (name: string) => pressEnter(section(name).getByRole("heading").getByRole("button"))
  const select = async (kind: string, name: string) => {
    await page.getByRole("navigation").getByRole("button", { name: kind }).click()
    await page.getByRole("treeitem", { name, exact: true }).click()
  }
  // The file must have been read before the export is taken as the state to compare with.
  await expect(page.getByRole("treeitem", { name: "Person", exact: true })).toBeVisible()
  const before = await exported()

  await test.step("a property: a characteristic, and another chain in the place of the old one", async () => {
    await select("Object properties", "cites")
    await focusOn(page.getByRole("checkbox", { name: "Symmetric", exact: true }))
    await keyboard.press("Space")
    // The export comes from the server, which may get the edit a moment after the click, so it is
    // asked repeatedly.
    await expect.poll(exported).toContain("SymmetricObjectProperty(:cites)")
    await select("Object properties", "knowsOf")
    const chains = section("SuperProperty Of (Chain)")
    await focusOn(chains.getByRole("heading").getByRole("button"))
    // ArrowDown leads from the heading to the existing chain, and Enter opens that chain for
    // editing instead of starting a new one.
    await keyboard.press("ArrowDown")
    await keyboard.press("Enter")
    // Appends a link to the chain in the dialog, so "wrote o cites" becomes "wrote o cites o
    // cites".
    await dialog.getByRole("button", { name: "cites", exact: true }).click()
    await dialog.getByRole("button", { name: "OK" }).click()
    await expect(chains.getByRole("listitem")).toHaveText(["wrote o cites o cites"])
  })

  await test.step("its usages lead to whoever uses it", async () => {
    await select("Object properties", "wrote")
    await page.getByRole("tab", { name: "Usage" }).click()
    await expect(page.getByText("Object assertions (500)")).toBeVisible()
    // Ann is the subject of all 500 assertions. The filter leaves the one about d499, because a
    // click needs a locator that matches a single button.
    await page.getByPlaceholder("Filter usage...").fill("d499")
    await page.getByRole("button", { name: "Ann", exact: true }).click()
    await expect(page.getByRole("heading", { name: "Ann", exact: true })).toBeVisible()
  })

  await test.step("an individual: a value is taken back, something new is named as the user wants it", async () => {
    await expect(section("Object property assertions")).toContainText("500")
    const values = section("Data property assertions")
    await expect(values.getByRole("listitem").filter({ hasText: "en" })).toHaveCount(1)
    await focusOn(values.getByRole("heading").getByRole("button"))
    // The first step down reaches one height, the second the other, which is the one without a
    // language. Deleting it must leave the English value alone.
    await keyboard.press("ArrowDown")
    await keyboard.press("ArrowDown")
    await keyboard.press("Delete")
    await expect(values.getByRole("listitem")).toHaveText(["height = 5 en"])

    await page.getByRole("button", { name: "Entity creation preferences" }).click()
    await dialog.getByLabel("Custom pattern:").check()
    // With this pattern "Red Book" gets the ontology's IRI, then /id/, then Red_Book. The space
    // becomes an underscore in the IRI but stays in the label.
    await dialog.getByRole("textbox").fill("{namespace}/id/{entity}")
    await keyboard.press("Enter")
    await add("Object property assertions")
    await dialog.getByRole("treeitem", { name: "cites" }).click()
    await dialog.getByLabel("Individual").fill("Red Book")
    await expect(dialog).toContainText("New: there is no individual “Red Book” yet.")
    // One Enter declares the individual, labels it and links it to Ann. These three lines count as
    // a single edit when undone.
    await keyboard.press("Enter")
    await expect(section("Object property assertions")).toContainText("cites → Red Book")
  })

  await test.step("a datatype: a refused definition stays with its reason", async () => {
    await select("Datatypes", "Pages")
    await add("Datatype Definitions")
    await dialog.getByRole("tab", { name: "Data range expression" }).click()
    // The bracket is left open and the facet has no value, so the expression cannot be parsed. The
    // dialog must stay, as the corrected text goes into the same field.
    await dialog.getByRole("textbox").fill("xsd:integer[>= ")
    await dialog.getByRole("button", { name: "OK" }).click()
    await expect(dialog.getByRole("alert")).toBeVisible()
    await dialog.getByRole("textbox").fill("xsd:integer[>= 1]")
    await dialog.getByRole("button", { name: "OK" }).click()
    await expect(section("Datatype Definitions")).toContainText("restriction")
  })

  const changed = await exported()
  // The list is copied before sorting, because sort works in place. The comparison also fixes the
  // order of the exported lines.
  expect(changed.filter(line => !before.includes(line))).toEqual([...meant].sort())
  // The other direction: only the deleted height and the replaced chain may be missing.
  expect(before.filter(line => !changed.includes(line))).toEqual([
    'DataPropertyAssertion(:height :ann "5\\"")',
    "SubObjectPropertyOf(ObjectPropertyChain(:wrote :cites) :knowsOf)",
  ])
  // Five edits were made: the characteristic, the chain, the deleted height, the new assertion and
  // the datatype definition. The refused definition and the creation preferences do not count.
  for (let edit = 0; edit < 5; edit++) await keyboard.press("Control+z")
  await expect.poll(exported).toEqual(before)
  // The page has to follow the undo too, not just the server.
  await expect(section("Datatype Definitions")).toContainText("No datatype definitions")
})
