/*
 * Works on one shared ontology in a touch-enabled page and checks that taps, composed input and
 * shortcuts do no more than intended. The four steps share the page and run in order: the first
 * opens the tree down to Quay, the second creates the class that the third searches for, and the
 * last moves to the source view.
 */
import { compose } from "./application.ts"
import { barriersOn } from "./barriers.ts"
import { expect, test } from "./team.ts"

const harbour = `
@prefix : <http://x.org/harbour#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
<http://x.org/harbour> a owl:Ontology .
:Place a owl:Class . :Quay a owl:Class ; rdfs:subClassOf :Place .`

test.use({ people: { ann: "OWNER" } })

test("with a finger, an input method or a screen reader nothing happens that nobody meant", async ({
  team,
}) => {
  await team.shareFile("ann", "Harbour", "harbour.ttl", harbour)
  // Playwright's tap needs a context with touch, which is why hasTouch is set beside a
  // desktop-sized viewport.
  const page = await team.openPage("/projects/Harbour/files/harbour.ttl", "ann", {
    viewport: { width: 1280, height: 800 },
    hasTouch: true,
  })
  const row = (name: string) => page.getByRole("treeitem", { name, exact: true })
  const button = (name: string) => page.getByRole("button", { name, exact: true })

  await test.step("a tap beside a row deletes nothing, and the buttons are in sight", async () => {
    await row("Place").tap()
    await page.keyboard.press("ArrowRight")
    await row("Quay").tap()
    const parents = page.getByRole("list", { name: "SubClass Of", exact: true })
    const remove = parents.getByRole("button", { name: "Delete" })
    // A finger cannot hover, so the buttons' container has to be opaque without it.
    await expect(remove.locator("..")).toHaveCSS("opacity", "1")
    const place = await remove.boundingBox()
    const edit = await parents.getByRole("button", { name: "Edit" }).boundingBox()
    if (!place || !edit) throw new Error("The buttons have no place")
    expect(Math.min(place.width, place.height, edit.width)).toBeGreaterThanOrEqual(32)
    // Measures the gap from the right edge of Edit to the left edge of Delete. If Edit starts at
    // 100 and is 32 wide, it ends at 132, and Delete may start at 144 at the earliest.
    expect(place.x - edit.x - edit.width).toBeGreaterThanOrEqual(12)
    expect(await barriersOn(page)).toEqual([])
    // Lands 20 pixels to the right of Delete, at half its height. The parent Place has to be still
    // listed at the end of the step, after the cancelled dialog too.
    await page.touchscreen.tap(place.x + place.width + 20, place.y + place.height / 2)
    await button("More actions").tap()
    await page.getByRole("menuitem", { name: "Set parent" }).tap()
    await page.getByRole("dialog").getByRole("button", { name: "Cancel" }).tap()
    await expect(parents).toContainText("Place")
  })

  await test.step("Enter accepts a composed word, and only the next one creates the class", async () => {
    await page.keyboard.press("Control+e")
    const name = page.getByLabel("Class Name")
    await expect(name).toBeFocused()
    await compose(page, "みなと")
    // The field still being there with the whole word shows that composing has not submitted the
    // form. The Enter that follows does.
    await expect(name).toHaveValue("みなと")
    await page.keyboard.press("Enter")
    await expect(row("みなと")).toBeVisible()
  })

  await test.step("Ctrl+I and Ctrl+A leave the tree as it is, and a search says what it found", async () => {
    await row("Quay").tap()
    await page.keyboard.press("Control+i")
    await page.keyboard.press("Control+a")
    await expect(button("Asserted")).toHaveAttribute("aria-pressed", "true")
    // An empty selection shows that Ctrl+A has not marked the text of the page.
    expect(await page.evaluate(() => String(getSelection()))).toBe("")
    // These are the first two characters of the class made in the step before, hence the one
    // match.
    await page.getByPlaceholder("Search classes...").fill("みな")
    // Attached is enough here, because a status meant for screen readers need not be visible.
    await expect(page.getByRole("status").getByText("1 found")).toBeAttached()
  })

  await test.step("one undo takes a composed word out of the source", async () => {
    await page.getByRole("tab", { name: "Code View" }).tap()
    await page.getByRole("main").getByRole("button", { name: "Edit" }).tap()
    const source = page.getByRole("textbox", { name: "Source text" })
    await source.press("Control+End")
    await page.keyboard.type("# ")
    await compose(page, "港")
    await expect(source).toHaveValue(/# 港$/)
    await page.keyboard.press("Control+z")
    // Without the m flag, $ matches only at the end of the whole text. Undo therefore has to
    // remove the composed character and keep the "# " typed before it.
    await expect(source).toHaveValue(/# $/)
  })
})
