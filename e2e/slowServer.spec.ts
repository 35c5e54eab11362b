import type { Page } from "@playwright/test"
import { expect, storeFile, test } from "./application.ts"

const ontology = `
@prefix : <http://example.org/year#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
<http://example.org/year> a owl:Ontology .
:Season a owl:Class .
`

/** Opens the ontology; from then on each answer is as late as from another continent. */
async function openFarAway(page: Page, server: Parameters<typeof storeFile>[0], content = ontology) {
  await storeFile(server, "Year", "year.ttl", content)
  await page.reload()
  for (const name of ["Year", "year.ttl"]) await page.getByRole("button", { name, exact: true }).click()
  await expect(page.getByRole("treeitem").first()).toBeVisible()
  await page.route(`${server.address}/**`, async route => {
    await new Promise(resolve => setTimeout(resolve, 250))
    await route.continue().catch(() => {})
  })
  return { row: (name: string) => page.getByRole("treeitem", { name, exact: true }) }
}

test("classes that are typed one after the other all stand below their parent", async ({
  window: page,
  server,
}) => {
  const { row } = await openFarAway(page, server)
  for (const view of ["Asserted", "Inferred"]) {
    await page.getByRole("button", { name: view, exact: true }).click()
    await row("Season").click()
    const names = ["Spring", "Winter", "Autumn"].map(name => `${name} ${view}`)
    for (const name of names) {
      await page.keyboard.press("Control+e")
      await page.keyboard.type(name, { delay: 5 })
      await page.keyboard.press("Enter")
    }
    for (const name of names) await expect(row(name)).toHaveAttribute("aria-level", "3")
    await expect(row("Season")).toHaveAttribute("aria-selected", "true")
    await expect(page.getByRole("tree")).toBeFocused()
  }

  // What could not be saved is settled first.
  for (const name of ["A<B", "Harvest"]) {
    await page.keyboard.press("Control+e")
    await page.keyboard.type(name)
    await page.keyboard.press("Enter")
  }
  const dialog = page.getByRole("dialog")
  await expect(dialog.getByRole("alert")).toContainText("angle brackets")
  await expect(dialog.getByLabel("Class Name")).toBeFocused()
  await expect(dialog.getByLabel("Class Name")).toHaveValue("A<B")
  await page.keyboard.press("Escape")
  await expect(row("Harvest")).toHaveAttribute("aria-level", "3")
})
