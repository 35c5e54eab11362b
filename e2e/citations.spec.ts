/*
 * Takes one citation through its whole life in the source of a file: found in a library, inserted,
 * converted, saved and removed, then inserted once more with Zotero out of reach and undone. The
 * route handler answers for the Zotero API and reads `isReachable` and `asked` anew at each
 * request, so the test can change the service while the page is open. The steps build on each
 * other, since the last part relies on what the page loaded earlier and on the text being back to
 * `bar`.
 */
import { expect, openNewFile, test } from "./application.ts"

const heads = `@prefix : <http://example.org/bar#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
`
const bar = `${heads}
<http://example.org/bar> a owl:Ontology .

# What people drink
:Beer a owl:Class .
:Wine a owl:Class .
`

/** Among the references stand people's own notes. */
const library = Array.from({ length: 3250 }, (_, index) => ({
  key: `KEY${index}`,
  data: {
    title: `Study ${index}`,
    itemType: index % 100 === 50 ? "note" : "journalArticle",
    date: "May 2021",
    creators: index % 2 ? [{ name: "Office of Drinks" }] : [{ firstName: "Ann", lastName: "Lee" }],
  },
}))

test("a reference out of one's own library goes into the source, into every format, and out again without a trace", async ({
  window: page,
  server,
}) => {
  let isReachable = true
  // Only requests for items count, and each adds one before it is judged. The first makes 8 and is
  // refused with 429, 16 is refused with 503, and 10 and 15 are answered with a Backoff. At 40
  // both rules meet and the refusal wins.
  let asked = 7
  await page.route("https://api.zotero.org/**", route => {
    const { pathname, searchParams } = new URL(route.request().url())
    if (!isReachable) return route.abort()
    const headers = {
      "Access-Control-Allow-Origin": "*",
      "Access-Control-Expose-Headers": "Total-Results, Retry-After, Backoff",
      "Access-Control-Allow-Headers": "*",
    }
    // The browser's preflight carries no key and must succeed before the real request is sent, so
    // it is answered before any path is looked at.
    if (route.request().method() === "OPTIONS") return route.fulfill({ status: 204, headers })
    if (pathname === "/keys/good") return route.fulfill({ json: { userID: 7 }, headers })
    if (pathname !== "/users/7/items") return route.fulfill({ status: 403, headers })
    const found = library.filter(({ data }) => data.title.includes(searchParams.get("q") ?? ""))
    // It asks for pauses by refusing, and ahead of that.
    asked++
    if (asked % 8 === 0) {
      const status = asked % 16 === 0 ? 503 : 429
      return route.fulfill({ status, headers: { ...headers, "Retry-After": "0.2" } })
    }
    // The total counts all matches and not just this slice; from it the page can tell how much is
    // left to fetch.
    const start = Number(searchParams.get("start"))
    return route.fulfill({
      json: found.slice(start, start + Number(searchParams.get("limit"))),
      headers: {
        ...headers,
        "Total-Results": String(found.length),
        ...(asked % 5 === 0 && { Backoff: "0.2" }),
      },
    })
  })
  await openNewFile(page, server, "Bar", "bar.ttl", bar)
  await page.getByRole("tab", { name: "Code View" }).click()
  const source = page.getByRole("region", { name: "Source" })
  await page.getByRole("button", { name: "Turtle" }).click()
  await expect(source).toContainText("What people drink")

  await page.getByRole("button", { name: "Citation (Tessaly)" }).click()
  const key = page.getByLabel("Configure Zotero API Key")
  await key.fill("wrong")
  await page.getByRole("button", { name: "Save", exact: true }).click()
  await expect(page.getByText("Zotero rejected this API key")).toBeVisible()
  await key.fill("good")
  await page.getByRole("button", { name: "Save", exact: true }).click()
  // Of the 3,250 entries those at 50, 150 and so on up to 3150 are notes. These 32 must be left
  // out, which makes 3,218.
  await expect(page.getByText("3,218 citations of 3,218")).toBeVisible()
  await page.getByLabel("Search citations").fill("Study 3249")
  await expect(page.getByText("1 citation", { exact: true })).toBeVisible()
  await page.getByRole("button", { name: /Study 3249/ }).click()
  await page.getByRole("button", { name: "Proceed Without DOI" }).click()
  await source.getByText(":Beer").click()
  await expect(source).toContainText("Citation: Study 3249")
  await expect(source).toContainText("Office of Drinks")

  // Nothing is asked: the server keeps the text.
  await page.getByRole("button", { name: "RDF/XML" }).click()
  await expect(source).toContainText("urn:citation:KEY3249")
  await page.getByRole("button", { name: "Turtle" }).click()
  await expect(source).toContainText("###  Citation: Study 3249")
  await page.getByRole("button", { name: /^Save/ }).last().click()
  await expect(page.getByRole("button", { name: "Save", exact: true })).toBeHidden()

  await page.getByRole("button", { name: "Remove Citation" }).click()
  // The title can stand in the source more than once, as in the heading above the citation, and a
  // click needs exactly one match.
  await source.getByText("Study 3249").first().click()
  await page.getByRole("button", { name: "Delete" }).click()
  await expect(page.getByText("Successfully removed citation")).toBeVisible()
  // A blank line drawn as a single no-break space becomes empty here, so the joined lines can be
  // compared with `bar` character by character.
  const shown = async () =>
    (await source.locator(".line-content").allTextContents())
      .map(line => line.replace("\u00A0", ""))
      .join("\n")
  expect(await shown()).toBe(bar)

  // Every later request to Zotero is aborted. The references must still be listed, next to an
  // alert that offers to retry.
  isReachable = false
  await page.getByRole("button", { name: "Citation (Tessaly)" }).click()
  await page.getByLabel("Search citations").fill("")
  await expect(page.getByRole("button", { name: /Study 1 / })).toBeVisible()
  await expect(page.getByRole("alert").getByRole("button", { name: "Retry" })).toBeVisible()
  await page.getByRole("button", { name: /Study 1 / }).click()
  await page.getByRole("button", { name: "Proceed Without DOI" }).click()
  await source.getByText(":Beer").click()
  await expect(source).toContainText("Citation: Study 1")
  await page.keyboard.press("Control+z")
  await expect.poll(shown).toBe(bar)
})
