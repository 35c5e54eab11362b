import type { User } from "../projects/User.ts"
import type { Services } from "../Services.ts"
import { refuseUnread } from "./drafts.ts"

/** The copy of an ontology that somebody means: the one that everybody sees, or their own draft. */
export interface CopyAsked {
  readonly ontologyId: string
  readonly isDraft: boolean
}

export interface FoundCopy {
  /** Its name among the open ontologies. */
  readonly name: string
  /** The asker works in a private draft. Before the first edit that is the shared ontology, as it stands. */
  readonly inDraft: boolean
}

/**
 * Decides for every request which copy of an ontology it is about, and whether the asker may do there what they ask. An edit begins a
 * draft. One local user has one working copy, whatever a request speaks of.
 */
export async function findCopy(
  services: Services,
  { ontologyId, isDraft }: CopyAsked,
  user: User,
  purpose: "read" | "propose" | "edit",
): Promise<FoundCopy> {
  const { projects, access, drafts, desktopMode } = services
  const inDraft = isDraft && !desktopMode
  const right = purpose === "read" ? "read" : inDraft ? "draft" : "edit"
  access.require(projects.projectOf(ontologyId), user, right)
  if (!inDraft) return { name: ontologyId, inDraft }
  const isEdited = purpose === "edit"
  if (isEdited) refuseUnread(services, ontologyId)
  return { name: (await drafts.nameOf(ontologyId, user.id, isEdited)) ?? ontologyId, inDraft }
}
