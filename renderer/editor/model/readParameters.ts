import { resolveUserIdentity } from "../../core/hostEnvironment.ts"
import { draftParams } from "../../editing/draftRequests.ts"
import type { EditorScreenModel } from "./types.ts"

/** The query parameters that say who reads which version; `isForced` reads past every cache. */
export function readParameters({ user }: EditorScreenModel, isForced = false) {
  const { userId } = resolveUserIdentity(user?.userId, user?.username)
  return { userId, ...draftParams(), ...(isForced && { _t: Date.now() }) }
}
