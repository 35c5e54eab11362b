/*
 * Drives the create, rename, change-IRI and annotation dialogs by keyboard and mouse, and checks
 * what they hand to their owner. The owner's callbacks are spies that resolve, reject or never
 * settle, which decides whether a dialog closes, shows a reason or goes on waiting. Where a dialog
 * asks the server, `answerRequests` stands in with a function that computes its answer from the
 * request, so an expected text also proves what was sent. Several `userEvent.keyboard` calls name
 * no field and rely on where the dialog has put the focus, so the order of steps matters.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { expect, onTestFinished, test, vi } from "vitest"
import { defaultEntityPreferences } from "../core/entityPreferences.tsx"
import { sharedCopy } from "../core/ontologyCopy.ts"
import { readText } from "../core/readField.ts"
import { answerRequests } from "../editor/model/testRequests.ts"
import { AnnotationEditorDialog } from "./AnnotationEditorDialog.tsx"
import { ChangeIriDialog } from "./ChangeIriDialog.tsx"
import { CreateClassDialog } from "./CreateClassDialog.tsx"
import { RenameEntityDialog } from "./RenameEntityDialog.tsx"

const pizza = "http://x.org/p#Pizza"

test("a new entity's dialog refuses taken names and stays until the entity is there", async () => {
  const onClose = vi.fn()
  const onCreate = vi.fn(async () => {})
  // Only the first call rejects. The second falls back to the resolving function, so the same
  // button fails once and then succeeds.
  onCreate.mockRejectedValueOnce(new Error("The server is busy."))
  answerRequests({
    "POST /api/ontology/p1/new-iri": ({ body }) => {
      const { iri, name } = body as { iri: string; name: string }
      return name === "C#" ? { iri: `${iri}_2`, isTaken: false } : { iri, isTaken: iri === pizza }
    },
  })
  render(
    <CreateClassDialog
      isOpen
      type="subclass"
      parentLabel="Food"
      ontologyIri="http://x.org/p"
      copy={sharedCopy("p1")}
      onCreate={onCreate}
      onClose={onClose}
    />,
  )
  const name = screen.getByLabelText<HTMLInputElement>("Class Name")
  expect(document.activeElement).toBe(name)
  const create = screen.getByRole<HTMLButtonElement>("button", { name: "Create" })
  await userEvent.keyboard("C#")
  await screen.findByDisplayValue("http://x.org/p#C_2")
  await userEvent.clear(name)
  await userEvent.keyboard("Pizza")
  await screen.findByText("Entity already exists:")
  expect(create.disabled).toBe(true)

  // Continues the taken name instead of clearing it: "Pizza" becomes "Pizza Bianca ", whose IRI is
  // no longer the taken one, and Create works again.
  await userEvent.keyboard(" Bianca ")
  await userEvent.click(create)
  await screen.findByText("The server is busy.")
  // A failed try leaves the text as typed, trailing space included, and does not close. The space
  // is dropped only in what `onCreate` receives.
  expect([name.value, onClose.mock.calls.length]).toEqual(["Pizza Bianca ", 0])
  await userEvent.click(create)
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce())
  expect(onCreate).toHaveBeenLastCalledWith("Pizza Bianca")
})

test("a label changes although the IRI holds what a new one could not", async () => {
  answerRequests({
    "POST /api/ontology/p1/new-iri": ({ body }) => ({ isTaken: readText(body, "iri") === pizza }),
  })
  const onSave = vi.fn()
  const iri = "http://x.org/p#Käse"
  render(
    <RenameEntityDialog
      isOpen
      kind="Classes"
      currentIRI={iri}
      currentLabel="Käse"
      copy={sharedCopy("p1")}
      onSave={onSave}
      onClose={() => {}}
    />,
  )
  const button = (name: string) => screen.getByRole<HTMLButtonElement>("button", { name })
  const localName = screen.getByLabelText("Entity IRI")
  await userEvent.clear(localName)
  await userEvent.type(localName, "Käse rot")
  screen.getByText(/Local name can only contain/)
  await userEvent.clear(localName)
  // The stub calls only the exact `pizza` IRI taken, so the message appears only if the leading
  // space was removed before asking.
  await userEvent.type(localName, " Pizza")
  await screen.findByText("Entity already exists:")
  expect(button("Rename Entity").disabled).toBe(true)
  await userEvent.clear(localName)
  // Typing the current name again brings back the entity's own IRI. It passes although "ä" is in
  // it, because an unchanged IRI is not held to the rule for new ones.
  await userEvent.type(localName, "Käse")
  await userEvent.type(screen.getByLabelText(/Display Label/), "r")
  await userEvent.click(button("Save Changes"))
  // "Käse" has no "r", so the letter can only come from the typed label, while the IRI goes out
  // unchanged.
  expect(onSave).toHaveBeenCalledExactlyOnceWith(iri, expect.stringContaining("r"))
})

test("an IRI is changed by its owner, who may refuse it", async () => {
  const onClose = vi.fn()
  // Rejects every time, so no close in this test can come from a successful save.
  const onSave = vi.fn(async (_iri: string) => {
    throw new Error("This IRI is taken.")
  })
  render(<ChangeIriDialog isOpen kind="Classes" currentIri={pizza} onSave={onSave} onClose={onClose} />)
  const confirm = () => userEvent.click(screen.getByRole("button", { name: "Change IRI" }))
  await confirm()
  // Confirming an unchanged IRI closes without saving. The spy does not unmount the dialog, so the
  // test goes on with it, and the close count has to stay at 1 from here.
  expect([onSave.mock.calls.length, onClose.mock.calls.length]).toEqual([0, 1])
  const field = screen.getByLabelText<HTMLInputElement>("New IRI")
  await userEvent.clear(field)
  await confirm()
  screen.getByText("IRI is required")
  // Text from a web page brings along what nobody sees.
  await userEvent.type(field, "http://x.org/p#\u200bPie")
  await confirm()
  await screen.findByText("This IRI is taken.")
  expect(onSave).toHaveBeenCalledWith("http://x.org/p#Pie")
  // The field keeps the zero-width space that the saved IRI lost: a refusal leaves the input as it
  // was typed.
  expect([field.value, onClose.mock.calls.length]).toEqual(["http://x.org/p#\u200bPie", 1])
})

test("where IRIs are typed, a new entity is asked for its label", async () => {
  const onCreate = vi.fn(async () => {})
  const preferences = { ...defaultEntityPreferences, autoGenerateIRI: false }
  const dialog = { type: "subclass", parentLabel: "Food", onCreate, onClose: vi.fn() } as const
  render(<CreateClassDialog isOpen {...dialog} preferences={preferences} />)
  // The IRI field comes first and has the focus, Tab leads to the label, and Enter submits.
  await userEvent.keyboard("http://x.org/F_1{Tab}Red wine{Enter}")
  // The first argument is now the IRI and the label moves into the options, whereas with generated
  // IRIs the name itself comes first.
  expect(onCreate).toHaveBeenCalledWith("http://x.org/F_1", { label: "Red wine" })
  expect(screen.queryByPlaceholderText(/generated/)).toBeNull()
})

test("an answer that does not come is told, and leaves the choice to wait or to close", async () => {
  vi.useFakeTimers()
  // Registered before anything can fail, so real timers return for the next tests even when an
  // assertion throws.
  onTestFinished(() => void vi.useRealTimers())
  const onClose = vi.fn()
  const onCreate = () => new Promise<void>(() => {})
  render(
    <CreateClassDialog isOpen type="subclass" parentLabel="Food" onCreate={onCreate} onClose={onClose} />,
  )
  const pass = (time: number) => act(() => vi.advanceTimersByTimeAsync(time))
  // `fireEvent` acts synchronously. `userEvent` waits on timers between its steps by default and
  // would hang while they are faked.
  const press = (name: string) => fireEvent.click(screen.getByRole("button", { name }))
  fireEvent.change(screen.getByLabelText("Class Name"), { target: { value: "Pie" } })
  press("Create")
  await pass(7_000)
  expect(screen.queryByText("The server has not answered yet")).toBeNull()
  // The notice is absent after 7 seconds and there after 8.
  await pass(1_000)
  screen.getByText("The server has not answered yet")
  press("Keep waiting")
  // "Keep waiting" takes the notice away, and it is still gone 30 seconds later. After 60 the user
  // can close, though the creation never settled.
  await pass(30_000)
  expect(screen.queryByText("The server has not answered yet")).toBeNull()
  await pass(30_000)
  press("Close")
  expect(onClose).toHaveBeenCalledOnce()
})

test.each([
  ["definition{Enter}", "definition", "http://x.org/p#definition"],
  ["Größe{Enter}", "Größe", "http://x.org/p#Größe"],
  [
    "definition{Tab}skos:definition{Enter}",
    "skos:definition",
    "http://www.w3.org/2004/02/skos/core#definition",
  ],
])(
  "an annotation property that was missing is the one that the text goes to: %s",
  async (typed, name, iri) => {
    const onAdd = vi.fn()
    const onClose = vi.fn()
    render(
      <AnnotationEditorDialog
        isOpen
        availableProperties={[]}
        ontologyNamespace="http://x.org/p#"
        onCreateProperty={async () => {}}
        onAdd={onAdd}
        onClose={onClose}
      />,
    )
    // rdfs:label is selected at the start, so the text would end up there if the new property were
    // not selected after its creation.
    screen.getByRole("heading", { name: "rdfs:label" })
    await userEvent.click(screen.getByRole("button", { name: "Add annotation property" }))
    await userEvent.keyboard(typed)
    await screen.findByRole("heading", { name })
    // Escape with text in the field asks first. "Keep editing" has to leave both the text and the
    // chosen property in place for OK.
    await userEvent.keyboard("Flat bread{Escape}")
    await userEvent.click(screen.getByRole("button", { name: "Keep editing" }))
    expect(onClose).not.toHaveBeenCalled()
    await userEvent.click(screen.getByRole("button", { name: "OK" }))
    expect(onAdd.mock.lastCall?.slice(0, 2)).toEqual([iri, "Flat bread"])
  },
)

test("an annotation is written without the mouse leaving the way: property, value, Enter", async () => {
  const onAdd = vi.fn()
  render(<AnnotationEditorDialog isOpen availableProperties={[]} onAdd={onAdd} onClose={vi.fn()} />)
  await userEvent.click(screen.getByRole("option", { name: "owl:deprecated" }))
  expect(document.activeElement).toHaveProperty("dir", "auto")
  await userEvent.keyboard("true{Enter}")
  // The arguments after the property are value, datatype and language. The datatype xsd:boolean
  // comes without anyone choosing it.
  expect(onAdd.mock.lastCall?.slice(1, 4)).toEqual(["true", "xsd:boolean", ""])
  // Takes the first dialog off the page; otherwise the role queries below could match elements of
  // both.
  cleanup()

  render(<AnnotationEditorDialog isOpen availableProperties={[]} onAdd={onAdd} onClose={vi.fn()} />)
  await userEvent.type(screen.getByRole("searchbox", { name: "Search properties" }), "comm{Enter}")
  // Shift+Enter breaks the line, Tab moves on to the language, and plain Enter submits.
  await userEvent.keyboard("Flat{Shift>}{Enter}{/Shift}bread{Tab}en{Enter}")
  const comment = "http://www.w3.org/2000/01/rdf-schema#comment"
  expect(onAdd.mock.lastCall?.slice(0, 4)).toEqual([comment, "Flat\nbread", "xsd:string", "en"])
})

test("a value has a language or a datatype other than text, whichever was said last", async () => {
  const onAdd = vi.fn()
  const edited = { editMode: true, initialValue: "42", initialLang: "en" }
  render(
    <AnnotationEditorDialog isOpen availableProperties={[]} onAdd={onAdd} onClose={vi.fn()} {...edited} />,
  )
  // Choosing a datatype drops the initial "en"; typing "de" later sets the datatype back to
  // xsd:string. A literal with a language tag cannot have another datatype.
  await userEvent.selectOptions(screen.getByLabelText("Datatype"), "xsd:integer")
  await userEvent.click(screen.getByRole("button", { name: "OK" }))
  expect(onAdd.mock.lastCall?.slice(1, 4)).toEqual(["42", "xsd:integer", ""])
  await userEvent.type(screen.getByLabelText("Language Tag"), "de{Enter}")
  expect(onAdd.mock.lastCall?.slice(1, 4)).toEqual(["42", "xsd:string", "de"])
})

test.each([
  ["class that no tree has loaded", "CLASS"],
  ["subset, which is an annotation property", "ANNOTATION_PROPERTY"],
])("an annotation can point to a %s", async (_, type) => {
  // Gives a result only when the requested types include the one under test, so "Pie" can be found
  // only if the dialog searches for that type.
  answerRequests({
    "GET /api/ontology/search/p1": ({ params }) => ({
      groups: String(params.types).split(",").includes(type)
        ? { [type]: [{ id: "http://x.org/p#Pie", label: "Pie" }] }
        : {},
    }),
  })
  const onAdd = vi.fn()
  render(
    <AnnotationEditorDialog
      isOpen
      copy={sharedCopy("p1")}
      availableProperties={[]}
      onAdd={onAdd}
      onClose={vi.fn()}
    />,
  )
  await userEvent.click(screen.getByRole("tab", { name: "Entity IRI" }))
  await userEvent.type(screen.getByPlaceholderText("Search entities..."), "pie")
  await userEvent.click(await screen.findByRole("option", { name: "Pie" }))
  await userEvent.click(screen.getByRole("button", { name: "OK" }))
  // The value handed over is the entity's IRI, not the label that was clicked.
  expect(onAdd.mock.lastCall?.[1]).toBe("http://x.org/p#Pie")
})
