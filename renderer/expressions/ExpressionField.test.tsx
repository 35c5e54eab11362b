/*
 * Exercises the expression field as a user would, with the keyboard, against canned answers for
 * completion and parsing. `openField` renders a form that holds the text and returns the field,
 * the recorded requests and a way to hide the page for a moment. The tests cover taking offers,
 * surviving a hidden page, when faults are shown, and which texts are sent to be checked.
 */
import { render, screen } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { Activity, useState } from "react"
import { expect, test } from "vitest"
import type { ExpressionOffer, ExpressionParseResult } from "../../protocol/routes/edits.ts"
import { sharedCopy } from "../core/ontologyCopy.ts"
import { answerRequests } from "../editor/model/testRequests.ts"
import { ExpressionField } from "./ExpressionField.tsx"

const copy = sharedCopy("p")

/**
 * Keyed by the exact text between the start of the expression and the cursor; other texts get no
 * offers. `start` counts from the same place: `'has part' ` is 11 characters long, so the next
 * word begins at 11, and the one after `only ` at 16.
 */
const offers: Readonly<Record<string, readonly ExpressionOffer[]>> = {
  has: [{ start: 0, text: "'has part'", label: "has part", iri: "http://x#part", type: "objectProperty" }],
  "'has part' ": ["some", "only"].map(text => ({ start: 11, text, label: text })),
  "'has part' only r": [
    { start: 16, text: ":Red_Wine", label: "Red wine", iri: "http://x#Red_Wine", type: "class" },
    { start: 16, text: "o:Red", label: "Red wine", iri: "http://o#Red", type: "class" },
  ],
}

function openField(
  parse: (expression: string) => ExpressionParseResult | Promise<ExpressionParseResult> = valid,
) {
  const requests = answerRequests({
    "POST /api/ontology/p/expression/complete": ({ body }) => ({
      offers: offers[(body as { expression: string }).expression] ?? [],
    }),
    "POST /api/ontology/p/expression/parse": ({ body }) => parse((body as { expression: string }).expression),
  })
  // Browsers type the text as the user would; jsdom knows no such command.
  document.execCommand = (_command, _, text = "") => {
    const field = screen.getByRole<HTMLTextAreaElement>("textbox")
    field.setRangeText(text, field.selectionStart, field.selectionEnd, "end")
    // `setRangeText` changes the value without an event, so one has to follow for React to call
    // `onChange`.
    return field.dispatchEvent(new InputEvent("input", { bubbles: true }))
  }
  // A hidden `Activity` keeps the state of its children but cleans up their effects, which a plain
  // unmount would not show.
  const page = (mode: "visible" | "hidden") => (
    <Activity mode={mode}>
      <Form />
    </Activity>
  )
  const { rerender } = render(page("visible"))
  const coverForAWhile = () => {
    rerender(page("hidden"))
    rerender(page("visible"))
  }
  return { field: screen.getByRole<HTMLTextAreaElement>("textbox"), requests, coverForAWhile }
}

function Form() {
  const [text, setText] = useState("")
  return <ExpressionField copy={copy} label="Expression" value={text} onChange={setText} />
}

const valid = (): ExpressionParseResult => ({
  success: true,
  manchester: "",
  type: "Class",
  isAnonymous: false,
})

test("an expression is put together from what is offered, without leaving the keyboard", async () => {
  const user = userEvent.setup()
  const { field } = openField()
  // The blank line begins a second expression, so only `has` is sent. Its offer starts at 0 there,
  // which is 6 in the whole field, and `Wine` stays untouched.
  await user.type(field, "Wine\n\nhas")
  await screen.findByRole("option", { name: "has part" })
  await user.keyboard("{Enter}")
  expect(field.value).toBe("Wine\n\n'has part' ")
  await screen.findByRole("option", { name: "only" })
  // Before a letter is typed, two presses reach the second offer; after the `r`, one does. Tab
  // takes an offer just as Enter does.
  await user.keyboard("{ArrowDown}{ArrowDown}{Tab}r")
  await screen.findAllByRole("option", { name: /Red wine/ })
  // The first Enter takes `o:Red`. A class needs nothing behind it, so no space is added and the
  // list closes, which leaves the second Enter to make a line break.
  await user.keyboard("{ArrowDown}{Enter}{Enter}")
  expect(field.value).toBe("Wine\n\n'has part' only o:Red\n")
})

test("what was typed outlives a page that covers the field", async () => {
  const { field, coverForAWhile } = openField()
  await userEvent.setup().type(field, "has")
  await screen.findByRole("option", { name: "has part" })
  coverForAWhile()
  expect(screen.queryByRole("option")).toBeNull()
  expect(screen.getByRole<HTMLTextAreaElement>("textbox").value).toBe("has")
})

test("a fault shows while a later word is chosen, and none in that word itself", async () => {
  const fault = (error: string, position: number) => ({ success: false, error, position }) as const
  const { field } = openField(text => (text.startsWith("r") ? fault("No r", 0) : fault("No name yet", 16)))
  const user = userEvent.setup()
  await user.type(field, "'has part' only r")
  await screen.findAllByRole("option", { name: /Red wine/ })
  // The fault at 16 lies where the word being chosen begins, so it is held back. Polling also
  // waits out the text that shows during validation.
  await expect.poll(() => screen.getByRole("status").textContent).toBe("")
  // Escape closes the list, and with no word being chosen the same fault appears.
  await user.type(field, "{Escape}")
  await screen.findByText("No name yet")
  await user.clear(field)
  // This fault is at 0, before the word at 3 that is being chosen, so it shows although the list
  // is open.
  await user.type(field, "r\n\nhas")
  await screen.findByText("Expression 1: No r")
  screen.getByRole("option", { name: "has part" })
})

test("several expressions are checked at once, and only the last text counts", async () => {
  const user = userEvent.setup()
  let answerFirst = (_answer: ExpressionParseResult) => {}
  const { field, requests } = openField(expression => {
    if (expression === "A") return new Promise(resolve => (answerFirst = resolve))
    return expression === "B C" ? { success: false, error: "Expected the end" } : valid()
  })
  await user.type(field, "A")
  // The first check must be on its way before more is typed, or the pause would start anew and `A`
  // alone would never be sent.
  await expect.poll(() => requests.filter(({ name }) => name.endsWith("parse")).length).toBe(1)
  // The line with only spaces separates expressions too, while the single line end keeps `A` and
  // `and D` together: three expressions in all.
  await user.type(field, "\nand D\n  \nB C\n\nE")
  await screen.findByText("Expression 2: Expected the end")
  answerFirst(valid())
  const checked = requests.filter(({ name }) => name.endsWith("parse")).map(({ body }) => body)
  // One request for the first text and three for the last. The texts in between were never sent,
  // because each key restarts the pause.
  expect(checked).toEqual(["A", "A\nand D", "B C", "E"].map(expression => ({ expression })))
  await user.clear(field)
  await user.type(field, "A\nand D\n\nE")
  await screen.findByText("Valid 2 expressions")
})
