/*
 * Tests how a consistency report is put into words, mostly by reading the text of the whole
 * dialog. The reports are deliberately incomplete or of unknown shape, since the component has to
 * show whatever it gets.
 */
import { render, screen } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { expect, onTestFinished, test } from "vitest"
import { onPageEvent } from "../../../protocol/pageEvents.ts"
import { InconsistencyExplanationModal } from "./InconsistencyExplanationModal.tsx"

/**
 * Taken from the component's props, because its module keeps the type to itself.
 */
type Report = Parameters<typeof InconsistencyExplanationModal>[0]["data"]

function read(data: Report): string {
  const { unmount } = render(
    <InconsistencyExplanationModal isOpen loading={false} data={data} onClose={() => {}} />,
  )
  const text = screen.getByRole("dialog").textContent
  // Lets a test read several reports in turn; with two dialogs on the page, `getByRole` would
  // fail.
  unmount()
  return text
}
const violating = (...violations: readonly object[]) => read({ consistent: false, causes: [{ violations }] })

// The text of neighbouring elements is joined without a space, hence "barks atTom". The last case
// has markup in a value, which must come out as written.
test.each([
  [
    {
      property: "barks at",
      individual: "Tom",
      constraintKind: "domain",
      requiredClass: "Dog",
      conflictingClass: "Cat",
    },
    "barks atTom is the domain of this property, which requires type Dog — but it's already asserted as Cat, which is declared disjoint with Dog.",
  ],
  [{ propertyIri: "http://x#p" }, "Propertyhttp://x#p"],
  [
    {
      individual: "Tom",
      disjointClasses: ["Cat", "Dog"],
      typeDerivations: [{ class: "Cat", via: "Persian" }, { class: "Dog" }],
    },
    "TomClasses: Cat, DogCat — inherited via Persian",
  ],
  [{ surprise: "<b>1</b>" }, '"surprise": "<b>1</b>"'],
])("the violation %j is told", (violation, text) => {
  const report = violating(violation)
  expect(report).toContain(text)
  expect(report).toContain("The ontology failed consistency checks.")
  // "Dog" has no `via`, so it gets no line about where it is inherited from.
  expect(report).not.toContain("Dog — inherited")
})

test("a reasoner that has left something out does not call the ontology consistent", () => {
  const report = {
    isConsistent: true,
    message: "Consistent.",
    downgradedWarning: "Something may be missing.",
  }
  // The end anchor makes sure that nothing follows the doubtful verdict, and so that the plain
  // "Consistent." isn't shown beside it.
  expect(read(report)).toMatch(/No contradiction found, but something may be missing\.$/)
})

test("a report that says nothing is shown as such", () => {
  // Causes without any fields must not throw; with no verdict either, the summary falls back to
  // "Explanation".
  expect(read({ causes: [{}, { classes: [{}], axioms: [], tips: [] }] })).toContain("Explanation")
  expect(read({})).toContain("No detailed causes returned by the backend.")
})

test("names in the axioms lead to their entities", async () => {
  const asked: string[] = []
  // Listening ends with the test, through the function that `onPageEvent` returns.
  onTestFinished(onPageEvent("collaboration:navigate-to-entity", ({ entityIRI }) => asked.push(entityIRI)))
  const cause = {
    axioms: ["Tom Type 'Sea cat'"],
    entities: [{ iri: "http://x#SeaCat", label: "Sea cat", kind: "class" as const }],
  }
  render(
    <InconsistencyExplanationModal isOpen loading={false} data={{ causes: [cause] }} onClose={() => {}} />,
  )
  // The button bears the name without the quotes that surround it in the axiom.
  await userEvent.click(screen.getByRole("button", { name: "Sea cat" }))
  expect(asked).toEqual(["http://x#SeaCat"])
})
