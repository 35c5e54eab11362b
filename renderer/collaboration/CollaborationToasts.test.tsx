/*
 * Checks when toasts close and what is drawn for other users, on a clock that moves only when a
 * test moves it. The fake clock also holds `Date.now()` still, which makes the pointer ages exact.
 */
import { act, render, screen } from "@testing-library/react"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { type CollaborationToast, CollaborationToasts } from "./CollaborationToasts.tsx"
import { RemoteCursorLayer } from "./RemoteCursorLayer.tsx"

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

const toast = (id: string, rest: Partial<CollaborationToast> = {}) => ({
  id,
  type: "info",
  message: id,
  ...rest,
})
/**
 * `act` lets React finish the updates that the timers cause before the test goes on.
 */
const pass = (milliseconds: number) => act(async () => vi.advanceTimersByTime(milliseconds))

test("every toast closes after its own time, whatever the list does meanwhile", async () => {
  const closed: string[] = []
  // Each call passes a new `onDismiss`, which must not restart the timers that are running.
  const stack = (...ids: string[]) => (
    <CollaborationToasts toasts={ids.map(id => toast(id))} onDismiss={id => closed.push(id)} />
  )
  const { rerender } = render(stack("a"))
  await pass(1000)
  rerender(stack("a", "b"))
  await pass(1000)
  rerender(stack("a", "b", "c"))
  // The toasts came at 0, 1000 and 2000 and last 5000 each, so at 4999 none has closed; they are
  // due at 5000, 6000 and 7000.
  await pass(2999)
  expect(closed).toEqual([])
  await pass(1)
  expect(closed).toEqual(["a"])
  rerender(stack("b", "c"))
  await pass(1000)
  expect(closed).toEqual(["a", "b"])
  await pass(1000)
  expect(closed).toEqual(["a", "b", "c"])
})

test("a toast that was off the page for a while still closes", async () => {
  const onDismiss = vi.fn()
  const stack = <CollaborationToasts toasts={[toast("a", { duration: 4000 })]} onDismiss={onDismiss} />
  const { rerender } = render(stack)
  await pass(3000)
  // Taking the toast off the page clears its timer, so nothing closes at 4000. Back on the page,
  // it gets its full time again.
  rerender(<p>Loading</p>)
  await pass(3000)
  expect(onDismiss).not.toHaveBeenCalled()
  rerender(stack)
  await pass(4000)
  expect(onDismiss).toHaveBeenCalledExactlyOnceWith("a")
})

test("the user's disc needs a name and a colour", () => {
  render(
    <CollaborationToasts
      toasts={[toast("joined", { username: "ana", color: "#123" }), toast("left", { username: "bob" })]}
      onDismiss={() => {}}
    />,
  )
  // "A" is the initial of "ana"; "bob" has no colour and so no disc.
  screen.getByText("A")
  expect(screen.queryByText("B")).toBeNull()
})

test("a pointer is drawn until five seconds after it last moved", () => {
  const seen = (userName: string, age: number) =>
    [userName, { userName, x: 10, y: 20, color: "#123", timestamp: Date.now() - age }] as const
  render(<RemoteCursorLayer cursors={new Map([seen("ana", 4900), seen("bob", 5000)])} />)
  screen.getByText("ana")
  expect(screen.queryByText("bob")).toBeNull()
})
