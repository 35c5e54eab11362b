/*
 * Walks a newcomer's way from no project at all to an inferred fact and an exported file. Each
 * step needs what the one before has made: the domain and the assertion entered by hand are what
 * the reasoner draws its conclusion from, and the assertion is what the export is searched for.
 * Names are typed into whatever field has the focus, so the test also relies on the page putting
 * the focus in the right place.
 */
import { readFile } from "node:fs/promises"
import { expect, test } from "./team.ts"

test.use({ people: { ann: "OWNER" } })

/** What the README and the user guide tell newcomers to do. */
test("from an empty folder to something that nobody has said, and a file for others", async ({ team }) => {
  const page = await team.openPage("/", "ann")
  // Playwright ignores exact for a regular expression, so a pattern can match a button whose name
  // goes on after the given words.
  const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true })
  const row = (name: string) => page.getByRole("treeitem", { name, exact: true })
  const add = async (name: string) => {
    await page.keyboard.type(name)
    await page.keyboard.press("Enter")
    await expect(row(name)).toBeVisible()
  }

  await test.step("a new file opens by itself", async () => {
    await button("Create Your First Project").click()
    await page.getByLabel("Project Name").fill("Library")
    await page.keyboard.press("Enter")
    await button("Library").click()
    await button("New File").first().click()
    await page.keyboard.type("books")
    // Nothing clicks on the new file afterwards. The next step finds its button only if the file
    // has opened by itself.
    await page.keyboard.press("Enter")
  })

  await test.step("classes, properties, individuals and a fact", async () => {
    await button("Add the first class").click()
    await add("Borrower")
    await expect(page.getByRole("tree")).toBeFocused()
    await button(/^Object properties/).click()
    await button("Add top-level object property").click()
    await add("borrows")
    await row("borrows").click()
    await button("Domains (Intersection)").click()
    // This domain is half of the inference: whoever borrows something is a Borrower.
    await page.getByRole("dialog").getByRole("treeitem", { name: "Borrower" }).click()
    await button("OK").click()
    await button(/^Individuals/).click()
    await button("Create a new Individual").click()
    await add("Ann")
    // A different button from the one for Ann, which was offered while there were no individuals.
    await button("Add individual").click()
    await add("Emma")
    await row("Ann").click()
    await button(/^Object property assertions/).click()
    await page.getByRole("dialog").getByRole("treeitem", { name: "borrows" }).click()
    await page.getByLabel("Individual", { exact: true }).fill("Emma")
    await button("OK").click()
    await expect(page.getByRole("region", { name: "Individual editor" })).toContainText("borrows → Emma")
  })

  await test.step("the inferred side says what follows", async () => {
    await button("Inferred").click()
    // An inferred type becomes part of the row's name. Emma is merely what is borrowed, and the
    // property has no range, so her name stays bare.
    await expect(row("Ann Borrower")).toBeVisible()
    await expect(row("Emma")).toBeVisible()
    await page.getByRole("tab", { name: "Reasoner" }).click()
    await expect(page.getByText("Ann Type Borrower")).toBeVisible()
    await button("Stop reasoner").click()
    await expect(button("Start reasoner")).toBeVisible()
    // Stopping the reasoner must not take away what it has already found.
    await expect(page.getByText("Ann Type Borrower")).toBeVisible()
    await expect(page.getByText("Nothing has been inferred yet")).toBeHidden()
  })

  await test.step("and the file holds what was said", async () => {
    await button("File").click()
    await page.getByRole("menuitem", { name: "Export As…" }).click()
    // The wait begins before the click, or a quick download could be over before anyone listens.
    const [download] = await Promise.all([
      page.waitForEvent("download"),
      page.getByRole("menuitem", { name: "Functional" }).click(),
    ])
    // Asking for the path waits until the download has finished.
    expect(await readFile(await download.path(), "utf8")).toMatch(
      /ObjectPropertyAssertion\(:borrows :Ann :Emma\)/,
    )
  })
})
