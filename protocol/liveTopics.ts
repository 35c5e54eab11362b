/*
 * Fixes which addresses live messages use, what each message holds and how it is checked at run
 * time. LiveTopics and LiveReports give the types for the two directions; topicChecks and
 * reportChecks hold a check under each of the same names. liveAddress puts an id into a name, and
 * readLiveAddress leads from an address back to the name and the id, so that the matching check
 * can be looked up. Both rely on a name having at most one id in braces.
 */
import type { AppliedChange } from "./changes.ts"
import { type Check, isAnything, isNumber, isText, listOf, oneOf, optional, recordOf } from "./checks.ts"
import type {
  DlQueryJobUpdate,
  ImportQueueFigures,
  ImportQueueStatus,
  ImportStatusRecord,
  LockMessage,
  PresenceMessage,
  PullRequestNews,
  RemoteEditMessage,
  ShareNotification,
} from "./records.ts"

/**
 * What the server tells pages by themselves: each topic with its message. The names in braces are ids. A page believes no message
 * that the check beside its topic refuses.
 */
export interface LiveTopics {
  /** Changes of an ontology that everybody sees, and to the user who works in a draft also those of the draft. */
  "/topic/ontology/{pid}": RemoteEditMessage & { readonly change: AppliedChange }
  "/topic/presence/{pid}": PresenceMessage
  "/topic/locks/{pid}": LockMessage
  "/topic/import/{pid}": ImportStatusRecord
  "/topic/queue/stats": { readonly queueStats: ImportQueueFigures }
  "/topic/queue/{pid}": ImportQueueStatus
  /** One was raised, brought up to date or decided about. */
  "/topic/pull-requests/{pid}": PullRequestNews
  "/topic/workspace/{workspaceId}": WorkspaceEvent
  /** Jobs tell only whoever started them. */
  "/topic/dlquery/{jobId}": DlQueryJobUpdate
  "/topic/reasoning/{jobId}": DlQueryJobUpdate
  "/user/queue/shares": ShareNotification
  /** For whoever made the change. */
  "/user/queue/comments": CommentNews
  "/user/queue/errors": RefusedTopic
}

/** Somebody has written about a change. */
export interface CommentNews {
  readonly userId: string
  readonly username: string
  readonly text: string
  /** What the history calls the change. */
  readonly about: string
}

/** A project that the user sees has come or gone, or lets the user do more or less than before. */
export interface WorkspaceEvent {
  /**
   * The event does not carry the new rights themselves, only the project they concern.
   */
  readonly type: "PROJECT_CREATED" | "PROJECT_DELETED" | "PROJECT_RIGHTS_CHANGED"
  readonly projectId: string
}

/**
 * The one `code` stands here and again in the check; another code has to be added in both places,
 * or pages refuse the message.
 */
export interface RefusedTopic {
  readonly code: "WS_FORBIDDEN"
  readonly destination: string
}

/** What pages tell the server. */
export interface LiveReports {
  "/app/collab/{pid}/presence": PresenceReport
  "/app/collab/{pid}/lock": LockReport
}

/**
 * Names no user, unlike the PresenceMessage that pages receive, where `userId` is required.
 * USER_ACTIVE is also missing here: pages can hear it but not report it.
 */
export interface PresenceReport {
  readonly type: "USER_JOINED" | "USER_LEFT" | "CURSOR_MOVED"
  readonly cursorPosition?: string
  readonly selectedNodes?: readonly string[]
}

/**
 * Asks for or gives up a lock; the outcome comes as a LockMessage on the project's lock topic. The
 * project stands only in the address.
 */
export interface LockReport {
  readonly type: "LOCK_REQUEST" | "LOCK_RELEASED"
  readonly nodeId: string
}

export type LiveTopic = keyof LiveTopics

/**
 * Only `iris`, `parents` and `warnings` may be missing. Each count is required, so a sender that
 * leaves one out has the whole message refused.
 */
const changeCheck = recordOf<AppliedChange>({
  changeSetId: isText,
  auditId: isText,
  direction: oneOf("APPLY", "UNDO", "REDO"),
  user: recordOf({ id: isText, name: isText }),
  label: isText,
  version: isNumber,
  lists: listOf(oneOf("classes", "properties", "annotationProperties", "individuals", "datatypes", "header")),
  iris: optional(listOf(isText)),
  parents: optional(listOf(isText)),
  counts: recordOf({
    classCount: isNumber,
    objectPropertyCount: isNumber,
    dataPropertyCount: isNumber,
    individualCount: isNumber,
    annotationPropertyCount: isNumber,
    gciCount: isNumber,
    hiddenGciCount: isNumber,
  }),
  warnings: optional(listOf(isText)),
})

/**
 * Serves both the query and the reasoning topic, so a change here touches both. `result` passes
 * unchecked, and whoever reads it has to find out its shape.
 */
const jobCheck = recordOf<DlQueryJobUpdate>({
  jobId: isText,
  projectId: optional(isText),
  jobType: optional(isText),
  status: isText,
  queuePosition: optional(isNumber),
  estimatedWaitTimeMs: optional(isNumber),
  executionTimeMs: optional(isNumber),
  error: optional(isText),
  message: optional(isText),
  result: isAnything,
})

/**
 * The mapped type demands an entry for each topic, so a new topic without a check does not
 * compile. Order counts when this table is given to readLiveAddress: "/topic/queue/stats" also
 * fits "/topic/queue/{pid}" with the id "stats", so the fixed name has to stay before the one with
 * braces.
 */
export const topicChecks: { readonly [Topic in LiveTopic]: Check<LiveTopics[Topic]> } = {
  "/topic/ontology/{pid}": recordOf<LiveTopics["/topic/ontology/{pid}"]>({
    type: isText,
    userId: isText,
    username: optional(isText),
    reviewerId: optional(isText),
    timestamp: optional(isNumber),
    projectId: optional(isText),
    nodeId: optional(isText),
    iri: optional(isText),
    id: optional(isText),
    parent: optional(isText),
    appliedChanges: optional(isNumber),
    change: changeCheck,
    draft: optional(oneOf(true)),
    value: isAnything,
    metadata: optional(recordOf({})),
  }),
  "/topic/presence/{pid}": recordOf<PresenceMessage>({
    type: optional(oneOf("USER_JOINED", "USER_ACTIVE", "USER_LEFT", "CURSOR_MOVED")),
    userId: isText,
    username: optional(isText),
    color: optional(isText),
    projectId: optional(isText),
    timestamp: optional(isNumber),
    cursorPosition: isAnything,
    selectedNodes: optional(listOf(isText)),
    metadata: optional(recordOf({})),
  }),
  "/topic/locks/{pid}": recordOf<LockMessage>({
    type: optional(oneOf("LOCK_ACQUIRED", "LOCK_DENIED", "LOCK_RELEASED", "LOCK_EXPIRED")),
    projectId: optional(isText),
    nodeId: isText,
    userId: isText,
    username: optional(isText),
    expiresAt: optional(isNumber),
    timestamp: optional(isNumber),
    error: optional(isText),
  }),
  "/topic/import/{pid}": recordOf<ImportStatusRecord>({
    type: oneOf("IMPORT_STARTED", "IMPORT_PROGRESS", "IMPORT_COMPLETED", "IMPORT_FAILED"),
    status: oneOf("PROCESSING", "COMPLETED", "FAILED", "METADATA_READY", "METADATA_ERROR"),
    projectId: isText,
    progress: optional(isNumber),
    metadata: optional(
      recordOf<NonNullable<ImportStatusRecord["metadata"]>>({
        message: optional(isText),
        stage: optional(isText),
        error: optional(isText),
      }),
    ),
    statusMessage: optional(isText),
    filename: optional(isText),
    message: optional(isText),
  }),
  "/topic/queue/stats": recordOf({
    queueStats: recordOf<ImportQueueFigures>({
      activeImports: isNumber,
      queuedImports: isNumber,
      averageProcessingTimeMs: isNumber,
    }),
  }),
  "/topic/queue/{pid}": recordOf<ImportQueueStatus>({
    projectId: isText,
    status: oneOf("QUEUED", "PROCESSING", "COMPLETED", "FAILED"),
    queuePosition: optional(isNumber),
    totalInQueue: optional(isNumber),
    estimatedWaitTimeMs: optional(isNumber),
    message: optional(isText),
  }),
  "/topic/pull-requests/{pid}": recordOf<PullRequestNews>({
    projectId: isText,
    decision: optional(
      recordOf<NonNullable<PullRequestNews["decision"]>>({
        title: isText,
        status: oneOf("APPROVED", "REJECTED", "REVERTED"),
        reviewer: isText,
        note: optional(isText),
      }),
    ),
  }),
  "/topic/workspace/{workspaceId}": recordOf<WorkspaceEvent>({
    type: oneOf("PROJECT_CREATED", "PROJECT_DELETED", "PROJECT_RIGHTS_CHANGED"),
    projectId: isText,
  }),
  "/topic/dlquery/{jobId}": jobCheck,
  "/topic/reasoning/{jobId}": jobCheck,
  "/user/queue/shares": recordOf<ShareNotification>({
    id: optional(isText),
    shareId: optional(isText),
    projectId: optional(isText),
    sharedWithEmail: optional(isText),
    sharedByUsername: optional(isText),
    fileName: optional(isText),
    permission: optional(isText),
    timestamp: optional((value): value is string | number => isText(value) || isNumber(value)),
  }),
  "/user/queue/comments": recordOf<CommentNews>({
    userId: isText,
    username: isText,
    text: isText,
    about: isText,
  }),
  "/user/queue/errors": recordOf<RefusedTopic>({ code: oneOf("WS_FORBIDDEN"), destination: isText }),
}

/**
 * The counterpart for what pages send. The words in oneOf repeat those of the types, so a new kind
 * of report has to be added in both, or it is refused.
 */
export const reportChecks: { readonly [Report in keyof LiveReports]: Check<LiveReports[Report]> } = {
  "/app/collab/{pid}/presence": recordOf<PresenceReport>({
    type: oneOf("USER_JOINED", "USER_LEFT", "CURSOR_MOVED"),
    cursorPosition: optional(isText),
    selectedNodes: optional(listOf(isText)),
  }),
  "/app/collab/{pid}/lock": recordOf<LockReport>({
    type: oneOf("LOCK_REQUEST", "LOCK_RELEASED"),
    nodeId: isText,
  }),
}

/** Where a topic's messages about something are found. */
export function liveAddress(name: LiveTopic | keyof LiveReports, id = ""): string {
  // The id comes from a function because a plain replacement text would give signs such as "$&" a
  // special meaning. "/topic/locks/{pid}" with "p1" becomes "/topic/locks/p1"; a name without
  // braces stays as it is and the id is ignored.
  return name.replace(/\{\w+\}/, () => id)
}

/** What an address means: its name in one of the tables above, and the id in it. */
export function readLiveAddress<Name extends string>(
  table: Readonly<Record<Name, unknown>>,
  address: string,
): { readonly name: Name; readonly id: string } | undefined {
  // Goes through the names in the order in which the table was written; the first that fits wins.
  for (const name in table) {
    // "/app/collab/{pid}/lock" gives "/app/collab/" and "/lock". A name that ends with its braces
    // gives an empty `after`, and one without braces gives none.
    const [before = "", after] = name.split(/\{\w+\}/)
    // The comparison with undefined matters: a test for an empty `after` would take
    // "/topic/locks/{pid}" for a fixed name, and no real address would fit it.
    if (after === undefined ? address === name : isBetween(address, before, after))
      return {
        name,
        id: after === undefined ? "" : address.slice(before.length, address.length - after.length),
      }
  }
  // Also the result for an address whose id is empty, such as "/topic/locks/".
  return undefined
}

/**
 * The length has to exceed both parts together, which leaves at least one character for the id and
 * keeps the parts from overlapping. "/app/collab/lock" starts with "/app/collab/" and ends with
 * "/lock", but the two share a slash: 16 characters are not more than 12 + 5, so it does not fit.
 */
function isBetween(address: string, before: string, after: string): boolean {
  return (
    address.length > before.length + after.length && address.startsWith(before) && address.endsWith(after)
  )
}
