import { expect, onTestFinished, vi } from "vitest"
import { startServer } from "../../../ontology-server/main.ts"
import { temporaryFolder } from "../../../ontology-server/testServer.ts"
import { apiClient } from "../../core/apiClient.ts"
import { storeProjectFile } from "../../files/storeProjectFile.ts"
import type { EntityItem } from "../../ontology/entityItem.ts"
import { createEditorScreenStore } from "./createEditorScreenStore.ts"
import { startScreen } from "./startScreen.ts"
import type { EditorScreenInputs } from "./types.ts"

/** For tests: the screen's model on a real server, as the desktop application uses it. */

/** Starts a server for one test and turns the page to it. */
export async function startOwnServer(): Promise<void> {
  for (const level of ["debug", "log"] as const) vi.spyOn(console, level).mockImplementation(() => {})
  const server = await startServer({ dataFolder: await temporaryFolder() })
  onTestFinished(() => server.close())
  // jsdom brings one of its own, and the server would not know its buffers again.
  vi.stubGlobal("Uint8Array", Object.getPrototypeOf(Buffer))
  vi.stubGlobal("desktopBridge", { setUnsavedSource: async () => {} })
  vi.stubGlobal("__DESKTOP_API_URL__", `http://127.0.0.1:${server.port}`)
  onTestFinished(() => {
    vi.unstubAllGlobals()
    vi.restoreAllMocks()
  })
}

export async function createProject(name: string): Promise<string> {
  const { project } = await apiClient.request("POST /api/projects", { body: { name } })
  return project.projectId
}

export async function storeFile(projectId: string, fileName: string, ontology: string): Promise<string> {
  const { fileId = "" } = await storeProjectFile(projectId, new File([ontology], fileName))
  return fileId
}

const user = { userId: "u", username: "Ann", email: "ann@x.org", token: "", roles: [], isAdmin: false }

export function showScreen(inputs: Partial<EditorScreenInputs>) {
  const store = createEditorScreenStore({ user, ...inputs })
  // Nothing is drawn: whatever is open counts as in sight.
  onTestFinished(store.subscribe(({ openNodes, showParents }) => showParents(openNodes())))
  const end = startScreen(store)
  onTestFinished(end)
  const ended = () =>
    expect
      .poll(() => store.getState())
      .toMatchObject({
        isLoadingOntology: false,
        isLoadingMetadata: false,
        isLoadingIndividuals: false,
        classHierarchy: { length: 1 },
      })
  return { store, ended, end }
}

/** A tree in one line: "Food(Pizza(Margherita) Soup)". */
export function outline(nodes: readonly EntityItem[] = []): string {
  return nodes
    .map(({ label, children }) => (children?.length ? `${label}(${outline(children)})` : label))
    .join(" ")
}
