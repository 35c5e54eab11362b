/*
 * Tests the live connection against a real server on this machine, from single connections up to
 * the page. Tables cover which tokens are accepted, refreshed or given up on, and how long a
 * reconnect waits. Another test restarts the server under two connections, one of them stopped.
 * The last signs a user in and out around CollaborationProvider and reads whether the page is
 * live.
 */
import { act, render } from "@testing-library/react"
import { beforeEach, expect, onTestFinished, test, vi } from "vitest"
import { startServer } from "../../ontology-server/main.ts"
import { tokenFor, tokenSecret, writePeople } from "../../ontology-server/testPeople.ts"
import { temporaryFolder } from "../../ontology-server/testServer.ts"
import { AuthContext } from "../core/AuthContext.tsx"
import { updateBaseUrl } from "../core/apiClient.ts"
import { userOf } from "../core/session/AuthUser.ts"
import { createSession } from "../core/session.ts"
import { CollaborationProvider, useCollaboration } from "./CollaborationContext.tsx"
import { createStompConnection } from "./createStompConnection.ts"
import { collabReconnectDelay } from "./liveConnection.ts"

beforeEach(() => {
  vi.spyOn(console, "warn").mockImplementation(() => {})
})

/**
 * Port 0 lets the system pick a free port. A restart passes the former folder and port, and the
 * people already written there are then left alone.
 */
async function startWebServer(dataFolder?: string, port = 0) {
  const folder = dataFolder ?? (await temporaryFolder())
  if (!dataFolder) await writePeople(folder, { ann: "OWNER" })
  const server = await startServer({ dataFolder: folder, port, web: { tokenSecret } })
  let closed: Promise<void> | undefined
  // Remembers the first call's promise, because a test may close the server itself before the
  // cleanup does so again.
  const close = () => {
    closed ??= server.close()
    return closed
  }
  onTestFinished(close)
  return { folder, port: server.port, close, address: `http://127.0.0.1:${server.port}/ws` }
}

/**
 * Records the connection's callbacks as words in the order they come, so a test can compare the
 * whole course of events.
 */
function connect(address: string, token: string | undefined, refreshed?: string) {
  const events: string[] = []
  const connection = createStompConnection(address, () => ({
    getToken: () => token,
    refreshToken: async () => {
      events.push("refresh")
      return refreshed
    },
    onConnected: (_, isBack) => void events.push(isBack ? "back" : "connected"),
    onClosing: () => void events.push("closing"),
    onDown: () => void events.push("down"),
    onGiveUp: reason => void events.push(`gives up: ${reason}`),
  }))
  connection.activate()
  onTestFinished(() => connection.stop())
  return { ...connection, events }
}

const old = (age: number) => tokenFor("ann", tokenSecret, age)

// Columns are the token, what a refresh brings, and the events expected. One refresh is tried for
// an expired or forged token; if the new one is refused too, the connection gives up. Without a
// token there is no refresh at all.
test.each<[string, string | undefined, string | undefined, readonly string[]]>([
  ["a good token", old(0), undefined, ["connected"]],
  ["an expired one that is refreshed", old(7200), old(1), ["refresh", "connected"]],
  ["one whose refresh brings the same", old(7200), undefined, ["refresh", "gives up: AUTH_EXPIRED"]],
  ["one whose refresh is no better", old(7200), old(7300), ["refresh", "gives up: AUTH_EXPIRED"]],
  ["a forged one", tokenFor("ann", "guessed"), undefined, ["refresh", "gives up: AUTH_INVALID"]],
  ["none", undefined, undefined, ["gives up: AUTH_MISSING"]],
])("%s", async (_, token, refreshed, expected) => {
  const { address } = await startWebServer()
  // Where a row names no refreshed token, the refresh hands back the same one.
  const { events } = connect(address, token, refreshed ?? token)
  await expect.poll(() => events.filter(event => event !== "down")).toEqual(expected)
})

test("a lost connection comes back by itself, unless it is stopped while it waits", async () => {
  const { folder, port, address, close } = await startWebServer()
  const [kept, stopped] = [connect(address, old(0)), connect(address, old(0))]
  await expect.poll(() => [...kept.events, ...stopped.events]).toEqual(["connected", "connected"])
  await close()
  await expect.poll(() => stopped.events).toContain("down")
  // Stopping only after "down" makes sure the connection is caught while it waits to try again.
  stopped.stop()
  const before = [...stopped.events]
  // The same port keeps the address valid for the connection that is still trying.
  await startWebServer(folder, port)
  await expect.poll(() => kept.events.at(-1)).toBe("back")
  // Checked once the other connection is back, so the server was reachable and the stopped one
  // still stayed away.
  expect(stopped.events).toEqual(before)
})

// Random values 0 and 1 give the ends of the range. After 5 tries 1,000 × 32 is 32,000, capped at
// 30,000, so the wait lies between 15,000 and 30,000 ms.
test.each([
  [0, 500, 1_000],
  [1, 1_000, 2_000],
  [5, 15_000, 30_000],
  [40, 15_000, 30_000],
])("after %i failed tries it waits %i to %i ms", (tries, shortest, longest) =>
  expect([0, 1].map(random => collabReconnectDelay(tries, random))).toEqual([shortest, longest]),
)

function Connected() {
  const { connected, notifications } = useCollaboration().state
  return <p>{[connected ? "Live" : "Offline", ...notifications.map(({ message }) => message)].join(" ")}</p>
}

test("the page is connected while somebody is signed in, and never in the desktop", async () => {
  const { port } = await startWebServer()
  vi.stubGlobal("__DESKTOP_API_URL__", `http://127.0.0.1:${port}`)
  updateBaseUrl()
  // The base URL has to be worked out again once the global is gone, or it would still point to
  // this server.
  onTestFinished(() => {
    vi.unstubAllGlobals()
    updateBaseUrl()
  })
  const session = createSession()
  const page = render(
    <AuthContext value={session}>
      <CollaborationProvider>
        <Connected />
      </CollaborationProvider>
    </AuthContext>,
  )
  // Called without a token, this signs the user out.
  const signIn = (token?: string) => act(() => session.setState({ user: token ? userOf(token) : null }))
  expect(page.container.textContent).toBe("Offline")
  signIn(old(0))
  await page.findByText("Live")
  signIn()
  await page.findByText("Offline")
  signIn(tokenFor("ann", "guessed"))
  await page.findByText("Offline Live collaboration disconnected. Sign in again to reconnect.")
  signIn(old(0))
  // Only the start is matched, as the notice from the refused token may still follow it.
  await page.findByText(/^Live/)

  // With this global set, isInPageCollaboration no longer holds, so even a good token leaves the
  // page offline.
  vi.stubGlobal("vscode", { postMessage: vi.fn() })
  signIn(old(1))
  await page.findByText(/^Offline/)
})
