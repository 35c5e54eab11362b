import type { AppliedChange } from "./changes.ts"
import type {
  DlQueryJobUpdate,
  FocusFilePayload,
  ImportQueueFigures,
  ImportQueueStatus,
  ImportStatusRecord,
  OntologyFilePayload,
  PullRequestNews,
  RemoteEditMessage,
  ShareNotification,
} from "./records.ts"

/**
 * The window events by which parts of the page that do not know each other stay in step, with their details.
 * A new event gets its line here, so that sender and listener are typed alike.
 */
export interface PageEvents {
  /** The ontology changed; `ops` names what was done to it. */
  "ontology:mutated": { readonly projectId: string; readonly ops: readonly string[] }
  "kelvarin:committed-change": CommittedChange
  /** A reasoner has worked out the ontology as it stands. */
  "ontology:reasoned": { readonly projectId: string }
  /** Any part of the page may ask to take a merged pull request back, or to apply it once more. */
  "ontology:revert-pr": PullRequestReference
  "ontology:reapply-pr": PullRequestReference
  "kelvarin:public-edit-disabled": undefined
  /** Somebody who may only read tried to edit. */
  "kelvarin:view-only-blocked": undefined
  /** Changes were written in a way of their own, so that undo state and reasoner results are out of date. */
  ontologyChangesSaved: { readonly projectId: string; readonly draft?: boolean }
  ontologyRollback: OntologyRollback
  remoteEditReceived: RemoteEditMessage
  ownEditReceived: RemoteEditMessage
  /** Somebody else changed a rule, for plugins that show rules. */
  swrlRulesUpdated: { readonly projectId: string; readonly editType: string }
  importStatusUpdate: ImportStatusRecord
  queueStatusUpdate: ImportQueueStatus
  queueStatsUpdate: ImportQueueFigures
  pullRequestsChanged: PullRequestNews
  /** The editor is to stop waiting for a file, whatever it waits for. */
  forceCloseLoadingDialog: undefined
  /** Something happened in the user's workspace, such as "PROJECT_CREATED". */
  workspaceEvent: { readonly type: string; readonly projectId?: string }
  collaborationReconnected: { readonly timestamp: number }
  fileShared: ShareNotification
  dlQuerySubscribe: { readonly jobId: string }
  dlQueryUnsubscribe: { readonly jobId: string }
  dlQueryJobUpdate: DlQueryJobUpdate
  /** The rename key was pressed for the selected entity. */
  triggerRename: { readonly itemId: string }
  "collaboration:navigate-to-entity": EntityNavigation
  "graph-view:add-class": GraphClassRequest
  "graph-view:class-created": GraphClassCreated
  "graph-view:delete-class": GraphClassDeletion
  /** The plugin of that name is to turn to one of its own tabs, such as "changes". */
  "change-assistant:show-tab": { readonly tab: string }
  "kelvarin:export-status": ExportStatus
  /** The user signed out: whatever is still held of them in memory must go. */
  "kelvarin:signed-out": undefined
  /** A local file was made through the desktop's save dialog and is to be opened. */
  "desktop:file-opened": OntologyFilePayload
  /** A local file that the page has open is to come to the front. */
  "desktop:focus-file": FocusFilePayload
  "navigate-desktop-download": undefined
  "navigate-feedback": FeedbackRoute
}

export interface PullRequestReference {
  readonly prId: string
  readonly title?: string
  /** Without it the open ontology is meant. */
  readonly projectId?: string
}

export interface ExportStatus {
  readonly projectId: string
  readonly filename: string
  readonly status: "started" | "completed" | "failed" | "cancelled"
}

/** What the user was working on when they opened a feedback page. */
export interface FeedbackContext {
  readonly projectName?: string
  readonly projectId?: string
  readonly ontologyFilePath?: string
}

export type FeedbackKind = "bug" | "feature"

export interface FeedbackRoute extends FeedbackContext {
  readonly type: FeedbackKind
}

/** Calls back with each event's detail until the returned function is called. */
export function onPageEvent<Name extends keyof PageEvents>(
  name: Name,
  callback: (detail: PageEvents[Name]) => void,
): () => void {
  const listener = (event: Event) => {
    if (event instanceof CustomEvent) callback(event.detail)
  }
  window.addEventListener(name, listener)
  return () => window.removeEventListener(name, listener)
}

/** Sends one of the page's events; false where there is no window to carry it. */
export function firePageEvent<Name extends keyof PageEvents>(
  name: Name,
  ...[detail]: undefined extends PageEvents[Name] ? [] : [detail: PageEvents[Name]]
): boolean {
  if (typeof window === "undefined") return false
  window.dispatchEvent(new CustomEvent(name, { detail }))
  return true
}

/** A change that the server applied, undid or did again. */
export interface CommittedChange {
  readonly projectId: string
  readonly direction: "APPLY" | "UNDO" | "REDO"
  readonly opId: string
  readonly changeSetId?: string
  readonly auditId?: string
  readonly entityIRIs: readonly string[]
  readonly opTypes: readonly string[]
  readonly draft: boolean
  /** When it was announced, in milliseconds. */
  readonly at: number
  /** What the page itself goes by; anything may differ when it is missing. */
  readonly change?: AppliedChange
  /** It was made by somebody else, or in another window. */
  readonly isRemote?: boolean
}

/** A change set or a part of one that was taken back or applied again. */
export interface OntologyRollback {
  readonly projectId?: string
  readonly changeId?: string
  /** Only this axiom of the change was taken back. */
  readonly subChangeId?: string
  readonly changeSetId?: string
  readonly auditId?: string
  readonly direction?: "UNDO" | "REDO"
  readonly isRedo?: boolean
  readonly entityIRI?: string
  readonly entityLabel?: string
  readonly entityType?: string
  readonly changeType?: string
  readonly action?: string
  readonly oldValue?: unknown
  readonly newValue?: unknown
  /** Who took it back, and whose change it was. */
  readonly username?: string
  readonly originalAuthor?: string
  readonly source?: string
  readonly success?: boolean
}

/** Asks the editor to show an entity. */
export interface EntityNavigation {
  readonly entityIRI: string
  readonly projectId?: string
  readonly entityLabel?: string
  readonly entityType?: string
  readonly changeType?: string
}

/** Asks for a new class beside or below one that a graph shows. */
export interface GraphClassRequest {
  readonly projectId?: string
  readonly targetNodeId: string
  /** "sibling"; anything else means a subclass. */
  readonly action?: string
  readonly parentId?: string
  readonly parentLabel?: string
}

export interface GraphClassCreated {
  readonly projectId?: string
  readonly id: string
  readonly label: string
  readonly parentId: string
}

export interface GraphClassDeletion {
  readonly projectId?: string
  readonly nodeId: string
  readonly nodeLabel?: string
}
