/*
 * Edits the draft of a shared file while requests are held back at random, and checks that the
 * public text of both files ends as it began. The page is watched through its rows and labels,
 * while `textOf` reads from the server what has really arrived in the draft or in public. The
 * steps build on each other, for the draft filled in the first two is the one that the third has
 * to find again.
 */
import type { Page } from "@playwright/test"
import { expect, test } from "./team.ts"

test.use({ people: { olga: "OWNER" } })

const kitchen = `@prefix : <http://example.org/kitchen#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
<http://example.org/kitchen> a owl:Ontology .
:Food a owl:Class .
:eats a owl:ObjectProperty .
`
const garden = kitchen.replaceAll("kitchen", "garden")
const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true })
const row = (page: Page, name: string) => page.getByRole("treeitem", { name, exact: true })

/** From now on answers come late, each with a delay of its own, so that they overtake each other. */
async function answerLate(page: Page): Promise<void> {
  let seed = 7
  await page.route("**/api/**", async route => {
    // A fixed seed gives the same row of delays in each run: 7 becomes 337897 and waits 397 ms,
    // the next waits 558 ms, and none reaches 1500. The request itself is held back, so the server
    // too gets requests in another order.
    seed = (seed * 48271) % 2147483647
    await new Promise(resolve => setTimeout(resolve, seed % 1500))
    // The page may have gone elsewhere in the meantime, and then there is nothing left to
    // continue.
    await route.continue().catch(() => {})
  })
}

test("with slow answers, what is edited in a draft never reaches the others", async ({ team }) => {
  const ids = {
    kitchen: await team.shareFile("olga", "Kitchen", "kitchen.ttl", kitchen),
    garden: await team.shareFile("olga", "Garden", "garden.ttl", garden),
  }
  const textOf = async (name: keyof typeof ids, draft = false) =>
    (
      await team.ask("olga", "GET", `/api/ontology/export/${ids[name]}?format=functional&draft=${draft}`)
    ).text()
  const atFirst = [await textOf("kitchen"), await textOf("garden")]
  const open = async (page: Page, name: string) => {
    await page.goto(`${team.address}/projects/${name}/files/${name.toLowerCase()}.ttl`)
    await expect(row(page, "Food")).toBeVisible()
  }
  const tick = async (page: Page, ...names: string[]) => {
    await page.getByRole("button", { name: /^Object properties/ }).click()
    await row(page, "eats").click()
    // Clicks without waiting for an answer, so several ticks are under way at once. `check()`
    // would insist on seeing each tick set.
    for (const name of names) await page.getByRole("checkbox", { name, exact: true }).click()
  }
  const page = await team.openPage("/", "olga")

  await test.step("ticks that wait for their turn stay in the draft, whatever is shown by then", async () => {
    await open(page, "Kitchen")
    await answerLate(page)
    await button(page, "Switch to Draft Mode").click()
    await expect(page.getByText("Private (Draft)")).toBeVisible()
    await tick(page, "Functional", "Transitive", "Symmetric")
    // The ticks may still be waiting here, so they must remember that they belong to the draft.
    await button(page, "View Public (draft preserved)").click()
    await expect(page.getByText("Public (Live)")).toBeVisible()
    await expect(page.getByRole("checkbox", { name: "Functional", exact: true })).not.toBeChecked()
    // Polls until the delayed edits have arrived. The pattern also demands their order, and its
    // flag lets the dots run across lines.
    await expect.poll(() => textOf("kitchen", true)).toMatch(/Functional.*Transitive.*Symmetric/s)
    await button(page, "Switch to Draft Mode").click()
    await expect(page.getByText("Private (Draft)")).toBeVisible()
  })

  await test.step("so do those whose author turns to another file, reloads or signs out", async () => {
    await tick(page, "Reflexive", "Irreflexive")
    await button(page, "Logout").click()
    const leave = page.getByRole("alertdialog").getByRole("button", { name: "Leave" })
    // Leaving must not drop the two ticks; they are looked for on the server after the sign-in
    // form has appeared.
    await leave.click()
    await expect(page.getByRole("textbox", { name: "Password" })).toBeVisible()
    await expect.poll(() => textOf("kitchen", true)).toMatch(/^Reflexive.*^Irreflexive/ms)
  })

  await test.step("the first edit after signing in goes where its author has worked before", async () => {
    const other = await team.openPage("/", "olga")
    // Set before the file is opened, unlike above, so that even the answer about where she last
    // worked may come late.
    await answerLate(other)
    await open(other, "Kitchen")
    await row(other, "Food").click()
    await button(other, "Add subclass").click()
    await other.getByLabel("Class Name").fill("Soup")
    await other.keyboard.press("Enter")
    await expect(row(other, "Soup")).toBeVisible()
    // Asked only once: when the row is shown, the draft must already have it.
    expect(await textOf("kitchen", true)).toContain("Soup")
    await open(other, "Garden")
    // A draft in one file must not put another into draft mode.
    await expect(other.getByText("Public (Live)")).toBeVisible()
  })

  expect([await textOf("kitchen"), await textOf("garden")]).toEqual(atFirst)
})
