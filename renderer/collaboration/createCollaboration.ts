import type { StoreApi } from "zustand/vanilla"
import type { HostToPageMessage } from "../../protocol/hostMessages.ts"
import { firePageEvent, onPageEvent } from "../../protocol/pageEvents.ts"
import type {
  DlQueryJobUpdate,
  ImportQueueStatus,
  ImportStatusRecord,
  LockMessage,
  PresenceMessage,
  RemoteEditMessage,
} from "../../protocol/records.ts"
import { routeAddress } from "../../protocol/routes/routeAddress.ts"
import type { RouteAnswer } from "../../protocol/routes/routes.ts"
import { getBaseUrl } from "../core/apiClient.ts"
import { authenticatedFetch, isTrustedMessage } from "../core/hostEnvironment.ts"
import type { Session } from "../core/session.ts"
import {
  attachReasoningJobTopics,
  detachReasoningJobTopics,
  publishReasoningJobUpdates,
  type ReasoningJob,
} from "../editing/reasoning/reasoningJobTopics.ts"
import {
  type CollaborationState,
  createCollaborationState,
  type NewNotification,
  warningColor,
} from "./collaborationState.ts"
import { createShareFilter } from "./createShareFilter.ts"
import { isInPageCollaboration, type LiveClient, type LiveConnectionEvents } from "./liveConnection.ts"

export interface CollaborationOperations {
  /** Follows a project, or none. */
  setCurrentProject(projectId: string | null): void
  addNotification(notice: NewNotification): void
  removeNotification(id: string): void
  clearNotifications(): void
  /** Tells collaborators what the user looks at. */
  publishCursor(nodeId: string, nodeName?: string): void
  /** Asks to be the only one who edits an entity for a while. */
  requestLock(nodeId: string): void
  releaseLock(nodeId: string): void
}

export interface Collaboration {
  readonly store: StoreApi<CollaborationState>
  readonly operations: CollaborationOperations
  /** What the page's own live connection reports to. */
  readonly connectionEvents: LiveConnectionEvents
  /** Follows the page's host and its tools until the returned function is called. */
  start(): () => void
}

/** Live collaboration, over the page's own connection or through its host. */
export function createCollaboration(session: Session): Collaboration {
  const collaboration = createCollaborationState(() => identity().userId)
  const { store, addNotices, setLock, handlePresence, handleRemoteEdit } = collaboration
  const isNewShare = createShareFilter()
  let client: LiveClient | undefined
  let projectTopics: (() => void)[] = []
  const dlQueryJobs = new Set<string>()
  const dlQueryTopics = new Map<string, () => void>()

  function identity(): { userId: string; username: string } {
    const { user } = session.getState()
    return { userId: user?.userId || user?.username || "", username: user?.username ?? "" }
  }

  /** The live connection while the page can use it. */
  function liveClient(): LiveClient | undefined {
    return isInPageCollaboration() && client?.connected ? client : undefined
  }

  /** Hands each readable message of a topic on. */
  function follow<Message>(destination: string, what: string, handle: (message: Message) => void) {
    const onMessage = (body: string) => {
      let message: Message
      try {
        message = JSON.parse(body)
      } catch (error) {
        console.error(`[CollaborationContext] ${what} parse error:`, error)
        return
      }
      handle(message)
    }
    return client?.subscribe(destination, onMessage) ?? (() => {})
  }

  function joinProject(projectId: string): void {
    leaveProjectTopics()
    projectTopics = [
      follow<RemoteEditMessage>(`/topic/ontology/${projectId}`, "Edit", handleEdit),
      follow<PresenceMessage>(`/topic/presence/${projectId}`, "Presence", handlePresence),
      follow<LockMessage>(`/topic/locks/${projectId}`, "Lock", collaboration.handleLock),
      follow<ImportStatusRecord>(`/topic/import/${projectId}`, "Import", status =>
        firePageEvent("importStatusUpdate", status),
      ),
      follow<ImportQueueStatus>(`/topic/queue/${projectId}`, "Queue status", status =>
        firePageEvent("queueStatusUpdate", status),
      ),
    ]
    publishPresence(projectId, { type: "USER_JOINED" })
    listActiveUsers(projectId)
  }

  function leaveProjectTopics(): void {
    for (const unsubscribe of projectTopics) unsubscribe()
    projectTopics = []
  }

  function handleEdit(edit: RemoteEditMessage): void {
    const isOwn = edit.userId !== "" && edit.userId === identity().userId
    if (isOwn) firePageEvent("ownEditReceived", edit)
    else handleRemoteEdit(edit)
  }

  function publishPresence(projectId: string, presence: Partial<PresenceMessage>): void {
    const message = { ...presence, projectId, ...identity(), timestamp: Date.now() }
    liveClient()?.publish(`/app/collab/${projectId}/presence`, message)
  }

  function publishLock(projectId: string, nodeId: string, type: "LOCK_REQUEST" | "LOCK_RELEASED"): void {
    const message = { type, projectId, nodeId, ...identity(), timestamp: Date.now() }
    liveClient()?.publish(`/app/collab/${projectId}/lock`, message)
  }

  async function listActiveUsers(projectId: string): Promise<void> {
    const before = store.getState().activeUsers
    try {
      const route = "GET /api/collab-graph/{projectId}/active-users"
      const answer = await authenticatedFetch(getBaseUrl() + routeAddress(route, { params: { projectId } }))
      if (!answer.ok) return
      const { users = [] }: Partial<RouteAnswer<typeof route>> = await answer.json()
      const { userId: ownId } = identity()
      // Who left while the connection was down has sent no farewell. Whoever was heard of since then stays.
      const remaining = [...store.getState().activeUsers].filter(
        ([userId, user]) => user.projectId !== projectId || userId === ownId || before.get(userId) !== user,
      )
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
    if (!liveClient() || dlQueryTopics.has(jobId)) return
    const unsubscribe = follow<DlQueryJobUpdate>(`/topic/dlquery/${jobId}`, "DL Query job", job => {
      firePageEvent("dlQueryJobUpdate", job)
      if (job.status === "COMPLETED" || job.status === "FAILED") leaveDlQuery(jobId)
    })
    dlQueryTopics.set(jobId, unsubscribe)
  }

  function leaveDlQuery(jobId: string): void {
    dlQueryJobs.delete(jobId)
    dlQueryTopics.get(jobId)?.()
    dlQueryTopics.delete(jobId)
  }

  function onHostMessage(event: MessageEvent<HostToPageMessage | undefined>): void {
    if (!isTrustedMessage(event)) return
    const message = event.data
    if (message?.type === "presenceUpdate") handlePresence(message.presence)
    if (message?.type === "lockUpdate") collaboration.handleLock(message.lock)
    if (message?.type === "remoteEdit") handleRemoteEdit(message.edit)
    if (message?.type === "ROLLBACK") firePageEvent("ontologyRollback", message)
    if (message?.type === "shareNotification" && isNewShare(message.notification)) {
      firePageEvent("fileShared", message.notification)
    }
    // In a plain browser the page's own host answers too, but only the page knows its connection.
    if (message?.type === "collaborationStatus" && !isInPageCollaboration()) {
      const isReconnected = message.connected && !store.getState().connected
      store.setState({ connected: message.connected })
      if (isReconnected) announceReconnected()
    }
  }

  const connectionEvents: LiveConnectionEvents = {
    onConnected(connected, hadConnectedBefore) {
      client = connected
      // What was subscribed before went with the old socket.
      projectTopics = []
      dlQueryTopics.clear()
      store.setState({ connected: true })
      for (const jobId of dlQueryJobs) followDlQuery(jobId)
      attachReasoningJobTopics((jobId, onMessage) =>
        follow<ReasoningJob>(`/topic/reasoning/${jobId}`, "Reasoning job", onMessage),
      )
      const { currentProjectId } = store.getState()
      if (currentProjectId) joinProject(currentProjectId)
      if (hadConnectedBefore) announceReconnected()
    },

    onClosing() {
      detachReasoningJobTopics()
      const { currentProjectId } = store.getState()
      if (currentProjectId) publishPresence(currentProjectId, { type: "USER_LEFT" })
      leaveProjectTopics()
    },

    onDown() {
      detachReasoningJobTopics()
      store.setState({ connected: false })
    },

    onGiveUp() {
      addNotices([
        {
          type: "warning",
          message: "Live collaboration disconnected. Sign in again to reconnect.",
          userId: "system",
          username: "Kelvarin",
          userColor: warningColor,
          timestamp: Date.now(),
        },
      ])
    },
  }

  /** Speaks of the current project, live or to the host that keeps the connection; false when nobody hears it. */
  function speak(live: (projectId: string) => void, toHost: (projectId: string) => void): boolean {
    const { currentProjectId } = store.getState()
    const isHeard = currentProjectId !== null && (!isInPageCollaboration() || liveClient() !== undefined)
    if (isHeard) (isInPageCollaboration() ? live : toHost)(currentProjectId)
    return isHeard
  }

  const operations: CollaborationOperations = {
    setCurrentProject(projectId) {
      const previous = store.getState().currentProjectId
      store.setState({ currentProjectId: projectId })
      if (!liveClient()) return
      if (previous && previous !== projectId) publishPresence(previous, { type: "USER_LEFT" })
      if (projectId) joinProject(projectId)
      else leaveProjectTopics()
    },

    addNotification: notice => addNotices([notice], notice.durationMs),
    removeNotification: id => collaboration.removeNotices(id),
    clearNotifications: () => store.setState({ notifications: [] }),

    publishCursor(nodeId, nodeName) {
      const cursor = { type: "CURSOR_MOVED", cursorPosition: nodeId, selectedNodes: [nodeId] }
      speak(
        projectId => publishPresence(projectId, cursor),
        projectId => window.vscode?.postMessage({ type: "cursorMoved", projectId, nodeId, nodeName }),
      )
    },

    requestLock(nodeId) {
      speak(
        projectId => publishLock(projectId, nodeId, "LOCK_REQUEST"),
        projectId => window.vscode?.postMessage({ type: "requestLock", projectId, nodeId }),
      )
    },

    releaseLock(nodeId) {
      const isReleased = speak(
        projectId => publishLock(projectId, nodeId, "LOCK_RELEASED"),
        projectId => window.vscode?.postMessage({ type: "releaseLock", projectId, nodeId }),
      )
      if (isReleased) setLock(nodeId, undefined)
    },
  }

  return {
    store,
    operations,
    connectionEvents,
    start() {
      const subscriptions = [
        publishReasoningJobUpdates(),
        onPageEvent("dlQuerySubscribe", ({ jobId }) => {
          dlQueryJobs.add(jobId)
          followDlQuery(jobId)
        }),
        onPageEvent("dlQueryUnsubscribe", ({ jobId }) => leaveDlQuery(jobId)),
      ]
      window.addEventListener("message", onHostMessage)
      window.vscode?.postMessage({ type: "requestCollaborationStatus" })
      return () => {
        window.removeEventListener("message", onHostMessage)
        for (const unsubscribe of subscriptions) unsubscribe()
        collaboration.clearTimers()
      }
    },
  }
}

function announceReconnected(): void {
  firePageEvent("collaborationReconnected", { timestamp: Date.now() })
}
