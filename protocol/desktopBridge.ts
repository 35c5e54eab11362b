import type { FocusFilePayload, OntologyFilePayload, UpdateStatus } from "./records.ts"
import type { ChannelAnswer, LocalProfile, RequestChannel, SyncPeer } from "./requestChannels.ts"

type Answer<Channel extends RequestChannel> = Promise<ChannelAnswer<Channel>>

/** What the desktop application offers the page as `window.desktopBridge`. */
export interface DesktopBridge {
  openFile(): Answer<"file:open">
  saveAs(content: string, name?: string): Answer<"file:saveAs">
  getActiveFilePath(): Answer<"file:getActivePath">
  setActiveFilePath(path: string): Promise<void>
  clearActiveFilePath(): Promise<void>
  readChangedFile(path: string): Answer<"file:readChanged">
  noteKnownFile(path: string, sign?: string): Promise<void>
  isFileUnlike(path: string, sign: string): Answer<"file:isUnlike">
  writeBack(path: string, content: string): Answer<"file:writeBack">
  /** The path of a file that the user picked in the page; empty when it has none. */
  getPathForFile(file: File): string
  /** Whether closing the window should be asked about, because of an edited source text. Call it with each edit. */
  setUnsavedSource(isUnsaved: boolean): Promise<void>

  getAssistantKey(): Answer<"assistantKey:get">
  setAssistantKey(key: string): Answer<"assistantKey:set">
  getZoteroKey(): Answer<"zoteroKey:get">
  setZoteroKey(key: string): Answer<"zoteroKey:set">
  getProfile(): Answer<"profile:get">
  saveProfile(profile: LocalProfile): Promise<void>

  /** False when nothing has to be prepared for SPARQL and graph views. */
  readonly hasTripleStore: boolean
  getConfig(): Answer<"config:get">
  getAppVersion(): Promise<string>
  getServiceStatus(): Answer<"services:status">
  ensureFuseki(): Answer<"services:ensureFuseki">
  ensureSwrl(): Answer<"services:ensureSwrl">
  openLogs(): Promise<void>

  updateGetStatus(): Answer<"update:getStatus">
  updateCheck(): Answer<"update:check">
  updateDownload(): Answer<"update:download">
  updateInstall(): Answer<"update:install">

  /** The subscriptions that return a function end with its call; the other two last for the page's life. */
  onUpdateStatus(callback: (status: UpdateStatus) => void): () => void
  onMenuUndoRedo(callback: (action: "undo" | "redo") => void): () => void
  onMenuOpenFile(callback: (file: OntologyFilePayload) => void): void
  onFocusExistingFile(callback: (file: FocusFilePayload) => void): void

  syncStatus(): Answer<"sync:status">
  syncDeviceId(): Answer<"sync:deviceId">
  syncFolders(): Answer<"sync:folders">
  syncShareWorkspace(label?: string): Answer<"sync:shareWorkspace">
  syncGenerateLink(folderIds: readonly string[]): Answer<"sync:generateLink">
  syncParseLink(link: string): Answer<"sync:parseLink">
  syncAddPeer(peer: SyncPeer): Promise<void>
  syncCompletion(of: { folderId: string; deviceId: string }): Answer<"sync:completion">

  pollImportStatus(projectId: string): void
}
