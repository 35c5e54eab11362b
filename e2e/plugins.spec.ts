/*
 * Checks plugin tabs from two sides: that plugins work on an open ontology, and that the
 * marketplace switches between published versions but refuses a changed bundle. Both tests open
 * the same small menu ontology through the page. The second first prepares the server's data
 * folder on disk, then tells which bundle has run by a global that each bundle sets on the window.
 */
import { mkdir, readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { PublishedPlugins } from "../ontology-server/plugins/PublishedPlugins.ts"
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
  // Soup is selected at this point, so the new class becomes its subclass, which is what the query
  // further down asks for.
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
  // The query declares no prefixes, so rdfs: and the empty prefix have to be supplied for it. It
  // must find two classes: Ramen from the file and Gazpacho from the edit.
  await query.fill("SELECT ?soup { ?soup rdfs:subClassOf :Soup }")
  await page.keyboard.press("Control+Enter")
  await expect(page.getByRole("cell", { name: "Gazpacho" })).toBeVisible()
  // Leaving the tab and coming back must keep the result: the two rows are expected without
  // running the query again.
  await page.getByRole("tab", { name: "Reasoner" }).click()
  await page.getByRole("tab", { name: "SPARQL Query" }).click()
  await expect(page.getByText("2 rows")).toBeVisible()
  // SELECT needs variables or a star, so this text cannot be parsed and must end in an alert.
  await query.fill("SELECT nonsense")
  await page.getByRole("button", { name: "Run" }).click()
  await expect(page.getByRole("alert")).toBeVisible()

  await page.getByRole("tab", { name: "Reasoner" }).click()
  await page.getByRole("button", { name: "Start reasoner" }).click()
  await expect(page.getByText("Classes that can have members")).toBeVisible()

  // What this copy does not carry says so and leaves the others alone.
  await expect(page.getByRole("tab", { name: "Graph" })).toBeHidden()
  await page.getByRole("button", { name: "Window" }).click()
  await page.getByRole("menuitem", { name: "Graph" }).click()
  await expect(page.getByText("Plugin not available")).toBeVisible()
})

test("another version of a plugin can be chosen; one whose bundle is not the published one does not run", async ({
  window: page,
  server,
  folder,
}) => {
  const dataFolder = join(folder, "server")
  // servePage sets this variable in the global setup, before any test runs.
  const bundle = await readFile(join(process.env.KELVARIN_PLUGIN_FOLDER ?? "", "sparql-editor/index.js"))
  // Each version is the real bundle with one statement appended, such as window.ranVersion =
  // "0.9.0". The editor therefore still works, and the page can be asked which version ran.
  const publish = (version: string) =>
    new PublishedPlugins(dataFolder).publish(
      {
        pluginId: "sparql-editor",
        name: "SPARQL",
        shortDescription: "Asks",
        description: "",
        category: "Query",
        version,
      },
      Buffer.concat([bundle, Buffer.from(`window.ranVersion = "${version}"`)]),
      { replace: false },
    )
  await publish("0.8.0")
  await publish("0.9.0")
  // This has to follow the publishing: it puts other content in the place of the bundle of 0.8.0,
  // while 0.9.0 stays as published. The recursive mkdir also succeeds when the folder exists
  // already.
  await mkdir(join(dataFolder, "plugins/sparql-editor/0.8.0"), { recursive: true })
  await writeFile(join(dataFolder, "plugins/sparql-editor/0.8.0/index.js"), "window.ranVersion = 'changed'")
  await openNewFile(page, server, "Menu", "menu.ttl", menu)

  await page.getByRole("button", { name: "Tools" }).click()
  await page.getByRole("menuitem", { name: "Plugin Marketplace" }).click()
  const card = page
    .getByRole("listitem")
    .filter({ has: page.getByRole("heading", { name: "SPARQL Query Editor" }) })
  await expect(card.getByText("✓ Up to date")).toBeVisible()
  await card.getByRole("button", { name: "Version History" }).click()
  const version = (name: string) =>
    page.getByRole("listitem").filter({ has: page.getByRole("heading", { name }) })
  await version("v0.8.0").getByRole("button").click()
  // More than one alert may carry this text, and an assertion on several matches would fail, hence
  // first().
  await expect(page.getByRole("alert").filter({ hasText: "Failed to load script" }).first()).toBeVisible()
  await version("v0.9.0").getByRole("button").click()
  await expect(card.getByText("Installed: v0.9.0")).toBeVisible()
  expect(await page.evaluate("window.ranVersion")).toBe("0.9.0")
  await page.getByRole("button", { name: "Close", exact: true }).click()
  await page.getByRole("tab", { name: "SPARQL Query" }).click()
  await expect(page.getByRole("textbox", { name: "Query" })).toBeVisible()

  await page.reload()
  // The reload has cleared the global, so the value can only come from the chosen version being
  // loaded once more. Loading takes a while, hence the poll.
  await expect.poll(() => page.evaluate("window.ranVersion")).toBe("0.9.0")
})
