/*
 * Renders finished results around a store that knows no individuals, then clicks the one that was
 * found. The result's own IRI and label must be enough to select it.
 */
import { render, screen } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { expect, test } from "vitest"
import { createEditorScreenStore } from "../model/createEditorScreenStore.ts"
import { EditorScreenContext } from "../model/EditorScreenContext.ts"
import { DlQueryResults } from "./DlQueryResults.tsx"

test("an individual that is found opens as one, also when the screen has not listed it", async () => {
  // Left as created: Berta is in none of its lists.
  const store = createEditorScreenStore()
  const berta = { iri: "http://x.org/boats#b-1", label: "Berta", type: "individual" } as const
  const result = {
    success: true,
    query: "Boat",
    queryType: ["instances"],
    results: { instances: [berta] },
    executionTime: 1,
  } as const
  render(
    <EditorScreenContext value={store}>
      <DlQueryResults run={{ state: "done", result }} />
    </EditorScreenContext>,
  )
  await userEvent.click(screen.getByRole("button", { name: "Berta" }))
  // The tab has to change along with the selection, since an individual is not shown among the
  // classes.
  expect(store.getState()).toMatchObject({
    entitiesTab: "Individuals",
    selectedItem: { id: berta.iri, label: "Berta" },
  })
})
