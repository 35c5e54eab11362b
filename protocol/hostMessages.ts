/*
 * Gives the types of the messages that pass between the page and its host, as one table for each
 * direction, from a message's type to its other fields. PageToHostMessage and HostToPageMessage
 * turn the tables into unions, so that a look at `type` tells the compiler which fields are there,
 * and a new message needs only a new entry. The tables are gone at run time: nothing here checks
 * what arrives. Where a reply belongs to one request, a requestId that stands in both ties them
 * together.
 */
import type {
  ImportQueueStatus,
  ImportStatusRecord,
  LockMessage,
  PresenceMessage,
  RemoteEditMessage,
  ShareNotification,
  ZoteroConfig,
  ZoteroItem,
} from "./records.ts"

/**
 * The messages between the page and its host: the desktop's bridge script, the page's own host in a plain
 * browser, or the code editor's extension. A host logs a type that it does not serve and sends no reply.
 */
export interface PageToHostMessages {
  webviewReady: Empty
  requestAuthToken: Empty
  saveAuthToken: { token: string }
  logout: Empty
  clearLastProjectState: Empty
  /**
   * The notice lies one level down because it has a `type` of its own, which would clash with the
   * type of the message.
   */
  showNotification: {
    notification: { type: string; title: string; message: string; actions?: readonly string[] }
  }
  error: { value: string }
  notification: { level: "info" | "warning" | "error"; message: string }
  requestCollaborationStatus: Empty
  cursorMoved: { projectId: string; nodeId: string; nodeName?: string }
  requestLock: { projectId: string; nodeId: string }
  releaseLock: { projectId: string; nodeId: string }
  focusContext: { ontology: boolean }
  broadcastCursor: RemoteCursor & { projectId: string }
  setApiBaseUrl: { url?: string; deploymentType?: string }
  /**
   * The other table has this type too, with more fields. Code that handles HostMessage can count
   * on no more than `projectId` after a look at the type.
   */
  fileLoaded: { projectId: string }
  openLocalFile: ImportChoices & { projectId?: string }
  importLocalFile: { filePath: string; currentProjectId?: string }
  createNewFile: ImportChoices & { projectId?: string }
  createNewFileWithName: { fileName: string; projectId?: string }
  uploadOntology: ImportChoices & {
    projectId: string
    fileName: string
    fileContent: string
    workspaceId?: string
    skipDuplicateCheck?: boolean
    forceUpload?: boolean
  }
  /**
   * With `isBase64` the content holds four characters for every three bytes, so its length must
   * not be taken for the size of the file.
   */
  uploadFileToProject: {
    projectId: string
    fileName: string
    fileContent: string
    fileSize: number
    isBase64?: boolean
  }
  uploadOntologyContent: MeantCopy & { content: string; format: string }
  downloadOntology: OntologyDownload
  downloadCurrentOntology: OntologyDownload
  downloadFile: { content: string; filename: string; format?: string }
  requestZoteroLibrary: { searchQuery?: string }
  requestZoteroLibraryMore: Empty
  requestZoteroConfig: Empty
  saveZoteroConfig: { config: ZoteroConfig }
  clearZoteroConfig: Empty
  insertCitation: MeantCopy & { citationKey: string; format: string; lineNumber?: number }
  insertManualCitation: MeantCopy & {
    citation?: unknown
    metadata?: unknown
    format: string
    lineNumber?: number
  }
  insertCitationToGraphDB: MeantCopy & {
    citation: string
    format: string
    metadata?: unknown
    lineNumber?: number
  }
  removeCitationFromGraphDB: MeantCopy & { citationUri: string }
  toggleDevTools: Empty
  /**
   * Answers the duplicateFilePrompt of the same `requestId`. The type does not tie `copyName` to
   * "create_copy", so the receiver has to reckon with that action coming without a name.
   */
  duplicateFilePromptResponse: {
    requestId: string
    action: "open_existing" | "replace" | "create_copy" | "cancel"
    copyName?: string
  }
  getQueueStatus: { projectId?: string }
  /**
   * The method of these five stands only in the type of the message; the fields are the same, and
   * even apiPost may come without a body.
   */
  apiGet: RelayedRequest
  apiDelete: RelayedRequest
  apiPost: RelayedRequest
  apiPut: RelayedRequest
  apiPatch: RelayedRequest
  /**
   * Takes any fields, each as unknown, so a reader has to check them before use. Only `type` stays
   * exact.
   */
  proxyRequest: Readonly<Record<string, unknown>>
  /**
   * Reading and setting share one kind of result, assistantKeyResult, so the `requestId` has to
   * tell whose answer it is.
   */
  assistantKeyGet: { requestId: string }
  assistantKeySet: { value: string; requestId: string }
  openExternalUrl: { url: string }
}

export interface HostToPageMessages {
  storedAuthToken: { token: string | null }
  loggedOut: Empty
  collaborationStatus: { connected: boolean }
  presenceUpdate: { presence: PresenceMessage }
  lockUpdate: { lock: LockMessage }
  remoteEdit: { edit: RemoteEditMessage }
  ROLLBACK: {
    projectId?: string
    changeId?: string
    entityIRI?: string
    entityLabel?: string
    username?: string
  }
  shareNotification: { notification: ShareNotification }
  ontologyUndo: Empty
  ontologyRedo: Empty
  /**
   * Both `response` and `error` may be absent as far as the type goes, so a missing response alone
   * does not prove a failure.
   */
  apiResponse: { requestId: string; response?: unknown; error?: RelayedFailure }
  assistantKeyResult: { requestId: string; value?: string; secure?: boolean }
  zoteroConfigData: { config: ZoteroConfig | null }
  zoteroLibraryData: ZoteroPage
  /**
   * Has the same fields as zoteroLibraryData, so only the type says whether the items follow those
   * already there. The requests carry no `librarySessionId`; the page learns it from these
   * messages.
   */
  zoteroLibraryDataAppend: ZoteroPage
  zoteroLibraryDataComplete: { librarySessionId: number }
  zoteroLibraryError: { error: string; librarySessionId: number }
  fileReady: StoredFile
  fileLoaded: StoredFile
  pendingFileUpload: ImportChoices & {
    fileName: string
    fileContent: string
    fileSize: number
    isBase64?: boolean
    /** Where the file lies and what it held, where the host knows it. */
    filePath?: string
    sign?: string
  }
  /** `filePath` is where the user has stored the file, where the host knows it. */
  downloadOntologyComplete: { requestId: number; filePath?: string }
  /**
   * `error` is there even when `cancelled` is true, so look at `cancelled` first to tell a user's
   * choice from a real failure.
   */
  downloadOntologyFailed: { requestId: number; error: string; cancelled: boolean }
  queueStatusUpdate: { status: ImportQueueStatus }
  queueStats: { stats: unknown }
  citationFormatted: { citation: string; metadata?: unknown; projectId: string }
  uploadProgress: { projectId?: string; percent: number; loaded?: number; total?: number; message?: string }
  showLoading: { projectId: string; fileName?: string }
  hideLoading: { projectId?: string }
  loadingComplete: Empty
  importStatusUpdate: { status: ImportStatusRecord }
  importFailed: { projectId: string; error: string; isDuplicate?: boolean; filename?: string }
  uploadOntologyContentDone: { success: boolean; projectId: string }
  importTimeout: { projectId: string }
  loadingFailed: { error: string }
  updateLoadingStatus: { message: string; attempt?: number; maxAttempts?: number }
  switchView: { view: string }
  openProjectFile: { projectId: string; fileId: string; fileName: string }
  duplicateFilePrompt: {
    requestId: string
    fileName: string
    context?: string
    projectId?: string
    ownerEmail?: string
    defaultCopyName?: string
    detail?: string
    allowOpenExisting?: boolean
    error?: string
  }
  invitationToken: { token: string }
  clearInvitationState: Empty
  cursorUpdate: RemoteCursor
}

/** What stands above a notice of each level. */
export const noticeTitles = { info: "Notice", warning: "Heads up", error: "Error" } as const

/** Told instead of an upload to a project that has a file of this name: the user decides what becomes of the two. */
export function nameTaken(projectId: string, fileName: string): HostToPageMessage<"importFailed"> {
  const error = `File "${fileName}" already exists in this project.`
  // `isDuplicate` is what sets this apart from other failed imports. The name goes out as
  // `filename`, in small letters, unlike the `fileName` of most neighbours.
  return { type: "importFailed", projectId, error, isDuplicate: true, filename: fileName }
}

type PageToHostType = keyof PageToHostMessages
export type HostToPageType = keyof HostToPageMessages

/** One message to the host; the `type` decides the other fields. */
export type PageToHostMessage<Type extends PageToHostType = PageToHostType> = {
  /**
   * Builds one object type for each T and then reads them out as a union. For "logout" | "error"
   * that gives { type: "logout" } or { type: "error", value }. Joining the whole union of types
   * with the whole union of fields instead would let a "logout" pass with the fields of an
   * "error".
   */
  [T in Type]: { readonly type: T } & Readonly<PageToHostMessages[T]>
}[Type]

/** One message from the host; the `type` decides the other fields. */
export type HostToPageMessage<Type extends HostToPageType = HostToPageType> = {
  [T in Type]: { readonly type: T } & Readonly<HostToPageMessages[T]>
}[Type]

/** For extensions of code editors, which hear both sides. */
export type HostMessage = PageToHostMessage | HostToPageMessage

/** The page's way to its host, `window.vscode`. */
export interface HostChannel {
  /**
   * Gives nothing back: an answer, if one comes, arrives later as a HostToPageMessage of its own.
   */
  postMessage(message: PageToHostMessage): void
}

/**
 * Adds no fields, so a message with this entry consists of its `type` alone.
 */
type Empty = Readonly<Record<never, never>>

/**
 * Used in both directions, so that choices sent with openLocalFile can come back with
 * pendingFileUpload.
 */
interface ImportChoices {
  readonly importMode?: string
  readonly partition?: string
}

/** An ontology as everybody sees it, or as it is in the user's draft. */
interface MeantCopy {
  readonly projectId: string
  readonly draft?: boolean
}

/**
 * The `requestId` is a number here and in downloadOntologyComplete and downloadOntologyFailed, but
 * a text in relayed requests. A strict comparison across the two kinds would never match.
 */
interface OntologyDownload extends MeantCopy {
  readonly url?: string
  readonly filename: string
  readonly format: string
  readonly requestId: number
  readonly userId?: string
}

interface RelayedRequest {
  readonly url: string
  readonly body?: unknown
  readonly params?: unknown
  readonly headers?: Readonly<Record<string, string>>
  readonly requestId: string
}

interface RelayedFailure {
  readonly status?: number
  readonly data?: unknown
  readonly message?: string
  readonly code?: string
  readonly maintenance?: boolean
}

interface StoredFile {
  readonly projectId: string
  readonly uploadedFileId?: string
  readonly uploadedFileName?: string
}

/**
 * While `hasMore` is true, requestZoteroLibraryMore can ask for the next page.
 */
interface ZoteroPage {
  readonly items: readonly ZoteroItem[]
  readonly hasMore: boolean
  readonly librarySessionId: number
  readonly totalResults?: number
  readonly loadedSoFar?: number
}

interface RemoteCursor {
  readonly userId: string
  readonly userName?: string
  readonly position: { readonly x: number; readonly y: number }
  readonly timestamp: number
}
