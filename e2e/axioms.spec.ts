/*
 * Describes one class through the class editor in the ways it offers, by search, by form and in
 * Manchester syntax, and compares the outcome with the server's export. The first test is one
 * chain: its steps add the axioms listed in `meant`, and only the end checks them together, undoes
 * them and does them again. The helpers find a section and its add button, reach the expression
 * field by keys and accept offered completions. A second test checks how a long section shares the
 * height of the window.
 */
import type { Page } from "@playwright/test"
import { expect, exportOf, openNewFile, pressEnter, test } from "./application.ts"

/**
 * Some names are awkward on purpose. Two classes are called Sauce and differ only by prefix,
 * `:Tomato` is shown by its label "Red tomato", and `:Calzone` starts with nothing said about it.
 */
const menu = `@prefix : <http://example.org/menu#> .
@prefix other: <http://example.org/other#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
<http://example.org/menu> a owl:Ontology .
:hasTopping a owl:ObjectProperty ; rdfs:label "has topping" .
:price a owl:DatatypeProperty .
:number a owl:DatatypeProperty .
:Food a owl:Class .
:Pizza a owl:Class ; rdfs:subClassOf :Food .
:Soup a owl:Class ; rdfs:subClassOf :Food .
:Calzone a owl:Class .
:Topping a owl:Class .
:Cheese a owl:Class ; rdfs:subClassOf :Topping .
:Tomato a owl:Class ; rdfs:subClassOf :Topping ; rdfs:label "Red tomato" .
:Sauce a owl:Class ; rdfs:subClassOf :Topping .
other:Sauce a owl:Class ; rdfs:subClassOf :Topping .
`

/** What shall be said about the dish, in functional syntax. */
const meant = [
  "SubClassOf(:Calzone :Pizza)",
  "SubClassOf(:Calzone ObjectExactCardinality(2 :hasTopping :Cheese))",
  "SubClassOf(:Calzone ObjectMinCardinality(1 :hasTopping other:Sauce))",
  "SubClassOf(:Calzone DataSomeValuesFrom(:price xsd:decimal))",
  "EquivalentClasses(:Calzone ObjectIntersectionOf(:Pizza ObjectSomeValuesFrom(:hasTopping :Tomato)))",
  "DisjointClasses(:Calzone :Soup)",
  "HasKey(:Calzone () (:number))",
  "SubClassOf(ObjectSomeValuesFrom(:hasTopping :Cheese) ObjectUnionOf(:Calzone :Pizza))",
]

test("a dish is described completely, taken back and described again", async ({ window: page, server }) => {
  const { projectId, fileId } = await openNewFile(page, server, "Menu", "menu.ttl", menu)
  // Asks the server each time, so that what is compared was really stored and not merely shown.
  const exported = () => exportOf(server, `${projectId}--${fileId}`)
  await page.getByRole("treeitem", { name: "Calzone", exact: true }).click()
  const { keyboard } = page
  // Taken before the first edit: it is the measure both for what was added and for what undo has
  // to restore.
  const before = await exported()

  await test.step("a parent, from the keyboard", async () => {
    await pressEnter(add(page, "SubClass Of"))
    await keyboard.type("pizza")
    // This Enter leads from the search field into the tree, and the next one takes the class
    // selected there. Waiting for the focus keeps the second from coming too early.
    await keyboard.press("Enter")
    await expect(page.getByRole("dialog").getByRole("tree")).toBeFocused()
    await keyboard.press("Enter")
    await expect(section(page, "SubClass Of")).toContainText("Pizza")
  })

  await test.step("a restriction, without its syntax", async () => {
    await add(page, "SubClass Of").click()
    await page.getByRole("tab", { name: "Object restriction creator" }).click()
    await page.getByRole("combobox", { name: "Restriction type" }).selectOption("Exactly (exact cardinality)")
    await page.getByRole("spinbutton", { name: "Cardinality" }).fill("2")
    // Property and filler each have a tree of their own in the same dialog, so a search has to
    // name its side.
    const side = (name: string) => page.getByRole("dialog").getByRole("region", { name, exact: true })
    await side("Restricted property").getByRole("treeitem", { name: "has topping" }).click()
    await side("Restriction filler").getByRole("textbox").fill("cheese")
    await side("Restriction filler").getByRole("treeitem", { name: "Cheese" }).click()
    await page.getByRole("button", { name: "OK" }).click()
    await expect(section(page, "SubClass Of")).toContainText("exactly 2")
  })

  await test.step("two conditions at once, and a definition, in Manchester syntax", async () => {
    await openExpression(page, "SubClass Of")
    // The next word follows with no space typed, so accepting an offer has to leave one behind.
    // After the number below, the space is typed by hand.
    await complete(page, "has", "has topping")
    await complete(page, "mi", "min")
    await keyboard.type("1 ")
    // The offer adds the prefixed name where the short one is ambiguous. This picks `other:Sauce`,
    // not `:Sauce`.
    await complete(page, "sauc", "Sauce other:Sauce")
    // An empty line separates two expressions, which are then added together.
    await keyboard.type("\n\n")
    await complete(page, "pri", "price")
    await complete(page, "so", "some")
    await complete(page, "xsd:dec", "decimal xsd:decimal")
    await expect(page.getByText("Valid 2 expressions")).toBeVisible()
    await keyboard.press("Control+Enter")
    await expect(section(page, "SubClass Of")).toContainText("price")
    await openExpression(page, "Equivalent To")
    // No class is called Tomatoes, so this must be refused, with the word named in the alert.
    await keyboard.type("Pizza and hasTopping some Tomatoes")
    await keyboard.press("Control+Enter")
    await expect(page.getByRole("alert")).toContainText("Tomatoes")
    // Two characters less make it "Tomato". No click is needed, as the focus has stayed in the
    // field.
    await keyboard.press("Backspace")
    await keyboard.press("Backspace")
    await keyboard.press("Control+Enter")
    await expect(section(page, "Equivalent To")).toContainText("Red tomato")
  })

  await test.step("disjointness, a key and a general axiom", async () => {
    await pressEnter(add(page, "Disjoint With"))
    await keyboard.type("soup")
    await page.getByRole("dialog").getByRole("treeitem", { name: "Soup" }).click()
    await page.getByRole("button", { name: "Add (1)" }).click()
    await expect(section(page, "Disjoint With")).toContainText("Soup")
    // Only a data property is chosen, so the export has an empty list for the object properties:
    // `HasKey(:Calzone () (:number))`.
    await add(page, "Target for Key").click()
    await page.getByRole("tab", { name: /^Data Properties/ }).click()
    await page.getByRole("dialog").getByRole("treeitem", { name: "number" }).click()
    await page.getByRole("button", { name: "Confirm (1)" }).click()
    await expect(section(page, "Target for Key")).toContainText("number")
    // Both sides are expressions here, so the axiom belongs to no single class. It is listed with
    // Calzone, which its right side mentions.
    await add(page, "General class axioms").click()
    await page.getByRole("textbox", { name: "SubClass Expression" }).fill("hasTopping some Cheese")
    await page.getByRole("textbox", { name: "SuperClass Expression" }).fill("Calzone or Pizza")
    await keyboard.press("Control+Enter")
    await expect(section(page, "General class axioms")).toContainText("Cheese")
  })

  const described = await exported()
  // The export comes sorted, so the expected lines are sorted too, in a copy. An axiom too many
  // fails here just as a missing one does.
  expect(described.filter(line => !before.includes(line))).toEqual([...meant].sort())
  // Of the two conditions written at once each is an edit of its own.
  for (const _ of meant) await keyboard.press("Control+z")
  // Eight axioms take eight presses. The server gets the edits a little later than the keys, hence
  // the repeated comparison.
  await expect.poll(exported).toEqual(before)
  for (const _ of meant) await keyboard.press("Control+Shift+z")
  await expect.poll(exported).toEqual(described)
  await expect(section(page, "General class axioms")).toContainText("Cheese")
})

/**
 * The exact name is needed, since "SubClass Of (Anonymous Ancestor)" starts with the same words.
 */
function section(page: Page, name: string) {
  return page.getByRole("region", { name: "Class editor" }).getByRole("region", { name, exact: true })
}

/**
 * Relies on the heading holding a single button. With two, Playwright would refuse to act.
 */
function add(page: Page, name: string) {
  return section(page, name).getByRole("heading").getByRole("button")
}

/** By keys alone, as whoever knows the syntax would. */
async function openExpression(page: Page, name: string): Promise<void> {
  await pressEnter(add(page, name))
  // Two steps to the right lead from the first tab to the expression's, and Tab goes on into its
  // field.
  await page.getByRole("tab", { name: "Class hierarchy" }).press("ArrowRight")
  await page.keyboard.press("ArrowRight")
  await page.keyboard.press("Tab")
  // What callers type next goes to whatever has the focus, so it must have arrived.
  await expect(page.getByRole("textbox", { name: "Class Expression" })).toBeFocused()
}

/** Types the beginning of a word and takes the rest from what is offered. */
async function complete(page: Page, typed: string, offer: string): Promise<void> {
  await page.keyboard.type(typed)
  // Matched by its full text, so that a similar offer is not taken by mistake.
  const option = page.getByRole("option", { name: offer, exact: true })
  await option.waitFor()
  // The wanted offer need not be the first. Enter takes the marked one, so the mark is moved until
  // it stands there.
  while ((await option.getAttribute("aria-selected")) !== "true") await page.keyboard.press("ArrowDown")
  await page.keyboard.press("Enter")
}

test("a long section takes the room that the others leave", async ({ window: page, server }) => {
  // Gives `:Kind0` to `:Kind11`, each declared as a class and used as a parent of `:Broth`.
  const superclasses = Array.from({ length: 12 }, (_, number) => `:Kind${number}`)
  await openNewFile(
    page,
    server,
    "Soups",
    "soups.ttl",
    `@prefix : <http://x.org/soups#> . @prefix owl: <http://www.w3.org/2002/07/owl#> .
    @prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> . <http://x.org/soups> a owl:Ontology .
    ${superclasses.map(name => `${name} a owl:Class .`).join("\n")}
    :Broth a owl:Class ; rdfs:subClassOf ${superclasses.join(" , ")} , [ a owl:Restriction ;
      owl:onProperty :has ; owl:someValuesFrom :Kind1 ] . :has a owl:ObjectProperty .`,
  )
  await page.getByPlaceholder("Search classes...").fill("Broth")
  // With twelve parents the class may stand in the tree more than once, and any of its places will
  // do.
  await page.getByRole("treeitem", { name: "Broth", exact: true }).first().click()
  const rows = page.getByRole("region", { name: "SubClass Of", exact: true }).getByRole("listitem")
  // Twelve named parents and the one restriction.
  await expect(rows).toHaveCount(13)
  // The ratio of 1 asks for the whole last row, not just its edge. The window is still 800 pixels
  // high here.
  await expect(rows.last()).toBeInViewport({ ratio: 1 })
  // In a low window it scrolls, so that the other sections stay at hand.
  await page.setViewportSize({ width: 1280, height: 560 })
  await expect(rows.last()).not.toBeInViewport()
  await expect(page.getByRole("region", { name: "SubClass Of (Anonymous Ancestor)" })).toBeInViewport()
})
