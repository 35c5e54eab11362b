/*
 * Keeps at most one temporary lock per entity of an ontology and announces each change through the
 * `tell` function it was given. A report takes, renews or gives up a lock, or is answered with a
 * denial when another user holds it. Without renewal a timer ends the lock, while `release` ends
 * those of one window. Both ways, and a release by report, meet in `#end`, so the map, the timer
 * and the announcement stay in step.
 */
import type { LockReport } from "../../protocol/liveTopics.ts"
import type { LockMessage } from "../../protocol/records.ts"
import type { User } from "../projects/User.ts"
import type { Page } from "./Live.ts"

interface EditLock {
  readonly user: User
  /** The window in which the entity is edited. */
  readonly page: Page
  readonly expiresAt: number
  readonly end: NodeJS.Timeout
}

/** Whoever goes on editing asks again every 15 seconds. */
const lifetime = 30_000

/** Which entities somebody is editing. That is advice for others: no edit is refused for it. */
export class EditLocks {
  readonly #tell: (ontologyId: string, message: LockMessage, isFor?: (user: User) => boolean) => void
  /** By ontology and entity. */
  readonly #locks = new Map<string, Map<string, EditLock>>()

  constructor(tell: (ontologyId: string, message: LockMessage, isFor?: (user: User) => boolean) => void) {
    this.#tell = tell
  }

  inForce(ontologyId: string): readonly LockMessage[] {
    // `expiresAt` is the stored end of the lock, whereas `timestamp` is the moment of this call.
    return [...(this.#locks.get(ontologyId) ?? [])].map(([nodeId, lock]) => acquired(nodeId, lock))
  }

  report(page: Page, user: User, ontologyId: string, { type, nodeId }: LockReport): void {
    const lock = this.#locks.get(ontologyId)?.get(nodeId)
    // Ownership goes by user, not by window: a second window of the holder can renew or release
    // the lock, and a renewal moves it to that window.
    const isOwn = lock?.user.id === user.id
    if (type === "LOCK_RELEASED") {
      if (isOwn) this.#end("LOCK_RELEASED", ontologyId, nodeId)
      return
    }
    if (lock && !isOwn) {
      const { name: username } = lock.user
      // The denial has the id of the asking user but the name of the holder. The filter lets it
      // reach only the asker.
      const refusal = { type: "LOCK_DENIED", nodeId, userId: user.id, username, timestamp: Date.now() }
      this.#tell(ontologyId, refusal, ({ id }) => id === user.id)
      return
    }
    // The old timer must go first, or it would end the renewed lock early. Asked for at 0 and 15
    // seconds, a lock ends at 45, not at 30.
    clearTimeout(lock?.end)
    const end = setTimeout(() => this.#end("LOCK_EXPIRED", ontologyId, nodeId), lifetime).unref()
    const renewed = { user, page, expiresAt: Date.now() + lifetime, end }
    const locks = this.#locks.get(ontologyId) ?? new Map<string, EditLock>()
    this.#locks.set(ontologyId, locks.set(nodeId, renewed))
    this.#tell(ontologyId, acquired(nodeId, renewed))
  }

  /** A window is gone, or may no longer hold anything in an ontology. */
  release(page: Page, ontologyId?: string): void {
    for (const [id, locks] of this.#locks)
      for (const [nodeId, lock] of locks)
        if (lock.page === page && (ontologyId ?? id) === id) this.#end("LOCK_RELEASED", id, nodeId)
  }

  #end(type: "LOCK_RELEASED" | "LOCK_EXPIRED", ontologyId: string, nodeId: string): void {
    const locks = this.#locks.get(ontologyId)
    const lock = locks?.get(nodeId)
    // Ending a lock that is already gone tells nobody anything.
    if (!locks || !lock) return
    clearTimeout(lock.end)
    locks.delete(nodeId)
    if (locks.size === 0) this.#locks.delete(ontologyId)
    this.#tell(ontologyId, { type, nodeId, userId: lock.user.id, username: lock.user.name })
  }
}

function acquired(nodeId: string, { user, expiresAt }: EditLock): LockMessage {
  return {
    type: "LOCK_ACQUIRED",
    nodeId,
    userId: user.id,
    username: user.name,
    expiresAt,
    timestamp: Date.now(),
  }
}
