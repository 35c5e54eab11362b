/*
 * Checks the wording of history entries and times, the order of change groups, and the three
 * dialogs as a user would work them. The dialog tests open a test project, make edits in it as
 * named people, and then click and type in the rendered dialog. Spies on the API client let calls
 * through while recording them, and single calls are made to fail where a failure is the point.
 * Since requests end later than clicks, most steps wait for a text or state before the next one
 * begins.
 */
import { render, screen, waitFor, within } from "@testing-library/react"
import { userEvent } from "@testing-library/user-event"
import { expect, test, vi } from "vitest"
import type { SyncedChange } from "../../../protocol/routes/collaboration.ts"
import { apiClient } from "../../core/apiClient.ts"
import { EditHistoryDialog } from "./EditHistoryDialog.tsx"
import { describeHistoryEntry, formatHistoryTime } from "./historyTexts.ts"
import { PRsModal } from "./PRsModal.tsx"
import { ShareDialog } from "./ShareDialog.tsx"
import { formatRelativeTime, groupByUser } from "./syncedChanges.ts"
import { openTestProject } from "./testProject.ts"

/**
 * Throws unless exactly one button has this name, so looking it up is a check in itself.
 */
const button = (name: string) => screen.getByRole<HTMLButtonElement>("button", { name })

// The first rows cover the name: behind "#", behind the last "/", and "Entity" without a node. A
// changed label shows old and new value and leaves the node out, with "(none)" for a value that is
// missing.
test.each<[Parameters<typeof describeHistoryEntry>[0], string]>([
  [{ type: "CREATE", nodeId: "http://x.org/a/b#Soup" }, "Created Soup"],
  [{ type: "DELETE", nodeId: "http://x.org/a/Soup" }, "Deleted Soup"],
  [{ type: "ADD" }, "Added Entity"],
  [{ type: "ADD", nodeId: "#Soup", property: "eats" }, "Added eats to Soup"],
  [{ type: "UPDATE", nodeId: "#Soup" }, "Updated Soup"],
  [{ type: "UPDATE", property: "label", previousValue: "A", value: "B" }, 'Changed label from "A" to "B"'],
  [{ type: "UPDATE", property: "label", value: "B" }, 'Changed label from (none) to "B"'],
  [{ type: "MODIFY", nodeId: "#Soup" }, "Modified Soup"],
])("%o reads %s", (entry, text) => expect(describeHistoryEntry(entry)).toBe(text))

/**
 * In seconds, so it is multiplied by 1000 wherever a time is formed.
 */
const day = 24 * 3600
// Both functions get 0 as the time and the age as the present, so the real clock plays no part.
// The last row is 601,200 seconds, or 6.96 days: the long form rounds down to 6, while the short
// one already gives a date.
test.each([
  [59, "Just now", "just now"],
  [60, "1 minute ago", "1m ago"],
  [7_200, "2 hours ago", "2h ago"],
  [7 * day - 3600, "6 days ago", new Date(0).toLocaleDateString()],
])("after %i seconds it was %s, or %s", (seconds, long, short) =>
  expect([formatHistoryTime(0, seconds * 1000), formatRelativeTime(0, seconds * 1000)]).toEqual([
    long,
    short,
  ]),
)

test("older times are dates, and what is no time is nothing", () => {
  // Months count from 0 in Date, so 2 is March; the array given to formatRelativeTime below counts
  // from 1 and has 3 for the same month.
  const noon = new Date(2026, 2, 5, 12, 30).getTime()
  // Exactly seven days is no longer below the limit, so a date appears. The \s also accepts the
  // narrow no-break space that some ICU data put before PM.
  expect(formatHistoryTime(noon, noon + 7 * day * 1000)).toMatch(/^Mar 5, 12:30\sPM$/)
  expect(formatRelativeTime([2026, 3, 5])).toBe(new Date(2026, 2, 5).toLocaleDateString())
  expect([formatHistoryTime(undefined), formatHistoryTime("soon"), formatRelativeTime("soon")]).toEqual([
    "",
    "",
    "",
  ])
})

test("the edit history lists what was done, and keeps the list only when a load fails", async () => {
  const { pid, edit } = await openTestProject()
  await edit("ann", "createClass", "Soup")
  await edit("ben", "updateClassLabel", "Soup", "Stew")
  const ask = vi.spyOn(apiClient, "get")
  render(<EditHistoryDialog isOpen projectId={pid} onClose={() => {}} />)
  await screen.findByText('Changed label from "Soup" to "Stew"')
  // The later edit stands first, though it was made second.
  expect(screen.getAllByRole("listitem").map(item => item.querySelector("b")?.textContent)).toEqual([
    'Changed label from "Soup" to "Stew"',
    "Created Soup",
  ])
  expect(screen.getByText("(2 operations)")).toBeTruthy()
  await userEvent.selectOptions(screen.getByRole("combobox"), "Last 200")
  // The pattern looks for "limit" and 200 with only non-word characters between, so it holds
  // whether the number is sent as a number, as text or within a query.
  await waitFor(() =>
    expect(ask.mock.calls.map(call => JSON.stringify(call))).toContainEqual(
      expect.stringMatching(/limit\W+200/),
    ),
  )
  await screen.findByText("Created Soup")
  // Fails the next call only; the list loaded before must still be there.
  ask.mockRejectedValueOnce(new Error("gone"))
  await userEvent.click(button("Refresh"))
  await screen.findByText("Created Soup")
  // This call succeeds but brings no entries, so unlike a failed one it clears the list.
  ask.mockResolvedValueOnce("")
  await userEvent.click(button("Refresh"))
  await screen.findByText("No history available")
})

test("a project gets its share when there is none; people come and go by their addresses", async () => {
  const { pid } = await openTestProject()
  const post = vi.spyOn(apiClient, "post")
  const onClose = vi.fn()
  const { rerender } = render(<ShareDialog isOpen projectId={pid} onClose={onClose} />)
  const field = await screen.findByPlaceholderText<HTMLInputElement>("Enter email address")
  // Opening alone has created the share, with "view" as its permission. toMatchObject ignores the
  // project id in the body.
  await waitFor(() =>
    expect(post.mock.calls).toMatchObject([["/api/shares/create", { permission: "view" }, {}]]),
  )
  // One has no dot behind the at sign, one has a space, one has two at signs. The field is cleared
  // each time because a rejected address stays in it.
  for (const wrong of ["a@b", "a b@c.org", "a@@b.org"]) {
    await userEvent.clear(field)
    await userEvent.type(field, `${wrong}{Enter}`)
    await screen.findByText("Please enter a valid email address")
  }
  // The single call is still the creation: none of the wrong addresses was sent.
  expect(post).toHaveBeenCalledTimes(1)
  await userEvent.clear(field)
  await userEvent.type(field, "dora@x.org")
  await userEvent.selectOptions(screen.getByLabelText("Permission"), "Can Edit")
  await userEvent.click(button("Add"))
  await screen.findByText("Shared with (1)")
  expect([field.value, screen.getByLabelText<HTMLSelectElement>("Permission").value]).toEqual(["", "view"])

  // A fault of the server's while it is read loses no address.
  vi.spyOn(apiClient, "get").mockRejectedValueOnce(Object.assign(new Error("fault"), { status: 500 }))
  // Closing and opening again changes isOpen and so starts a new load, which meets the prepared
  // fault and falls back to creating.
  rerender(<ShareDialog isOpen={false} projectId={pid} onClose={onClose} />)
  rerender(<ShareDialog isOpen projectId={pid} onClose={onClose} />)
  // Looks the button up at each call, so that the state checked is the current one.
  const remove = () => button("Remove access of dora@x.org")
  await waitFor(() => expect(remove().disabled).toBe(false))
  await userEvent.click(remove())
  // The heading is drawn only for a list with addresses, so its absence shows that the last one
  // has gone.
  await waitFor(() => expect(screen.queryByText(/^Shared with/)).toBeNull())
  await userEvent.click(button("Done"))
  expect(onClose).toHaveBeenCalledOnce()
})

test("whoever waits for a decision comes first", () => {
  const change = (id: string, userId: string, status: SyncedChange["status"]) => ({ id, userId, status })
  const names = (...changes: SyncedChange[]) => groupByUser(changes).map(({ userId }) => userId)
  const others = [change("1", "b", "APPROVED"), change("3", "b", "APPROVED")] as const
  // User b comes first in the input but has only approved changes, so a moves ahead; b's two
  // changes form one group.
  expect(names(others[0], change("2", "a", "PENDING"), others[1])).toEqual(["a", "b"])
  // When both wait, the order of first appearance stays.
  expect(names(change("1", "b", "PENDING"), change("2", "a", "PENDING"))).toEqual(["b", "a"])
})

test("changes are decided about one by one; what is refused stays pending", async () => {
  const { pid, edit, signIn } = await openTestProject()
  for (const name of ["Soup", "Tea", "Bread"]) await edit("ben", "createClass", name)
  await edit("ann", "updateClassLabel", "Soup", "Stew")
  const counts: number[] = []
  const modal = (person: string, isOwner: boolean) => (
    <PRsModal
      isOpen
      projectId={pid}
      currentUserId={person}
      currentUsername={person}
      isOwner={isOwner}
      onClose={() => {}}
      onCountChange={count => counts.push(count)}
    />
  )
  signIn("ben")
  const { rerender } = render(modal("ben", false))
  await screen.findByText("3 changes")
  // Ben is no owner and the group is his own, so no buttons are drawn for him.
  expect(screen.queryByRole("button", { name: "Approve all" })).toBeNull()
  signIn("ann")
  // Only the person changes, not the project, filter or open state, so the list is not loaded
  // again and no second 3 is reported.
  rerender(modal("ann", true))
  const row = (name: string) => within(screen.getByRole("listitem", { name }))
  // Others have built on it.
  await userEvent.click(row("Soup").getByRole("button", { name: "Reject" }))
  // A spinner replaces the buttons while the request runs; their return shows that it has ended.
  await waitFor(() => expect(row("Soup").getByRole("button", { name: "Reject" })).toBeTruthy())
  expect(row("Soup").getByText("Pending")).toBeTruthy()
  await userEvent.click(row("Tea").getByRole("button", { name: "Reject" }))
  await row("Tea").findByText("Rejected")
  await userEvent.click(button("Approve all"))
  // Two badges, for Soup and Bread, and the Approved tab make three.
  await waitFor(() => expect(screen.getAllByText("Approved")).toHaveLength(3))
  // The load reports 3. The refused rejection of Soup reports nothing, Tea brings 2, and approving
  // the other two in turn brings 1 and 0.
  expect(counts).toEqual([3, 2, 1, 0])
})
