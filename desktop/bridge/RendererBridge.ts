import { contextBridge, type IpcRendererEvent, ipcRenderer, webUtils } from "electron"
import type { HostChannel, HostToPageMessage } from "../../protocol/hostMessages.ts"
import { firePageEvent } from "../../protocol/pageEvents.ts"
import type { DesktopConfig } from "../../protocol/records.ts"
import { createDesktopBridge, type Subscribe } from "./createDesktopBridge.ts"
import { DesktopHost } from "./DesktopHost.ts"
import type { ChannelRequest, HostSurroundings } from "./HostSurroundings.ts"
import { ImportPollers } from "./ImportPollers.ts"
import { triggerBlobDownload } from "./triggerBlobDownload.ts"

/**
 * Runs before the page in a world of its own: offers it the desktop process's operations and answers its host
 * messages.
 */
const firstProxyAddress = "http://127.0.0.1:18085"

const request: ChannelRequest = async (channel, ...args) => {
  try {
    return await ipcRenderer.invoke(channel, ...args)
  } catch (error) {
    throw new Error(withoutChannel(error))
  }
}

const subscribe: Subscribe = (event, callback) => {
  const listener = (_event: IpcRendererEvent, data: Parameters<typeof callback>[0]) => callback(data)
  ipcRenderer.on(event, listener)
  return () => void ipcRenderer.removeListener(event, listener)
}

const config = readConfig()
const surroundings: HostSurroundings = {
  DESKTOP_API: config?.apiBaseUrl || firstProxyAddress,
  request,
  toggleDevTools: () => ipcRenderer.send("devtools:toggle"),
  localStorage,
  postToPage: message => window.dispatchEvent(pageMessageEvent(message)),
  announceImport: progress => firePageEvent("importStatusUpdate", progress),
  saveFile: triggerBlobDownload,
}

// Requests of the page's very first scripts must find the backend too.
contextBridge.exposeInMainWorld("__DESKTOP_API_URL__", surroundings.DESKTOP_API)
rememberDeployment()

const imports = new ImportPollers(surroundings)
imports.startGlobalImportWatcher(() => document.hidden)

const host = new DesktopHost(surroundings, imports)
const vscode: HostChannel = { postMessage: message => host.handleDesktopHostMessage(message) }
contextBridge.exposeInMainWorld("vscode", vscode)

contextBridge.exposeInMainWorld(
  "desktopBridge",
  createDesktopBridge({
    request,
    subscribe,
    hasTripleStore: config?.hasTripleStore ?? true,
    getPathForFile: file => webUtils.getPathForFile(file),
    pollImportStatus: projectId => void imports.startImportPoller(projectId),
  }),
)

function readConfig(): DesktopConfig | undefined {
  try {
    return ipcRenderer.sendSync("config:get-sync")
  } catch (error) {
    console.error("[RendererBridge] No configuration:", error)
    return undefined
  }
}

function rememberDeployment(): void {
  try {
    if (!localStorage.getItem("deploymentType")) localStorage.setItem("deploymentType", "self-hosted")
  } catch {
    // The page then takes its own default.
  }
}

/** The page believes a message that comes from its own window and origin. */
function pageMessageEvent(data: HostToPageMessage): MessageEvent {
  return new MessageEvent("message", { data, source: window, origin: window.location.origin })
}

/** Electron puts the channel's name before the reason, which a user is to read. */
function withoutChannel(error: unknown): string {
  const text = error instanceof Error ? error.message : String(error)
  return text.replace(/^Error invoking remote method '[^']*': (\w*Error: )?/, "")
}
