import { render, screen, within } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { expect, test, vi } from "vitest"
import { compareSources, mergeSources, type SourceDifference } from "../../protocol/compareSources.ts"
import { CompareSourcesDialog } from "./CompareSourcesDialog.tsx"

test("one's own text counts in each place until the latest version is chosen there", async () => {
  const comparison = compareSources("a\n\nb\n\nc\n", "MINE\n\nb\n\nMINE\n", "THEIRS\n\nb\n\nTHEIRS\n")
  const onApply = vi.fn<(mine: ReadonlySet<SourceDifference>) => void>()
  render(<CompareSourcesDialog comparison={comparison} onClose={() => {}} onApply={onApply} />)
  const place = within(screen.getByRole("region", { name: "Line 5" }))
  const isChosen = (name: string) => place.getByRole("button", { name }).getAttribute("aria-pressed")
  expect([isChosen("Your text"), isChosen("Latest version")]).toEqual(["true", "false"])
  await userEvent.click(place.getByRole("button", { name: "Latest version" }))
  expect([isChosen("Your text"), isChosen("Latest version")]).toEqual(["false", "true"])
  await userEvent.click(screen.getByRole("button", { name: "Use This Text" }))
  const [mine] = onApply.mock.calls[0]!
  expect(mergeSources(comparison, difference => mine.has(difference))).toBe("MINE\n\nb\n\nTHEIRS\n")
})
