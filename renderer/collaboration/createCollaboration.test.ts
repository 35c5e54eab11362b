/*
 * Plays the live connection, the server and the desktop host against createCollaboration and looks
 * at what reaches the store, the notices and the page events. Each test calls start for a
 * signed-in user "me", hands a fake client to the connection callbacks and lets others speak
 * through say. Gathering, polling and the life of notices run on a fake clock, so a test must
 * advance it before it expects their results. Advancing by 0 ms lets pending answers arrive
 * without time passing.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest"
import { onPageEvent } from "../../protocol/pageEvents.ts"
import type { RemoteEditMessage } from "../../protocol/records.ts"
import { ApiError, apiClient } from "../core/apiClient.ts"
import { postToPage } from "../core/hostEnvironment.ts"
import { sharedCopy } from "../core/ontologyCopy.ts"
import { createSession } from "../core/session.ts"
import { appliedChange } from "../core/testChange.ts"
import { lockOfOther } from "./collaborationState.ts"
import { createCollaboration } from "./createCollaboration.ts"
import { describeChangeType } from "./describeRemoteEdits.ts"
import type { LiveClient } from "./liveConnection.ts"

/**
 * Answers for more than its name says: the people present, and in one test also the missed edits
 * and the time of the last change.
 */
const activeUsers = vi.spyOn(apiClient, "get")

beforeEach(() => {
  vi.useFakeTimers()
  // Nobody else is present unless a test says so. Setting it each time also replaces a lasting
  // answer of the test before, such as a 404.
  activeUsers.mockResolvedValue({ users: [] })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/** A live connection with a broker on which others can speak. */
function broker() {
  // One handler for each destination: subscribing again replaces the former one.
  const topics = new Map<string, (body: string) => void>()
  // Unlike the topics, these stay after unsubscribing. A test clears them to see what is
  // subscribed afresh.
  const headersOf = new Map<string, Readonly<Record<string, string>> | undefined>()
  const published: { destination: string; type: string }[] = []
  const client: LiveClient = {
    connected: true,
    // Unsubscribing goes by destination and not by handler, so whoever renews a subscription must
    // leave the old one first, or the new one is removed with it.
    subscribe(destination, onMessage, headers) {
      topics.set(destination, onMessage)
      headersOf.set(destination, headers)
      return () => topics.delete(destination)
    },
    publish: (destination, record) => published.push({ destination, ...(record as { type: string }) }),
  }
  // Sends text, as a connection would, so the parsing is tested too. Without a subscriber nothing
  // happens and nothing fails.
  const say = (destination: string, record: object) => topics.get(destination)?.(JSON.stringify(record))
  return { client, topics, headersOf, published, say }
}

/**
 * The user is set before the collaboration is created and started. What start returns is run when
 * the test ends, as are the functions that take the listeners off, so no listener hears the events
 * of a later test.
 */
function start() {
  const session = createSession()
  session.setState({
    user: {
      token: "t",
      userId: "me",
      username: "Me",
      email: "me@x.org",
      workspaceId: "lab",
      roles: [],
      isAdmin: false,
    },
  })
  const collaboration = createCollaboration(session)
  onTestFinished(collaboration.start())
  const remote = vi.fn()
  const own = vi.fn()
  onTestFinished(onPageEvent("remoteEditReceived", remote))
  onTestFinished(onPageEvent("ownEditReceived", own))
  // A function, because the store replaces its list with each change; a list read once would grow
  // stale.
  const notices = () => collaboration.store.getState().notifications.map(({ message }) => message)
  return { ...collaboration, ...collaboration.operations, remote, own, notices }
}

// In milliseconds from the first edit: Ana's three are told at 300. Ben at 300 and Cleo at 1200
// join them at 1300, and Ben at 2100 joins at 2300, which makes six edits by three people. At 3300
// nothing is waiting, so the gathering ends.
test("edits that come one upon another make one notice, the user's own and approved ones make none", async () => {
  const { connectionCallbacks, setCurrentProject, remote, own, notices, store } = start()
  const { client, say } = broker()
  setCurrentProject("p")
  connectionCallbacks.onConnected(client, false)
  for (const type of ["CLASS_ADDED", "PROPERTY_ADDED", "CLASS_DELETED"]) {
    say("/topic/ontology/p", { type, userId: "ana", username: "Ana", change: appliedChange({}) })
  }
  say("/topic/ontology/p", { type: "CLASS_ADDED", userId: "me", username: "Me", change: appliedChange({}) })
  // Ana sends it, but the user approved it, so it counts as the user's own. With the edit by "me"
  // that makes two.
  const approved = { type: "CHANGE_SET_APPLIED", userId: "ana", username: "Ana", reviewerId: "me" }
  say("/topic/ontology/p", { ...approved, change: appliedChange({}) })
  // Expected before the clock moves: page events are fired at once, and just the notice waits.
  expect([remote.mock.calls.length, own.mock.calls.length]).toEqual([3, 2])
  await vi.advanceTimersByTimeAsync(300)
  expect(notices()).toEqual(["3 changes by Ana"])
  for (const name of ["Ben", "Cleo", "Ben"]) {
    say("/topic/ontology/p", { type: "CLASS_ADDED", userId: name, username: name, change: appliedChange({}) })
    // Shorter than the pause of 1000 ms that ends a gathering, so each edit still falls into the
    // same notice.
    await vi.advanceTimersByTimeAsync(900)
  }
  expect(notices()).toEqual(["6 changes by Ana and 2 others"])
  // Now 5000 ms have passed and the gathering is over. The next edit gets its own notice at 5300,
  // while the former one, told at 2300, stays until 7300.
  await vi.advanceTimersByTimeAsync(2_000)
  const later = { type: "CLASS_ADDED", userId: "ana", username: "Ana", value: "Soup" }
  say("/topic/ontology/p", { ...later, change: appliedChange({}) })
  await vi.advanceTimersByTimeAsync(300)
  expect(notices()).toEqual(["6 changes by Ana and 2 others", 'Ana added "Soup"'])
  await vi.advanceTimersByTimeAsync(5_000)
  expect(store.getState().notifications).toEqual([])
})

// The since header names the version after which the broker should repeat edits. It has to follow
// what the page has really heard, or edits would be lost or told twice.
test("whoever comes back names what is known already, and hears no edit twice", () => {
  const { connectionCallbacks, setCurrentProject, noteVersion, remote } = start()
  const { client, headersOf, say } = broker()
  const since = () => headersOf.get("/topic/ontology/p")?.since
  const edit = (version: number) => ({
    type: "CLASS_ADDED",
    userId: "ana",
    change: appliedChange({ version }),
  })
  setCurrentProject("p")
  connectionCallbacks.onConnected(client, false)
  expect(since()).toBeUndefined()
  const early = edit(12)
  say("/topic/ontology/p", early)
  // The first answer about the ontology may be older than the subscription.
  noteVersion(sharedCopy("p"), 10)
  // A later answer must not move the start: edits between the two versions may not have been heard
  // yet.
  noteVersion(sharedCopy("p"), 11)
  expect(since()).toBe("10")
  // The broker repeats version 12 because it comes after 10. It was heard before, so just 12 and
  // 15 are counted.
  say("/topic/ontology/p", early)
  say("/topic/ontology/p", edit(15))
  expect(remote).toHaveBeenCalledTimes(2)
  connectionCallbacks.onConnected(client, true)
  expect(since()).toBe("15")
  // Leaving a project gives back the versions known of it. Handed in on return, they let the page
  // go on from 15; without them, as after "q" below, it starts with no since at all.
  const versions = setCurrentProject(null)
  headersOf.clear()
  setCurrentProject("p", versions)
  expect(since()).toBe("15")
  setCurrentProject("q")
  setCurrentProject("p")
  expect(since()).toBeUndefined()
})

test("whoever opens an old draft does not hear of what others did before", () => {
  const { connectionCallbacks, setCurrentProject, noteVersion } = start()
  const { client, headersOf } = broker()
  setCurrentProject("p")
  connectionCallbacks.onConnected(client, false)
  // The third argument decides where listening starts, not the draft's version. From 10 on, the
  // user would be told of all that others did up to 90.
  noteVersion({ projectId: "p", isDraft: true }, 10, 90)
  expect(headersOf.get("/topic/ontology/p")?.since).toBe("90")
})

test("messages that are none of their topic are not believed, and a right is lost and given back", async () => {
  const errors = vi.spyOn(console, "error").mockImplementation(() => {})
  vi.spyOn(console, "warn").mockImplementation(() => {})
  const { connectionCallbacks, setCurrentProject, remote, store, notices } = start()
  const { client, headersOf, say } = broker()
  setCurrentProject("p")
  connectionCallbacks.onConnected(client, false)
  // An edit without its change and, next, a user id that is a number: both are dropped, with one
  // error logged for each.
  say("/topic/ontology/p", { type: "CLASS_ADDED", userId: "ana" })
  say("/topic/presence/p", { type: "USER_JOINED", userId: 5 })
  expect([remote.mock.calls.length, store.getState().activeUsers.size]).toEqual([0, 0])
  expect(errors).toHaveBeenCalledTimes(2)
  say("/topic/workspace/lab", { type: "PROJECT_DELETED", projectId: "p" })
  // The loss is told by the workspace and again by each refusal, yet the user reads one notice.
  for (let time = 0; time < 3; time++)
    say("/user/queue/errors", { code: "WS_FORBIDDEN", destination: "/topic/ontology/p" })
  // Whoever was away reads it later.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(notices()).toEqual(["You no longer have access to this ontology."])
  headersOf.clear()
  // The news about "q" comes first and must not be mistaken for the right to "p". With "p" back,
  // its topic is subscribed again and the notice is taken away.
  for (const projectId of ["q", "p"]) say("/topic/workspace/lab", { type: "PROJECT_CREATED", projectId })
  expect([...headersOf.keys()]).toContain("/topic/ontology/p")
  expect(notices()).toEqual([])
  // The same happens again, and now the right comes back while the project is closed.
  const lose = async () => {
    say("/topic/workspace/lab", { type: "PROJECT_DELETED", projectId: "p" })
    await vi.advanceTimersByTimeAsync(0)
    return notices()
  }
  const [first] = await lose()
  setCurrentProject(null)
  setCurrentProject("p")
  expect(await lose()).toEqual([first])
})

test("where live connections are blocked the page asks for what one would tell, until it has an answer", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {})
  const { connectionCallbacks, setCurrentProject, noteVersion, remote, own, notices } = start()
  const edits = [
    { type: "CLASS_ADDED", userId: "me", change: appliedChange({ version: 11 }) },
    {
      type: "CLASS_ADDED",
      userId: "ana",
      username: "Ana",
      value: "Soup",
      change: appliedChange({ version: 12 }),
    },
  ]
  const since: unknown[] = []
  // Two questions share this spy, told apart by the end of the path. The first request for missed
  // edits fails, to show that the same version is asked for again, and that a success ends the
  // asking: since is 10 twice and not a third time.
  activeUsers.mockImplementation(async (path, query) => {
    if (!path.endsWith("/missed")) return { updatedAt: new Date(12).toISOString() }
    since.push(query?.since)
    if (since.length === 1) throw new ApiError("Busy", 500)
    return { edits }
  })
  connectionCallbacks.onDown()
  setCurrentProject("p")
  noteVersion(sharedCopy("p"), 10)
  await vi.advanceTimersByTimeAsync(5_000)
  expect(remote).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(15_000)
  // Pairs the spies with the edits by position: the first edit reached own once, the second
  // reached remote once.
  expect([own, remote].map(({ mock }) => mock.calls)).toEqual(edits.map(edit => [[edit]]))
  expect(since).toEqual([10, 10])

  activeUsers.mockRejectedValue(new ApiError("Gone", 404))
  await vi.advanceTimersByTimeAsync(5_000)
  expect(notices()).toContain("This ontology has been deleted.")
})

test("changing the project says goodbye there and joins here, with who is present", async () => {
  const { connectionCallbacks, setCurrentProject, store, notices } = start()
  const { client, published, topics, say } = broker()
  connectionCallbacks.onConnected(client, false)
  setCurrentProject("a")
  // Holds for one request, the one made on entering "b". The user is in the list too and must be
  // left out of the people shown.
  activeUsers.mockResolvedValueOnce({
    users: [{ userId: "ana", username: "Ana", color: "#123456" }, { userId: "me" }],
  })
  setCurrentProject("b")
  await vi.advanceTimersByTimeAsync(0)
  expect(published.map(({ destination, type }) => `${type} ${destination}`)).toEqual([
    "USER_JOINED /app/collab/a/presence",
    "USER_LEFT /app/collab/a/presence",
    "USER_JOINED /app/collab/b/presence",
  ])
  // The fake client drops a topic when it is left, so what is still here is what the page still
  // listens to.
  expect([...topics.keys()].filter(topic => topic.endsWith("/a"))).toEqual([])
  expect([...store.getState().activeUsers.keys()]).toEqual(["ana"])
  // People who were there before are shown without a notice; just an arrival makes one.
  expect(notices()).toEqual([])
  // Joining and leaving are gathered apart. The three who leave do so 300 ms after the arrivals
  // were told, well within the pause of 1000 ms, and still get a notice of their own.
  for (const type of ["USER_JOINED", "USER_LEFT"]) {
    for (const name of ["Ben", "Cleo", "Dora"])
      say("/topic/presence/b", { type, userId: name, username: name })
    await vi.advanceTimersByTimeAsync(300)
  }
  expect(notices()).toEqual(["Ben and 2 others joined the session", "Ben and 2 others left the session"])
})

// The list fetched after coming back replaces what was known. Ana's farewell was missed, so adding
// the list to the old one would keep her for good.
test("who left while the connection was down is gone after it is back", async () => {
  const { connectionCallbacks, setCurrentProject, store } = start()
  const reconnected = vi.fn()
  onTestFinished(onPageEvent("collaborationReconnected", reconnected))
  const { client, say } = broker()
  setCurrentProject("p")
  connectionCallbacks.onConnected(client, false)
  await vi.advanceTimersByTimeAsync(0)
  say("/topic/presence/p", { type: "USER_JOINED", userId: "ana", projectId: "p" })
  say("/topic/presence/p", { type: "USER_JOINED", userId: "ben", projectId: "p" })
  connectionCallbacks.onDown()
  expect(store.getState().connected).toBe(false)

  activeUsers.mockResolvedValueOnce({ users: [{ userId: "ben" }] })
  // True marks a return. The event for the page is expected once although onConnected is called
  // twice, so the first connection does not fire it.
  connectionCallbacks.onConnected(client, true)
  await vi.advanceTimersByTimeAsync(0)
  expect([...store.getState().activeUsers.keys()]).toEqual(["ben"])
  expect(reconnected).toHaveBeenCalledOnce()
})

test("a page says that it is offline as soon as the network is gone, and not while it begins", () => {
  const { connectionCallbacks, store } = start()
  const { client } = broker()
  const isOffline = () => store.getState().isOffline
  expect(isOffline()).toBe(false)
  connectionCallbacks.onConnected(client, false)
  // The browser's own events are enough, before the connection itself has noticed anything.
  for (const network of ["offline", "online"]) {
    window.dispatchEvent(new Event(network))
    expect(isOffline()).toBe(network === "offline")
  }
  connectionCallbacks.onDown()
  expect(isOffline()).toBe(true)
})

test("locks are shown as the broker grants them, and a refusal only to who asked", () => {
  const { connectionCallbacks, setCurrentProject, requestLock, releaseLock, store, notices } = start()
  const { client, published, say } = broker()
  setCurrentProject("p")
  connectionCallbacks.onConnected(client, false)
  requestLock("Pizza")
  expect(published.at(-1)).toMatchObject({ type: "LOCK_REQUEST", nodeId: "Pizza", userId: "me" })
  // Without a timestamp the clocks can't be compared, so the 5 is kept as it came.
  say("/topic/locks/p", { type: "LOCK_ACQUIRED", nodeId: "Pizza", userId: "me", expiresAt: 5 })
  expect(store.getState().locks.get("Pizza")).toMatchObject({ userId: "me", expiresAt: 5 })
  // The lock goes at once, without waiting for the broker to confirm it.
  releaseLock("Pizza")
  expect(store.getState().locks.size).toBe(0)
  // The server's clock is years behind.
  const times = { timestamp: 1000, expiresAt: 31_000 }
  // The lock lasts 30 seconds by the server's clock. Its end is moved by the difference between
  // now and 1000, which gives 30 seconds from now; taken as it stands, 31000 would be long past.
  say("/topic/locks/p", { type: "LOCK_ACQUIRED", nodeId: "Soup", userId: "ana", ...times })
  expect(lockOfOther(store.getState().locks, "Soup", "me")).toBeDefined()
  // In a refusal the user id is the one who asked and the name is the holder's. Ana's refusal is
  // therefore not shown to "me", and the user's own reads "Locked by Ben".
  say("/topic/locks/p", { type: "LOCK_DENIED", nodeId: "Soup", userId: "ana", username: "Ben" })
  say("/topic/locks/p", { type: "LOCK_DENIED", nodeId: "Soup", userId: "me", username: "Ben" })
  expect(notices()).toEqual(["Locked by Ben"])
})

test("a plain browser is connected only by its own connection, the desktop by its host", () => {
  vi.stubGlobal("vscode", { postMessage: vi.fn() })
  // With this flag the status sent by the host is ignored. The same message counts as soon as the
  // flag is gone.
  vi.stubGlobal("__KELVARIN_BROWSER_BRIDGE__", true)
  const { store, setCurrentProject, publishCursor } = start()
  postToPage({ type: "collaborationStatus", connected: true })
  expect(store.getState().connected).toBe(false)

  vi.stubGlobal("__KELVARIN_BROWSER_BRIDGE__", undefined)
  postToPage({ type: "collaborationStatus", connected: true })
  expect(store.getState().connected).toBe(true)
  setCurrentProject("p")
  // There is no live client in this test, so the pointer is sent through the host.
  publishCursor("Pizza", "Pizza")
  expect(window.vscode?.postMessage).toHaveBeenLastCalledWith({
    type: "cursorMoved",
    projectId: "p",
    nodeId: "Pizza",
    nodeName: "Pizza",
  })
})

test("a DL query that was asked while offline is followed once connected, until it ends", () => {
  const { connectionCallbacks } = start()
  const updates = vi.fn()
  onTestFinished(onPageEvent("dlQueryJobUpdate", updates))
  // Asked before there is a client, so the job has to be remembered and subscribed to on
  // connecting; otherwise the update below would find no handler.
  window.dispatchEvent(new CustomEvent("dlQuerySubscribe", { detail: { jobId: "j" } }))
  const { client, topics, say } = broker()
  connectionCallbacks.onConnected(client, false)
  say("/topic/dlquery/j", { jobId: "j", status: "COMPLETED" })
  expect(updates).toHaveBeenCalledOnce()
  expect(topics.has("/topic/dlquery/j")).toBe(false)
})

test("a sixth notice takes the place of the oldest", () => {
  // The clock stands still here, so the first notice goes because five are the limit and not
  // because its time is over.
  const { addNotification, notices } = start()
  for (const message of "123456")
    addNotification({ type: "info", message, userId: "x", userColor: "#000000" })
  expect(notices()).toEqual(["2", "3", "4", "5", "6"])
})

// An entity is named by its label or by the end of its IRI. Where the value of a renaming is an
// IRI, or a value is as long as 80 characters, the phrase stays general, as it does for a type
// that is not known.
test.each<[string, Partial<RemoteEditMessage>, string]>([
  ["CLASS_ADDED", { metadata: { label: "Person" } }, 'added "Person"'],
  ["CLASS_DELETED", { nodeId: "http://x.org/p#Soup" }, 'deleted "Soup"'],
  ["CLASS_RENAMED", { value: "http://x.org/p#Soup" }, "renamed a class"],
  ["CLASS_ADDED", { value: "x".repeat(80) }, "added a class"],
  ["ROLLBACK", { metadata: { description: "Took back 3 edits" } }, "took back 3 edits"],
  ["SOMETHING_NEW", {}, "made a change"],
])("%s %o reads %s", (type, edit, phrase) =>
  expect(describeChangeType(type, { type, userId: "ana", ...edit })).toBe(phrase),
)
