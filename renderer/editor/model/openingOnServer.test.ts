/*
 * Runs the editor's screen model against a real ontology server, with no page drawn. Before each
 * test a server starts on a temporary folder and stubbed globals point the API client to it. The
 * helpers then create a project, store a file in it and start the screen. A test has to await
 * `ended` before it looks at the state, because the loads run in the background.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest"
import { startServer } from "../../../ontology-server/main.ts"
import { temporaryFolder } from "../../../ontology-server/testServer.ts"
import { apiClient } from "../../core/apiClient.ts"
import type { EntityItem } from "../../entities/entityItem.ts"
import { createEditorScreenStore } from "./createEditorScreenStore.ts"
import { startScreen } from "./startScreen.ts"
import type { EditorScreenInputs } from "./types.ts"

/** The screen's model on the real server, as the desktop application uses it. */

const iri = (name: string) => `http://x.org/p#${name}`

/**
 * Five classes, although only two are declared: Pizza, Margherita and Soup are known from the
 * SubClassOf axioms alone. `lunch` is likewise known only from its assertion.
 */
const ontology = `Prefix(:=<http://x.org/p#>)
Ontology(<http://x.org/p>
Declaration(Class(:Food))
Declaration(Class(:Drink))
SubClassOf(:Pizza :Food)
SubClassOf(:Margherita :Pizza)
SubClassOf(:Soup :Food)
Declaration(ObjectProperty(:hasTopping))
Declaration(DataProperty(:weight))
ClassAssertion(:Margherita :lunch)
)`

const user = { userId: "u", username: "Ann", email: "ann@x.org", token: "", roles: [], isAdmin: false }

beforeEach(async () => {
  // Warnings and errors still reach the console.
  for (const level of ["debug", "log"] as const) vi.spyOn(console, level).mockImplementation(() => {})
  const server = await startServer({ dataFolder: await temporaryFolder() })
  onTestFinished(() => server.close())
  vi.stubGlobal("desktopBridge", {})
  // The port is known only once the server runs, so this has to follow `startServer`.
  vi.stubGlobal("__DESKTOP_API_URL__", `http://127.0.0.1:${server.port}`)
  onTestFinished(() => void vi.unstubAllGlobals())
})

async function createProject(name: string): Promise<string> {
  const { project } = await apiClient.post<{ project: { projectId: string } }>("/api/projects", { name })
  return project.projectId
}

async function storeFile(projectId: string): Promise<string> {
  const form = new FormData()
  form.append("file", new Blob([ontology]), "pizza.ofn")
  form.append("fileName", "pizza.ofn")
  form.append("fileType", "owl")
  const stored = await apiClient.post<{ fileId: string }>(`/api/projects/${projectId}/files`, form)
  return stored.fileId
}

function showScreen(inputs: Partial<EditorScreenInputs>) {
  const store = createEditorScreenStore({ user, ...inputs })
  // Vitest runs these callbacks last to first, so the screen stops before its server closes.
  onTestFinished(startScreen(store))
  const ended = () =>
    vi.waitFor(() => {
      const { isLoadingOntology, isLoadingMetadata, isLoadingIndividuals, classHierarchy } = store.getState()
      // The flags alone would not do, as they can also be false while nothing is loading yet; the
      // single root shows that a hierarchy has arrived.
      expect([isLoadingOntology, isLoadingMetadata, isLoadingIndividuals]).toEqual([false, false, false])
      expect(classHierarchy).toHaveLength(1)
    }, 10_000)
  return { store, ended }
}

/**
 * Writes a tree on one line, with children in brackets and siblings parted by spaces. A node whose
 * children are not loaded looks like a leaf.
 */
const outline = (nodes: readonly EntityItem[] = []): string =>
  nodes.map(({ label, children }) => (children?.length ? `${label}(${outline(children)})` : label)).join(" ")

test("a stored file opens by itself; its search finds what is not loaded", async () => {
  const parentProjectId = await createProject("Pizza")
  const selectedFileId = await storeFile(parentProjectId)
  const { store, ended } = showScreen({ parentProjectId, selectedFileId, selectedFileName: "pizza.ofn" })
  await ended()
  // Food has subclasses, but they are not loaded at this point, so it appears without brackets.
  expect(outline(store.getState().classHierarchy)).toBe("owl:Thing(Drink Food)")
  expect(store.getState()).toMatchObject({
    metadata: { classCount: 5, individualCount: 1 },
    objectPropertyHierarchy: [{ children: [{ label: "hasTopping" }] }],
    dataPropertyHierarchy: [{ children: [{ label: "weight" }] }],
    individuals: [{ label: "lunch" }],
    loadFailure: null,
  })

  // Only Margherita matches, two levels below what is loaded. The search has to fetch Pizza and
  // Margherita, and the filtered tree keeps the ancestors while Drink and Soup drop out.
  store.setState({ searchQuery: "margh" })
  await vi.waitFor(() =>
    expect(outline(store.getState().filterRecursively())).toBe("owl:Thing(Food(Pizza(Margherita)))"),
  )
  expect(store.getState().expandedNodes).toContain(iri("Pizza"))

  // The way down by position: owl:Thing, then Food after Drink, then Pizza, then Margherita. Its
  // one instance is `lunch`.
  const margherita = store.getState().classHierarchy[0]?.children?.[1]?.children?.[0]?.children?.[0]
  expect(margherita).toMatchObject({ id: iri("Margherita"), totalInstanceCount: 1 })
})

test("a project without a file gets an empty ontology", async () => {
  const parentProjectId = await createProject("My Ontology!")
  const onFileSelected = vi.fn()
  const { store, ended } = showScreen({
    parentProjectId,
    projectName: "My Ontology!",
    selectedFileId: "__editor__",
    onFileSelected,
  })
  await ended()
  // "My Ontology!" is lowercased, each run of other characters becomes a hyphen, and the hyphen
  // left at the end is cut.
  expect(store.getState()).toMatchObject({ activeFileName: "my-ontology.owl", loadFailure: null })
  expect(onFileSelected).toHaveBeenCalledWith(store.getState().currentFileId, "my-ontology.owl")
})
