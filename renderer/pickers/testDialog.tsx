/*
 * Renders a picker for a test inside a fresh session and a collaboration made from that same
 * session, then finds buttons and tree rows by role and name. The lookups throw unless exactly one
 * element fits, so they also work as assertions.
 */
import { render, screen } from "@testing-library/react"
import type { ReactNode } from "react"
import { CollaborationContext } from "../collaboration/CollaborationContext.tsx"
import { createCollaboration } from "../collaboration/createCollaboration.ts"
import { AuthContext } from "../core/AuthContext.tsx"
import { createSession } from "../core/session.ts"

/** Draws a picker for a test, as somebody who works alone sees it. */
export function drawDialog(dialog: ReactNode): void {
  const session = createSession()
  render(
    <AuthContext value={session}>
      <CollaborationContext value={createCollaboration(session)}>{dialog}</CollaborationContext>
    </AuthContext>,
  )
}

export const button = (name: string | RegExp) => screen.getByRole<HTMLButtonElement>("button", { name })

export const row = (name: string) => screen.getByRole("treeitem", { name })
