/*
 * Renders the source view and its issues panel and checks what a user meets there: line numbers,
 * search, focus and the offer to save. `draw` supplies a full set of props, so that each test
 * names only what matters to it, and `rerender` plays the part of a text that changes from
 * outside. Many `getBy` and `findBy` queries stand without `expect`, since they throw when nothing
 * matches.
 */
import { render, screen } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import type { ComponentProps } from "react"
import { beforeEach, expect, test, vi } from "vitest"
import { CodeHighlighter } from "./CodeHighlighter.tsx"
import { EditHistory } from "./EditHistory.ts"
import { PreSaveIssuesPanel } from "./PreSaveIssuesPanel.tsx"
import { SourceText } from "./SourceText.ts"

/**
 * Shared by all renders in these tests, so a rerender changes the text but not the history object.
 */
const history = new EditHistory()
const draw = (text: string, props: Partial<ComponentProps<typeof CodeHighlighter>> = {}) => (
  <CodeHighlighter
    source={new SourceText(text)}
    history={history}
    format="turtle"
    readOnly={false}
    isPartial={false}
    hasUnsavedChanges
    syntaxError={null}
    searchScopeNote={null}
    highlightedLineNumbers={null}
    onContentChange={() => {}}
    onSaveContent={() => {}}
    onSelectionChange={() => {}}
    {...props}
  />
)

beforeEach(() => {
  // The stub never calls back, so no test sees a change of size.
  vi.stubGlobal(
    "ResizeObserver",
    class {
      observe() {}
      disconnect() {}
    },
  )
})

test("a page of a large text is numbered by its place in the whole", async () => {
  render(
    draw("x:a a x:B .\nx:b a x:C .", {
      readOnly: true,
      isPartial: true,
      hasUnsavedChanges: false,
      linesBefore: 10_000,
    }),
  )
  // With 10,000 lines before the page, its two lines carry the numbers 10001 and 10002.
  screen.getByText("10001")
  screen.getByTitle("Line 10002")
  const goTo = screen.getByRole<HTMLInputElement>("spinbutton", { name: "Go to line" })
  await userEvent.type(goTo, "2{Enter}")
  expect(goTo.value).toBe("2")
  await userEvent.clear(goTo)
  await userEvent.type(goTo, "10002{Enter}")
  expect(goTo.value).toBe("")
  await userEvent.type(screen.getByPlaceholderText("Search in code..."), "x:C")
  await screen.findByRole("button", { name: /^Line 10002/ })
})

test("what is found after a save is not offered to be saved", () => {
  const issues = [{ line: 3, severity: "warning", message: "A is unsatisfiable", iri: "x:A" }] as const
  const panel = (onSaveAnyway?: () => void) => (
    <PreSaveIssuesPanel
      issues={issues}
      onJumpToLine={() => {}}
      onDismiss={() => {}}
      onSaveAnyway={onSaveAnyway}
    />
  )
  // The presence of `onSaveAnyway` alone decides between "before saving" with the button and
  // "after saving" without it.
  const { rerender } = render(panel(() => {}))
  expect(screen.getByRole("status").textContent).toBe("1 issue found before saving")
  screen.getByRole("button", { name: "Save Anyway" })
  rerender(panel())
  expect(screen.getByRole("status").textContent).toBe("1 issue found after saving")
  expect(screen.queryByRole("button", { name: "Save Anyway" })).toBeNull()
})

test("the keys go to the text after “Save”, and when a button that is gone afterwards has brought another text", async () => {
  const { rerender } = render(draw("# mine"))
  const field = screen.getByRole("textbox", { name: "Source text" })
  await userEvent.click(screen.getByRole("button", { name: "Save" }))
  expect(document.activeElement).toBe(field)
  // After the blur no control holds the focus, as when a focused button disappears; the new text
  // then has to bring the focus back to the field.
  field.blur()
  rerender(draw("# mine and theirs"))
  expect(document.activeElement).toBe(field)
  const search = screen.getByPlaceholderText("Search in code...")
  // Here the user is at work in another field, and a new text must not take the focus away.
  search.focus()
  rerender(draw("# theirs"))
  expect(document.activeElement).toBe(search)
})

test("a search goes on when others change the text, and ends when one types into it", async () => {
  const { rerender } = render(draw("x:a .\nx:b .", { hasUnsavedChanges: false }))
  const search = screen.getByPlaceholderText<HTMLInputElement>("Search in code...")
  await userEvent.type(search, "x:b")
  await screen.findByRole("button", { name: /^Line 2/ })
  rerender(draw("x:a .\nx:c .\nx:b .", { hasUnsavedChanges: false }))
  await screen.findByRole("button", { name: /^Line 3/ })
  // Losing the last match empties the results but keeps the search term.
  rerender(draw("x:a .", { hasUnsavedChanges: false }))
  await screen.findByText("No matches")
  expect(screen.queryByRole("button", { name: /^Line/ })).toBeNull()
  expect(search.value).toBe("x:b")
  // `hasUnsavedChanges` marks this text as the user's own typing; although it contains "x:b", the
  // search is cleared.
  rerender(draw("x:b x:a .", { hasUnsavedChanges: true }))
  expect(search.value).toBe("")
})
