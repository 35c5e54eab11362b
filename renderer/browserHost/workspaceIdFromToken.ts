import { decodeAuthToken } from "../core/authToken.ts"
import { localStore } from "../core/browserStorage.ts"

/** The workspace that the stored sign-in is for. */
export function workspaceIdFromToken(): string | undefined {
  return decodeAuthToken(localStore.get("authToken") ?? "").workspaceId?.trim() || undefined
}
