import { useCollaboration } from "../collaboration/CollaborationContext.tsx"
import type { EditLock } from "../collaboration/collaborationState.ts"
import { useAuth } from "../core/AuthContext.tsx"
import type { HierarchyNode } from "../ontology/HierarchyNode.ts"
import type { RowViewer } from "./HierarchyRow.tsx"

/** What others do with the entities of the panel, and what they are told of this user. */
export function useRowPresence() {
  const { user } = useAuth()
  const { state, publishCursor, requestLock, releaseLock } = useCollaboration()
  const ownId = user?.userId || user?.username

  const lockOn = (id: string): EditLock | undefined => {
    const lock = state.locks.get(id)
    return lock && (lock.expiresAt ?? 0) > Date.now() ? lock : undefined
  }
  const viewersById = new Map<string, RowViewer[]>()
  for (const other of state.activeUsers.values()) {
    if (other.userId === ownId) continue
    if (state.currentProjectId && other.projectId !== state.currentProjectId) continue
    const viewer = { username: other.username ?? other.userId, color: other.color }
    for (const id of new Set([other.cursorPosition, ...(other.selectedNodes ?? [])])) {
      if (typeof id === "string") viewersById.set(id, [...(viewersById.get(id) ?? []), viewer])
    }
  }

  return {
    requestLock,
    releaseLock,
    announce: (node: HierarchyNode) => publishCursor(node.id, node.label),
    /** Who edits the entity, the user included. */
    lockHolder: (id: string) => lockOn(id)?.username,
    /** Who else edits the entity. */
    heldByOther: (id: string) => {
      const lock = lockOn(id)
      return lock && lock.userId !== ownId ? (lock.username ?? lock.userId) : undefined
    },
    viewers: (id: string): readonly RowViewer[] | undefined => viewersById.get(id),
  }
}
