/*
 * Keeps one page in live collaboration: it follows topics of the user and of the current project,
 * turns their messages into store changes or page events, and reports the user's presence, cursor
 * and locks. The live client arrives through onConnected, which joins the project already set;
 * setCurrentProject joins at once when a connection is there, so either may come first. A page
 * that leaves collaboration to its host gets presence, locks and edits as host messages instead.
 * Subscriptions and polling both start from `known`, the versions last heard of, so that edits
 * made during a gap are asked for.
 */
import type { StoreApi } from "zustand/vanilla"
import type { Check } from "../../protocol/checks.ts"
import type { HostToPageMessage } from "../../protocol/hostMessages.ts"
import {
  type LiveReports,
  type LiveTopic,
  type LiveTopics,
  liveAddress,
  topicChecks,
} from "../../protocol/liveTopics.ts"
import { firePageEvent, onPageEvent } from "../../protocol/pageEvents.ts"
import { ApiError, apiClient } from "../core/apiClient.ts"
import { localStore } from "../core/browserStorage.ts"
import { onHostMessage, subscribeOnlineStatus } from "../core/hostEnvironment.ts"
import type { OntologyCopy } from "../core/ontologyCopy.ts"
import type { Session } from "../core/session.ts"
import {
  attachReasoningJobTopics,
  detachReasoningJobTopics,
  markReasoningTopicDenied,
  publishReasoningJobUpdates,
} from "../editing/reasoning/reasoningJobTopics.ts"
import {
  accessNotice,
  type CollaborationState,
  createCollaborationState,
  type NewNotification,
  warningColor,
} from "./collaborationState.ts"
import { createShareFilter } from "./createShareFilter.ts"
import type { StompConnectionCallbacks } from "./createStompConnection.ts"
import { isInPageCollaboration, type LiveClient } from "./liveConnection.ts"
import { syncService } from "./SyncService.ts"

export interface CollaborationOperations {
  /**
   * Follows a project, or none. Gives what was known of the former one: whoever comes back to it with that hears what was
   * changed meanwhile.
   */
  setCurrentProject(projectId: string | null, versions?: KnownVersions): KnownVersions
  /**
   * Tells how old the first answer about a copy of the current ontology is, so that no edit since then is missed. Beside a draft the
   * shared ontology has a version of its own.
   */
  noteVersion(copy: OntologyCopy, version: number, sharedVersion?: number): void
  addNotification(notice: NewNotification): void
  removeNotification(id: string): void
  /** For a button that may come. */
  clearNotifications(): void
  /** Tells collaborators what the user looks at. */
  publishCursor(nodeId: string, nodeName?: string): void
  /** Asks to be the only one who edits an entity for a while. */
  requestLock(nodeId: string): void
  /**
   * Takes the lock out of the store at once, without waiting for an answer, provided there was
   * somebody to tell.
   */
  releaseLock(nodeId: string): void
}

export interface Collaboration {
  readonly store: StoreApi<CollaborationState>
  readonly operations: CollaborationOperations
  /** What the page's own live connection asks and tells. */
  readonly connectionCallbacks: StompConnectionCallbacks
  /** Follows the page's host and its tools until the returned function is called. */
  start(): () => void
}

/** How new what the page shows is, of the ontology that everybody sees and of the user's draft; 0 when that is unknown. */
export interface KnownVersions {
  /**
   * Sent as `since`, both with the subscription to edits and with the request for missed ones.
   */
  readonly shared: number
  readonly draft: number
  /** An answer has told, not only an edit that came later. */
  readonly isNoted?: boolean
}

/**
 * With 0 for both, followEdits sends neither header, so the subscription names no version to catch
 * up from.
 */
const nothingKnown: KnownVersions = { shared: 0, draft: 0 }
/**
 * Bounds heardEdits: the 201st id pushes out the oldest.
 */
const rememberedEdits = 200
const fromSystem = { userId: "system", username: "Kelvarin", userColor: warningColor }
/** There is a sentence to read. */
const commentNoticeLife = 20_000

/** Live collaboration, over the page's own connection or through its host. */
export function createCollaboration(session: Session): Collaboration {
  // The user is looked up at each call, so a sign-in after this line counts too.
  const collaboration = createCollaborationState(() => identity().userId)
  const { store, addNotice, removeNotice, setLock, handlePresence, handleRemoteEdit } = collaboration
  const isNewShare = createShareFilter()
  // Stays set after the connection is lost, which is why liveClient also looks at `connected`.
  let client: LiveClient | undefined
  let projectTopics: (() => void)[] = []
  // Kept apart from projectTopics because noteVersion renews this one subscription and leaves the
  // others alone.
  let leaveEdits = () => {}
  let known = nothingKnown
  // Audit ids of edits already handled. The same edit can come live, again after a new
  // subscription, and from the request for missed ones.
  const heardEdits: string[] = []
  // Destinations whose refusal has been dealt with, so that one loss gives one notice. Emptied
  // when the project changes or access comes back.
  const refusedTopics = new Set<string>()
  // The jobs somebody wants to hear of, which outlast a connection; dlQueryTopics holds the
  // subscriptions of the present connection only.
  const dlQueryJobs = new Set<string>()
  const dlQueryTopics = new Map<string, () => void>()

  // Without a user id the username serves as one. Both are empty when nobody is signed in, and
  // handleEdit tests for that before it compares ids.
  function identity(): { userId: string; username: string } {
    const { user } = session.getState()
    return { userId: user?.userId || user?.username || "", username: user?.username ?? "" }
  }

  /** The live connection while the page can use it. */
  function liveClient(): LiveClient | undefined {
    return isInPageCollaboration() && client?.connected ? client : undefined
  }

  /** Hands on each message that is one of the topic. */
  function follow<Topic extends LiveTopic>(
    topic: Topic,
    id: string,
    what: string,
    handle: (message: LiveTopics[Topic]) => void,
    headers?: Readonly<Record<string, string>>,
  ) {
    // A body that cannot be parsed or fails its check is logged and dropped, and the subscription
    // goes on. The handler runs outside the try, so its own errors are not reported as parse
    // errors.
    const onMessage = (body: string) => {
      let message: LiveTopics[Topic]
      try {
        message = readMessage(topic, body)
      } catch (error) {
        console.error(`[CollaborationContext] ${what} parse error:`, error)
        return
      }
      handle(message)
    }
    // Without a client the result is a function that does nothing, so callers can call it in
    // either case.
    return client?.subscribe(liveAddress(topic, id), onMessage, headers) ?? (() => {})
  }

  /** What concerns the user wherever they are. */
  function subscribeUserQueues(): void {
    // A refused subscription is told by a message here that names the destination, not by an error
    // where the topic was subscribed.
    follow("/user/queue/errors", "", "Refusal", ({ destination }) => onTopicRefused(destination))
    follow("/user/queue/shares", "", "fileShared", share => {
      // takeHostMessage asks the same filter, so a share that comes both ways is told once.
      if (isNewShare(share)) firePageEvent("fileShared", share)
    })
    follow("/user/queue/comments", "", "Comment", ({ userId, username, text, about }) =>
      addNotice({
        type: "info",
        message: `About “${about}”: ${text}`,
        userId,
        username,
        userColor: warningColor,
        durationMs: commentNoticeLife,
      }),
    )
    follow("/topic/queue/stats", "", "queueStatsUpdate", ({ queueStats }) =>
      firePageEvent("queueStatsUpdate", queueStats),
    )
    const workspaceId = session.getState().user?.workspaceId
    if (workspaceId)
      follow("/topic/workspace/{workspaceId}", workspaceId, "workspaceEvent", event => {
        firePageEvent("workspaceEvent", event)
        followAccess(event)
      })
  }

  /** Whoever is removed from the open project is told at once, and hears of it again when they are back. */
  function followAccess({ type, projectId }: LiveTopics["/topic/workspace/{workspaceId}"]): void {
    const { currentProjectId } = store.getState()
    // Only the part before "--" is compared: an event about "abc" concerns a page that has
    // "abc--x" open. Without a current project the left side is undefined and the event is passed
    // over.
    if (currentProjectId?.split("--")[0] !== projectId) return
    // Goes the way of a refusal, so that a deletion told both here and by a refused topic gives a
    // single notice.
    if (type === "PROJECT_DELETED") onTopicRefused(liveAddress("/topic/ontology/{pid}", currentProjectId))
    if (type !== "PROJECT_CREATED") return
    // Without this, a second removal from the same project would be taken for one already told.
    refusedTopics.clear()
    removeNotice(accessNotice.id)
    joinProject(currentProjectId)
  }

  // The reasoning topics are told before the test for repeats, so they hear of each refusal. The
  // user gets a notice only when the refused topic is the one with the current project's edits;
  // other refusals are just logged.
  function onTopicRefused(destination: string): void {
    markReasoningTopicDenied(destination)
    if (refusedTopics.has(destination)) return
    refusedTopics.add(destination)
    console.warn("[CollaborationContext] Subscription not permitted:", destination)
    const { currentProjectId } = store.getState()
    if (currentProjectId && destination === liveAddress("/topic/ontology/{pid}", currentProjectId))
      void tellLoss(currentProjectId)
  }

  // A refusal does not say why, so the server is asked for the project's timestamp. Status 404
  // means deleted; success or any other failure, such as a 403 or a broken network, leads to the
  // sentence about access.
  async function tellLoss(projectId: string): Promise<void> {
    const isDeleted = await apiClient
      .request("GET /api/ontology/metadata/{shared}/timestamp", { params: { shared: projectId } })
      .then(
        () => false,
        error => error instanceof ApiError && error.status === 404,
      )
    // The user may have moved to another project during the request, where this notice would be
    // wrong.
    if (store.getState().currentProjectId !== projectId) return
    const message = isDeleted
      ? "This ontology has been deleted."
      : "You no longer have access to this ontology."
    addNotice({ ...accessNotice, ...fromSystem, message })
  }

  /** Where live connections are blocked, the page asks for news itself. */
  function askWhileOffline(state: CollaborationState, former: CollaborationState): void {
    // Runs at each change of the store and compares what should be polled now with what should
    // have been before. Going offline with project p gives null, then p, and starts polling; a
    // switch from p to q while offline stops p and starts q.
    const askedAbout = ({ isOffline, currentProjectId }: CollaborationState) =>
      isInPageCollaboration() && isOffline ? currentProjectId : null
    const [projectId, before] = [askedAbout(state), askedAbout(former)]
    if (projectId === before) return
    if (before) syncService.stopMonitoring(before)
    if (projectId)
      syncService.startMonitoring(projectId, change => void takeOutsideChange(change), known.shared)
  }

  // The current project's id means that there is news to fetch. Anything else is handled as a
  // refusal of its edits topic.
  async function takeOutsideChange(change: string): Promise<void> {
    const { currentProjectId: projectId } = store.getState()
    if (!projectId) return
    if (change !== projectId) return onTopicRefused(liveAddress("/topic/ontology/{pid}", projectId))
    try {
      const { edits } = await apiClient.request("GET /api/ontology/{shared}/changes/missed", {
        params: { shared: projectId },
        query: { since: known.shared },
      })
      // Edits of a project left during the request are dropped. The others go through handleEdit,
      // which skips those already heard and raises `known`.
      if (store.getState().currentProjectId === projectId) for (const edit of edits) handleEdit(edit)
    } catch (error) {
      console.warn("[CollaborationContext] Others' changes will be asked for again:", error)
      // Gives the service the version the page really has, as the news may not have been taken in.
      syncService.updateTimestamp(projectId, known.shared)
    }
  }

  function joinProject(projectId: string): void {
    // Joining can happen again for the same project, and without leaving first each message would
    // then be handled twice.
    leaveProjectTopics()
    followEdits(projectId, known)
    projectTopics = [
      follow("/topic/presence/{pid}", projectId, "Presence", handlePresence),
      follow("/topic/locks/{pid}", projectId, "Lock", collaboration.handleLock),
      follow("/topic/import/{pid}", projectId, "Import", status =>
        firePageEvent("importStatusUpdate", status),
      ),
      follow("/topic/queue/{pid}", projectId, "Queue status", status =>
        firePageEvent("queueStatusUpdate", status),
      ),
      follow("/topic/pull-requests/{pid}", projectId, "Pull requests", about =>
        firePageEvent("pullRequestsChanged", about),
      ),
    ]
    // Comes after the subscription to presence, so that whoever joins while the list is being
    // fetched is heard as well.
    publishPresence(projectId, { type: "USER_JOINED" })
    listActiveUsers(projectId)
  }

  /** Also brings what was changed since the version that the page knows. */
  function followEdits(projectId: string, { shared, draft }: KnownVersions): void {
    leaveEdits()
    // A version of 0 is left out: shared 12 and draft 0 send `since: "12"` and no `draft-since`.
    const headers = {
      ...(shared > 0 && { since: String(shared) }),
      ...(draft > 0 && { "draft-since": String(draft) }),
    }
    leaveEdits = follow("/topic/ontology/{pid}", projectId, "Edit", handleEdit, headers)
  }

  // What has been left is replaced by empty values, so a second call does nothing.
  function leaveProjectTopics(): void {
    leaveEdits()
    leaveEdits = () => {}
    for (const unsubscribe of projectTopics) unsubscribe()
    projectTopics = []
  }

  function handleEdit(edit: LiveTopics["/topic/ontology/{pid}"]): void {
    const { auditId, version } = edit.change
    // Repeats must end here, before `known` is set: version 7 sent again after version 9 would put
    // the page's version back to 7.
    if (heardEdits.includes(auditId)) return
    heardEdits.push(auditId)
    if (heardEdits.length > rememberedEdits) heardEdits.shift()
    const copy = edit.draft ? "draft" : "shared"
    // An earlier one than before comes from a server whose backup was restored.
    known = { ...known, [copy]: version }
    const { userId } = identity()
    // An edit of the draft is the user's own, and so is one they reviewed. The test for "" keeps a
    // page without a user from claiming edits whose id is empty too.
    const isOwn = edit.draft || (userId !== "" && [edit.userId, edit.reviewerId].includes(userId))
    if (isOwn) firePageEvent("ownEditReceived", edit)
    else handleRemoteEdit(edit)
  }

  /** The server goes by the session; the other fields are for hosts that pass such records on. */
  function report<Name extends keyof LiveReports>(
    name: Name,
    projectId: string,
    what: LiveReports[Name],
  ): void {
    // The project, identity and time are spread in last, so they win over fields of the same name
    // in `what`.
    const message = { ...what, projectId, ...identity(), timestamp: Date.now() }
    // Without a usable connection the report is dropped, not kept for later.
    liveClient()?.publish(liveAddress(name, projectId), message)
  }

  const publishPresence = (projectId: string, presence: LiveReports["/app/collab/{pid}/presence"]) =>
    report("/app/collab/{pid}/presence", projectId, presence)

  async function listActiveUsers(projectId: string): Promise<void> {
    // Compared by reference after the request: a record that is no longer the same one was heard
    // of meanwhile.
    const before = store.getState().activeUsers
    try {
      const { users } = await apiClient.request("GET /api/collab-graph/{projectId}/active-users", {
        params: { projectId },
      })
      const { userId: ownId } = identity()
      // Who left while the connection was down has sent no farewell. Whoever was heard of since then stays.
      const remaining = [...store.getState().activeUsers].filter(
        ([userId, user]) => user.projectId !== projectId || userId === ownId || before.get(userId) !== user,
      )
      // Suppose A and B were here before, and during the request B's record is replaced and C
      // joins. If the answer lists only A, then A is taken out here and put back below, while B
      // and C stay.
      store.setState({ activeUsers: new Map(remaining) })
      for (const { lastActivity, ...user } of users) {
        if (user.userId === ownId) continue
        handlePresence({ type: "USER_ACTIVE", ...user, timestamp: lastActivity, projectId })
      }
    } catch (error) {
      console.error("[CollaborationContext] Failed to fetch active users:", error)
    }
  }

  function followDlQuery(jobId: string): void {
    // Without a connection the job just waits in dlQueryJobs until onConnected follows it. A job
    // already followed is not subscribed twice.
    if (!liveClient() || dlQueryTopics.has(jobId)) return
    const unsubscribe = follow("/topic/dlquery/{jobId}", jobId, "DL Query job", job => {
      firePageEvent("dlQueryJobUpdate", job)
      // These two states end a job. The listeners have been told by then, so nothing is lost by
      // leaving.
      if (job.status === "COMPLETED" || job.status === "FAILED") leaveDlQuery(jobId)
    })
    dlQueryTopics.set(jobId, unsubscribe)
  }

  function leaveDlQuery(jobId: string): void {
    // Also keeps the job from being followed again on the next connection.
    dlQueryJobs.delete(jobId)
    dlQueryTopics.get(jobId)?.()
    dlQueryTopics.delete(jobId)
  }

  function takeHostMessage(message: HostToPageMessage): void {
    if (message.type === "presenceUpdate") handlePresence(message.presence)
    if (message.type === "lockUpdate") collaboration.handleLock(message.lock)
    // Leaves `known` and heardEdits alone; those serve the page's own subscription.
    if (message.type === "remoteEdit") handleRemoteEdit(message.edit)
    if (message.type === "ROLLBACK") firePageEvent("ontologyRollback", message)
    if (message.type === "shareNotification" && isNewShare(message.notification)) {
      firePageEvent("fileShared", message.notification)
    }
    // In a plain browser the page's own host answers too, but only the page knows its connection.
    if (message.type === "collaborationStatus" && !isInPageCollaboration()) {
      // Must be worked out before showConnected overwrites the state it looks at. A repeated
      // "connected" from the host announces nothing.
      const isReconnected = message.connected && !store.getState().connected
      showConnected(message.connected)
      if (isReconnected) announceReconnected()
    }
  }

  function showConnected(connected: boolean): void {
    // isOffline also starts and stops polling, because askWhileOffline listens to the store.
    store.setState({ connected, isOffline: !connected })
  }

  const connectionCallbacks: StompConnectionCallbacks = {
    getToken: () => session.getState().user?.token,

    async refreshToken() {
      // Awaited before the token is read. If that token is the same as the one refused,
      // createStompConnection gives up rather than trying it again.
      await session.getState().refreshPermissions()
      return localStore.get("authToken")
    },

    onConnected(connected, hadConnectedBefore) {
      // Set first, since `follow` subscribes through this variable.
      client = connected
      // What was subscribed before went with the old socket.
      projectTopics = []
      leaveEdits = () => {}
      // Otherwise followDlQuery would take the jobs for followed and leave them without a
      // subscription.
      dlQueryTopics.clear()
      showConnected(true)
      subscribeUserQueues()
      for (const jobId of dlQueryJobs) followDlQuery(jobId)
      attachReasoningJobTopics((jobId, onMessage) =>
        follow("/topic/reasoning/{jobId}", jobId, "Reasoning job", onMessage),
      )
      const { currentProjectId } = store.getState()
      // Subscribes with `known`, which is how edits made while the connection was down are asked
      // for.
      if (currentProjectId) joinProject(currentProjectId)
      // Last, so that the topics are followed again before listeners react.
      if (hadConnectedBefore) announceReconnected()
    },

    onClosing() {
      detachReasoningJobTopics()
      const { currentProjectId } = store.getState()
      // The connection calls onClosing before it deactivates, so this farewell can still go out.
      if (currentProjectId) publishPresence(currentProjectId, { type: "USER_LEFT" })
      leaveProjectTopics()
    },

    onDown() {
      // The project's subscriptions are not touched here: they ended with the socket, and
      // onConnected clears what is left of them.
      detachReasoningJobTopics()
      showConnected(false)
    },

    onGiveUp() {
      const message = "Live collaboration disconnected. Sign in again to reconnect."
      addNotice({ type: "warning", ...fromSystem, message })
    },
  }

  /** Speaks of the current project, live or to the host that keeps the connection; false when nobody hears it. */
  function speak(live: (projectId: string) => void, toHost: (projectId: string) => void): boolean {
    const { currentProjectId } = store.getState()
    // With a host, having a current project is enough. Over the page's own connection there must
    // also be a usable client.
    const isHeard = currentProjectId !== null && (!isInPageCollaboration() || liveClient() !== undefined)
    if (isHeard) (isInPageCollaboration() ? live : toHost)(currentProjectId)
    return isHeard
  }

  const operations: CollaborationOperations = {
    setCurrentProject(projectId, versions = nothingKnown) {
      const previous = store.getState().currentProjectId
      const knownBefore = known
      if (projectId !== previous) {
        // Must come before the store is set: its listener runs inside setState and may start
        // polling from known.shared.
        known = versions
        refusedTopics.clear()
        removeNotice(accessNotice.id)
      }
      store.setState({ currentProjectId: projectId })
      // Nothing more to do without a connection, as onConnected joins whatever project the store
      // holds.
      if (!liveClient()) return knownBefore
      if (previous && previous !== projectId) publishPresence(previous, { type: "USER_LEFT" })
      if (projectId) joinProject(projectId)
      else leaveProjectTopics()
      return knownBefore
    },

    noteVersion({ projectId, isDraft }, version, sharedVersion = version) {
      const { shared, draft, isNoted } = known
      // Only the first answer counts, except that an answer about a draft is still taken while no
      // draft version is known.
      const isKnown = isNoted && (!isDraft || draft > 0)
      if (projectId !== store.getState().currentProjectId || isKnown) return
      // The subscription starts from the answer, not from the higher `known`. If the answer tells
      // 10 and edit 12 has already been heard, `known` is 12, but asking since 10 also brings 11,
      // and 12 is skipped as heard.
      const answered = { shared: sharedVersion, draft: isDraft ? version : 0 }
      known = {
        shared: Math.max(shared, sharedVersion),
        draft: Math.max(draft, answered.draft),
        isNoted: true,
      }
      // Polling may have begun with an older version, before this answer came.
      if (store.getState().isOffline) syncService.updateTimestamp(projectId, known.shared)
      // Edits may have come between the answer and the subscription.
      if (liveClient()) followEdits(projectId, answered)
    },

    addNotification: addNotice,
    removeNotification: removeNotice,
    clearNotifications: () => store.setState({ notifications: [] }),

    publishCursor(nodeId, nodeName) {
      const cursor = { type: "CURSOR_MOVED", cursorPosition: nodeId, selectedNodes: [nodeId] } as const
      speak(
        projectId => publishPresence(projectId, cursor),
        projectId => window.vscode?.postMessage({ type: "cursorMoved", projectId, nodeId, nodeName }),
      )
    },

    requestLock(nodeId) {
      // Nothing is put into the store here; the lock shows once a lock message comes in.
      speak(
        projectId => report("/app/collab/{pid}/lock", projectId, { type: "LOCK_REQUEST", nodeId }),
        projectId => window.vscode?.postMessage({ type: "requestLock", projectId, nodeId }),
      )
    },

    releaseLock(nodeId) {
      const isReleased = speak(
        projectId => report("/app/collab/{pid}/lock", projectId, { type: "LOCK_RELEASED", nodeId }),
        projectId => window.vscode?.postMessage({ type: "releaseLock", projectId, nodeId }),
      )
      // If nobody could be told, others would still see the lock, so it stays in the store.
      if (isReleased) setLock(nodeId, undefined)
    },
  }

  return {
    store,
    operations,
    connectionCallbacks,
    start() {
      const subscriptions = [
        store.subscribe(askWhileOffline),
        onHostMessage(takeHostMessage),
        publishReasoningJobUpdates(),
        onPageEvent("dlQuerySubscribe", ({ jobId }) => {
          // Remembered before following, so that a wish made without a connection is met on the
          // next one.
          dlQueryJobs.add(jobId)
          followDlQuery(jobId)
        }),
        onPageEvent("dlQueryUnsubscribe", ({ jobId }) => leaveDlQuery(jobId)),
        // The connection itself notices only after seconds that the network is gone, and may outlive that.
        subscribeOnlineStatus(isOnline => {
          // Going offline shows at once. Coming online shows as connected only if the client still
          // is; otherwise onConnected will tell.
          if (isInPageCollaboration() && client) showConnected(isOnline && client.connected)
        }),
      ]
      // Asked after the listener for host messages is in place, so that the answer finds it.
      window.vscode?.postMessage({ type: "requestCollaborationStatus" })
      return () => {
        // Ends the listeners and timers only; the live connection is stopped by whoever owns it.
        for (const unsubscribe of subscriptions) unsubscribe()
        collaboration.clearTimers()
      }
    },
  }
}

/**
 * Throws for broken JSON as well as for a record of the wrong shape; `follow` catches both.
 */
function readMessage<Topic extends LiveTopic>(topic: Topic, body: string): LiveTopics[Topic] {
  const message: unknown = JSON.parse(body)
  const isOne: Check<LiveTopics[Topic]> = topicChecks[topic]
  if (isOne(message)) return message
  throw new Error(`This is no message for ${topic}: ${body.slice(0, 200)}`)
}

function announceReconnected(): void {
  firePageEvent("collaborationReconnected", { timestamp: Date.now() })
}
