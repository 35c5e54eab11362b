import { readdir, readFile } from "node:fs/promises"
import { fileURLToPath } from "node:url"

const folder = fileURLToPath(new URL("../examples/", import.meta.url))

export type Ask = <Answer>(path: string, body?: unknown) => Promise<Answer>

/** Requests to a server, with a session where it wants one. */
export function askServer(address: string, token?: string): Ask {
  return async (path, body) => {
    const answer = await fetch(address + path, {
      ...(body !== undefined && { method: "POST", body: JSON.stringify(body) }),
      headers: { "Content-Type": "application/json", ...(token && { Authorization: `Bearer ${token}` }) },
    })
    if (!answer.ok) throw new Error(`${path}: ${answer.status} ${await answer.text()}`)
    return answer.json()
  }
}

/** A first start shows something to open. */
export async function createExampleProject(ask: Ask, workspaceId: string): Promise<void> {
  const fileNames = await readdir(folder).catch(() => [])
  const { projects } = await ask<{ projects: readonly unknown[] }>("/api/projects/my")
  if (projects.length > 0 || fileNames.length === 0) return
  const { project } = await ask<{ project: { projectId: string } }>("/api/projects", {
    workspaceId,
    name: "Examples",
    description: "Small ontologies to look around in. Begin with ice-cream.ttl.",
    shareWith: null,
  })
  for (const fileName of fileNames) {
    const bytes = await readFile(folder + fileName)
    await ask(`/api/projects/${project.projectId}/files`, {
      fileName,
      fileData: `data:application/octet-stream;base64,${bytes.toString("base64")}`,
      fileSize: bytes.length,
      fileType: "owl",
    })
  }
}
