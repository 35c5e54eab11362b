import { resolveUserId } from "./hostEnvironment.ts"

/** One of the copies of an ontology: the one that everybody sees, or the user's private draft of it. */
export interface OntologyCopy {
  readonly projectId: string
  readonly isDraft: boolean
}

/** Stands for the copy until it is known in which one the user works. Nothing can be asked of it, nor changed in it. */
export const unknownCopy: OntologyCopy = { projectId: "", isDraft: false }

/** What everybody sees, whoever asks. */
export function sharedCopy(projectId: string): OntologyCopy {
  return { projectId, isDraft: false }
}

/** The copy that a record is about, such as a message to the page's host. */
export function copyIn({
  projectId,
  draft = false,
}: {
  readonly projectId: string
  readonly draft?: boolean
}): OntologyCopy {
  return { projectId, isDraft: draft }
}

/** What names a copy in a request's query, beside the ontology's id. */
export function copyParams({ isDraft }: OntologyCopy): { readonly draft?: "true"; readonly userId?: string } {
  return isDraft ? { draft: "true", userId: resolveUserId() } : {}
}
