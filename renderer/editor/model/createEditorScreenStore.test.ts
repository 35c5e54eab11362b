/*
 * Checks the store as a whole, without any server. The groups must not supply the same key twice,
 * a change of ontology must reset the fields of the draft and keep those of the screen, and an
 * effect that throws must not stop its neighbours.
 */
import { expect, onTestFinished, test, vi } from "vitest"
import { createEditorScreenStore, screenGroups } from "./createEditorScreenStore.ts"
import { startEffects } from "./effects.ts"
import type { GroupParts, ScreenGroup } from "./screenGroup.ts"
import { startValues } from "./screenGroup.ts"

test("every field and operation belongs to one group", () => {
  const store = createEditorScreenStore()
  const groups: readonly ScreenGroup<GroupParts>[] = screenGroups
  // Object.assign builds the model, so of two groups with the same name the later one would win
  // without a word.
  const names = groups.flatMap(({ ofOntology, ofScreen, operations }) =>
    [
      startValues(ofOntology, null),
      startValues(ofScreen, {}),
      operations?.(store.setState, store.getState, store),
    ].flatMap(part => Object.keys(part ?? {})),
  )
  // indexOf finds the first occurrence, so repeats alone are left: a, b, a gives a.
  expect(names.filter((name, index) => names.indexOf(name) !== index)).toEqual([])
})

test("another file knows nothing of the former one's draft", () => {
  const store = createEditorScreenStore({ parentProjectId: "p" })
  const ofDraft = { conflictStatus: "conflict", draftCopyPhase: "failed", openPrCount: 2 } as const
  store.setState({ ...ofDraft, entitiesTab: "Individuals" })
  // The store already shows p through parentProjectId, so this returns early and resets nothing.
  store.getState().setCurrentProjectId("p")
  expect(store.getState()).toMatchObject(ofDraft)
  store.getState().setCurrentProjectId("p--other")
  expect(store.getState()).toMatchObject({
    conflictStatus: "idle",
    draftCopyPhase: "idle",
    openPrCount: 0,
    entitiesTab: "Individuals",
  })
})

test("an effect that fails keeps no other from running", async () => {
  const report = vi.spyOn(console, "error").mockImplementation(() => {})
  onTestFinished(() => report.mockRestore())
  const store = createEditorScreenStore()
  const seen: string[] = []
  // Thrown in three places below: while reading, while running, and in the function that a run
  // returns for its end.
  const fail = () => {
    throw new Error("broken")
  }
  const end = startEffects(store, [
    { reads: fail, run: () => undefined },
    { reads: model => [model.searchQuery], run: fail },
    { reads: model => [model.searchQuery], run: () => fail },
    { reads: model => [model.searchQuery], run: model => void seen.push(model.searchQuery) },
  ])
  store.setState({ searchQuery: "pizza" })
  // One entry comes from the start of the effects, the other from the change.
  await expect.poll(() => seen).toEqual(["", "pizza"])
  end()
  expect(report).toHaveBeenCalled()
})
