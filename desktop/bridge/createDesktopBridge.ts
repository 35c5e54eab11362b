/*
 * Builds the object through which the page reaches the desktop process. Most operations pass their
 * arguments to one request channel and return its promise; event operations register a callback
 * through `subscribe` instead. Two file events are subscribed to while the object is being built
 * and held back until the page listens. The request, subscription and file path functions are
 * handed in, so nothing here touches Electron itself and a test can supply its own.
 */
import type { DesktopBridge } from "../../protocol/desktopBridge.ts"
import type { DesktopEvents } from "../../protocol/requestChannels.ts"
import type { ChannelRequest } from "./HostSurroundings.ts"

/** Calls back with each event's data until the returned function is called. */
export type Subscribe = <Event extends keyof DesktopEvents>(
  event: Event,
  callback: (data: DesktopEvents[Event]) => void,
) => () => void

interface BridgeParts {
  readonly request: ChannelRequest
  readonly subscribe: Subscribe
  readonly hasTripleStore: boolean
  readonly getPathForFile: (file: File) => string
  readonly pollImportStatus: (projectId: string) => void
}

/** The operations that the page finds as `window.desktopBridge`. */
export function createDesktopBridge({
  request,
  subscribe,
  hasTripleStore,
  getPathForFile,
  pollImportStatus,
}: BridgeParts): DesktopBridge {
  // Must run now and not at the page's first call, or a file that arrives in between would find no
  // listener.
  const onMenuOpenFile = keepForFirstSubscriber(subscribe, "menu:open-file")
  const onFocusExistingFile = keepForFirstSubscriber(subscribe, "desktop:focus-file")

  return {
    openFile: () => request("file:open"),
    // An undefined name is left out of the argument altogether, so the receiver sees no
    // `defaultName` key; `sign` and `label` below are treated alike.
    saveAs: (content, name) =>
      request("file:saveAs", { content, ...(name !== undefined && { defaultName: name }) }),
    getActiveFilePath: () => request("file:getActivePath"),
    setActiveFilePath: path => request("file:setActivePath", path),
    clearActiveFilePath: () => request("file:clearActivePath"),
    readChangedFile: path => request("file:readChanged", path),
    noteKnownFile: (path, sign) => request("file:noteKnown", { path, ...(sign !== undefined && { sign }) }),
    isFileUnlike: (path, sign) => request("file:isUnlike", { path, sign }),
    writeBack: (path, content) => request("file:writeBack", { path, content }),
    getPathForFile,
    setUnsavedSource: isUnsaved => request("source:setUnsaved", isUnsaved),

    getAssistantKey: () => request("assistantKey:get"),
    setAssistantKey: key => request("assistantKey:set", key),
    getZoteroKey: () => request("zoteroKey:get"),
    setZoteroKey: key => request("zoteroKey:set", key),
    getProfile: () => request("profile:get"),
    saveProfile: profile => request("profile:save", profile),

    hasTripleStore,
    getConfig: () => request("config:get"),
    // Reads the whole configuration for one field; a missing or empty version becomes "0.0.0",
    // while a failed request still rejects.
    getAppVersion: async () => (await request("config:get")).appVersion || "0.0.0",
    getServiceStatus: () => request("services:status"),
    ensureFuseki: () => request("services:ensureFuseki"),
    ensureSwrl: () => request("services:ensureSwrl"),
    openLogs: () => request("logs:open"),

    updateGetStatus: () => request("update:getStatus"),
    updateCheck: () => request("update:check"),
    updateDownload: () => request("update:download"),
    updateInstall: () => request("update:install"),

    // Returns the function that ends the subscription, unlike the two file events below, whose
    // callbacks stay registered.
    onUpdateStatus: callback => subscribe("update:status", callback),
    onMenuUndoRedo: callback => subscribe("menu:undo-redo", callback),
    onMenuOpenFile,
    onFocusExistingFile,

    syncStatus: () => request("sync:status"),
    syncDeviceId: () => request("sync:deviceId"),
    syncFolders: () => request("sync:folders"),
    syncShareWorkspace: label => request("sync:shareWorkspace", label === undefined ? {} : { label }),
    syncGenerateLink: folderIds => request("sync:generateLink", { folderIds }),
    syncParseLink: link => request("sync:parseLink", { link }),
    syncAddPeer: peer => request("sync:addPeer", peer),
    syncCompletion: of => request("sync:completion", of),

    pollImportStatus,
  }
}

/** A file can arrive before the page listens: its last event then waits for the first subscriber. */
function keepForFirstSubscriber<Event extends "menu:open-file" | "desktop:focus-file">(
  subscribe: Subscribe,
  event: Event,
): (callback: (data: DesktopEvents[Event]) => void) => void {
  // Grows only: a callback that is added stays for as long as the bridge lives.
  const callbacks: ((data: DesktopEvents[Event]) => void)[] = []
  let kept: DesktopEvents[Event] | undefined
  // One subscription serves all callbacks, however many are added.
  subscribe(event, data => {
    // Holds a single event, so of two early files the later one survives. Once there is a
    // callback, nothing is kept any more.
    if (callbacks.length === 0) kept = data
    for (const callback of callbacks) callback(data)
  })
  return callback => {
    callbacks.push(callback)
    // Runs the callback at once, within the page's subscribing call.
    if (kept) callback(kept)
    // Cleared so that a second subscriber does not open the same file again.
    kept = undefined
  }
}
