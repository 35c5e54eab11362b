/*
 * Adds up file sizes as they are on disk and holds the sum against an optional limit in bytes.
 * refuseWithoutRoom decides which projects count, storedBytes walks through them, and sizeOf
 * measures one file after the other, so each check reads the sizes anew.
 */
import { stat } from "node:fs/promises"
import { Refusal } from "../Refusal.ts"
import type { FileRecord, Memberships, Project } from "./Project.ts"
import type { IncomingFile, ProjectStore } from "./ProjectStore.ts"

export const gigabyte = 1024 ** 3

/** How much the files of these projects take. */
export async function storedBytes(
  projects: ProjectStore,
  counts: (project: Project) => boolean,
): Promise<number> {
  let bytes = 0
  for (const project of projects.all())
    if (counts(project))
      for (const file of project.files.values()) bytes += await sizeOf(projects, project, file)
  return bytes
}

export async function sizeOf(projects: ProjectStore, project: Project, file: FileRecord): Promise<number> {
  // A file that the store no longer finds, or whose size cannot be read, counts as 0 and does not
  // fail the whole sum.
  const stored = projects.find(projects.ontologyId(project, file))
  // Deleted meanwhile.
  return stored ? (await stat(stored.path).catch(() => ({ size: 0 }))).size : 0
}

/** Refuses a file, or so many more bytes in one, when all that the workspace's owner owns, or somebody without one, would take too much. */
export async function refuseWithoutRoom(
  { projects, memberships }: { readonly projects: ProjectStore; readonly memberships: Memberships },
  limit: number | undefined,
  { workspaceId, ownerId }: Pick<Project["record"], "workspaceId" | "ownerId">,
  incoming: Pick<IncomingFile, "path"> | number,
): Promise<void> {
  if (limit === undefined) return
  const size = typeof incoming === "number" ? incoming : (await stat(incoming.path)).size
  // Where no member has the role OWNER, ownerId is charged instead, and the message names nobody.
  const owner = memberships.members(workspaceId).find(({ role }) => role === "OWNER")?.user
  const id = owner?.id ?? ownerId
  const used = await storedBytes(projects, ({ record }) =>
    record.workspaceId === ""
      ? record.ownerId === id
      : memberships.roleIn(record.workspaceId, id) === "OWNER",
  )
  // Reaching the limit exactly is allowed: with 1.5 of 2 GB used, 0.5 GB more passes and one
  // further byte is refused.
  if (used + size > limit)
    throw new Refusal(
      "tooLarge",
      `This would exceed the limit of ${limit / gigabyte} GB: ${owner ? `all workspaces of ${owner.name}` : "all your ontologies"} together take ${(used / gigabyte).toFixed(1)} GB. Delete files that you no longer need, or ask your administrator.`,
    )
}
