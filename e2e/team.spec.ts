/*
 * Tests the page as a team's server delivers it to ordinary browsers. The `team` fixture supplies
 * the server, signed-in pages and shared files; pages opened from one browser context share their
 * storage, as tabs do. The tests cover where the page sends its requests, who holds unsaved
 * source, and moving between projects.
 */
import type { Page } from "@playwright/test"
import { expect, test } from "./team.ts"

test("the page of a team's server asks the server that it comes from", async ({ team }) => {
  const failed: string[] = []
  // Opens a mere script first, so that both listeners below are in place before the application
  // itself loads.
  const page = await team.openPage("/config.js")
  page.on("requestfailed", request => failed.push(request.url()))
  // Waiting begins before the navigation, since the answer could otherwise arrive unnoticed.
  const asked = page.waitForResponse(`${team.address}/api/maintenance/status`)
  await page.goto(`${team.address}/projects/Wine/files/wine.ttl`)
  expect((await asked).status()).toBe(200)
  await expect(page.locator("#root > *").first()).toBeVisible()
  expect(failed).toEqual([])
})

test.describe(() => {
  // Gives "ann" an account, which sharing files and signing in below require.
  test.use({ people: { ann: "OWNER" } })

  test("a second tab leaves half-typed source to the first one, and has it once that is closed", async ({
    team,
  }) => {
    await team.shareFile(
      "ann",
      "Food",
      "food.ttl",
      "<http://example.org/food> a <http://www.w3.org/2002/07/owl#Ontology> .\n",
    )
    const first = await team.openPage("/projects/Food/files/food.ttl", "ann")
    const openSource = async (page: Page) => {
      await page.getByRole("tab", { name: "Code View" }).click()
      await expect(page.locator(".code-line").first()).toBeVisible()
    }
    const typed = (page: Page) => page.locator(".code-line", { hasText: "# half a thou" })
    await openSource(first)
    await first.getByRole("main").getByRole("button", { name: "Edit" }).click()
    await first.keyboard.type("# half a thou")

    const openTab = async () => {
      // The same context as the first tab, so both see the same stored data and sign-in.
      const tab = await first.context().newPage()
      await tab.goto(first.url())
      await openSource(tab)
      return tab
    }
    await expect(typed(first)).toBeVisible()
    await expect(typed(await openTab())).toBeHidden()
    // Closes without asking about unsaved text. The tab opened next must then show what was typed
    // here.
    await first.close({ runBeforeUnload: false })
    await expect(typed(await openTab())).toBeVisible()
  })

  test("a link and the list of ontologies lead into another project, with its address and rights", async ({
    team,
  }) => {
    const named = (name: string) => `<http://example.org/${name}> a <http://www.w3.org/2002/07/owl#Class> .\n`
    await team.shareFile("ann", "Food", "menu.ttl", named("Soup"))
    // Both projects have a file "menu.ttl", so only the project tells them apart. This text is no
    // Turtle and contains no "Soup".
    await team.shareFile("ann", "Drinks", "menu.ttl", "Soon to come")
    const page = await team.openPage("/projects/Food/files/menu.ttl", "ann")
    const soup = page.getByRole("treeitem", { name: "Soup", exact: true })
    const button = (name: string) => page.getByRole("button", { name, exact: true })
    await expect(soup).toBeVisible()
    await page.goto(`${team.address}/projects/Drinks/files/menu.ttl`)
    await button("Open another file").click()
    await expect(button("Drinks")).toBeVisible()
    // Changes the project inside the running page, without a new navigation; the address must
    // follow by itself.
    await page.getByRole("dialog").getByText("Food").click()
    await expect(soup).toBeVisible()
    await expect(button("Food")).toBeVisible()
    expect(page.url()).toBe(`${team.address}/projects/Food/files/menu.ttl`)
  })
})
