/*
 * Works through the class tree and the class editor beside it on a small menu ontology, with a
 * server that can be stopped and started. The first test follows one class through reading,
 * annotating and renaming, the second moves fast and then loses the server, and the third counts
 * the requests that an edit sets off. Each test opens the file anew through `openOntology` and
 * chooses classes by their row in the tree, where a parent has to be unfolded before its children
 * can be clicked.
 */
import type { Page } from "@playwright/test"
import { expect, openNewFile, type Server, test } from "./application.ts"

const toppings = Array.from({ length: 40 }, (_, index) => `T${String(index).padStart(2, "0")}`)

/**
 * Pizza has what the tests need: a named and an anonymous superclass, an instance, a subclass, and
 * the same label in two languages, so that one can change while the other stays.
 */
const menu = `@prefix : <http://example.org/menu#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
<http://example.org/menu> a owl:Ontology .
:hasTopping a owl:ObjectProperty ; rdfs:label "has topping" .
:Food a owl:Class .
:Pizza a owl:Class ; rdfs:subClassOf :Food, [ a owl:Restriction ; owl:onProperty :hasTopping ; owl:someValuesFrom :Topping ] ;
  rdfs:label "Pizza"@en, "Pizza"@it ; rdfs:comment "Flat and round"@en .
:Margherita a owl:Class ; rdfs:subClassOf :Pizza .
:lunch a owl:NamedIndividual, :Pizza .
:Topping a owl:Class .
${toppings.map(name => `:${name} a owl:Class ; rdfs:subClassOf :Topping .`).join("\n")}
`

test("a class is read, annotated, renamed and left again", async ({ window, server }) => {
  await openOntology(window, server)
  const editor = window.getByRole("region", { name: "Class editor" })
  const section = (name: string) => editor.getByRole("region", { name, exact: true })
  const tab = (name: RegExp | string) => editor.getByRole("tab", { name }).click()

  await selectClass(window, "Food")
  // Unfolds Food; Pizza has no row to click until then.
  await window.keyboard.press("ArrowRight")
  await selectClass(window, "Pizza")
  await expect(section("SubClass Of")).toContainText("'has topping' some Topping")
  await expect(section("Instances")).toContainText("lunch")
  await tab("Usage")
  await expect(editor).toContainText(/Found \d+ uses of Pizza/)
  await editor.getByRole("button", { name: "Margherita" }).click()
  await expect(editor.getByRole("heading", { name: "Margherita" })).toBeVisible()
  await tab("Description")
  // Margherita has no restriction of its own; the one shown here comes down from Pizza.
  await expect(section("SubClass Of (Anonymous Ancestor)")).toContainText("Inherited from Pizza")
  await section("SubClass Of").getByRole("button", { name: "Pizza" }).click()

  await tab(/^Annotations/)
  // Found by property and language and not by value, so the same locator still fits after "Pizza"
  // has become "Pizzetta" and after the class has its new IRI.
  const italian = editor.getByRole("listitem").filter({ hasText: /^rdfs:labelit/ })
  await italian.getByRole("button", { name: "Edit rdfs:label" }).click()
  await window.getByRole("textbox", { name: "Value" }).fill("Pizzetta")
  await window.getByRole("button", { name: "OK" }).click()
  await expect(italian).toContainText("Pizzetta")
  const remove = italian.getByRole("button", { name: "Delete rdfs:label" })
  await remove.focus()
  // Both labels have a delete button of the same name; only the description tells which value
  // would go.
  await expect(remove).toHaveAccessibleDescription("Pizzetta")

  await tab("Description")
  await section("SubClass Of").getByText("some").click()
  // The named superclass stands in this section too, so the last button is taken, and the check
  // below makes sure that the restriction is what went.
  await section("SubClass Of").getByRole("button", { name: "Delete" }).last().click()
  await expect(section("SubClass Of")).not.toContainText("some")

  await editor.getByRole("button", { name: "Edit IRI and Label" }).click()
  await window.getByLabel("Entity IRI").fill("FlatBread")
  await window.getByRole("button", { name: "Rename Entity" }).click()
  await expect(editor).toContainText("http://example.org/menu#FlatBread")
  // Only the IRI changes. The heading follows the English label, which is still "Pizza".
  await expect(editor.getByRole("heading", { name: "Pizza", exact: true })).toBeVisible()
  await tab(/^Annotations/)
  await expect(italian).toContainText("Pizzetta")
  await expect(editor.getByRole("listitem").filter({ hasText: /^rdfs:labelen/ })).toContainText("Pizza")
})

test("many classes pass quickly, and the last one is shown; a stopped server says what is missing", async ({
  window,
  server,
}) => {
  await openOntology(window, server)
  const editor = window.getByRole("region", { name: "Class editor" })
  await selectClass(window, "Topping")
  await window.keyboard.press("ArrowRight")
  // The arrow keys would pass the children by if they were pressed before these had been loaded.
  await expect(window.getByRole("treeitem", { name: "T00" })).toBeVisible()
  // The first press leads from Topping to T00, so the twentieth ends at T19. The answers for the
  // classes passed on the way must not replace what is shown for the last.
  for (const _ of toppings.slice(0, 20)) await window.keyboard.press("ArrowDown")
  await expect(editor.getByRole("heading", { name: "T19", exact: true })).toBeVisible()
  await expect(editor.getByRole("region", { name: "SubClass Of", exact: true })).toContainText("Topping")

  await server.stop()
  await selectClass(window, "Food")
  await expect(editor).toContainText("Description not ready")
  await server.start()
  await editor.getByRole("button", { name: "Retry" }).click()
  await expect(editor.getByRole("region", { name: "Disjoint With" })).toBeVisible()
})

test("after an edit of a class the page asks for what it has changed, and nothing else", async ({
  window,
  server,
}) => {
  await openOntology(window, server)
  const row = (name: string) => window.getByRole("treeitem", { name, exact: true })
  for (const name of ["Food", "Pizza"]) {
    await selectClass(window, name)
    await window.keyboard.press("ArrowRight")
  }
  await expect(row("Margherita")).toBeVisible()
  let asked: string[] = []
  let latest = Date.now()
  window.on("request", request => {
    // Any request counts as unrest, but only reads of the ontology are collected.
    latest = Date.now()
    if (request.method() === "GET" && request.url().includes("/api/ontology/")) asked.push(request.url())
  })
  const isQuiet = () => expect.poll(() => Date.now() - latest).toBeGreaterThan(2_500)
  const requestsAfter = async (edit: () => Promise<void>) => {
    await isQuiet()
    // A new list instead of an emptied one, because the list returned for the former edit is
    // looked at again at the end.
    asked = []
    // It counts the unsaved edits when they have come to rest, as the last of all.
    const counted = window.waitForResponse(/\/drafts\/stats/)
    // The wait for the count is set up before the edit, or a quick answer could be missed.
    await edit()
    await counted
    await isQuiet()
    return asked
  }

  const renamed = await requestsAfter(async () => {
    await row("Pizza").getByText("Pizza").dblclick()
    // Nothing is cleared first, so the new name comes out right only if the old one is selected
    // when the field opens.
    await window.keyboard.type("Flat bread")
    await window.keyboard.press("Enter")
    await expect(row("Flat bread")).toBeVisible()
  })
  const moved = await requestsAfter(async () => {
    await row("Margherita").dragTo(row("Food"))
    // Beneath Pizza it stood one level deeper, at 4.
    await expect(row("Margherita")).toHaveAttribute("aria-level", "3")
  })
  for (const requests of [renamed, moved])
    expect([2, 3, 4, 5], requests.join("\n")).toContain(requests.length)
})

function selectClass(window: Page, name: string): Promise<void> {
  // Should the tree show a class at several places, the first is clicked; without this the click
  // would fail.
  return window.getByRole("treeitem", { name, exact: true }).first().click()
}

async function openOntology(window: Page, server: Server): Promise<void> {
  await openNewFile(window, server, "Menu", "menu.ttl", menu)
  await expect(window.getByRole("treeitem", { name: "Food", exact: true })).toBeVisible()
}
