import { resolveUserIdentity } from "../../core/hostEnvironment.ts"
import type { EditorScreenModel } from "./types.ts"

export function currentUserId({ user }: EditorScreenModel): string {
  return resolveUserIdentity(user?.userId, user?.username).userId
}

/** The query parameters that say who reads; `isForced` reads past every cache. */
export function readParameters(model: EditorScreenModel, isForced = false) {
  return { userId: currentUserId(model), ...(isForced && { _t: Date.now() }) }
}
