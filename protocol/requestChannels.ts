import type {
  ChangedFile,
  DesktopConfig,
  FocusFilePayload,
  OntologyFilePayload,
  RunningService,
  ServiceLogLine,
  ServiceStatus,
  ShareLinkPayload,
  SyncFolder,
  UpdateInstallResult,
  UpdateStatus,
} from "./records.ts"

/** What the page may ask of the desktop process: each channel's argument and answer. */
export interface RequestChannels {
  "file:open": () => OntologyFilePayload | FocusFilePayload | null
  "file:saveAs": (file: { content: string; defaultName?: string }) => string | null
  "file:getActivePath": () => string
  "file:setActivePath": (path: string) => void
  "file:clearActivePath": () => void
  /** What another program has made of a file that a project has; null when it is as it was. */
  "file:readChanged": (path: string) => ChangedFile | null
  /** Whether the file has another content than the one with this sign; null when it is not there any more. */
  "file:isUnlike": (file: { path: string; sign: string }) => boolean | null
  /** A project has what the file says, or the user does without that. `sign` is that of an earlier content. */
  "file:noteKnown": (file: { path: string; sign?: string }) => void
  /** Writes a project's version into the file that it came from; false when the user would rather not. */
  "file:writeBack": (file: { path: string; content: string }) => boolean

  /** Somebody has typed into a source text, and no server knows of it: the desktop asks before it goes. */
  "source:setUnsaved": (isUnsaved: boolean) => void

  "auth:get": () => string | null
  "auth:save": (token: string) => void
  "auth:clear": () => void
  "assistantKey:get": () => SealedValue
  "assistantKey:set": (key: string) => { secure: boolean }
  "zoteroKey:get": () => SealedValue
  "zoteroKey:set": (key: string) => { secure: boolean }
  "profile:get": () => LocalProfile | null
  "profile:save": (profile: LocalProfile) => void

  "config:get": () => DesktopConfig
  "notification:show": (notice: { title: string; message: string; type?: string }) => void
  "services:status": () => ServiceStatus
  "services:ensureFuseki": () => RunningService
  "services:ensureSwrl": () => RunningService
  "logs:open": () => void
  "splash:quit": () => void

  "update:getStatus": () => UpdateStatus
  "update:check": () => UpdateStatus
  "update:download": () => UpdateStatus
  "update:install": () => UpdateInstallResult

  "sync:status": () => { running: boolean }
  "sync:deviceId": () => string | null
  "sync:folders": () => readonly SyncFolder[]
  "sync:shareFolder": (folder: { folderPath: string; label?: string }) => string
  "sync:addPeer": (peer: SyncPeer) => void
  "sync:removePeer": (peer: { deviceId: string; folderId: string }) => void
  "sync:generateLink": (folders: { folderIds: readonly string[] }) => string
  "sync:parseLink": (link: { link: string }) => ShareLinkPayload
  "sync:completion": (of: { folderId: string; deviceId: string }) => number | null
  "sync:setPaused": (folder: { folderId: string; paused: boolean }) => void
  "sync:shareWorkspace": (workspace: { label?: string }) => SharedWorkspace | null
}

/** Requests for which the sender waits. */
export interface SynchronousChannels {
  "config:get-sync": () => DesktopConfig
}

/** Messages without an answer. */
export interface OneWayChannels {
  "devtools:toggle": () => void
}

/** Events from the desktop process to one of its windows. */
export interface DesktopEvents {
  "menu:open-file": OntologyFilePayload
  "desktop:focus-file": FocusFilePayload
  "menu:undo-redo": "undo" | "redo"
  "update:status": UpdateStatus
  "service-log": ServiceLogLine
}

export type RequestChannel = keyof RequestChannels
export type ChannelAnswer<Channel extends RequestChannel> = ReturnType<RequestChannels[Channel]>

/** A value kept by the system's key store; `secure` tells whether one is usable. */
interface SealedValue {
  readonly value: string
  readonly secure: boolean
}

/** The local user's profile, stored whole as the page gives it. */
export type LocalProfile = Readonly<Record<string, unknown>>

export interface SyncPeer {
  readonly deviceId: string
  readonly folderId: string
  readonly peerName?: string
}

interface SharedWorkspace {
  readonly folderPath: string
  readonly folderId: string
  readonly link: string
}
