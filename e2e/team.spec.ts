import { expect, test } from "./team.ts"

test("the page of a team's server asks the server that it comes from", async ({ team }) => {
  const failed: string[] = []
  const page = await team.openPage("/icon.svg")
  page.on("requestfailed", request => failed.push(request.url()))
  const asked = page.waitForResponse(`${team.address}/api/maintenance/status`)
  await page.goto(`${team.address}/projects/Wine/files/wine.ttl`)
  expect((await asked).status()).toBe(200)
  await expect(page.locator("#root > *").first()).toBeVisible()
  expect(failed).toEqual([])
})
