import type { AppliedChange } from "./changes.ts"
import type { ReasoningJobState } from "./routes/reasoning.ts"

/** Records that cross a boundary between the desktop process, the page, its hosts and the server. */

/** The content of a local ontology file on its way to the page. */
export interface OntologyFilePayload {
  readonly fileName: string
  /** The text, or the bytes in base64 when `isBase64` is set. */
  readonly fileContent: string
  readonly fileSize: number
  readonly filePath: string
  /** Tells the file's content from any other. */
  readonly sign?: string
  /** Set for bytes that are not valid UTF-8, so that no letter is lost on the way. */
  readonly isBase64?: true
}

/** A file that the user has in a project, and that another program has changed since. */
export interface ChangedFile extends OntologyFilePayload {
  /** What it held when the project had the same; missing when nobody knows any more. */
  readonly before?: string
}

/** Asks the page to bring a file to the front that it has open already. */
export interface FocusFilePayload {
  readonly focusOnly: true
  readonly filePath: string
  readonly fileName: string
}

export interface DesktopConfig {
  readonly apiBaseUrl: string
  readonly fusekiUrl: string
  readonly isDesktop: true
  readonly isDev: boolean
  readonly appVersion: string
  readonly hasTripleStore: boolean
}

/** Which of the backend processes run. */
export interface ServiceStatus {
  readonly postgres: boolean
  readonly fuseki: boolean
  readonly desktop: boolean
  readonly swrl: boolean
}

export type ServiceName = "PostgreSQL" | "Fuseki" | "Desktop" | "SWRL"

/** What the supervisor tells the desktop process about its services. */
export type ServiceEvent =
  | {
      readonly kind: "died"
      readonly service: ServiceName
      readonly message: string
      readonly outOfMemory: boolean
    }
  | {
      readonly kind: "restarted" | "restart-failed"
      readonly service: "PostgreSQL" | "Desktop"
      readonly message: string
    }
  | { readonly kind: "low-disk"; readonly service: "Disk"; readonly message: string }

export type ServiceLogLevel = "info" | "ok" | "warn" | "error"

/** One line of start-up progress, shown by the splash. */
export interface ServiceLogLine {
  readonly level: ServiceLogLevel
  readonly msg: string
}

/** A service that the page asked to start. */
export interface RunningService {
  readonly running: boolean
  readonly port: number
}

export interface UpdateStatus {
  readonly status:
    | "idle"
    | "checking"
    | "available"
    | "up-to-date"
    | "downloading"
    | "downloaded"
    | "error"
    | "unavailable"
    | "dev-skipped"
    | "store-managed"
  readonly currentVersion: string
  readonly availableVersion: string | null
  readonly percent: number
  readonly error: string | null
  readonly updateUrl?: string
  readonly manualDownloadUrl?: string
  readonly cachedInstaller?: string
}

export interface UpdateInstallResult {
  readonly ok: boolean
  /** The user goes on working instead. */
  readonly cancelled?: boolean
  readonly error?: string
  readonly manualDownloadUrl?: string
}

/** A folder that is kept in step with other computers. */
export interface SyncFolder {
  readonly id: string
  readonly label: string
  readonly path: string
  readonly paused: boolean
}

/** What a link carries that shares folders with another computer. */
export interface ShareLinkPayload {
  readonly deviceId: string
  readonly folderIds: readonly string[]
  readonly v: 1
}

/** Progress of one ontology import. */
export interface ImportStatusRecord {
  readonly type: "IMPORT_STARTED" | "IMPORT_PROGRESS" | "IMPORT_COMPLETED" | "IMPORT_FAILED"
  readonly status: "PROCESSING" | "COMPLETED" | "FAILED" | "METADATA_READY" | "METADATA_ERROR"
  readonly projectId: string
  readonly progress?: number
  readonly metadata?: { readonly message?: string; readonly stage?: string; readonly error?: string }
  readonly statusMessage?: string
  readonly filename?: string
  readonly message?: string
}

/** A project's place in the import queue. */
export interface ImportQueueStatus {
  readonly projectId: string
  readonly status: "QUEUED" | "PROCESSING" | "COMPLETED" | "FAILED"
  readonly queuePosition?: number
  readonly totalInQueue?: number
  readonly estimatedWaitTimeMs?: number
  readonly message?: string
}

/** How busy the server's import queue is, for all users together. */
export interface ImportQueueFigures {
  readonly activeImports: number
  readonly queuedImports: number
  readonly averageProcessingTimeMs: number
}

export interface ZoteroConfig {
  readonly apiKey: string
  readonly userId: string
  readonly libraryType: "user" | "group"
  readonly groupId?: string
}

export interface ZoteroCreator {
  /** In place of the other two for an organisation. */
  readonly name?: string
  readonly firstName?: string
  readonly lastName?: string
  readonly creatorType?: string
}

/** A library item as the Zotero Web API delivers it. */
export interface ZoteroItem {
  readonly key: string
  readonly title?: string
  readonly data: {
    readonly key?: string
    readonly itemType?: string
    readonly title?: string
    readonly creators?: readonly ZoteroCreator[]
    readonly date?: string
    readonly DOI?: string
    readonly doi?: string
    readonly url?: string
    readonly tags?: readonly { readonly tag: string }[]
    readonly [field: string]: unknown
  }
}

/** A live presence record of a project. */
export interface PresenceMessage {
  readonly type?: string
  readonly userId: string
  readonly username?: string
  readonly color?: string
  readonly projectId?: string
  readonly timestamp?: number
  readonly cursorPosition?: unknown
  readonly selectedNodes?: readonly string[]
  readonly metadata?: Readonly<Record<string, unknown>>
}

/** A live edit-lock record of a project. */
export interface LockMessage {
  readonly type?: string
  readonly projectId?: string
  readonly nodeId: string
  readonly userId: string
  readonly username?: string
  readonly expiresAt?: number
  readonly timestamp?: number
  /** Why a lock was refused. */
  readonly error?: string
}

/** The state of a queued DL query, as the server tells it live. */
export interface DlQueryJobUpdate extends Partial<Omit<ReasoningJobState, "jobId" | "status">> {
  readonly jobId: string
  readonly status: string
  readonly message?: string
  readonly result?: unknown
}

/** A change by any user of a project, as it is broadcast live. */
export interface RemoteEditMessage {
  readonly type: string
  readonly userId: string
  readonly username?: string
  /** Who has published the user's changes by approving a pull request. */
  readonly reviewerId?: string
  readonly timestamp?: number
  readonly projectId?: string
  /** The IRI of the changed entity; some senders put it into `iri`, `id` or the metadata. */
  readonly nodeId?: string
  readonly iri?: string
  readonly id?: string
  /** Below which class a new one stands. */
  readonly parent?: string
  /** How many changes were saved. */
  readonly appliedChanges?: number
  /** What differs since; anything may when it is missing. */
  readonly change?: AppliedChange
  /** It was made in the user's private draft. */
  readonly draft?: true
  readonly value?: unknown
  readonly metadata?: Readonly<Record<string, unknown>>
}

/** Somebody has raised a pull request or decided about one. */
export interface PullRequestNews {
  readonly projectId: string
  /** Only its author is told. */
  readonly decision?: {
    readonly title: string
    readonly status: "APPROVED" | "REJECTED" | "REVERTED"
    readonly reviewer: string
    /** What the reviewer has written about it. */
    readonly note?: string
  }
}

export interface ShareNotification {
  readonly id?: string
  readonly shareId?: string
  readonly projectId?: string
  readonly sharedWithEmail?: string
  readonly sharedByUsername?: string
  readonly fileName?: string
  readonly permission?: string
  readonly timestamp?: number | string
}
