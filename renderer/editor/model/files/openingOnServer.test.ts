import { beforeEach, expect, test, vi } from "vitest"
import { createProject, outline, showScreen, startOwnServer, storeFile } from "../screenOnServer.ts"

const iri = (name: string) => `http://x.org/p#${name}`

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

beforeEach(startOwnServer)

test("a stored file opens by itself; its search finds what is not loaded", async () => {
  const parentProjectId = await createProject("Pizza")
  const selectedFileId = await storeFile(parentProjectId, "pizza.ofn", ontology)
  const { store, ended } = showScreen({ parentProjectId, selectedFileId, selectedFileName: "pizza.ofn" })
  await ended()
  expect(outline(store.getState().classHierarchy)).toBe("owl:Thing(Drink Food)")
  expect(store.getState()).toMatchObject({
    metadata: { classCount: 5, individualCount: 1 },
    objectPropertyHierarchy: [{ children: [{ label: "hasTopping" }] }],
    dataPropertyHierarchy: [{ children: [{ label: "weight" }] }],
    individuals: [{ label: "lunch" }],
    loadFailure: null,
  })

  store.setState({ searchQuery: "margh" })
  await expect
    .poll(() => outline(store.getState().filterRecursively()))
    .toBe("owl:Thing(Food(Pizza(Margherita)))")
  expect(store.getState().openNodes()).toContain(iri("Pizza"))
  expect(store.getState().expandedNodes).not.toContain(iri("Pizza"))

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
  expect(store.getState()).toMatchObject({ activeFileName: "my-ontology.owl", loadFailure: null })
  expect(onFileSelected).toHaveBeenCalledWith(store.getState().currentFileId, "my-ontology.owl")
})
