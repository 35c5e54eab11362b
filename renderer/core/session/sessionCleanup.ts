import { firePageEvent } from "../../../protocol/pageEvents.ts"
import { type DeploymentType, isDeploymentType } from "../apiAddress.ts"
import { localStore, sessionStore } from "../browserStorage.ts"
import {
  anonymousUserId,
  isDesktopApp,
  isVSCodeWebview,
  resolveUserId,
  zoteroSettingKeys,
} from "../hostEnvironment.ts"

/** Where the user was last, for opening it again. */
export const lastOpenedKeys = [
  "kelvarin_lastProjectId",
  "kelvarin_lastWorkspaceProjectId",
  "kelvarin_lastWorkspaceProjectName",
  "kelvarin_lastWorkspaceFileId",
  "kelvarin_lastWorkspaceFileName",
  "kelvarin_lastEditorActiveAt",
  "kelvarin_desktopActiveFile",
] as const

const sessionKeys = [
  "authToken",
  "lastWorkspaceId",
  "skipWorkspaceMode",
  "kelvarin_suppress_workspace_auto_open",
  ...lastOpenedKeys,
  "kelvarin_route_history",
  ...Object.values(zoteroSettingKeys),
  "kelvarin_llm_api_key",
]
const sessionKeyPrefixes = ["kelvarin_lastWorkspace", "kelvarin_sync_mode_", "kelvarin.askAi.chat.", "draft_"]
const userScope = "kelvarin.u."

export function readStoredDeploymentType(): DeploymentType | undefined {
  const stored = localStore.get("deploymentType")
  return isDeploymentType(stored) ? stored : undefined
}

export function isSkipWorkspaceMode(): boolean {
  return localStore.get("skipWorkspaceMode") === "true"
}

/** Whether the user works without a workspace or is about to choose another. */
export function hasLeftWorkspace(): boolean {
  return isSkipWorkspaceMode() || localStore.get("kelvarin_suppress_workspace_auto_open") === "true"
}

/** The storage key for something that belongs to one user of this browser. */
export function userScopedKey(key: string, userId = currentUserId()): string {
  return `${userScope}${encodeURIComponent(userId)}.${key}`
}

/** Forgets where the user was. The desktop then offers the local file again instead of bringing it to the front. */
export function clearLastOpenedState(): void {
  localStore.remove(...lastOpenedKeys, "kelvarin_route_history")
  sessionStore.remove("kelvarin_route_history", "project_name_id_map", "file_name_id_map")
  void window.desktopBridge?.clearActiveFilePath?.()
}

/**
 * Removes everything that this browser and a code editor keep of the signed-in user; the choice of the server stays.
 * The desktop's one local user never signs out and keeps it all.
 */
export function clearSessionCache(): void {
  if (isDesktopApp()) return
  localStore.remove(...sessionKeys)
  sessionStore.remove(
    "kelvarin_route_history",
    "kelvarin.assistant.sessionKey",
    "kelvarin.assistant.sessionKeyProvider",
  )
  localStore.removeAll(userScope, ...sessionKeyPrefixes)
  if (isVSCodeWebview()) window.vscode?.postMessage({ type: "clearZoteroConfig" })
  firePageEvent("kelvarin:signed-out")
}

function currentUserId(): string {
  try {
    return resolveUserId()
  } catch {
    return anonymousUserId
  }
}
