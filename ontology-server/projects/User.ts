/** The person behind a request. Never taken from what a request says about itself, but for its token. */
export interface User {
  readonly id: string
  readonly name: string
  readonly email: string
  readonly isAdministrator: boolean
  /** Where the session says that its user works. It gives no rights: those are read from the memberships. */
  readonly workspaceId?: string | undefined
  /** Which signing in this is, and when that was, in seconds since 1970. */
  readonly session?: { readonly id: string; readonly since: number }
}

/** Everybody who uses the desktop application is this one person. */
export const desktopUser: User = {
  id: "desktop-user-local",
  name: "Desktop User",
  email: "",
  isAdministrator: false,
}

export const desktopWorkspaceId = "desktop-workspace-local"
