/*
 * Holds the guides to the rest of the program: the dialog opens, jumps and closes as agreed, the
 * README repeats the first steps, and names in brackets occur in the page's sources. The last two
 * compare plain text, so rewording a button or a step fails here until both sides agree.
 */
import { readdirSync, readFileSync } from "node:fs"
import { join } from "node:path"
import { fireEvent, render, screen } from "@testing-library/react"
import { afterEach, expect, test, vi } from "vitest"
import { desktopEdition } from "./desktopEdition.ts"
import { firstOntology } from "./sharedSections.ts"
import { UserGuideDialog } from "./UserGuideDialog.tsx"
import { webEdition } from "./webEdition.ts"

afterEach(() => {
  // The window outlives a test, and these flags would turn a later dialog into the desktop guide.
  for (const name of ["__DESKTOP_MODE__", "desktopBridge"]) Reflect.deleteProperty(window, name)
})

const openSections = () =>
  screen
    .getAllByRole("button")
    .filter(button => button.getAttribute("aria-expanded") === "true")
    .map(button => button.textContent?.trim())

test("a guide opens at its first section; jumping to one closes the others, and only the button closes it", async () => {
  const close = vi.fn()
  Element.prototype.scrollIntoView = vi.fn()
  const { rerender } = render(<UserGuideDialog isOpen onClose={close} />)
  expect(openSections()).toEqual(["1. How to Create a Workspace"])
  fireEvent.click(screen.getByText("Expand All"))
  expect(openSections()).toHaveLength(9)
  // With all nine open this click folds one, so the next Expand All has something to do. The
  // selector is needed because the navigation has the same words.
  fireEvent.click(screen.getByText("9. Code View", { selector: "section > button" }))
  fireEvent.click(screen.getByText("Expand All"))
  fireEvent.click(screen.getByText("7. Collaboration", { selector: "nav button" }))
  expect(openSections()).toEqual(["7. Collaboration"])
  await expect.poll(() => document.activeElement?.matches("section > button[aria-expanded=true]")).toBe(true)
  fireEvent.keyDown(document.body, { key: "Escape" })
  expect(close).not.toHaveBeenCalled()
  fireEvent.click(screen.getByLabelText("Close"))
  expect(close).toHaveBeenCalledOnce()
  rerender(<UserGuideDialog isOpen={false} onClose={close} />)
  // Set while the dialog is closed, so that the next opening picks the edition afresh.
  Object.assign(window, { __DESKTOP_MODE__: true, desktopBridge: {} })
  rerender(<UserGuideDialog isOpen onClose={close} />)
  expect(openSections()).toEqual(["1. How to Create a Project"])
})

/** Every text of the page, as it stands in the sources. */
function pageSources(): string {
  const renderer = join(import.meta.dirname, "../..")
  // The guide's own folder is left out, or a name such as Code View would be found in its own
  // heading.
  return readdirSync(renderer, { recursive: true, encoding: "utf8" })
    .filter(path => /\.tsx?$/.test(path) && !/^dist|^help.guide|\.test\./.test(path))
    .map(path => readFileSync(join(renderer, path), "utf8"))
    .join("\n")
}

test("the README has the first steps as the guide has them", () => {
  const readme = readFileSync(join(import.meta.dirname, "../../../README.md"), "utf8")
  const steps = firstOntology.map(([lead, text], index) => `${index + 1}. ${lead}: ${text}`)
  // Both kinds of bracket become two asterisks, the README's bold: [Classes] is sought with them
  // on either side.
  expect(readme).toContain(steps.join("\n").replace(/[[\]]/g, "**"))
})

test("every button, menu, field and tab that the guides name is on the page", () => {
  // Needs a capital first, so [New Project] is taken while JSON's own brackets are not.
  const names = JSON.stringify([desktopEdition, webEdition]).matchAll(/(?<=[^:,[]|")\[([A-Z][^\]"]+)\]/g)
  const sources = pageSources()
  const isThere = (name: string) =>
    [`"${name}"`, `>${name}<`, `"${name} (`, `\`${name} (`].some(text => sources.includes(text)) ||
    new RegExp(`^\\s*(?:<.+/> )?${name.replace(/[.()]/g, "\\$&")}$`, "m").test(sources)
  const all = [...new Set([...names].map(([, name = ""]) => name))]
  expect(all.length).toBeGreaterThan(60)
  expect(all.filter(name => !isThere(name))).toEqual([])
})
