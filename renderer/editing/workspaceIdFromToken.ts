import { localStore } from "../core/browserStorage.ts"
import { readTokenClaims } from "../core/hostEnvironment.ts"

/** The workspace that the stored sign-in is for. */
export function workspaceIdFromToken(): string | undefined {
  const workspaceId = readTokenClaims(localStore.get("authToken") ?? "")?.workspaceId
  return (typeof workspaceId === "string" && workspaceId.trim()) || undefined
}
