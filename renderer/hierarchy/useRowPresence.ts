/*
 * Gathers from the shared collaboration state who else looks at or edits an entity, and publishes
 * where this user is. The viewers are sorted by entity once per render, so that a row finds its
 * own without going through all users.
 */
import { useCollaboration } from "../collaboration/CollaborationContext.tsx"
import { lockOfOther } from "../collaboration/collaborationState.ts"
import { useAuth } from "../core/AuthContext.tsx"
import type { HierarchyNode } from "../ontology/HierarchyNode.ts"
import type { RowViewer } from "./HierarchyRow.tsx"

/** What others do with the entities of the panel, and what they are told of this user. */
export function useRowPresence() {
  const { user } = useAuth()
  const { state, publishCursor } = useCollaboration()
  const ownId = user?.userId || user?.username

  const viewersById = new Map<string, RowViewer[]>()
  for (const other of state.activeUsers.values()) {
    if (other.userId === ownId) continue
    if (state.currentProjectId && other.projectId !== state.currentProjectId) continue
    const viewer = { username: other.username ?? other.userId, color: other.color }
    // The set counts a user once for an entity that is both under the cursor and among the
    // selected nodes.
    for (const id of new Set([other.cursorPosition, ...(other.selectedNodes ?? [])])) {
      if (typeof id === "string") viewersById.set(id, [...(viewersById.get(id) ?? []), viewer])
    }
  }

  return {
    announce: (node: HierarchyNode) => publishCursor(node.id, node.label),
    leave: () => publishCursor(""),
    /** Who else edits the entity. */
    heldByOther: (id: string) => {
      const lock = lockOfOther(state.locks, id, ownId)
      return lock && (lock.username ?? lock.userId)
    },
    // Undefined, not an empty list, when nobody else is there.
    viewers: (id: string): readonly RowViewer[] | undefined => viewersById.get(id),
  }
}
