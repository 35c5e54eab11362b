/*
 * Tests the queue card and the queue chip against a test server, with fake timers so that polling
 * pauses pass at once. Answers are set by route, live news is fired as page events, and a live
 * connection is imitated by attaching the reasoning topics. Most checks count requests to prove
 * when polling goes on, slows down or stops.
 */
import { act, render, screen } from "@testing-library/react"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { firePageEvent } from "../../../protocol/pageEvents.ts"
import { refuse, type TestServer, testServer } from "../../accounts/testServer.ts"
import {
  attachReasoningJobTopics,
  detachReasoningJobTopics,
} from "../../editing/reasoning/reasoningJobTopics.ts"
import { ImportQueuePosition } from "./ImportQueuePosition.tsx"
import { ImportQueueStats } from "./ImportQueueStats.tsx"

/**
 * Serves both as the key of the answer and as the text looked for in the request log, so the two
 * have to stay the same.
 */
const stats = "GET /api/import-queue/stats"
let server: TestServer

beforeEach(() => {
  vi.useFakeTimers()
  server = testServer({})
})
afterEach(() => {
  // The connection is module state shared by the tests. Left attached, it would stop the polling
  // that the next test counts on.
  detachReasoningJobTopics()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * The async variant lets promises settle between timers, and act applies the state they set. A
 * pass of 0 thus takes in the first answer without reaching a poll.
 */
const pass = (milliseconds: number) => act(() => vi.advanceTimersByTimeAsync(milliseconds))
const asked = () => server.requests.filter(request => request === stats).length

test("the toast tells the place of its own ontology only", async () => {
  server.answer({
    "GET /api/import-queue/position/a": { inQueue: true, position: 2, estimatedWaitMs: 90_000 },
    "GET /api/import-queue/position/b": { inQueue: false },
  })
  const { rerender } = render(<ImportQueuePosition projectId="a" visible />)
  await pass(0)
  screen.getByText("Position #2 in Queue")
  screen.getByText("1 file ahead of you")
  // 90 000 ms are one and a half minutes, shown as 2.
  screen.getByText("Estimated wait: ~2 min")
  // The record of a is still in the state here. It is hidden because its project is no longer the
  // one asked for, and b is not in the queue and so brings no record of its own.
  rerender(<ImportQueuePosition projectId="b" visible />)
  await pass(3000)
  expect(screen.queryByRole("status")).toBeNull()
})

test("live news replace the place until the import is complete", async () => {
  render(<ImportQueuePosition projectId="a" visible />)
  const tell = (status: "PROCESSING" | "FAILED" | "COMPLETED") =>
    act(async () => void firePageEvent("queueStatusUpdate", { projectId: "a", status, queuePosition: 1 }))
  await tell("PROCESSING")
  screen.getByText("Processing Now")
  await tell("FAILED")
  // Position 1 has 0 files ahead. A failed import keeps its card; COMPLETED is what removes it.
  screen.getByText("0 files ahead of you")
  await tell("COMPLETED")
  expect(screen.queryByRole("status")).toBeNull()
})

test("failures slow the chip down, an answer brings the normal pace back", async () => {
  server.answer({ [stats]: refuse(500, "busy") })
  render(<ImportQueueStats />)
  // The pause doubles from 10 to 20 and 40 seconds, and 80 is cut to 60. Checking one millisecond
  // before and then at the end pins the exact length of the pause.
  for (const pause of [10_000, 20_000, 40_000, 60_000, 60_000]) {
    const before = asked()
    await pass(pause - 1)
    expect(asked()).toBe(before)
    await pass(1)
    expect(asked()).toBe(before + 1)
  }
  server.answer({ [stats]: { activeImports: 0, queuedImports: 2 } })
  // The new answer is seen when the pause already running ends. After it the two queued imports
  // count as busy, so the next request follows in 3 seconds.
  await pass(60_000)
  expect(screen.getByRole("status").textContent).toBe("0 processing2 queued")
  const before = asked()
  await pass(3000)
  expect(asked()).toBe(before + 1)
})

test("an idle queue shows nothing, and hiding the chip and showing it again leaves one timer", async () => {
  server.answer({ [stats]: { activeImports: 0, queuedImports: 0 } })
  const { rerender } = render(<ImportQueueStats />)
  rerender(<ImportQueueStats visible={false} />)
  rerender(<ImportQueueStats />)
  await pass(0)
  expect(screen.queryByRole("status")).toBeNull()
  const before = asked()
  await pass(30_000)
  // A timer left over from the first showing would make this two requests more.
  expect(asked()).toBe(before + 1)
})

test("nobody asks what the live connection tells, and the figures are polled again once it ends", async () => {
  server.answer({
    [stats]: { activeImports: 1, queuedImports: 0 },
    "GET /api/import-queue/position/a": { inQueue: true, position: 2, estimatedWaitMs: 90_000 },
  })
  attachReasoningJobTopics(() => () => {})
  render(
    <>
      <ImportQueueStats />
      <ImportQueuePosition projectId="a" visible />
    </>,
  )
  const status = { projectId: "a", status: "QUEUED", queuePosition: 1 } as const
  await act(async () => void firePageEvent("queueStatusUpdate", status))
  await pass(60_000)
  // Three requests in all: the position once, as the event then took over, and the figures twice,
  // as the chip asks once more while imports are running.
  expect([server.requests.length, asked()]).toEqual([3, 2])
  act(detachReasoningJobTopics)
  await pass(3000)
  // The lost connection makes the chip ask at once, which is the third request, and the busy pause
  // brings the fourth.
  expect(asked()).toBe(4)
})

test("an import that ended just before the live connection listened is not shown for ever", async () => {
  server.answer({ [stats]: { activeImports: 1, queuedImports: 0 } })
  attachReasoningJobTopics(() => () => {})
  render(<ImportQueueStats />)
  await pass(0)
  expect(screen.getByRole("status").textContent).toBe("1 processing")
  // No event tells of this change. The chip finds it with its second request, which is the reason
  // it asks twice.
  server.answer({ [stats]: { activeImports: 0, queuedImports: 0 } })
  await pass(3000)
  expect(screen.queryByRole("status")).toBeNull()
})
