/*
 * Checks how a selection becomes line numbers and how those are worded for the question. The first
 * test takes selections by offsets in a SourceText and by hand, passes them to
 * withCodeSelectionContext and compares both the text and the JSON of the action context. The
 * second compares offsets with a DOM selection over rendered lines, which must agree on where a
 * selection ends.
 */
import { expect, test } from "vitest"
import { SourceText } from "../codeView/SourceText.ts"
import { renderedSelection, textareaSelection } from "../codeView/selection.ts"
import { withCodeSelectionContext } from "./selectionContext.ts"

test("the assistant is told of selected lines by their place in the whole text", () => {
  const selection = textareaSelection(new SourceText("one\ntwo\nthree\nfour"), 13, 0)!
  const { loopText, actionContext } = withCodeSelectionContext("Why?", {
    ...selection,
    format: "turtle",
    pageStartLine: 10_000,
  })
  expect(loopText).toBe(
    'Why?\n\nThe user has selected lines 10001-10003 of the turtle Code View (zero-based range "turtle:10000-3").\nSelected text:\none\ntwo\nthree',
  )
  expect(JSON.parse(actionContext)).toEqual({
    selection: { format: "turtle", startLine: 10_000, endLine: 10_002 },
  })
  const long = withCodeSelectionContext("", {
    startLine: 4,
    endLine: 4,
    text: "x".repeat(5000),
    format: "jsonld",
    pageStartLine: 0,
  })
  expect(long.loopText).toMatch(
    /line 5 .* use read_context with range "jsonld:4-1" for the rest\.\nSelected text:\nx{4000}$/,
  )
  expect(withCodeSelectionContext("Why?", null)).toEqual({ loopText: "Why?", actionContext: "{}" })
  // Offsets 1 to 3 hold only a line break and a space, which counts as no selection.
  expect(textareaSelection(new SourceText("a\n \nb"), 1, 3)).toBeNull()
})

test("a selection of whole lines does not count the one at whose start it ends", () => {
  const source = new SourceText("one\ntwo\nthree")
  expect(textareaSelection(source, 4, 8)).toEqual({ startLine: 1, endLine: 1, text: "two\n" })
  const view = document.createElement("div")
  view.innerHTML = source
    .lines(0, 3)
    .map((text, line) => {
      const place = `data-line-idx="${line}"`
      return `<div class="code-line" ${place}><span class="line-content" ${place}>${text}</span></div>`
    })
    .join("")
  document.body.replaceChildren(view)
  const [, two, three] = view.querySelectorAll(".line-content")
  const select = (length: number) => {
    getSelection()?.setBaseAndExtent(two!.firstChild!, 0, three!.firstChild!, length)
    return renderedSelection(getSelection(), view)
  }
  expect(select(0)).toMatchObject({ startLine: 1, endLine: 1 })
  expect(select(2)).toMatchObject({ startLine: 1, endLine: 2 })
})
