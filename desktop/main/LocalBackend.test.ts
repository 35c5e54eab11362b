/*
 * Runs a LocalBackend over hand-made objects through start, stop and startAgain. One shared list
 * records the order of the calls and the ports given to the proxy, which shows that the services
 * may move while the address for the page stays.
 */
import { expect, test } from "vitest"
import type { Backend } from "./Backend.ts"
import { LocalBackend } from "./LocalBackend.ts"

test("after a stop in vain the page finds the backend where it was", async () => {
  const calls: unknown[] = []
  const supervisor = {
    DESKTOP_PORT: 18083,
    SWRL_PORT: 18084,
    PROXY_PORT: 18085,
    setDesktopSecrets: () => {},
    startAll: async () => void calls.push("start"),
    stopAll: async () => void calls.push("stop"),
  }
  const proxy = {
    PROXY_PORT: 0,
    async start(...ports: number[]) {
      calls.push(ports)
      // startAgain reads this port back after the stop, so it has to outlast it: 18085 is asked
      // for again although the supervisor offers 18088 by then.
      proxy.PROXY_PORT = ports[2] ?? 0
    },
    stop: async () => {},
  }
  const loadDesktopSecrets = () => ({ created: true, sealed: false })
  const local = new LocalBackend({ supervisor, proxy, loadDesktopSecrets } as unknown as Backend)
  const lines: string[] = []
  const unused = {} as never
  await local.start(unused, unused, (level, text) => lines.push(`${level} ${text}`))
  expect(lines).toEqual([
    expect.stringMatching(/^warn .*key storage/),
    "ok Routing proxy ready on port 18085",
  ])
  await local.stop()
  // Meanwhile another program has taken ports.
  Object.assign(supervisor, { DESKTOP_PORT: 18086, SWRL_PORT: 18087, PROXY_PORT: 18088 })
  await local.startAgain()
  expect(calls).toEqual(["start", [18083, 18084, 18085], "stop", "start", [18086, 18087, 18085]])
  expect(local.address).toBe("http://127.0.0.1:18085")
})
