/*
 * Drives the whole pull request dialog through its buttons and fields, with the server replaced by
 * a table of answers. Each test overrides the answers it cares about, presses its way through the
 * dialog, and checks what is shown and which requests were sent. Several answers read a variable
 * of the test, so that changing it between two presses plays a server whose state has moved on.
 * The counts of sent requests matter as much as the texts, since they show when the list and the
 * changes are loaded again.
 */
import { cleanup, render, screen, waitFor } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { beforeEach, expect, test, vi } from "vitest"
import { firePageEvent } from "../../../protocol/pageEvents.ts"
import type { DraftPullRequest } from "../../../protocol/routes/pullRequests.ts"
import { ApiError } from "../../core/apiClient.ts"
import { notificationService } from "../../core/notificationService.ts"
import { lateAnswer } from "../../core/testAnswer.ts"
import { answerRequests } from "../../editor/model/testRequests.ts"
import { DraftPullRequestsModal } from "./DraftPullRequestsModal.tsx"

// The void keeps the spy from being returned: Vitest would take a function returned from
// beforeEach for a teardown and call it after the test.
beforeEach(() => void vi.spyOn(console, "warn").mockImplementation(() => {}))

/**
 * An open request by dora, while the dialog is opened by eve unless a test says otherwise; tests
 * about the author's own buttons therefore set userId.
 */
const request: DraftPullRequest = {
  id: "1",
  title: "Cats",
  status: "OPEN",
  authorId: "dora",
  authorUsername: "dora",
  createdAt: "2027-01-05T12:00:00Z",
  changeCount: 1,
  currentChangeCount: 1,
  draftChanged: false,
  needsCopy: false,
  snapshotKey: "request-1",
  revision: "a",
}
/**
 * In conflict by itself. The default comparison below copies it without the conflict, so only
 * tests that answer with this one need a choice.
 */
const cat = { entityIri: "http://x.org/p#Cat", kind: "class", change: "changed", conflict: true }
const comparison = { available: true, changes: [{ ...cat, conflict: false }] }
/**
 * Spells the same path as the first default answer in openDialog, so a test's "GET" entry with it
 * replaces that default instead of adding a second one.
 */
const path = "/api/ontology/p/draft-prs"

/**
 * Opens the dialog with defaults that a test can replace: its answers are spread after the default
 * answers and its props after the default props, so in both the later value wins.
 */
function openDialog(
  answers: Parameters<typeof answerRequests>[0],
  user: Partial<Parameters<typeof DraftPullRequestsModal>[0]> = {},
) {
  const requests = answerRequests({
    "GET /api/ontology/p/draft-prs": () => ({ prs: [request] }),
    "GET /api/ontology/p/draft-prs/1/changes": () => ({ drafts: [] }),
    "GET /api/ontology/p/drafts/full-diff": () => comparison,
    "GET /api/ontology/p/drafts/publish-preview": () => ({ conflictType: "NONE" }),
    ...answers,
  })
  const onPRApproved = vi.fn()
  render(
    <DraftPullRequestsModal
      projectId="p"
      userId="eve"
      username="eve"
      canReview
      canRaisePR={false}
      draftCount={0}
      onPRApproved={onPRApproved}
      onCount={() => {}}
      onClose={() => {}}
      {...user}
    />,
  )
  // Filters the requests anew at each call, which lets waitFor see those sent after the dialog was
  // opened.
  return { onPRApproved, sent: (name: string) => requests.filter(request => request.name === name) }
}

/**
 * Waits for the button to appear before clicking. A string must match the whole name, while a
 * pattern may match a part, as with a card whose button also holds facts and a status.
 */
const press = async (name: string | RegExp) => userEvent.click(await screen.findByRole("button", { name }))

test("a refused approval shows what to choose, keeps the note, and goes on with the choices", async () => {
  // While this is set the server refuses with 409 and names the conflicts; clearing it further
  // down makes the second approval succeed.
  let conflicts: object | undefined = { changes: [cat] }
  const { sent, onPRApproved } = openDialog({
    [`POST ${path}/1/approve`]() {
      if (conflicts) throw new ApiError("Choose", 409, { conflicts })
      return { success: true }
    },
  })
  await press(/^Cats/)
  await press("Review")
  await userEvent.type(screen.getByLabelText("Review note (optional)"), " Fine ")
  await press("Approve & Merge")
  await screen.findByText(/^This draft conflicts with Public/)
  // The refusal itself has brought the reader to this tab; the test has not pressed it.
  expect(screen.getByRole("tab", { selected: true, name: /^Full changes/ }).textContent).toContain(
    "1 conflict",
  )
  conflicts = undefined
  // The lookahead picks the row of the entity "Cat" and passes over the card "Cats", which would
  // match too.
  await press(/^Cat(?!s)/)
  screen.getByText("dora's draft")
  await press("Take Public's")
  await press("Approve & Merge")
  await waitFor(() => expect(onPRApproved).toHaveBeenCalledOnce())
  // The note typed as " Fine " arrives trimmed both times, and only the second request carries a
  // choice, keyed by the entity's IRI.
  expect(sent(`POST ${path}/1/approve`).map(({ body }) => body)).toEqual([
    { reviewerId: "eve", reviewNote: "Fine", resolutions: {}, revision: "a" },
    { reviewerId: "eve", reviewNote: "Fine", resolutions: { [cat.entityIri]: "take_public" }, revision: "a" },
  ])
})

test("a failed approval is told, also when the list cannot be loaded either", async () => {
  // Switched on after the card is open, so the first load works and both the approval and the load
  // that follows it fail.
  let isBroken = false
  const fail = () => {
    throw new ApiError("x", 500, { error: "The disk is full. Nothing was changed." })
  }
  const { sent } = openDialog({
    [`GET ${path}`]: () => (isBroken ? fail() : { prs: [request] }),
    [`POST ${path}/1/approve`]: fail,
  })
  await press(/^Cats/)
  await press("Review")
  isBroken = true
  await press("Approve & Merge")
  // One load on opening and one after the failed approval.
  await waitFor(() => expect(sent(`GET ${path}`)).toHaveLength(2))
  // Waits until the action has fully ended. Checked earlier, the text could still be replaced by
  // the message about the failed load, and the test would not notice.
  await waitFor(() => expect(screen.getByRole("button", { name: "Reject" }).ariaBusy).toBeNull())
  expect(screen.getByText("The disk is full. Nothing was changed.")).toBeTruthy()
})

test("whoever has closed the dialog is told that their request was not raised", async () => {
  const tell = vi.spyOn(notificationService, "error")
  // Only a placeholder until the request is sent; the promise then puts its own reject here, so
  // the test decides when the server refuses.
  let refuse = (_: Error) => {}
  openDialog(
    {
      [`GET ${path}`]: () => ({ prs: [] }),
      [`POST ${path}`]: () => new Promise((_, reject) => (refuse = reject)),
    },
    { canRaisePR: true, draftCount: 1 },
  )
  await press(/^Raise Pull Request/)
  await press(/^Submit PR/)
  // Unmounts the dialog while the request is still under way, so its failure has no place left on
  // the page but a notification.
  cleanup()
  refuse(new ApiError("x", 409, { error: "Others are quicker." }))
  await waitFor(() => expect(tell).toHaveBeenCalledWith("Pull Request Not Raised", "Others are quicker."))
})

test("choices are forgotten when the author brings the request up to date, and what was typed stays", async () => {
  let prs = [request]
  const { sent } = openDialog({
    [`GET ${path}`]: () => ({ prs }),
    "GET /api/ontology/p/drafts/full-diff": () => ({ available: true, changes: [cat] }),
  })
  await press(/^Cats/)
  await userEvent.click(await screen.findByRole("tab", { name: /^Full changes/ }))
  await press("Keep draft")
  expect(screen.queryByText("Needs a choice")).toBeNull()
  await press("Review")
  await userEvent.type(screen.getByLabelText("Review note (optional)"), "Cats purr")
  // A new revision under the same id gives the card a new key and so a new instance. The choice
  // made in the old one goes with it, while the note and the expanded id live in the dialog and
  // stay.
  prs = [{ ...request, revision: "b" }]
  await press("Refresh")
  // The second reading comes from the new card, which is open at once without another press.
  await waitFor(() => expect(sent(`GET ${path}/1/changes`)).toHaveLength(2))
  await userEvent.click(await screen.findByRole("tab", { name: /^Full changes/ }))
  expect(screen.getByText("Needs a choice")).toBeTruthy()
  expect(screen.getByLabelText("Review note (optional)")).toHaveProperty("value", "Cats purr")
})

test("changes that could not be read are asked for again, and read ones only once", async () => {
  // Breaks both sources of the card: the notes fail with an error, while the comparison answers
  // normally but says it is not available.
  let isBroken = true
  const { sent } = openDialog({
    [`GET ${path}/1/changes`]() {
      if (isBroken) throw new ApiError("No", 500)
      return { drafts: [] }
    },
    "GET /api/ontology/p/drafts/full-diff": () =>
      isBroken ? { available: false, baselineLost: true } : comparison,
  })
  await press(/^Cats/)
  await screen.findByText("Could not load the changes.")
  expect(screen.queryByText("Loading changes…")).toBeNull()
  expect(screen.queryByRole("tab", { name: "Change notes" })).toBeNull()
  expect(screen.getByRole("dialog").textContent).toContain("because this draft's starting point was lost")
  isBroken = false
  await press("Retry")
  await screen.findByText("0 changes by dora")
  await screen.findByRole("tab", { name: "Full changes" })
  // Closes the card and opens it again. The count stays at two, the failed reading and the retry,
  // because what was read is kept.
  await press(/^Cats/)
  await press(/^Cats/)
  expect(sent(`GET ${path}/1/changes`)).toHaveLength(2)
})

test("whoever waits for a review raises no second request, but brings the first up to date", async () => {
  // The two counts, 1 and 3, are the numbers expected in the text below.
  const changed = { ...request, draftChanged: true, currentChangeCount: 3 }
  openDialog(
    { [`GET ${path}`]: () => ({ prs: [changed] }) },
    { userId: "dora", canRaisePR: true, draftCount: 3 },
  )
  await screen.findByText(/Your draft has changes that are not in it \(1 in the PR, 3 in your draft now\)/)
  expect(screen.queryByRole("button", { name: /^Raise/ })).toBeNull()
  // One of the two buttons stands in the body of the collapsed card, which a query by role leaves
  // out unless hidden elements are asked for.
  expect(
    screen.getAllByRole("button", { name: "Update this PR to my current draft", hidden: true }),
  ).toHaveLength(2)
})

test("a request is raised with what was typed, and its failure is told where it was typed", async () => {
  let failure: Error | undefined = new ApiError("x", 409, { error: "Your draft has no changes to publish." })
  const { sent } = openDialog(
    {
      [`GET ${path}`]: () => ({ prs: [] }),
      [`POST ${path}`]() {
        if (failure) throw failure
        return { success: true }
      },
    },
    { userId: "dora", username: "dora", canRaisePR: true, draftCount: 1 },
  )
  await press(/^Raise Pull Request/)
  // A title of blanks counts as none: the body expected at the end has no title.
  await userEvent.type(screen.getByLabelText("Title"), "   ")
  await userEvent.type(screen.getByLabelText("Description"), "Purrs")
  await press("Submit PR (1 change)")
  await screen.findByText("Your draft has no changes to publish.")
  failure = undefined
  await press("Submit PR (1 change)")
  await screen.findByRole("button", { name: /^Raise Pull Request/ })
  // The second request, sent after the failure without typing again, still has the description, so
  // a refusal does not empty the form.
  expect(sent(`POST ${path}`)[1]?.body).toEqual({ userId: "dora", username: "dora", description: "Purrs" })
})

test("Escape asks before the description of a request goes", async () => {
  const onClose = vi.fn()
  openDialog(
    { [`GET ${path}`]: () => ({ prs: [] }) },
    { userId: "dora", canRaisePR: true, draftCount: 1, onClose },
  )
  await press(/^Raise Pull Request/)
  await userEvent.type(screen.getByLabelText("Description"), "Why dogs")
  // The first Escape must only ask, as a description has been typed. Keeping on editing leaves the
  // text untouched, and only "Discard" after the second Escape closes the dialog.
  await userEvent.keyboard("{Escape}")
  expect(onClose).not.toHaveBeenCalled()
  await press("Keep editing")
  expect(screen.getByLabelText<HTMLTextAreaElement>("Description").value).toBe("Why dogs")
  await userEvent.keyboard("{Escape}")
  await press("Discard")
  expect(onClose).toHaveBeenCalledOnce()
})

test("a raised request is not asked about, though the live connection told of it before the answer", async () => {
  const onClose = vi.fn()
  // Holds back the answer to the raising until the test resolves it, so that the page event can
  // come first.
  const answer = lateAnswer()
  let prs: readonly DraftPullRequest[] = []
  const { sent } = openDialog(
    { [`GET ${path}`]: () => ({ prs }), [`POST ${path}`]: () => answer.promise },
    { userId: "dora", canRaisePR: true, draftCount: 1, onClose },
  )
  await press(/^Raise Pull Request/)
  await userEvent.type(screen.getByLabelText("Description"), "Why cats")
  await press(/^Submit PR/)
  // The list already holds the new request when the event fires, though the one who raised it has
  // had no answer yet.
  prs = [request]
  firePageEvent("pullRequestsChanged", { projectId: "p" })
  await screen.findByRole("button", { name: /^Cats/ })
  answer.resolve()
  // The three loads are the opening, the event and the one after the answer. Escape is pressed
  // only then, when the description must no longer count as unsaved text.
  await waitFor(() => expect(sent(`GET ${path}`)).toHaveLength(3))
  await userEvent.keyboard("{Escape}")
  expect(onClose).toHaveBeenCalledOnce()
})

test("whoever restores a reverted request reads on its card what was left out", async () => {
  const reason = "“Cat” was changed since."
  openDialog(
    {
      [`GET ${path}`]: () => ({ prs: [{ ...request, status: "REVERTED" }] }),
      [`POST ${path}/1/restore`]: () => ({ success: true, message: "Restored", leftOut: [reason] }),
    },
    { userId: "dora", canReview: false },
  )
  await userEvent.click(await screen.findByRole("tab", { name: /^Closed/ }))
  await press(/^Cats/)
  await press("Restore these changes to my draft")
  // The reason must be visible: the card also has a status line that only screen readers get, and
  // finding the text in there would not do.
  expect((await screen.findByText(reason)).closest(".sr-only")).toBeNull()
})
