/*
 * Creates one collaboration for the page, ties its connection to the signed-in user and hands it
 * down by context. The hook joins the fixed operations with the live state, so its users render
 * again when the store changes.
 */
import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from "react"
import { useStore } from "zustand"
import { useSession } from "../core/AuthContext.tsx"
import type { CollaborationState } from "./collaborationState.ts"
import {
  type Collaboration,
  type CollaborationOperations,
  createCollaboration,
} from "./createCollaboration.ts"
import { isInPageCollaboration } from "./liveConnection.ts"
import { useStompClient } from "./useStompClient.ts"

export const CollaborationContext = createContext<Collaboration | null>(null)

/** Keeps the page's live collaboration; stands once around the whole page. */
export function CollaborationProvider({ children }: { readonly children: ReactNode }) {
  const session = useSession()
  // The initializer runs once per mounted provider, so later renders keep the same store and
  // operations.
  const [collaboration] = useState(() => createCollaboration(session))
  const user = useStore(session, ({ user }) => user)
  useStompClient(
    isInPageCollaboration() && Boolean(user?.token),
    [user?.userId, user?.email, user?.workspaceId].map(part => part ?? "").join("|"),
    user?.token ?? "",
    collaboration.connectionCallbacks,
  )
  // What `start` returns becomes the effect's cleanup.
  useEffect(() => collaboration.start(), [collaboration])
  return <CollaborationContext value={collaboration}>{children}</CollaborationContext>
}

interface CollaborationContextValue extends CollaborationOperations {
  readonly state: CollaborationState
}

export function useCollaboration(): CollaborationContextValue {
  const collaboration = useContext(CollaborationContext)
  if (!collaboration) throw new Error("useCollaboration must be used within a CollaborationProvider")
  const { store, operations } = collaboration
  const state = useStore(store)
  // The value stays the same object until the state or the operations change, so it can serve as a
  // dependency.
  return useMemo(() => ({ ...operations, state }), [operations, state])
}
