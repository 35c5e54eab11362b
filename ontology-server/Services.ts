import type { Access } from "./store/Access.ts"
import type { Memberships } from "./store/Project.ts"
import type { ProjectStore, Release } from "./store/ProjectStore.ts"

/** What the routes work with; made once when the server starts. */
export interface Services {
  readonly desktopMode: boolean
  readonly dataFolder: string
  readonly projects: ProjectStore
  readonly memberships: Memberships
  readonly access: Access
  /** Ends everything that works on an ontology whose file is about to be deleted. */
  readonly release: Release
}
