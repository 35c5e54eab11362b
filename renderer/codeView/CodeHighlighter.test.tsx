import { render, screen } from "@testing-library/react"
import { expect, test, vi } from "vitest"
import { CodeHighlighter } from "./CodeHighlighter.tsx"
import { EditHistory } from "./EditHistory.ts"
import { SourceText } from "./SourceText.ts"

test("when a button that is gone afterwards has brought another text, the keys go to the text", () => {
  vi.stubGlobal(
    "ResizeObserver",
    class {
      observe() {}
      disconnect() {}
    },
  )
  const history = new EditHistory()
  const draw = (text: string) => (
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
    />
  )
  const { rerender } = render(draw("# mine"))
  const field = screen.getByRole("textbox", { name: "Source text" })
  field.blur()
  rerender(draw("# mine and theirs"))
  expect(document.activeElement).toBe(field)
  const search = screen.getByPlaceholderText("Search in code...")
  search.focus()
  rerender(draw("# theirs"))
  expect(document.activeElement).toBe(search)
})
