/** What somebody may be in a project; `ontology-server/projects/Access.ts` says what each may do. */
export const projectRoles = ["OWNER", "ADMIN", "EDITOR", "DRAFT_EDITOR", "VIEWER"] as const
export type ProjectRole = (typeof projectRoles)[number]

/** The same in a workspace. */
export const workspaceRoles = ["OWNER", "ADMIN", "MEMBER", "VIEWER"] as const
export type WorkspaceRole = (typeof workspaceRoles)[number]
