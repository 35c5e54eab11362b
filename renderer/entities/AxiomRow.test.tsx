/*
 * Renders axiom rows, their section and the annotation list, and works them as a user does, by
 * button names, keys and typed text. Tests that open an axiom's annotations replace apiClient.get
 * with their own answers, and the one that saves replaces apiClient.post too. Most rows share one
 * axiom and one place in the ontology. Because typed notes outlast the component, the cleanup
 * after each test has to clear them as well as the spies.
 */
import { render, screen, waitFor } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { afterEach, expect, test, vi } from "vitest"
import { firePageEvent } from "../../protocol/pageEvents.ts"
import { apiClient } from "../core/apiClient.ts"
import { notificationService } from "../core/notificationService.ts"
import { sharedCopy } from "../core/ontologyCopy.ts"
import type { AxiomEntry } from "../ontology/classItem.ts"
import { AnnotationList } from "./AnnotationList.tsx"
import { AxiomRow } from "./AxiomRow.tsx"
import { AxiomSection } from "./classes/AxiomSection.tsx"
import { SectionItemRow } from "./SectionItemRow.tsx"

const iri = (name: string) => `http://x.org/menu.owl#${name}`
/**
 * The IRI before the bars is the related entity: the request checked further down carries it as
 * relatedIri.
 */
const axiom: AxiomEntry = { id: `${iri("Food")}|||1`, type: "SubClassOf", definition: "Food" }
const place = { copy: sharedCopy("p"), parentEntityIri: iri("Pizza"), sectionName: "SubClass Of" }

afterEach(() => {
  // What was typed last would be there again.
  firePageEvent("kelvarin:signed-out")
  // The spies sit on objects that the tests share, such as apiClient, so one test's answers would
  // otherwise reach the next.
  vi.restoreAllMocks()
})

const press = (name: string) => userEvent.click(screen.getByRole("button", { name }))
/**
 * Puts the keyboard on the first focus stop, the row itself, so that the keys pressed next are the
 * row's and not a field's.
 */
const focusRow = () => document.querySelector<HTMLElement>("[data-focus-stop]")?.focus()

test("Delete deletes the axiom from its row, never from a field in it", async () => {
  vi.spyOn(apiClient, "get").mockResolvedValue({ annotations: [] })
  const onDelete = vi.fn(async () => {})
  render(<AxiomRow axiom={axiom} {...place} onDelete={onDelete} />)
  await press("Axiom annotations")
  await userEvent.click(await screen.findByRole("button", { name: "Add annotation" }))
  // The field stands inside the row, so its key presses bubble up to the row, which has to ignore
  // them.
  await userEvent.type(screen.getByRole("textbox"), "a{Delete}{Backspace}")
  expect(onDelete).not.toHaveBeenCalled()
  focusRow()
  await userEvent.keyboard("{Delete}")
  expect(onDelete).toHaveBeenCalledExactlyOnceWith(axiom.id, axiom)
})

test("a note on an axiom that was typed and not saved is there again when somebody comes back", async () => {
  vi.spyOn(apiClient, "get").mockResolvedValue({ annotations: [] })
  const { unmount } = render(<AxiomRow axiom={axiom} {...place} />)
  await press("Axiom annotations")
  await userEvent.click(await screen.findByRole("button", { name: "Add annotation" }))
  await userEvent.type(screen.getByRole("textbox"), "Why food")
  // Neither saved nor cancelled. The second rendering is a new component, and its form must open
  // without a press on "Add annotation".
  unmount()
  render(<AxiomRow axiom={axiom} {...place} />)
  expect(screen.getByRole<HTMLTextAreaElement>("textbox").value).toBe("Why food")
  // With text in the form, Cancel asks first; Discard then closes it.
  await press("Cancel")
  await press("Discard")
  expect(screen.queryByRole("textbox")).toBeNull()
})

test("deleting an inherited condition names whom it concerns", () => {
  const inherited = { ...axiom, ancestorIri: iri("Food"), ancestorLabel: "Food" }
  render(<AxiomRow axiom={inherited} {...place} onDelete={async () => {}} onEditClick={() => {}} />)
  // getByRole throws unless exactly one button matches, so the call is itself the check.
  for (const name of ["Delete from Food", "Edit in Food"]) screen.getByRole("button", { name })
})

test("a part of a definition is not offered for deletion", () => {
  // onDelete is passed, so it is fromDefinition that takes the button away.
  render(<AxiomRow axiom={{ ...axiom, fromDefinition: true }} {...place} onDelete={async () => {}} />)
  expect(screen.queryByRole("button", { name: "Delete" })).toBeNull()
})

test("a literal, an IRI and a node without a name look different, and the node can only be deleted", () => {
  const datatype = "http://www.w3.org/2001/XMLSchema#anyURI"
  // All three have the same datatype. The first is marked as a literal and shows that datatype,
  // the second has no valueType and shows as an IRI, and the "_:" of the third makes it an unnamed
  // node.
  const literals = [
    { property: iri("see"), value: "http://x.org/a", datatype, valueType: "literal" as const },
    { property: iri("see"), value: "http://x.org/b", datatype },
    { property: iri("see"), value: "_:b1", datatype },
  ]
  const annotations = { [iri("see")]: literals.map(({ value }) => value) }
  render(<AnnotationList annotations={annotations} literals={literals} onEdit={vi.fn()} onDelete={vi.fn()} />)
  for (const kind of ["xsd:anyURI", "IRI", "unnamed node"]) screen.getByText(kind)
  // Two against three: the unnamed node has a Delete button but no Edit button.
  expect(screen.getAllByRole("button", { name: "Edit see" })).toHaveLength(2)
  expect(screen.getAllByRole("button", { name: "Delete see" })).toHaveLength(3)
})

test("annotations that could not be read are not taken for none; one that is refused stays in the form", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {})
  // The first reading fails and the later ones succeed, so Retry has something to show.
  vi.spyOn(apiClient, "get")
    .mockRejectedValueOnce(new Error("Closed"))
    .mockResolvedValue({ annotations: [{ property: iri("note"), value: "first" }] })
  const post = vi.spyOn(apiClient, "post").mockRejectedValueOnce(new Error("Out of order"))
  const error = vi.spyOn(notificationService, "error").mockImplementation(() => {})
  render(<AxiomRow axiom={axiom} {...place} />)
  await press("Axiom annotations")
  await screen.findByText(/could not be loaded: Closed/)
  // After a failure there is no answer at all, which is not the same as an empty list.
  expect(screen.queryByText(/No annotations/)).toBeNull()
  await press("Retry")
  await screen.findByText("first")
  await press("Add annotation")
  // The spaces are there on purpose: the form must keep them after the refusal, while the request
  // carries "second".
  await userEvent.type(screen.getByRole("textbox"), " second ")
  await press("Save")
  await waitFor(() => expect(error).toHaveBeenCalledWith(expect.any(String), "Out of order"))
  expect(screen.getByRole<HTMLTextAreaElement>("textbox").value).toBe(" second ")
  post.mockResolvedValueOnce({})
  // Enter in the field saves as the button does; this time the request succeeds and the form
  // closes.
  await userEvent.type(screen.getByRole("textbox"), "{Enter}")
  await waitFor(() => expect(screen.queryByRole("textbox")).toBeNull())
  // The last call is the second try. Just the path and the body are compared. The property is
  // rdfs:comment because the form starts with it.
  expect(post.mock.lastCall?.slice(0, 2)).toEqual([
    "/api/ontology/p/axiom-annotations",
    {
      entityIri: iri("Pizza"),
      relatedIri: iri("Food"),
      sectionName: "SubClass Of",
      annotationProperty: "http://www.w3.org/2000/01/rdf-schema#comment",
      value: "second",
    },
  ])
})

test("whoever may only read is told so, and nothing else happens", async () => {
  const onViewOnlyAction = vi.fn()
  // One mock stands for both deleting and editing, so a single check covers the two.
  const edit = vi.fn()
  render(
    <AxiomRow
      axiom={axiom}
      isViewOnly
      onViewOnlyAction={onViewOnlyAction}
      onDelete={edit}
      onEditClick={edit}
    />,
  )
  focusRow()
  await userEvent.keyboard("{Delete}{Enter}")
  await press("Edit")
  await press("Delete")
  // Two keys on the row and two buttons make four.
  expect(onViewOnlyAction).toHaveBeenCalledTimes(4)
  expect(edit).not.toHaveBeenCalled()
})

test("a blank text is not saved; what cannot be saved stays in its place", async () => {
  // A save that rejects: the editor must catch it and stay open.
  const onEdit = vi.fn(async () => {
    throw new Error()
  })
  render(<AxiomRow axiom={axiom} onEdit={onEdit} />)
  await press("Edit")
  await userEvent.clear(screen.getByRole("textbox"))
  expect(screen.getByRole<HTMLButtonElement>("button", { name: "Save" }).disabled).toBe(true)
  await userEvent.type(screen.getByRole("textbox"), " Meal ")
  await press("Save")
  // The text is trimmed for saving, while the field still holds the spaces.
  expect(onEdit).toHaveBeenCalledExactlyOnceWith(axiom.id, "Meal")
  expect(screen.getByRole<HTMLTextAreaElement>("textbox").value).toBe(" Meal ")
})

test("a section offers to add only where something can be added; inferred rows can only be read", () => {
  // onDelete is given, yet an inferred row must not show a Delete button.
  const handlers = { onDelete: async () => {}, onNavigate: () => {} }
  const { rerender } = render(
    <AxiomSection
      title="Equivalent To"
      axioms={[]}
      inferredAxioms={[axiom]}
      viewMode="inferred"
      {...handlers}
    />,
  )
  expect(screen.queryByRole("button", { name: /Equivalent To/ })).toBeNull()
  expect(screen.queryByRole("button", { name: "Delete" })).toBeNull()
  screen.getByText("Inferred")
  // Now onAddClick is given, so the add button appears. Without viewMode the inferred axiom is not
  // listed, and the section says that it is empty.
  rerender(<AxiomSection title="Equivalent To" axioms={[]} inferredAxioms={[axiom]} onAddClick={() => {}} />)
  screen.getByText("No axioms defined")
  screen.getByRole("button", { name: /Equivalent To/ })
})

test("an inverse leads to its property", async () => {
  const onNavigate = vi.fn()
  render(
    <SectionItemRow
      item={`inverse(${iri("hasTopping")})`}
      entityType="objectProperty"
      onNavigate={onNavigate}
    />,
  )
  // The word stands apart from the property's name, which alone is the button.
  screen.getByText("inverse")
  await press("hasTopping")
  expect(onNavigate).toHaveBeenCalledWith(iri("hasTopping"), "objectProperty")
})

test("annotations stand in reading order, by the labels of their properties, without the quotes of their notation", () => {
  const rdfs = "http://www.w3.org/2000/01/rdf-schema#"
  // Label, comment and seeAlso have fixed places; the rest follow by the name shown, so
  // "definition" comes between dcterms:creator and skos:note. Quotes go only where one pair
  // encloses the whole text: '"Pizza"' loses them, '5"' and '"a" or "b"' do not.
  const { container } = render(
    <AnnotationList
      onDelete={() => {}}
      annotations={{
        "http://purl.org/dc/terms/creator": "Ana",
        [`${rdfs}seeAlso`]: '5"',
        "http://www.w3.org/2004/02/skos/core#note": '"a" or "b"',
        [`${rdfs}comment`]: '"Pizza"^^xsd:string',
        [`${rdfs}label`]: '"Pizza"',
        "http://purl.obolibrary.org/obo/IAO_0000115": "A flat bread",
      }}
      names={{ "http://purl.obolibrary.org/obo/IAO_0000115": "definition" }}
    />,
  )
  // Where a label is shown, the tooltip gives the prefixed name. The dot in the pattern accepts
  // any separator.
  expect(screen.getByText("definition").title).toMatch(/IAO.0000115$/)
  expect([...container.querySelectorAll("li")].map(row => row.textContent)).toEqual([
    "rdfs:labelPizza",
    "rdfs:commentPizza",
    'rdfs:seeAlso5"',
    "dcterms:creatorAna",
    "definitionA flat bread",
    'skos:note"a" or "b"',
  ])
})

test("the keyboard stays among the annotations when one is edited or deleted", () => {
  const list = (...notes: readonly string[]) => (
    <AnnotationList annotations={{ [iri("note")]: notes }} onEdit={vi.fn()} onDelete={vi.fn()} />
  )
  const { rerender } = render(list("one", "two", "three"))
  const focused = () => document.activeElement?.closest("li")?.textContent
  // Index 1 is the second row, "two".
  screen.getAllByRole("button", { name: "Edit note" })[1]?.focus()
  // "2" arrives at the end but takes the place of "two", so the second row keeps the focus and now
  // shows "2".
  rerender(list("one", "three", "2"))
  expect(focused()).toContain("2")
  // With "2" gone, "three" moves up into the second row, where the focus has stayed.
  rerender(list("one", "three"))
  expect(focused()).toContain("three")
})
