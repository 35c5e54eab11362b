/*
 * Drives `useTyping` through a small editor that mounts an `EditedEntity` while somebody types or
 * a dialog is open. The two lock operations are replaced by spies that write into a list, and each
 * step compares that list with what should have been asked for or given back.
 */
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react"
import { expect, test, vi } from "vitest"
import { CollaborationContext } from "../collaboration/CollaborationContext.tsx"
import { createCollaboration } from "../collaboration/createCollaboration.ts"
import { EditedEntity } from "../collaboration/useEditLock.ts"
import { AuthContext } from "../core/AuthContext.tsx"
import { createSession } from "../core/session.ts"
import { useTyping } from "./useTyping.ts"

function Editor({ hasField = true, hasDialog = false }) {
  const { isTyping, handlers } = useTyping()
  return (
    <div {...handlers}>
      {isTyping && <EditedEntity entityId="Soup" />}
      {hasDialog && <EditedEntity entityId="Soup" />}
      {hasField && <input aria-label="Value" />}
    </div>
  )
}

test("an entity is held while somebody types or has a dialog about it, and never taken from others", async () => {
  const collaboration = createCollaboration(createSession())
  const { operations, store } = collaboration
  const said: string[] = []
  vi.spyOn(operations, "requestLock").mockImplementation(id => void said.push(`asked for ${id}`))
  vi.spyOn(operations, "releaseLock").mockImplementation(id => void said.push(`gave back ${id}`))
  // Empties the list as it reads it, so each expectation sees only what was said since the one
  // before.
  const heard = () => said.splice(0)
  const draw = (editor: React.ReactNode) => (
    <AuthContext value={createSession()}>
      <CollaborationContext value={collaboration}>{editor}</CollaborationContext>
    </AuthContext>
  )
  const { rerender } = render(draw(<Editor />))
  const type = () => fireEvent.input(screen.getByLabelText("Value"), { target: { value: Math.random() } })
  fireEvent.focus(screen.getByLabelText("Value"))
  // Focus alone claims nothing: `isTyping` turns true with the first input.
  expect(heard()).toEqual([])
  type()
  expect(heard()).toEqual(["asked for Soup"])

  // The dialog opens before the field is left.
  rerender(draw(<Editor hasDialog />))
  fireEvent.blur(screen.getByLabelText("Value"))
  // The blur ends the typing, but the dialog's own `EditedEntity` is still mounted and keeps the
  // hold.
  expect(heard()).not.toContain("gave back Soup")
  rerender(draw(<Editor />))
  expect(heard()).toEqual(["gave back Soup"])

  type()
  rerender(draw(<Editor hasField={false} />))
  // The field vanished without a blur. A mutation observer notices that, and it reports after the
  // change, hence the polling.
  await expect.poll(heard).toContain("gave back Soup")

  const lock = { nodeId: "Soup", userId: "ben", expiresAt: Date.now() + 60_000 }
  act(() => store.setState({ locks: new Map([["Soup", lock]]) }))
  // Drops whatever the new lock itself caused, so that the last check covers only the dialog's
  // coming and going.
  heard()
  rerender(draw(<Editor hasDialog />))
  cleanup()
  expect(heard()).toEqual([])
})
