import { expect, test, vi } from "vitest"
import { runInThread } from "./runInThread.ts"

const system = vi.hoisted(() => ({ hasThreads: false }))
vi.mock("../startThread.ts", async original => {
  const { startThread } = await original<typeof import("../startThread.ts")>()
  return {
    startThread: (...args: Parameters<typeof startThread>) => {
      if (!system.hasThreads) throw new Error("EAGAIN")
      return startThread(...args)
    },
  }
})

test("where the system has no more threads, a task fails and the next one can do its work", async () => {
  const record = () => runInThread("parseRecord", Buffer.from('{"a":1}'))
  await expect(record()).rejects.toThrow("EAGAIN")
  system.hasThreads = true
  const answer = record()
  // None is left for the one that would start ahead of its task.
  system.hasThreads = false
  expect(await answer).toEqual({ a: 1 })
  await expect(record()).rejects.toThrow("EAGAIN")
})
