/*
 * Starts a server on a temporary folder, points the API client at it and creates the project and
 * its ontology file through requests, so a test works with what the server really stores. Who is
 * signed in is one shared state, the token in localStorage: edit signs its person in and leaves
 * them so. It has to be called inside a running test, because the cleanup is registered with
 * onTestFinished.
 */
import { expect, onTestFinished, vi } from "vitest"
import { startServer } from "../../../ontology-server/main.ts"
import { tokenFor, tokenSecret, writePeople } from "../../../ontology-server/testPeople.ts"
import { temporaryFolder, uploadForm } from "../../../ontology-server/testServer.ts"
import { apiClient, updateBaseUrl } from "../../core/apiClient.ts"
import { sharedCopy } from "../../core/ontologyCopy.ts"

/** For tests: Ann has a project with an ontology on a real server, and Ben works in it. */
export async function openTestProject() {
  for (const level of ["log", "error"] as const) vi.spyOn(console, level).mockImplementation(() => {})
  const dataFolder = await temporaryFolder()
  await writePeople(dataFolder, { ann: "OWNER", ben: "ADMIN" })
  const server = await startServer({ dataFolder, web: { tokenSecret } })
  onTestFinished(() => server.close())
  vi.stubGlobal("__DESKTOP_API_URL__", `http://127.0.0.1:${server.port}`)
  // Comes after the stub, so that the client takes up the port of this server; the cleanup calls
  // it again once the stub is gone.
  updateBaseUrl()
  onTestFinished(() => {
    vi.unstubAllGlobals()
    vi.restoreAllMocks()
    updateBaseUrl()
  })

  const signIn = (person: string) => localStorage.setItem("authToken", tokenFor(person))
  // Ann stays signed in after the setup, until signIn or edit names somebody else.
  signIn("ann")
  const project = { workspaceId: "lab", name: "Food", description: "", shareWith: "all" } as const
  const { projectId } = (await apiClient.request("POST /api/projects", { body: project })).project
  const file = uploadForm("food.ofn", "Ontology(<http://x.org/food>)")
  const stored = { params: { projectId }, body: file }
  const { fileId } = await apiClient.request("POST /api/projects/{projectId}/files", stored)
  const pid = `${projectId}--${fileId}`

  async function edit(person: string, ...ops: Parameters<typeof asOps>): Promise<void> {
    signIn(person)
    const body = { ops: asOps(...ops), userId: person, username: person, sessionId: "" }
    const answer = await apiClient.request("POST /api/ontology/mutations/{pid}", {
      copy: sharedCopy(pid),
      body,
    })
    // An edit that brought no change set fails the test here, not at some later expectation.
    expect(answer.changeSetId).toBeTruthy()
  }
  return { projectId, pid, signIn, edit }
}

/**
 * The name makes the IRI and, unless a label is given, the label too. "updateClassLabel" with
 * "Bread" and "Loaf" addresses the class ending in #Bread and labels it "Loaf".
 */
function asOps(type: "createClass" | "updateClassLabel", name: string, label = name) {
  return [{ type, iri: `http://x.org/food#${name}`, label }] as const
}
