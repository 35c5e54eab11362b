/*
 * Runs the dialog on a real comparison and merges with the set it hands over, so both the order of
 * the places and the effect of a choice are checked.
 */
import { render, screen, within } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { expect, test, vi } from "vitest"
import { compareSources, mergeSources, type SourceDifference } from "../../protocol/compareSources.ts"
import { CompareSourcesDialog } from "./CompareSourcesDialog.tsx"

const ale = (label: string) => `:Ale rdfs:label "${label}" .\n`
const port = (text: string) => `\n:Port rdfs:comment "${text}" .\n`

test("places that both have changed come first, and one's own text counts there until the other is chosen", async () => {
  // The arguments are the common text, one's own and the latest. Ale differs only in one's own,
  // Port in both.
  const comparison = compareSources(
    ale("Ale") + port("Port"),
    ale("Mine") + port("Mine"),
    ale("Ale") + port("Theirs"),
  )
  const onApply = vi.fn<(mine: ReadonlySet<SourceDifference>) => void>()
  render(<CompareSourcesDialog comparison={comparison} onClose={() => {}} onApply={onApply} />)
  const names = screen.getAllByRole("region").map(place => place.getAttribute("aria-label"))
  expect(names).toEqual(["Port · Line 3", "Ale · Line 1"])
  const place = within(screen.getByRole("region", { name: /Port/ }))
  const isChosen = (name: string) => place.getByRole("button", { name }).getAttribute("aria-pressed")
  expect([isChosen("Your text"), isChosen("Latest version")]).toEqual(["true", "false"])
  await userEvent.click(place.getByRole("button", { name: "Latest version" }))
  expect([isChosen("Your text"), isChosen("Latest version")]).toEqual(["false", "true"])
  await userEvent.click(screen.getByRole("button", { name: "Use This Text" }))
  const [mine] = onApply.mock.calls[0]!
  // Ale was never touched and keeps one's own text; Port follows the click.
  expect(mergeSources(comparison, difference => mine.has(difference))).toBe(ale("Mine") + port("Theirs"))
})
