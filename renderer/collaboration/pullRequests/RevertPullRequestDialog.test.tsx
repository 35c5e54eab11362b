/*
 * Runs the revert dialog against a spied post, which answers both the preview and the action, and
 * checks the summary of change sets on its own. As both go through the same spy, the order of the
 * queued answers decides which call fails. Each test starts from a preview that succeeds with one
 * change.
 */
import { act, render, screen } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { beforeEach, expect, onTestFinished, test, vi } from "vitest"
import { onPageEvent } from "../../../protocol/pageEvents.ts"
import { ApiError, apiClient } from "../../core/apiClient.ts"
import { announceAppliedMutation } from "../../core/committedChanges.ts"
import { summarizeChangeSets } from "./draftPrRevert.ts"
import { RevertPullRequestDialog } from "./RevertPullRequestDialog.tsx"

const post = vi.spyOn(apiClient, "post")

beforeEach(() => {
  // The reset also drops recorded calls and unused one-time answers, so call counts start at zero
  // in each test.
  post.mockReset().mockResolvedValue({
    message: "1 change set",
    changeSets: [{ canRevert: true, items: [{ label: "Create class Soup" }] }],
  })
})

/**
 * Without an argument the mode is undefined, which makes the dialog use its default, a revert.
 */
function open(mode?: "reapply") {
  const onDone = vi.fn()
  const dialog = render(
    <RevertPullRequestDialog
      projectId="p"
      prId="7"
      title="Soups"
      mode={mode}
      onClose={() => {}}
      onDone={onDone}
    />,
  )
  return { onDone, ...dialog }
}

test("a revert needs a reason, which is sent trimmed, and keeps its text when it fails", async () => {
  const user = userEvent.setup()
  const mutated = vi.fn()
  // Subscribing returns the function that unsubscribes, and it runs even when the test fails, so
  // no listener leaks into the next test.
  onTestFinished(onPageEvent("ontology:mutated", mutated))
  const { onDone } = open()
  await screen.findByText("Create class Soup")
  const confirm = screen.getByRole("button", { name: "Confirm revert" })
  const reason = screen.getByLabelText("Reason (required)")

  // Three spaces trim to nothing, so the button stays disabled and the one recorded call is the
  // preview.
  await user.type(reason, "   ")
  await user.click(confirm)
  expect(post).toHaveBeenCalledOnce()

  // Queued after the preview was answered, so it meets the revert itself. The next click gets the
  // standard answer again and succeeds.
  post.mockRejectedValueOnce(new ApiError("No", 409, { error: "Soup was changed since." }))
  await user.type(reason, "wrong place ")
  await user.click(confirm)
  await screen.findByText("Soup was changed since.")
  expect(reason).toHaveProperty("value", "   wrong place ")
  expect(onDone).not.toHaveBeenCalled()

  await user.click(confirm)
  expect(post).toHaveBeenLastCalledWith(
    "/api/ontology/p/draft-prs/7/revert",
    expect.objectContaining({ reason: "wrong place" }),
    {},
  )
  expect(onDone).toHaveBeenCalledOnce()
  expect(mutated).toHaveBeenCalledWith({ projectId: "p", ops: ["draftPrReverted"] })
})

test("a blocked preview says so and cannot be confirmed", async () => {
  // This change set is refused without any reasons, which is where "unknown reason" comes from. An
  // obstacle also keeps the text about nothing being left away.
  post.mockRejectedValue(new ApiError("No", 409, { error: "Blocked", changeSets: [{ canRevert: false }] }))
  open("reapply")
  await screen.findByText("Blocked: unknown reason")
  expect(screen.getByRole("button", { name: "Apply again" })).toHaveProperty("disabled", true)
  expect(screen.queryByText("Nothing is left to apply.")).toBeNull()
})

test("what is no longer in the way blocks nothing", async () => {
  post.mockRejectedValueOnce(new ApiError("No", 409, { error: "Soup was changed since." }))
  open("reapply")
  await screen.findByText("Soup was changed since.")
  // The announced change makes the dialog ask again. The single rejection is used up by then, so
  // the second preview succeeds and frees the button.
  act(() => announceAppliedMutation("p", [{ type: "undo" }], undefined, false))
  await screen.findByText("Create class Soup")
  expect(screen.getByRole("button", { name: "Apply again" })).toHaveProperty("disabled", false)
})

test("a preview that comes after closing changes nothing", async () => {
  const onError = vi.spyOn(console, "error")
  // Replaced at once by the resolve function, since a promise runs its executor while it is
  // constructed. The test can then answer after the dialog is gone.
  let answer = (_preview: object) => {}
  post.mockReturnValue(new Promise(resolve => (answer = resolve)))
  open().unmount()
  await act(async () => answer({}))
  expect(onError).not.toHaveBeenCalled()
})

test("equal changes are counted, done ones too, and each obstacle is named once", () => {
  // An item without a label counts as "Change". The set already undone adds 1 to its own count but
  // not its item "Gone", and "in use" is listed once though two sets give it.
  const summary = summarizeChangeSets([
    { items: [{ label: "Add label" }, {}, { label: "Add label" }] },
    { alreadyUndone: true, items: [{ label: "Gone" }] },
    { canRevert: false, reasons: ["in use", "renamed"] },
    { canRevert: false, reasons: ["in use"] },
  ])
  expect(summary).toEqual({
    changes: [
      { label: "Add label", count: 2 },
      { label: "Change", count: 1 },
    ],
    blocked: ["in use", "renamed"],
    alreadyUndone: 1,
  })
})
