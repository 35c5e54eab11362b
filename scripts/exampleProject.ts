/*
 * Fills a first project with the files of the examples folder, over the same requests that a
 * client sends, and leaves a user who has a project already alone.
 */
import { readdir, readFile } from "node:fs/promises"
import { fileURLToPath } from "node:url"
import { type Ask, putFile } from "./askServer.ts"

const folder = fileURLToPath(new URL("../examples/", import.meta.url))

/** A first start shows something to open. */
export async function createExampleProject(ask: Ask, workspaceId: string): Promise<void> {
  // A folder that cannot be read counts as empty, so the start goes on without examples.
  const fileNames = await readdir(folder).catch(() => [])
  const { projects } = await ask<{ projects: readonly unknown[] }>("/api/projects/my")
  if (projects.length > 0 || fileNames.length === 0) return
  const { project } = await ask<{ project: { projectId: string } }>("/api/projects", {
    workspaceId,
    name: "Examples",
    description: "Small ontologies to look around in. Begin with ice-cream.ttl.",
    shareWith: null,
  })
  for (const fileName of fileNames)
    await putFile(ask, project.projectId, fileName, await readFile(folder + fileName))
}
