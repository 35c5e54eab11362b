/*
 * Tests the explanation button together with its dialog and the requests they send, and how axiom
 * texts are split into linked names. The server is replaced by promises that each test settles by
 * hand, so answers can come late, out of order or as failures. The last test calls
 * linkJustificationText directly and renders nothing.
 */
import { fireEvent, render, screen, waitFor } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { afterEach, expect, test, vi } from "vitest"
import type { EntityWord } from "../../../protocol/entities.ts"
import { apiClient } from "../../core/apiClient.ts"
import { sharedCopy } from "../../core/ontologyCopy.ts"
import { ExplainButton } from "./ExplainButton.tsx"
import { linkJustificationText } from "./linkJustificationText.ts"

const copy = sharedCopy("p")

// Puts the real `post` back, so that no test is answered by the questions of the one before.
afterEach(() => {
  vi.restoreAllMocks()
})

const request = { entailmentType: "SUBCLASS_OF", subjectIri: "http://x#A", targetIri: "http://x#B" } as const
/**
 * One justification with one axiom; its entities are empty, as these tests look only for the label
 * and the warnings.
 */
const found = (label: string, warnings: readonly string[] = []) => ({
  justifications: [{ label, axioms: [{ text: "SubClassOf(A B)", entities: [] }] }],
  warnings,
})

/** Opens the dialog over a server whose answers the test gives, in the order of the questions. */
async function openExplanation() {
  // The caller gets this same array, so it goes on growing as later clicks ask more questions.
  const questions: { readonly body: unknown; give(answer: unknown): void; fail(error: Error): void }[] = []
  vi.spyOn(apiClient, "post").mockImplementation(
    (_url, body) =>
      new Promise((resolve, reject) => {
        // A promise runs its executor at once, so the question is listed as soon as `post` is
        // called, while its answer waits for `give` or `fail`.
        questions.push({ body, give: resolve as (answer: unknown) => void, fail: reject })
      }),
  )
  render(<ExplainButton copy={copy} request={request} label="B" />)
  // Opening the dialog already asks the first question, which is why `questions[0]` exists before
  // any choice is made.
  await userEvent.click(screen.getByRole("button", { name: "Explanation" }))
  return questions
}

test("a late answer does not take the place of the one to the last choice", async () => {
  const questions = await openExplanation()
  await userEvent.click(screen.getByRole("radio", { name: "Show laconic justifications" }))
  expect(questions.map(({ body }) => body)).toEqual([
    { ...request, mode: "regular", maxJustifications: 10 },
    { ...request, mode: "laconic", maxJustifications: 10 },
  ])
  // This answer comes inside `data`, the late one below comes bare; the next tests show that a
  // bare answer is read, too.
  questions[1]?.give({ data: found("Laconic") })
  await screen.findByText("Laconic")
  questions[0]?.give(found("Regular"))
  await Promise.resolve()
  screen.getByText("Laconic")
})

// 0 and the empty text count as no number and become 1, -5 is raised to 1, and 150 is lowered to
// the maximum of 99.
test.each([
  ["0", 1],
  ["-5", 1],
  ["", 1],
  ["150", 99],
])("a limit of “%s” is taken once, as %i", async (typed, limit) => {
  const questions = await openExplanation()
  const field = screen.getByRole<HTMLInputElement>("spinbutton")
  fireEvent.change(field, { target: { value: typed } })
  fireEvent.keyDown(field, { key: "Enter" })
  // Enter has taken the number already; leaving the field afterwards must not ask again. The
  // comparison below also checks the length, so a third question would fail it.
  await userEvent.click(screen.getByRole("dialog"))
  expect(field.value).toBe(String(limit))
  expect(questions.map(({ body }) => body)).toMatchObject([
    { maxJustifications: 10 },
    { maxJustifications: limit },
  ])
})

test("warnings are read above the reasons; a failure says why, and the next choice tries again", async () => {
  const questions = await openExplanation()
  questions[0]?.give(found("Justification 1", ["Keys were left out."]))
  await screen.findByText("Keys were left out.")
  await userEvent.click(screen.getByRole("radio", { name: "All justifications" }))
  // "All" is still a bounded question: it asks for 99.
  expect(questions[1]?.body).toMatchObject({ maxJustifications: 99 })
  questions[1]?.fail(new Error("Too busy"))
  await screen.findByText("Too busy")
  await userEvent.click(screen.getByRole("radio", { name: "Limit justifications to" }))
  // An answer without any justifications is shown as having found none, not as a failure.
  questions[2]?.give({})
  await waitFor(() => screen.getByText("No justifications found for this entailment."))
})

test("names lead to their entities, whatever they are made of", () => {
  const entity = (label: string) => ({ label, iri: `http://x#${label}`, kind: "class" as EntityWord })
  const entities = ["Ice", "Ice (any", "some", "Æble"].map(entity)
  const text = "SubClassOf('Ice (any' ObjectUnionOf(Æble Ice some Iceberg Some))"
  const pieces = linkJustificationText({ text, entities })
  // The pieces have to add up to the whole text, quotes and brackets included.
  expect(pieces.map(({ text }) => text).join("")).toBe(text)
  // The names are chosen to be awkward: one has an unclosed bracket, one starts with a letter
  // outside ASCII, and one is spelled like a keyword. "Iceberg" must not match "Ice", nor "Some"
  // match "some".
  expect(pieces.filter(({ entity }) => entity).map(({ text }) => text)).toEqual([
    "Ice (any",
    "Æble",
    "Ice",
    "some",
  ])
  // "some" is missing here because an entity of that name comes before the keyword.
  expect(pieces.filter(({ isKeyword }) => isKeyword).map(({ text }) => text)).toEqual([
    "SubClassOf",
    "ObjectUnionOf",
  ])
})
