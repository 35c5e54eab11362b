/*
 * Plays through a return to an ontology with unsaved text and checks that editing stays locked
 * until that text is back. It uses the real store and tab with answered requests, and holds the
 * moment in between open by a flag of the store.
 */
import { fireEvent, render, screen } from "@testing-library/react"
import { expect, onTestFinished, test, vi } from "vitest"
import { SourceText } from "../../codeView/SourceText.ts"
import { forgetUnsavedTexts } from "../../core/unsavedTexts.ts"
import { createEditorScreenStore } from "../model/createEditorScreenStore.ts"
import { EditorScreenContext } from "../model/EditorScreenContext.ts"
import { startScreen } from "../model/startScreen.ts"
import { showOntology } from "../model/testOntology.ts"
import { answerRequests } from "../model/testRequests.ts"
import { CodeViewTab } from "./CodeViewTab.tsx"

test("whoever comes back to an ontology cannot type over unsaved text before it is there again", async () => {
  for (const level of ["log", "warn", "error"] as const) vi.spyOn(console, level).mockImplementation(() => {})
  // The observer never reports a size; it only has to exist, so that components can create one and
  // let go of it.
  vi.stubGlobal(
    "ResizeObserver",
    class {
      observe() {}
      disconnect() {}
    },
  )
  answerRequests({
    "GET /api/": () => ({}),
    "GET /api/ontology/p/content": () => ({ success: true, content: "saved.", sourceVersion: 1 }),
    "GET /api/ontology/p/content-page": () => ({ success: true, totalBytes: 10 }),
  })
  const store = createEditorScreenStore()
  showOntology(store, "p")
  const end = startScreen(store)
  // Runs even if an expectation fails, so that neither the started screen nor the unsaved text
  // reaches another test.
  onTestFinished(() => {
    end()
    forgetUnsavedTexts()
    vi.unstubAllGlobals()
  })
  store.setState({ activeEditorTab: "CodeView" })
  render(
    <EditorScreenContext value={store}>
      <CodeViewTab />
    </EditorScreenContext>,
  )
  await screen.findByRole("button", { name: "Edit" })
  store.getState().handleCodeViewEdit(new SourceText("typed."))

  // Going to "q" and back makes the typed text something that an earlier visit has left behind.
  showOntology(store, "q")
  showOntology(store, "p")
  // While this flag is set, the kept text is not yet brought back. The saved text arrives first,
  // and that is when typing would do harm.
  store.setState({ fileLoadInFlight: true })
  fireEvent.click(screen.getByRole("button", { name: "Turtle" }))
  await expect.poll(() => store.getState().codeViewContent?.text).toBe("saved.")
  // The source is in sight, yet the missing button shows that it is still read-only.
  expect(screen.queryByRole("button", { name: "Edit" })).toBeNull()
  store.setState({ fileLoadInFlight: false })
  await screen.findByRole("button", { name: "Edit" })
  expect(store.getState().codeViewContent?.text).toBe("typed.")
})
