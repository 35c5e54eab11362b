/*
 * Checks the collaboration panel, first through its pure placement and wording helpers, then as a
 * rendered component. The rendered tests go through `openPanel`, which answers requests from a
 * table, draws the panel for ontology "a" and expands it, since the feed is loaded only while
 * expanded. `feeds` is the state they share: the answers read it when a request comes in, so a
 * test sets it before `openPanel`, and an answer may replace it on the way.
 */
import { act, render, screen, within } from "@testing-library/react"
import { userEvent } from "@testing-library/user-event"
import { beforeEach, expect, onTestFinished, test, vi } from "vitest"
import { onPageEvent } from "../../../protocol/pageEvents.ts"
import type { TrackedChange } from "../../../protocol/routes/collaboration.ts"
import { AuthContext } from "../../core/AuthContext.tsx"
import { announceAppliedMutation } from "../../core/committedChanges.ts"
import { notificationService } from "../../core/notificationService.ts"
import { createSession } from "../../core/session.ts"
import { lateAnswer } from "../../core/testAnswer.ts"
import { appliedChange } from "../../core/testChange.ts"
import { answerRequests } from "../../editor/model/testRequests.ts"
import { CollaborationProvider } from "../CollaborationContext.tsx"
import { CollaborationPanel } from "./CollaborationPanel.tsx"
import { actionOf, changeTypePrefix, changeWords, formatActivityAge, formatClockTime } from "./feedTexts.ts"
import { draggedPlace, firstPlace, type PanelStage, placeFor } from "./panelPlace.ts"

/**
 * The expected places rest on this height: a collapsed panel's top is at 700 - 70 = 630.
 */
const window700 = { width: 1280, height: 700 }

// An expanded panel keeps its header where the collapsed one had it: "detail" gives y = 630 - 520
// + 52 = 162, and x is held to 1280 - 420 - 20 = 840. In the low window the same sum gives 230 -
// 400 + 52 = -118, which the margin of 20 replaces.
test.each<[PanelStage, number, { width: number; height: number }, { x: number; y: number }]>([
  ["collapsed", 2000, window700, { x: 1040, y: 630 }],
  ["feed", 1040, window700, { x: 900, y: 282 }],
  ["detail", 900, window700, { x: 840, y: 162 }],
  ["feed", 100, { width: 1280, height: 300 }, { x: 100, y: 20 }],
])("a %s panel at %i stands in a window of %o at %o", (stage, x, size, place) =>
  expect(placeFor(stage, x, size)).toEqual(place),
)

test("a new panel stands at the right, and may be dragged to the edge", () => {
  // With no stored x the panel starts at 1280 - 420 = 860, which is within the limit of 1040 for
  // the collapsed width.
  expect(firstPlace(undefined, window700)).toEqual({ x: 860, y: 630 })
  // Dragging leaves out the margin: x is raised from -9 to 0, and y is held to 700 - 400 = 300.
  expect(draggedPlace({ x: -9, y: 900 }, { width: 360, height: 400 }, window700)).toEqual({ x: 0, y: 300 })
})

// Words are sought anywhere in the lower-cased name, with the kinds tried in order, so the "add"
// in "removeAddress" decides. The prefix looks at `changeType` alone, while the action falls back
// to `operationType`; this is why the fifth row has a plain bullet and is still "deleted".
test.each<[TrackedChange, string, string]>([
  [{ id: "", changeType: "createClass" }, "+ ", "added"],
  [{ id: "", changeType: "removeAddress" }, "+ ", "added"],
  [{ id: "", changeType: "deleteClass" }, "− ", "deleted"],
  [{ id: "", changeType: "updateClassLabel" }, "✎ ", "modified"],
  [{ id: "", operationType: "deleteClass" }, "• ", "deleted"],
  [{ id: "" }, "• ", "modified"],
])("%o is marked %s and rolled back as %s", (change, prefix, action) =>
  expect([changeTypePrefix(change.changeType), actionOf(change)]).toEqual([prefix, action]),
)

test("times and ages", () => {
  // Ages are whole minutes rounded down: 59 seconds are 0 minutes, 61 seconds are 1. Hours are the
  // largest unit, so three days are 72h.
  const ages = [59, 61, 60 * 61, 3 * 24 * 3600].map(seconds => formatActivityAge(0, seconds * 1000))
  expect(ages).toEqual(["Just now", "1m ago", "1h ago", "72h ago"])
  // Now is fixed at noon on 22 June 2027 (months count from 0). The texts depend on the locale, so
  // only the parts that must or must not be there are checked.
  const told = (date: Date) => formatClockTime(date.getTime(), new Date(2027, 5, 22, 12))
  expect(told(new Date(2027, 5, 22, 9, 5))).not.toContain("22")
  expect(told(new Date(2027, 5, 21, 9, 5))).toContain("21")
  // The day and month are the same as now, but the year differs, so the date is written out with
  // its year.
  expect(told(new Date(2098, 5, 22, 9, 5))).toContain("2098")
  expect([formatClockTime(undefined), formatClockTime("soon")]).toEqual(["", ""])
})

// A break goes before a capital that follows a small letter, and before the last capital of a run
// when a small letter comes next: "add GCA Union", then lower case. The last row has a digit and
// blanks, so it is no operation name and stays as it is.
test.each([
  ["updateClassLabel", "Update class label"],
  ["addGCAUnion", "Add gca union"],
  ["rename", "Rename"],
  ["2 changes published", "2 changes published"],
])("an edit named %s is told as “%s”", (changeType, words) => expect(changeWords(changeType)).toBe(words))

/**
 * Makes one change for each letter; the letter is the id and ends both the IRI and the label, so
 * tests can find a row by it.
 */
const changes = (names: string): TrackedChange[] =>
  names.split("").map(name => ({
    id: name,
    changeType: "createClass",
    operationType: "createClass",
    entityIRI: `http://x.org/${name}`,
    entityLabel: `Class ${name}`,
    username: "Ann",
    timestamp: 0,
  }))

let feeds: Record<string, TrackedChange[]> = {}
// Tests and the comment answer replace entries, so each test begins with new ones. Twelve changes
// are more than the feed shows at first, and "b" has a letter of its own to tell the feeds apart.
beforeEach(() => {
  feeds = { a: changes("ABCDEFGHIJKL"), b: changes("Z") }
})

/**
 * Answers given by a test are spread last and so replace the defaults of the same name.
 */
async function openPanel(answers: Parameters<typeof answerRequests>[0] = {}) {
  const requests = answerRequests({
    "GET /api/ontology/a/changes/recent": () => ({ success: true, changes: feeds.a }),
    "GET /api/ontology/b/changes/recent": () => ({ success: true, changes: feeds.b }),
    "POST /api/ontology/a/changes/rollback": () => ({ success: true, message: "Rolled back" }),
    "POST /api/ontology/b/changes/rollback": () => ({ success: false, error: "Later changes build on it." }),
    "POST /api/ontology/a/changes/A/comments": () => {
      // The new count arrives with the reload that follows a successful request. It is what makes
      // the hook fetch the details, because a change with no comments is not asked about.
      feeds.a = changes("A").map(change => ({ ...change, commentCount: 1 }))
      return { success: true }
    },
    "GET /api/ontology/a/changes/A/details": () => ({
      success: true,
      change: {
        ...changes("A")[0],
        comments: [{ username: "Ben", text: "Why is that?", timestamp: "2027" }],
      },
    }),
    ...answers,
  })
  const rollbacks = vi.fn()
  onTestFinished(onPageEvent("ontologyRollback", rollbacks))
  // Without a delay user-event does not wait on a timer between its steps, so fake timers cannot
  // hold it up.
  const user = userEvent.setup({ delay: null })
  const session = createSession()
  // Both renders use the same tree and session, so `turnTo` gives the mounted panel another id
  // instead of mounting a new one.
  const panel = (projectId: string) => (
    <AuthContext value={session}>
      <CollaborationProvider>
        <CollaborationPanel projectId={projectId} />
      </CollaborationProvider>
    </AuthContext>
  )
  const { rerender } = render(panel("a"))
  const click = (name: string | RegExp) => user.click(screen.getByRole("button", { name }))
  // Filters the request log anew at every call, so a later call also counts the requests made
  // since.
  const asked = (path: string) => requests.filter(({ name }) => name.includes(path))
  await click("Expand")
  return { user, click, asked, rollbacks, turnTo: (projectId: string) => rerender(panel(projectId)) }
}

test("the feed is short at first; a change is rolled back after a question, and the page hears of it", async () => {
  const { click, asked, rollbacks } = await openPanel()
  const rows = () => within(screen.getByRole("list", { name: "Recent changes" })).getAllByRole("button")
  await screen.findByText("Class A")
  expect(rows()).toHaveLength(5)
  await click("Show 7 more")
  expect(rows()).toHaveLength(12)
  await click(/^Class A/)
  await click("Rollback")
  const question = screen.getByRole("alertdialog")
  expect(question.textContent).toContain("This applies an inverse edit.")
  // Nothing may be sent before the question is confirmed.
  expect(asked("rollback")).toEqual([])
  // The search is kept to the dialog, as the button that opened it has the same name.
  await userEvent.click(within(question).getByRole("button", { name: "Rollback" }))
  await screen.findByText("Rolled back")
  // The action tells what the change did, not what the rollback does: "createClass" gives "added".
  expect(asked("rollback")[0]?.body).toMatchObject({ changeId: "A", action: "added" })
  expect(rollbacks).toHaveBeenCalledExactlyOnceWith({
    projectId: "a",
    changeId: "A",
    entityIRI: "http://x.org/A",
    entityLabel: "Class A",
    success: true,
  })
})

test.each<[string, (panel: Awaited<ReturnType<typeof openPanel>>) => Promise<void>, string]>([
  [
    "a rollback",
    async ({ click }) => {
      await click("Rollback")
      await userEvent.click(within(screen.getByRole("alertdialog")).getByRole("button", { name: "Rollback" }))
    },
    "Later changes build on it.",
  ],
  [
    "a request",
    async ({ click, user }) => {
      await user.type(screen.getByLabelText("Request modification"), "Why?")
      await click("Send modification request")
    },
    "“Why?” was not sent. Later changes build on it.",
  ],
])("how %s has ended is not told of another change, which is shown by then", async (_, ask, notice) => {
  // The service is shared between the rows of this test, so calls recorded by an earlier row are
  // cleared.
  const tell = vi.spyOn(notificationService, "error").mockClear()
  const answer = lateAnswer()
  // Holds the refusal back until the user has gone on to another change.
  const refuse = async () => {
    await answer.promise
    return { success: false, error: "Later changes build on it." }
  }
  const panel = await openPanel({
    "POST /api/ontology/a/changes/rollback": refuse,
    "POST /api/ontology/a/changes/A/comments": refuse,
  })
  await screen.findByText("Class A")
  await panel.click(/^Class A/)
  await ask(panel)
  await panel.click(/^Class B/)
  // Class B is selected by now, so the outcome for Class A goes to a notification with that label
  // as its title, and the pane of B stays without it.
  answer.resolve()
  await expect.poll(() => tell.mock.calls).toEqual([["Class A", notice]])
  expect(screen.queryByText("Later changes build on it.")).toBeNull()
})

test("another ontology has its own feed and nothing selected; a refused rollback says why", async () => {
  const { click, rollbacks, turnTo } = await openPanel()
  await screen.findByText("Class A")
  await click(/^Class A/)
  // Another project id gives the feed another key, so React mounts it afresh and the selection is
  // lost with its state.
  turnTo("b")
  await screen.findByText("Class Z")
  expect(screen.queryByText("Class A")).toBeNull()
  expect(screen.queryByRole("button", { name: "Rollback" })).toBeNull()
  await click(/^Class Z/)
  await click("Rollback")
  await userEvent.click(within(screen.getByRole("alertdialog")).getByRole("button", { name: "Rollback" }))
  const pane = within(screen.getByRole("region", { name: "Selected change" }))
  await pane.findByText("Later changes build on it.")
  // The page event is fired for a success only.
  expect(rollbacks).not.toHaveBeenCalled()
})

test("a merge is rolled back like any change, and leads to no entity", async () => {
  const [merge] = changes("A")
  // The IRI stands for no entity, and the two listed sub-changes are marked as not being all of
  // them, which the heading tells as "the first 2".
  feeds.a = [
    {
      ...merge!,
      entityIRI: "urn:kelvarin:merge:A",
      subChanges: [{ id: "1" }, { id: "2" }],
      hasMoreSubChanges: true,
    },
  ]
  const { click } = await openPanel()
  await screen.findByText("Class A")
  await click(/^Class A/)
  expect(screen.queryByRole("button", { name: "Go to entity" })).toBeNull()
  expect(screen.getAllByRole("button", { name: "Rollback" })[0]).toHaveProperty("disabled", false)
  expect(screen.getByText("Sub-changes (the first 2)")).toBeTruthy()
})

test("what was reverted, or is a rollback, cannot be rolled back; a note is sent without blanks", async () => {
  // "R" is known as a rollback by the prefix of its operation, "U" by its `reverted` flag; "A"
  // stays an ordinary change to write a note on.
  feeds.a = [
    ...changes("A"),
    { ...changes("R")[0]!, operationType: "ROLLBACK_AXIOM" },
    {
      ...changes("U")[0]!,
      reverted: true,
      revertedBy: "Ben",
      subChanges: [{ id: "1", predicate: "U SubClassOf A" }],
    },
  ]
  const { user, click, asked } = await openPanel()
  await screen.findByText("Class A")
  const rollback = () => screen.getAllByRole<HTMLButtonElement>("button", { name: "Rollback" })
  for (const [name, hint] of [
    ["R", "Rollback records can't be rolled back"],
    ["U", "Already reverted"],
  ]) {
    await click(new RegExp(`Class ${name}`))
    // The hint is the title of the button's parent. An enabled button yields false here, so only a
    // disabled one can match.
    expect(rollback().map(({ disabled, parentElement }) => disabled && parentElement?.title)).toContain(hint)
    expect(rollback().every(({ disabled }) => disabled)).toBe(true)
  }
  expect(screen.getByText(/^Reverted by Ben/)).toBeTruthy()
  await click(/Class A/)
  await user.type(screen.getByLabelText("Request modification"), "  Why?  ")
  // Leaving a change with a typed note raises a question. "Keep editing" stays at Class A with the
  // note, so the request below is still about A.
  await click(/Class U/)
  await click("Keep editing")
  await click("Send modification request")
  await screen.findByText("Modification request sent")
  expect(asked("comments")[0]?.body).toMatchObject({ text: "[Modification requested] Why?" })
  await screen.findByText("Why is that?")
})

test("the open panel asks every 30 seconds and a while after edits, a closed one never", async () => {
  // The fake clock also moves on with real time, so the waiting `findBy` queries can still finish.
  vi.useFakeTimers({ shouldAdvanceTime: true })
  onTestFinished(() => void vi.useRealTimers())
  const { click, asked } = await openPanel()
  await screen.findByText("Class A")
  const count = () => asked("recent").length
  await click(/Class A/)
  expect(count()).toBe(1)
  await act(() => vi.advanceTimersByTimeAsync(30_000))
  expect(count()).toBe(2)
  // Ten edits in a row share one timer of 5 seconds, so they add a single request. The 6 seconds
  // end well before the next regular one, due 60 seconds after opening.
  for (let edit = 0; edit < 10; edit++) announceAppliedMutation("a", [], undefined, false, appliedChange({}))
  await act(() => vi.advanceTimersByTimeAsync(6_000))
  expect(count()).toBe(3)
  await click("Collapse")
  announceAppliedMutation("a", [], undefined, false, appliedChange({}))
  // Long enough for two regular requests and for the timer of the last edit, none of which may ask
  // while the panel is closed.
  await act(() => vi.advanceTimersByTimeAsync(70_000))
  expect(count()).toBe(3)
})
