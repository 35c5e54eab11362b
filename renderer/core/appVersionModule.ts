import { apiClient } from "./apiClient.ts"
import { isDesktopApp } from "./hostEnvironment.ts"

/** The version of the page; the newest release note carries it as its `webVersion`. */
export const webAppVersion = "1.2.9"

export function getWebAppVersion(): string {
  return webAppVersion
}

/** The desktop application's version, elsewhere the page's own. Never fails. */
export async function getAppVersion(): Promise<string> {
  if (!isDesktopApp()) return webAppVersion
  try {
    return (await window.desktopBridge?.getAppVersion?.()) || webAppVersion
  } catch {
    return webAppVersion
  }
}

/** The version of the newest desktop installer, when the server knows one. Never fails. */
export async function fetchLatestDesktopInstallerVersion(): Promise<string | undefined> {
  try {
    const { latest } = await apiClient.request("GET /api/downloads/info")
    return latest["windows-x64"]?.version || undefined
  } catch {
    return undefined
  }
}
