import type { WorkspaceRole } from "../protocol/roles.ts"
import { openAccountFiles } from "./accounts/openAccountFiles.ts"
import { signToken } from "./accounts/token.ts"

export const tokenSecret = "secret"

/**
 * Accounts for a server that has not started yet. Those with a role belong to the workspace "lab", the others to none. Their names
 * are their ids, and with "@x.org" their addresses.
 */
export async function writePeople(
  dataFolder: string,
  people: Readonly<Record<string, WorkspaceRole | null>>,
): Promise<void> {
  const store = openAccountFiles(dataFolder)
  for (const kind of ["accounts", "workspaces"] as const) await store.readAll(kind)
  const createdAt = "2027-01-01T00:00:00.000Z"
  for (const id of Object.keys(people))
    await store.write("accounts", {
      id,
      name: id,
      email: `${id}@x.org`,
      passwordHash: "",
      isAdministrator: id === "admin",
      isConfirmed: true,
      sessionsSince: 0,
      links: [],
      createdAt,
    })
  const members = Object.entries(people).flatMap(([userId, role]) =>
    role ? [{ userId, role, joinedAt: createdAt }] : [],
  )
  if (members.length > 0)
    await store.write("workspaces", { id: "lab", name: "Lab", description: "", members, createdAt })
}

/** As the server would give it to somebody who signs in now. */
export function tokenFor(
  userId: string,
  secret = tokenSecret,
  age = 0,
  workspaceId?: string,
  workspaceRole?: WorkspaceRole | null,
): string {
  const iat = Date.now() / 1000 - age
  const workspace = workspaceId && {
    workspaceId,
    workspaceName: "Lab",
    ...(workspaceRole && { workspaceRole }),
  }
  const user = { userId, sub: userId, email: `${userId}@x.org`, roles: [], isAdmin: false, ...workspace }
  return signToken({ ...user, iat, exp: iat + 3600 }, secret)
}
