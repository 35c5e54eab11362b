/*
 * Runs the typed query effects on a real editor store and goes from ontology p to q and back, to
 * show that both texts are cleared and then restored.
 */
import { expect, onTestFinished, test } from "vitest"
import { createEditorScreenStore } from "./createEditorScreenStore.ts"
import { startEffects } from "./effects.ts"
import { typedQueryGroup } from "./typedQueries.ts"

test("each ontology has its queries again when it is opened again", async () => {
  const store = createEditorScreenStore()
  onTestFinished(startEffects(store, typedQueryGroup.effects ?? []))
  const open = (id: string) => store.getState().setCurrentProjectId(id)
  open("p")
  await Promise.resolve()
  store.setState({ sparqlQuery: "ASK {}" })
  store.setState({ dlQueryText: "Pizza" })
  open("q")
  await expect.poll(() => store.getState()).toMatchObject({ sparqlQuery: null, dlQueryText: null })
  open("p")
  await expect.poll(() => store.getState().dlQueryText).toBe("Pizza")
  // Both fields come back in one write, so this one needs no poll of its own.
  expect(store.getState().sparqlQuery).toBe("ASK {}")
})
