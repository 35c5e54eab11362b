import { join } from "node:path"
import { pathToFileURL } from "node:url"
import type { WorkerOptions } from "node:worker_threads"
import { expect, test, vi } from "vitest"
import { notificationService } from "../../../core/notificationService.ts"
import { mutationService } from "../../../editing/mutationService.ts"
import { visibleRows } from "../../../ontology/HierarchyNode.ts"
import type { EditorScreenStore } from "../createEditorScreenStore.ts"
import { createProject, showScreen, startOwnServer, storeFile } from "../testScreen.ts"

/** Modules have addresses of a web server here, which threads cannot load. */
vi.mock("../../../../ontology-server/startThread.ts", async importOriginal => {
  const { startThread } = await importOriginal<typeof import("../../../../ontology-server/startThread.ts")>()
  const onDisk = (file: URL) => pathToFileURL(join(process.cwd(), file.pathname.replace(process.cwd(), "")))
  return {
    startThread: (file: URL, options: WorkerOptions) => startThread(onDisk(file), options),
  }
})

const iri = (name: string) => `http://x.org/f#${name}`
const family = `Prefix(:=<http://x.org/f#>)
Ontology(<http://x.org/f>
  EquivalentClasses(:Parent ObjectSomeValuesFrom(:hasChild :Person)) SubClassOf(:Parent :Person)
  SubClassOf(:Mother ObjectIntersectionOf(:Woman ObjectSomeValuesFrom(:hasChild :Person)))
  SubClassOf(:Woman :Person) SubClassOf(:Grandmother :Mother) SubClassOf(:Great_grandmother :Grandmother)
  SubClassOf(:Nurse :Person)
)`

/** What the user sees of the tree. */
function rows(store: EditorScreenStore): string[] {
  const model = store.getState()
  const shown = visibleRows(model.filterRecursively(), new Set(model.openNodes()), true)
  return shown.map(({ node, level }) => "  ".repeat(level) + node.label)
}

async function openFamily(): Promise<EditorScreenStore> {
  await startOwnServer()
  vi.spyOn(notificationService, "notify").mockImplementation(() => {})
  const parentProjectId = await createProject("Family")
  const selectedFileId = await storeFile(parentProjectId, "family.ofn", family)
  const inputs = { parentProjectId, selectedFileId, selectedFileName: "family.ofn" }
  const { store, ended } = showScreen(inputs)
  await ended()
  return store
}

test("a search goes on in the inferred tree, which comes after its answer", async () => {
  const store = await openFamily()
  store.setState({ selectedReasoner: "ELK", activeEditorTab: "Entities", searchQuery: "great" })
  await expect.poll(() => rows(store).at(-1)).toBe("      Great_grandmother")
  store.getState().setHierarchyViewMode("inferred")
  await expect.poll(() => rows(store).at(-1)).toBe("          Great_grandmother")
})

test("the inferred tree opens wherever a class stands, is searched whole, and follows edits", async () => {
  const store = await openFamily()
  const model = store.getState
  store.setState({ selectedReasoner: "ELK", isReasonerSynced: true })
  await model().startReasoner()
  for (const name of ["Person", "Parent", "Woman", "Mother"]) await model().toggleNode(iri(name))
  const below = (name: string, others: readonly string[]) => [name, ...others.map(other => `  ${other}`)]
  const mother = below("Mother", ["Grandmother"])
  const person = [...below("Parent", mother), ...below("Woman", mother)]
  await expect.poll(() => rows(store)).toEqual(below("owl:Thing", below("Person", ["Nurse", ...person])))

  store.setState({ searchQuery: "great" })
  await expect.poll(() => rows(store).at(-1)).toBe("          Great_grandmother")
  store.setState({ searchQuery: "" })

  const op = { type: "addSubClassOf", iri: iri("Nurse"), target: iri("Mother") } as const
  await mutationService.applyMutations(model().copy, [op], "Edit")
  await model().rerunReasonerAfterEdit()
  const newMother = below("Mother", ["Grandmother", "Nurse"])
  await expect
    .poll(() => rows(store))
    .toEqual(
      below("owl:Thing", below("Person", [...below("Parent", newMother), ...below("Woman", newMother)])),
    )
})
