import { stat } from "node:fs/promises"
import { logIn } from "../disk/AppendLog.ts"
import { Refusal } from "../Refusal.ts"
import { severalAtOnce } from "../severalAtOnce.ts"
import { NamedTurns } from "../Turns.ts"
import { filesBeside } from "./filesBeside.ts"
import type { FileRecord, Memberships, Project } from "./Project.ts"
import type { IncomingFile, ProjectStore } from "./ProjectStore.ts"

export const gigabyte = 1024 ** 3

/** How much the files of these projects take, each with its change log, its private drafts and the copies of its imports. */
export async function storedBytes(
  projects: ProjectStore,
  counts: (project: Project) => boolean,
): Promise<number> {
  const files = [...projects.all()]
    .filter(counts)
    .flatMap(project => [...project.files.values()].map(file => ({ project, file })))
  const paths = await severalAtOnce(files, async ({ project, file }) => {
    const stored = projects.find(projects.ontologyId(project, file))
    return stored ? [stored.path, logIn(stored.folder), ...(await filesBeside(stored.folder))] : []
  })
  const sizes = await severalAtOnce(paths.flat(), sizeAt)
  return sizes.reduce((total, size) => total + size, 0)
}

export async function sizeOf(projects: ProjectStore, project: Project, file: FileRecord): Promise<number> {
  const stored = projects.find(projects.ontologyId(project, file))
  return stored ? sizeAt(stored.path) : 0
}

async function sizeAt(path: string): Promise<number> {
  // Deleted meanwhile, or never edited.
  return (await stat(path).catch(() => ({ size: 0 }))).size
}

interface Stored {
  readonly projects: ProjectStore
  readonly memberships: Memberships
}

type Owned = Pick<Project["record"], "workspaceId" | "ownerId">

/** Whose storage a project takes: that of its workspace's owner, or without a workspace of its own one. */
function holderOf({ memberships }: Stored, { workspaceId, ownerId }: Owned) {
  const owner = memberships.members(workspaceId).find(({ role }) => role === "OWNER")?.user
  return {
    id: owner?.id ?? ownerId,
    whose: owner ? `all workspaces of ${owner.name}` : "all your ontologies",
  }
}

/** Refuses so many more bytes in a project when everything that its holder has would take too much. */
export async function refuseWithoutRoom(
  stored: Stored,
  limit: number | undefined,
  project: Owned,
  incoming: Pick<IncomingFile, "path"> | number,
): Promise<void> {
  if (limit === undefined) return
  const size = typeof incoming === "number" ? incoming : (await stat(incoming.path)).size
  const { id, whose } = holderOf(stored, project)
  const used = await storedBytes(stored.projects, ({ record: { workspaceId, ownerId } }) =>
    workspaceId === "" ? ownerId === id : stored.memberships.roleIn(workspaceId, id) === "OWNER",
  )
  if (used + size > limit)
    throw new Refusal(
      "tooLarge",
      `This would exceed the limit of ${limit / gigabyte} GB: ${whose} together take ${(used / gigabyte).toFixed(1)} GB. Delete files that you no longer need, or ask your administrator.`,
    )
}

const storing = new NamedTurns()

/** Stores a file if there is room: one of a holder's after the other, as files that come together would all find the same room. */
export async function storeWithinLimit<Result>(
  stored: Stored,
  limit: number | undefined,
  project: Owned,
  incoming: Pick<IncomingFile, "path"> | number,
  store: () => Promise<Result>,
): Promise<Result> {
  if (limit === undefined) return store()
  return storing.run(holderOf(stored, project).id, async () => {
    await refuseWithoutRoom(stored, limit, project, incoming)
    return store()
  })
}
