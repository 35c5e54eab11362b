import { resolveUserIdentity } from "../../core/hostEnvironment.ts"
import { draftParams } from "../../editing/drafts/draftRequests.ts"
import type { EditorScreenModel } from "./types.ts"

export function currentUserId({ user }: EditorScreenModel): string {
  return resolveUserIdentity(user?.userId, user?.username).userId
}

/** The user as edits name them. */
export function editorOf({ user }: EditorScreenModel): [userId?: string | null, username?: string | null] {
  return [user?.email, user?.username]
}

/** The query parameters that say who reads which version; `isForced` reads past every cache. */
export function readParameters(model: EditorScreenModel, isForced = false) {
  return { userId: currentUserId(model), ...draftParams(), ...(isForced && { _t: Date.now() }) }
}
