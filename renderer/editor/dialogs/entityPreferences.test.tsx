/*
 * Checks the entity preferences from the dialog down to the names that new entities get. The first
 * test drives the real dialog through the screen store and compares what it shows with what lies
 * in local storage. The second needs no dialog: it puts preferences into a store and asks for a
 * name. Together they show that a saved pattern is tied to the ontology in which it was saved.
 */
import { act, render, screen } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import { expect, test } from "vitest"
import { defaultEntityPreferences, EntityPreferencesProvider } from "../../core/entityPreferences.tsx"
import { nameEntity } from "../../ontology/newEntityName.ts"
import { createEditorScreenStore } from "../model/createEditorScreenStore.ts"
import { EditorScreenContext } from "../model/EditorScreenContext.ts"
import { namingIn } from "../model/trees/heldEntities.ts"
import { ScreenDialogs } from "./ScreenDialogs.tsx"

/**
 * Gives null when nothing has been stored, since the text "null" is parsed in that case.
 */
const stored = () => JSON.parse(localStorage.getItem("entityPreferences") ?? "null")
const box = (name: string) => screen.getByRole<HTMLInputElement>("checkbox", { name })
const press = (name: string) => userEvent.click(screen.getByRole("button", { name }))

test("only “Save Preferences” stores; what was cancelled is shown again", async () => {
  // Differs from the default, so that a reset is visible and an unwanted write would be noticed.
  localStorage.setItem("entityPreferences", '{"confirmBeforeDelete":false}')
  const store = createEditorScreenStore()
  // The project that is open while saving; it comes back below as `patternOntology`.
  store.setState({ currentProjectId: "wine" })
  render(
    <EntityPreferencesProvider>
      <EditorScreenContext value={store}>
        <ScreenDialogs />
      </EditorScreenContext>
    </EntityPreferencesProvider>,
  )
  const open = () => act(() => store.getState().openDialog("entityPreferences"))
  open()
  await press("Reset to Defaults")
  expect(box("Confirm before deleting entities").checked).toBe(true)
  await press("Cancel")
  // The reset was shown but not saved, so storage still holds the false from the beginning.
  expect(stored().confirmBeforeDelete).toBe(false)

  open()
  // The dialog comes back with the reset that was cancelled, not with the stored false.
  expect(box("Confirm before deleting entities").checked).toBe(true)
  const pattern = screen.getByRole<HTMLInputElement>("textbox", { name: "Custom pattern" })
  expect(pattern.disabled).toBe(true)
  await userEvent.click(screen.getByRole("radio", { name: "Custom pattern:" }))
  // Typing appends to the text in the field, which is why the saved pattern ends in /v1 after its
  // two placeholders.
  await userEvent.type(pattern, "/v1")
  const generates = box("Auto-generate IRIs for new entities")
  await userEvent.click(generates)
  // Without generated IRIs there is no pattern to choose. Switching back on must bring the custom
  // choice and its text back, as the saved values show.
  expect(screen.queryByRole("radio")).toBeNull()
  await userEvent.click(generates)
  await press("Save Preferences")
  expect(stored()).toMatchObject({
    confirmBeforeDelete: true,
    iriGenerationPattern: "custom",
    customPattern: "{namespace}#{entity}/v1",
    patternOntology: "wine",
  })
  expect(screen.queryByRole("dialog")).toBeNull()
})

test.each([
  ["traits", "traits", "http://x.org/TO_Leaf"],
  ["traits", "wine", "http://x.org/wine#Leaf"],
  // Saved when nobody noted where.
  ["", "traits", "http://x.org/TO_Leaf"],
  ["", "wine", "http://x.org/wine#Leaf"],
])(
  "a pattern without the namespace, saved in “%s”, gives %s its names",
  async (patternOntology, open, iri) => {
    // Names no namespace, so it fits only an ontology whose IRIs really begin this way.
    const pattern = { iriGenerationPattern: "custom", customPattern: "http://x.org/TO_{entity}" } as const
    const store = createEditorScreenStore({
      entityPreferences: { ...defaultEntityPreferences, ...pattern, patternOntology },
    })
    // With no ontology noted, the two cases differ only in the project and in this root. TO_1 has
    // the shape of the pattern and wine#Red has not.
    const root = { id: open === "traits" ? "http://x.org/TO_1" : "http://x.org/wine#Red", label: "Root" }
    store.setState({ currentProjectId: open, classHierarchy: [{ ...root, hasChildren: false }] })
    // The base is the same in all cases, so a result with TO_ can come only from the pattern, and
    // wine#Leaf only from the base.
    const naming = { ...namingIn(store.getState(), "Classes"), copy: undefined, base: "http://x.org/wine" }
    expect((await nameEntity(naming, "Leaf")).iri).toBe(iri)
  },
)
