import { createStore } from "zustand/vanilla"
import { firePageEvent } from "../../protocol/pageEvents.ts"
import type { LockMessage, PresenceMessage, RemoteEditMessage } from "../../protocol/records.ts"
import type { NoticeTone } from "../ui/Notice.tsx"
import { listPeople, summarizeRemoteEdits } from "./describeRemoteEdits.ts"

/** Somebody who has a project open. */
export interface ActiveUser {
  readonly userId: string
  readonly username?: string
  readonly color: string
  readonly lastActivity?: number
  readonly projectId?: string
  readonly cursorPosition?: unknown
  readonly selectedNodes?: readonly string[]
}

/** An entity that somebody is editing. */
export type EditLock = Omit<LockMessage, "type" | "projectId" | "error">

/** Who else is editing an entity. */
export function lockOfOther(
  locks: ReadonlyMap<string, EditLock>,
  entityId: string,
  ownId: string | undefined,
): EditLock | undefined {
  const lock = locks.get(entityId)
  return lock && lock.userId !== ownId && (lock.expiresAt ?? 0) > Date.now() ? lock : undefined
}

export interface CollaborationNotification {
  readonly id: string
  readonly type: NoticeTone
  readonly message: string
  readonly userId: string
  readonly username?: string
  readonly userColor: string
  readonly timestamp?: number
  /** How long it stays; five seconds when missing. */
  readonly durationMs?: number
}

/** One with an id takes the place of the former one with that. */
export type NewNotification = Omit<CollaborationNotification, "id"> & { readonly id?: string }

/** What tells whoever was away that the user may do less than before, until that is no longer so. */
export const accessNotice = { id: "access", type: "warning", durationMs: 3_600_000 } as const

export interface CollaborationState {
  readonly connected: boolean
  /** The connection is gone, or could not be had; not while a page begins. */
  readonly isOffline: boolean
  readonly currentProjectId: string | null
  readonly activeUsers: ReadonlyMap<string, ActiveUser>
  readonly locks: ReadonlyMap<string, EditLock>
  /** The newest last. */
  readonly notifications: readonly CollaborationNotification[]
}

const MAX_COLLAB_NOTIFICATIONS = 5
const notificationLife = 5_000
const GATHERING_MS = 300
/** What leaves no such pause between shares a notice. */
const GATHERING_PAUSE_MS = 1_000
const unknownColor = "#888888"
export const warningColor = "#F59E0B"

const presentTypes: readonly unknown[] = ["USER_JOINED", "USER_ACTIVE", "CURSOR_MOVED", "SELECTION_CHANGED"]

/** What one notice tells. */
interface Told {
  readonly id: string
  readonly count: number
  /** Who it is about, by their ids. */
  readonly names: Map<string, string>
}

/** Who else is here, what they do and which entities they hold, by the records that tell of it. */
export function createCollaborationState(ownUserId: () => string) {
  const store = createStore<CollaborationState>(() => ({
    connected: false,
    isOffline: false,
    currentProjectId: null,
    activeUsers: new Map(),
    locks: new Map(),
    notifications: [],
  }))
  const { getState, setState } = store
  const timers = new Set<ReturnType<typeof setTimeout>>()
  const remoteEdits = gatherNotices<RemoteEditMessage>("Someone", summarizeRemoteEdits)
  const arrivals = gatherNotices<PresenceMessage>(
    "A collaborator",
    (_count, names) => `${listPeople(names)} joined the session`,
  )
  const farewells = gatherNotices<PresenceMessage>(
    "A collaborator",
    (_count, names) => `${listPeople(names)} left the session`,
  )

  function later(milliseconds: number, action: () => void): ReturnType<typeof setTimeout> {
    const timer = setTimeout(() => {
      timers.delete(timer)
      action()
    }, milliseconds)
    timers.add(timer)
    return timer
  }

  function addNotice(notice: NewNotification): string {
    const { id = `notif-${Date.now()}-${Math.random()}`, durationMs = notificationLife } = notice
    const userColor = getState().activeUsers.get(notice.userId)?.color ?? notice.userColor
    removeNotice(id)
    const added = { ...notice, id, userColor }
    setState(({ notifications }) => ({
      notifications: [...notifications, added].slice(-MAX_COLLAB_NOTIFICATIONS),
    }))
    later(durationMs, () =>
      setState(({ notifications }) => ({ notifications: notifications.filter(notice => notice !== added) })),
    )
    return id
  }

  function removeNotice(id: string): void {
    setState(({ notifications }) => ({ notifications: notifications.filter(notice => notice.id !== id) }))
  }

  function setActiveUser(userId: string, user: ActiveUser | undefined): void {
    setState(({ activeUsers }) => ({ activeUsers: withEntry(activeUsers, userId, user) }))
  }

  function setLock(nodeId: string, lock: EditLock | undefined): void {
    setState(({ locks }) => ({ locks: withEntry(locks, nodeId, lock) }))
  }

  function handlePresence(presence: PresenceMessage): void {
    const { type, userId, username, projectId, cursorPosition, selectedNodes, timestamp } = presence
    const color = presence.color || unknownColor
    const seen = { userId, username, color, lastActivity: timestamp }
    if (presentTypes.includes(type)) {
      setActiveUser(userId, { ...seen, projectId, cursorPosition, selectedNodes })
    }
    if (type === "USER_LEFT") setActiveUser(userId, undefined)

    if (userId === ownUserId()) return
    if (type === "USER_JOINED") arrivals(presence)
    if (type === "USER_LEFT") farewells(presence)
  }

  function handleLock({ type, nodeId, userId, username, expiresAt, timestamp, error }: LockMessage): void {
    if (type === "LOCK_ACQUIRED") {
      // The clocks of two computers differ.
      const ahead = timestamp === undefined ? 0 : Date.now() - timestamp
      setLock(nodeId, { nodeId, userId, username, expiresAt: expiresAt && expiresAt + ahead, timestamp })
    }
    if (type === "LOCK_RELEASED" || type === "LOCK_EXPIRED" || type === "LOCK_FORCE_RELEASE") {
      setLock(nodeId, undefined)
    }
    if (type === "LOCK_DENIED" && userId === ownUserId()) {
      const message = error || `Locked by ${username}`
      addNotice({ type: "warning", message, userId, username, userColor: warningColor, timestamp })
    }
  }

  /** Tells the page at once, and the user a little later, so that many edits make one notice. */
  function handleRemoteEdit(edit: RemoteEditMessage): void {
    firePageEvent("remoteEditReceived", edit)
    remoteEdits(edit)
  }

  /** What others do one upon another shares a notice, until nobody has done so for a moment. */
  function gatherNotices<
    Message extends Pick<PresenceMessage, "userId" | "username" | "color" | "timestamp">,
  >(
    nameless: string,
    describe: (count: number, names: readonly string[], last: Message) => string,
  ): (message: Message) => void {
    let waiting: Message[] = []
    let told: Told | undefined
    let timer: ReturnType<typeof setTimeout> | undefined

    function tell(): void {
      const messages = waiting
      waiting = []
      const last = messages.at(-1)
      if (!last) {
        told = undefined
        return
      }
      const { id: former, count: before = 0, names = new Map<string, string>() } = told ?? {}
      for (const { userId, username, timestamp = Date.now() } of messages) {
        names.set(userId, username || nameless)
        const user = getState().activeUsers.get(userId)
        if (user) setActiveUser(userId, { ...user, lastActivity: timestamp })
      }
      if (former) removeNotice(former)
      const count = before + messages.length
      const from = names.size === 1 ? { userId: last.userId, username: last.username } : { userId: "" }
      const message = describe(count, [...names.values()], last)
      const id = addNotice({ type: "info", message, ...from, userColor: last.color || unknownColor })
      told = { id, count, names }
      timer = later(GATHERING_PAUSE_MS, tell)
    }

    return message => {
      waiting.push(message)
      if (!timer || !timers.has(timer)) timer = later(GATHERING_MS, tell)
    }
  }

  function clearTimers(): void {
    for (const timer of timers) clearTimeout(timer)
    timers.clear()
  }

  return {
    store,
    addNotice,
    removeNotice,
    setLock,
    handlePresence,
    handleLock,
    handleRemoteEdit,
    clearTimers,
  }
}

/** A copy of the map in which the key stands for the value, or for nothing. */
function withEntry<Value>(
  map: ReadonlyMap<string, Value>,
  key: string,
  value: Value | undefined,
): ReadonlyMap<string, Value> {
  const copy = new Map(map)
  if (value === undefined) copy.delete(key)
  else copy.set(key, value)
  return copy
}
