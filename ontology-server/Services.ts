import type { StoredFile } from "./store/StoredFile.ts"

/** What the routes work with; made once when the server starts. */
export interface Services {
  readonly desktopMode: boolean
  readonly dataFolder: string
  readonly files: StoredFiles
}

/** How open ontologies reach their files. */
export interface StoredFiles {
  /** Undefined for an id that nobody has; ids come unchecked from requests. */
  find(ontologyId: string): StoredFile | undefined
  /** The ontology was edited or saved: moves the `updatedAt` of its project. */
  touch(ontologyId: string): void
}
