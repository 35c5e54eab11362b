/*
 * Tests how a draft is compared with Public and how Public's changes are pulled into it. The
 * comparison tests pass raw replies through normalizeDraftDiff into FullChangesView and read the
 * page's text. The pull tests open PullFromPublicModal against faked analyze and apply answers,
 * then check the requests sent, the callbacks and what the user is told. Between them, two tables
 * of plain calls cover pullAnalysisPhase and canMergePullConflict.
 */
import { act, render, screen, waitFor } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { useState } from "react"
import { afterEach, expect, test, vi } from "vitest"
import type { ConflictChoices, DraftDiff } from "../../../protocol/comparison.ts"
import { notificationService } from "../../core/notificationService.ts"
import { answerRequests } from "../../editor/model/testRequests.ts"
import { conflictKeysOf, normalizeDraftDiff } from "./draftDiff.ts"
import { FullChangesView } from "./FullChangesView.tsx"
import { PullFromPublicModal } from "./PullFromPublicModal.tsx"
import { canMergePullConflict, pullAnalysisPhase } from "./pullAnalysis.ts"

afterEach(() => void vi.useRealTimers())

const press = (name: string | RegExp) => userEvent.click(screen.getByRole("button", { name }))

/**
 * FullChangesView gets its choices from outside, so this wrapper holds them as a parent would and
 * lets a click change what is shown.
 */
function Changes({ diff }: { readonly diff: DraftDiff }) {
  const [choices, setChoices] = useState<ConflictChoices>({})
  return (
    <FullChangesView
      diff={diff}
      resolutions={choices}
      onResolve={(key, choice) => {
        // The key is taken out first, so a choice that is taken back leaves no entry behind.
        const { [key]: _former, ...others } = choices
        setChoices(choice ? { ...others, [key]: choice } : others)
      }}
    />
  )
}

const showChanges = (reply: unknown) => render(<Changes diff={normalizeDraftDiff(reply)} />).container

// Neither a missing reply, a bare number or text, nor a list of the wrong type may throw.
test.each([undefined, 7, "no record", { changes: "none" }])("a comparison read from %o is empty", reply => {
  expect(showChanges(reply).textContent).toBe(
    "No differences found between this draft and its starting point.",
  )
})

test("a comparison is shown by kind, and a choice can be taken back", async () => {
  // Several values are odd on purpose: "modified" is no known change word, the axiom 7 is a
  // number, yourAxioms is once a text, and "deleted" must be read as "added".
  const reply = {
    available: true,
    changes: [
      { entityIri: "http://x.org/p#Cat", kind: "class", change: "modified", conflict: true, yourAxioms: [7] },
      { entityIri: "http://x.org/p/", kind: "property", change: "removed", yourAxioms: "none" },
    ],
    header: [
      { field: "versionIri", baselineValue: "1", yourValue: "2", publicValue: "3", conflict: true },
      { field: "imports", baselineValue: [], yourValue: ["a", "b"], publicValue: [], conflict: false },
    ],
    otherAxioms: { added: 1, removed: 0, items: [{ axiom: "A", change: "deleted" }] },
  }
  const view = showChanges(reply)
  // Only entries with conflict set to true get a key, so the removed property and the imports are
  // missing here.
  expect(conflictKeysOf(normalizeDraftDiff(reply))).toEqual(["http://x.org/p#Cat", "header:versionIri"])
  const texts = [
    "2 conflicts still need a choice",
    "Version IRI: 1 → 2 (public: 3)",
    "Imports: (none) → a, b",
    "Other items1 removed",
    "Other axioms: 1 added, 0 removed+A",
  ]
  // textContent joins neighbouring elements without a space, hence "Other items1 removed".
  for (const text of texts) expect(view.textContent).toContain(text)
  expect(view.textContent).not.toContain("(public: (none))")
  // There are two conflicts but one Merge button, because a version IRI can't hold both values.
  expect(screen.getAllByRole("button", { name: "Merge" })).toHaveLength(1)

  await press("Merge")
  expect(view.textContent).toContain("1 conflict still needs a choice")
  // Pressing the chosen button a second time takes the choice back, so the count returns to 2.
  await press("Merge")
  expect(view.textContent).toContain("2 conflicts still need a choice")
  // The entity has no label, so its row is named by the end of its IRI. Opening it shows the
  // axioms, and the missing publicAxioms read as a deletion.
  await press(/^Cat/)
  expect(view.textContent).toContain("Your draft7PublicDeleted on this side")
})

// A lost baseline ends the pull only without directCompare; with it, the number of differences
// decides the phase. A message from the server replaces the built-in text.
test.each([
  [{}, "no_changes", ""],
  [{ directCompare: true, baselineLost: true }, "no_changes", /^The starting snapshot.*Choose what to keep/],
  [{ baselineLost: true, conflicts: [{}] }, "baseline_lost", /^The starting snapshot.*Publish your draft/],
  [{ baselineLost: true, message: "Gone." }, "baseline_lost", "Gone."],
])("the analysis %o means %s", (answer, phase, message) => {
  const found = pullAnalysisPhase(answer as Parameters<typeof pullAnalysisPhase>[0])
  expect(found).toMatchObject({ phase, message: expect.stringMatching(message) })
})

test("of what there can be one only one side is kept", () => {
  expect(canMergePullConflict({ kind: "different" })).toBe(true)
  expect(canMergePullConflict({ kind: "public_only" })).toBe(false)
  expect(canMergePullConflict({ kind: "header", field: "versionIri" })).toBe(false)
})

/**
 * Each entityIri is also the key its choice is sent under, with the header field in the prefixed
 * form.
 */
const conflicts = [
  { entityIri: "http://x.org/p#Cat", kind: "different", yourAxioms: "mine" },
  { entityIri: "header:versionIri", entityLabel: "Version IRI", kind: "header", field: "versionIri" },
]

/**
 * Opens the dialog with both endpoints faked. By default the analysis brings two conflicts and one
 * safe change; apply decides how the pull itself ends.
 */
function openPull(apply: () => unknown, analysis: object = { conflicts, safeChanges: [{}] }) {
  const requests = answerRequests({
    "POST /api/ontology/p/pull-from-public/analyze": () => analysis,
    "POST /api/ontology/p/pull-from-public/apply": apply,
  })
  const [onConfirm, onClose] = [vi.fn(), vi.fn()]
  const view = render(
    <PullFromPublicModal projectId="p" userId="u" onConfirm={onConfirm} onClose={onClose} />,
  )
  return { requests, onConfirm, onClose, view }
}

test("a pull waits for every choice, and a refused one begins anew", async () => {
  const { requests, onConfirm } = openPull(() => ({ success: false }))
  const apply = await screen.findByRole<HTMLButtonElement>("button", { name: "Apply my choices" })
  const cards = screen.getAllByRole("region")
  await userEvent.click(screen.getAllByRole("button", { name: "Use Public's version" })[0]!)
  // One of two conflicts has a choice by now, so the button must still be disabled.
  expect([cards.length, apply.disabled]).toEqual([2, true])
  expect(cards[0]?.textContent).toContain("Deleted on this side")
  await userEvent.click(screen.getAllByRole("button", { name: "Keep mine (your draft)" })[1]!)
  await userEvent.click(apply)
  expect(requests.at(-1)?.body).toEqual({
    resolutions: { "http://x.org/p#Cat": "take_public", "header:versionIri": "keep_draft" },
  })
  await screen.findByText("The pull was not applied. Check the differences again and choose what to keep.")
  await press("Retry")
  // Retry drops the earlier choices: the button is disabled again until each conflict is decided
  // anew.
  expect(await screen.findByRole("button", { name: "Apply my choices" })).toHaveProperty("disabled", true)
  expect(onConfirm).not.toHaveBeenCalled()
})

test("a pull that did not reach the server can be confirmed again with the choices that were made", async () => {
  const apply = vi.fn(() => ({ success: true }))
  // Only the first call throws; the next one falls back to the success above.
  apply.mockImplementationOnce(() => {
    throw new Error("Your session has ended")
  })
  const { requests, onClose } = openPull(apply)
  await userEvent.click((await screen.findAllByRole("button", { name: "Use Public's version" }))[0]!)
  await userEvent.click(screen.getAllByRole("button", { name: "Keep mine (your draft)" })[1]!)
  await press("Apply my choices")
  await screen.findByText("Your session has ended")
  // No choice is made again before this second press, so the dialog must have kept them.
  await press("Apply my choices")
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce())
  // The last two requests are the two attempts to apply, and equal bodies show that nothing was
  // lost between them.
  const [first, second] = requests.slice(-2)
  expect(second?.body).toEqual(first?.body)
})

test("a pull that ends after its dialog was closed is still told", async () => {
  // With safe changes alone there is nothing to choose, so the button has another name and works
  // at once.
  const { onConfirm, view } = openPull(() => ({ success: true }), { safeChanges: [{ kind: "different" }] })
  await userEvent.click(await screen.findByRole("button", { name: "Pull changes into my draft" }))
  act(() => view.unmount())
  await waitFor(() => expect(onConfirm).toHaveBeenCalledOnce())

  const tell = vi.spyOn(notificationService, "error")
  // Holds the resolve function once the request is made, so the test can answer after the dialog
  // is gone.
  let answer = (_: object) => {}
  const failed = openPull(() => new Promise(resolve => (answer = resolve)), {
    safeChanges: [{ kind: "different" }],
  })
  await userEvent.click(await screen.findByRole("button", { name: "Pull changes into my draft" }))
  act(() => failed.view.unmount())
  // The dialog is already unmounted and can't show the failure, so it has to arrive as a
  // notification.
  answer({ success: false, message: "Full" })
  await waitFor(() => expect(tell).toHaveBeenCalledWith("Pull failed", "Full"))
})
