/*
 * Tests both directions of live cursors on fake timers: how often the own pointer is reported to
 * the host, and how long the pointers of others stay in the store.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest"
import { createEditorScreenStore } from "./createEditorScreenStore.ts"
import { startEffects } from "./effects.ts"
import { liveCursorGroup } from "./liveCursors.ts"

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  // A host set by one test must not receive the moves of the next.
  delete window.vscode
  vi.useRealTimers()
})

function openScreen() {
  const store = createEditorScreenStore()
  store.setState({
    currentProjectId: "p",
    user: { userId: "me", username: "Me", email: "", token: "", roles: [], isAdmin: false },
  })
  onTestFinished(startEffects(store, liveCursorGroup.effects ?? []))
  return store
}

test("a host is told of the pointer twenty times a second at most, and of every click", () => {
  openScreen()
  const move = (type = "mousemove") =>
    document.dispatchEvent(new MouseEvent(type, { clientX: 1, clientY: 2 }))
  // This first move comes while there is no host, and must do no harm.
  move()
  const postMessage = vi.fn()
  window.vscode = { postMessage }
  // 100 moves, one every 10 ms; 20 reports in 1000 ms make one per 50 ms.
  for (let time = 0; time < 1000; time += 10) {
    vi.advanceTimersByTime(10)
    move()
  }
  expect(postMessage).toHaveBeenCalledTimes(20)
  // Both clicks fall in the same instant and still count, 20 + 2 = 22.
  move("click")
  move("click")
  expect(postMessage).toHaveBeenCalledTimes(22)
})

test("the pointers of others go when no word of them comes, whatever their clocks say", async () => {
  const store = openScreen()
  const hear = (userId: string, timestamp: number) =>
    window.dispatchEvent(
      new MessageEvent("message", {
        data: { type: "cursorUpdate", userId, userName: "Ann", position: { x: 1, y: 2 }, timestamp },
        origin: window.location.origin,
        source: window,
      }),
    )
  // The user's own id is sent too, and must not appear among the cursors.
  hear("me", Date.now())
  // Stamped a minute ago, yet Ann is kept: the sender's time doesn't decide.
  hear("ann", Date.now() - 60_000)
  expect([...store.getState().cursors.keys()]).toEqual(["ann"])
  vi.advanceTimersByTime(2900)
  expect(store.getState().cursors.size).toBe(1)
  // 2900 + 3200 = 6100 ms without a word, and Ann is gone.
  vi.advanceTimersByTime(3200)
  expect(store.getState().cursors.size).toBe(0)
})
