/*
 * Sets up a web server with four people and a project that they share, and gives tests short calls
 * to act as one of them. The owner creates the project, hands out the roles and uploads the files,
 * one request after another. What comes back are the server's own members together with the ids
 * and the calls bound to them.
 */
import type { ProjectRole } from "../protocol/roles.ts"
import { type FileContent, uploadForm } from "./testServer.ts"
import { webServer } from "./testWebServer.ts"

export const iri = (name: string) => `http://x.org/pets#${name}`
export const pets = `Prefix(:=<http://x.org/pets#>)
Ontology(<http://x.org/pets>
Declaration(Class(:Pet)) Declaration(Class(:Cat)) SubClassOf(:Cat :Pet)
)`
export const inDraft = "?draft=true"
/**
 * Without a parent the key is missing altogether, not there with undefined.
 */
export const create = (name: string, parent?: string) => ({
  type: "createClass",
  iri: iri(name),
  ...(parent && { parent: iri(parent) }),
})

const roles: Readonly<Record<string, ProjectRole>> = { eve: "EDITOR", dora: "DRAFT_EDITOR", vera: "VIEWER" }

/** Olga's project: Eve may edit it, Dora in a private draft only, Vera may look. `{pid}` in a path stands for its first ontology. */
export async function teamWithPets(files: Readonly<Record<string, FileContent>> = { "pets.ofn": pets }) {
  const server = await webServer({ olga: "OWNER", eve: "MEMBER", dora: "MEMBER", vera: "MEMBER" })
  const created = await server.as("olga", "POST", "/api/projects", {
    workspaceId: "lab",
    name: "Pets",
    shareWith: "all",
  })
  const { projectId } = created.body.project
  for (const [user, role] of Object.entries(roles))
    await server.as("olga", "PATCH", `/api/projects/${projectId}/members/${user}/role`, { role })
  const ids: string[] = []
  // One upload waits for the other, so `ids` has the order of `files` and its first becomes `pid`.
  for (const [name, content] of Object.entries(files)) {
    const path = `/api/projects/${projectId}/files`
    const stored = await server.as("olga", "POST", path, uploadForm(name, content))
    ids.push(`${projectId}--${stored.body.fileId}`)
  }
  const [pid = ""] = ids
  // Replaces the first "{pid}" alone; a path without one goes out as it is.
  const ask = async (user: string, method: string, path: string, body?: unknown) =>
    server.as(user, method, path.replace("{pid}", pid), body)
  const edit = (user: string, where: string, ...ops: object[]) =>
    ask(user, "POST", `/api/ontology/mutations/{pid}${where}`, { ops })
  const classes = async (user: string, where = ""): Promise<string[]> =>
    (await ask(user, "GET", `/api/ontology/classes/all/{pid}${where}`)).body.data.map(
      ({ label }: { label: string }) => label,
    )
  return { ...server, projectId, ids, pid, ask, edit, classes }
}
