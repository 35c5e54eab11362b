/*
 * Tests what a person's standing lets them do about draft mode, and what they are told while a
 * draft is copied. The first two tables cover the label and control from syncModeControl and the
 * owner's button in DraftModeToggle. The rest check the bounds of draftCopyEstimate and take
 * DraftCopyProgressDialog through its phases on a fake clock.
 */
import { act, render, screen } from "@testing-library/react"
import { afterEach, expect, test, vi } from "vitest"
import { DraftCopyProgressDialog } from "./DraftCopyProgressDialog.tsx"
import { DraftModeToggle } from "./DraftModeToggle.tsx"
import { draftCopyEstimate } from "./draftCopyEstimate.ts"
import { syncModeControl } from "./syncModeControl.ts"

// Restores the real clock even if the dialog test fails halfway, so that no other test waits on a
// fake one.
afterEach(() => void vi.useRealTimers())

const member = {
  isProjectOwner: false,
  isViewerRole: false,
  isDraftEditorRole: false,
  requireDraftForMembers: false,
}
const owner = { ...member, isProjectOwner: true }

// The rows fix which rule wins: the viewer role beats the draft requirement, the draft editor role
// binds even an owner, and the requirement alone leaves an owner free.
test.each([
  [{ ...member, isViewerRole: true, requireDraftForMembers: true }, "View only none", "View only none"],
  [{ ...owner, isDraftEditorRole: true }, "Public (View Only) switchToDraft", "Draft Mode backToPublic"],
  [
    { ...member, requireDraftForMembers: true },
    "Public (View Only) switchToDraft",
    "Draft Mode backToPublic",
  ],
  [{ ...owner, requireDraftForMembers: true }, "Public (Live) liveToggle", "Private (Draft) liveToggle"],
  [member, "Public (Live) liveToggle", "Private (Draft) liveToggle"],
  [{ ...member, isOffline: true }, "Public (Offline) liveToggle", "Private (Draft) liveToggle"],
])("%o edits in public: %s; in private: %s", (standing, inPublic, inPrivate) => {
  // Joins label and control into one text, such as "Public (Live) liveToggle", so each row can
  // state both modes briefly.
  const says = (syncMode: "public" | "private") => {
    const { label, control } = syncModeControl({ ...standing, syncMode })
    return `${label} ${control}`
  }
  expect([says("public"), says("private")]).toEqual([inPublic, inPrivate])
})

test.each([
  [owner, false, null],
  [owner, true, "Allow public"],
  [{ ...owner, requireDraftForMembers: true }, false, "Draft required"],
  [{ ...member, requireDraftForMembers: true }, true, null],
])(
  "%o in a project that is shared: %s decides about the members by %s",
  (standing, isProjectShared, name) => {
    const onToggleRequireDraftForMembers = vi.fn()
    const none = { onToggleSyncMode() {}, onSwitchToDraftMode() {}, onToggleRequireDraftForMembers }
    render(<DraftModeToggle {...standing} {...none} syncMode="public" isProjectShared={isProjectShared} />)
    // queryByRole gives null instead of throwing, which the rows that expect no button rely on.
    const button = screen.queryByRole("button", { name: /Allow public|Draft required/ })
    expect(button?.textContent ?? null).toBe(name)
    button?.click()
    // Without a button the click above does nothing, so the handler must not have been called.
    expect(onToggleRequireDraftForMembers).toHaveBeenCalledTimes(name ? 1 : 0)
  },
)

// Each bound belongs to the next estimate: 4_999 is below 5_000, but 5_000 itself is not.
test.each([
  [0, "a few seconds"],
  [4_999, "a few seconds"],
  [5_000, "about 10–30 seconds"],
  [50_000, "about a minute"],
  [200_000, "a few minutes"],
])("%i triples take %s", (count, text) => expect(draftCopyEstimate(count)).toBe(text))

test("the dialog tells how the copy goes, and counts on its dots only while it is made", () => {
  vi.useFakeTimers()
  const dialog = (props: Partial<Parameters<typeof DraftCopyProgressDialog>[0]>) => (
    <DraftCopyProgressDialog phase="copying" onCancel={() => {}} {...props} />
  )
  const { rerender } = render(dialog({ tripleCount: 0 }))
  const text = () => screen.getByRole("dialog").textContent
  const title = () => screen.getByRole("heading").textContent
  // act lets React apply the updates a timer causes before the title is read again.
  const pass = (time: number) => act(() => void vi.advanceTimersByTime(time))
  expect(text()).toContain("usually takes a few seconds for your ontology size.0 triples to copy")
  // At 1500 ms the title has three dots, and at 2000 ms none, so the counting starts over.
  pass(1500)
  expect(title()).toBe("Creating your draft...")
  pass(500)
  expect(title()).toBe("Creating your draft")
  // Leaving out the count removes the line about triples, whereas the count of 0 above was shown.
  rerender(dialog({}))
  expect(text()).not.toContain("triples")

  rerender(dialog({ phase: "ready" }))
  pass(100)
  // No timer may outlive the copying phase, or the dots would go on counting after the draft is
  // ready.
  expect(vi.getTimerCount()).toBe(0)
  expect(screen.queryByRole("button")).toBeNull()
  rerender(dialog({ phase: "failed" }))
  expect(text()).toContain("while creating your draft. You've been kept in Public mode. Please try again.")
  rerender(dialog({ phase: "failed", failureReason: "The disk is full." }))
  expect(text()).toContain("The disk is full. You've been kept in Public mode.Dismiss")
})
