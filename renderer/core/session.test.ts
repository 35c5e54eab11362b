/*
 * Runs the session against a fake server: the API client's `get`, `post` and `put` look up what a
 * test has put in `answers` and note each call in `requests`. A test fills the storage, the host
 * globals and the answers, opens the page, calls operations on the state and reads it again. Other
 * tabs and the code editor's host are played by events dispatched on `window`.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest"
import { ApiError, apiClient } from "./apiClient.ts"
import { clearSessionCache, userScopedKey } from "./session/sessionCleanup.ts"
import { createSession, type Session } from "./session.ts"
import { testToken } from "./testToken.ts"

/**
 * An `Error` is thrown, a function is called with the request's body, and anything else is
 * returned as it stands.
 */
type Answer = unknown | Error | ((body: unknown) => unknown)

/** What the server answers, by method and path; anything else is answered with an empty record. */
let answers: Record<string, Answer> = {}
let requests: string[] = []
let session: Session
let stop: () => void

beforeEach(() => {
  answers = {}
  requests = []
  stop = () => {}
  for (const level of ["log", "warn", "error"] as const) vi.spyOn(console, level).mockImplementation(() => {})
  for (const method of ["get", "post", "put"] as const) {
    // The answer is looked up when the request comes, so a test may change it between two calls.
    // The name is noted first, which leaves failed requests in the list as well.
    vi.spyOn(apiClient, method).mockImplementation(async (url: string, body?: unknown) => {
      const name = `${method.toUpperCase()} ${url}`
      requests.push(name)
      const answer = answers[name]
      if (answer instanceof Error) throw answer
      return typeof answer === "function" ? answer(body) : (answer ?? {})
    })
  }
})

afterEach(() => {
  stop()
  delete window.desktopBridge
  delete window.vscode
  vi.restoreAllMocks()
  vi.useRealTimers()
})

function openPage(): Session {
  // Creating the session already restores what is stored, so the token and the host must be in
  // place before this.
  session = createSession()
  stop = session.start()
  return session
}

const state = () => session.getState()
/**
 * `exp` counts in seconds, `Date.now()` in milliseconds.
 */
const hourFromNow = () => Math.floor(Date.now() / 1000) + 3600
const ann = { userId: "ann", sub: "Ann", email: "ann@x.example" }
const annInWorkspace = { ...ann, workspaceId: "w1", workspaceName: "Lab", workspaceRole: "MEMBER" }

/** A request that stays open until the test answers it. */
function openRequest() {
  let finish: (answer: unknown) => void = () => {}
  const answered = new Promise(resolve => {
    finish = resolve
  })
  // `answer` is a function, so the fake server calls it and then waits on the promise that is
  // still open.
  return { answer: () => answered, finish: (answer: unknown) => finish(answer) }
}

describe("opening the page", () => {
  test("a stored token signs its user in at once", () => {
    localStorage.setItem("authToken", testToken({ ...annInWorkspace, exp: hourFromNow() }))
    expect(openPage().getState()).toMatchObject({
      loading: false,
      needsWorkspaceSelection: false,
      user: { userId: "ann", username: "Ann", workspaceId: "w1", workspaceRole: "MEMBER" },
    })
  })

  test("an expired token goes without a word", () => {
    // `exp: 1` is one second into 1970, long past. The token is removed, but without the message
    // that a session running out on an open page leaves.
    localStorage.setItem("authToken", testToken({ ...ann, exp: 1 }))
    expect(openPage().getState()).toMatchObject({ loading: false, user: null, sessionExpiredMessage: null })
    expect(localStorage.getItem("authToken")).toBeNull()
  })

  // The columns are deployment, administrator and the expected choice. Either a deployment or
  // administrator rights suffice to demand a workspace; with neither, as in the first row, the
  // user goes on without one.
  test.each([
    [undefined, false, false],
    [undefined, true, true],
    ["cloud", false, true],
    ["self-hosted", false, true],
  ])(
    "without a workspace, deployment %s, administrator %s: must choose one %s",
    (deployment, isAdmin, must) => {
      if (deployment) localStorage.setItem("deploymentType", deployment)
      localStorage.setItem("authToken", testToken({ ...ann, isAdmin }))
      expect(openPage().getState().needsWorkspaceSelection).toBe(must)
    },
  )

  test("the desktop's user is there from the start and never leaves", async () => {
    Object.assign(window, { desktopBridge: { getProfile: async () => ({ name: "Zoë" }) } })
    localStorage.setItem("authToken", testToken(ann))
    const { logout, switchWorkspace, refreshPermissions } = openPage().getState()
    expect(state().user).toMatchObject({ userId: "desktop-user-local", token: "", username: "Desktop User" })
    await expect.poll(() => state().user?.username).toBe("Zoë")
    // From here several ways out are tried in turn: signing out, leaving the workspace, clearing
    // the cache, refreshing and a refused request. None may remove the user or the stored token,
    // nor reach the server.
    logout()
    switchWorkspace()
    clearSessionCache()
    await refreshPermissions()
    apiClient.onUnauthorized?.()
    expect(state().user).toMatchObject({ workspaceId: "desktop-workspace-local" })
    expect(localStorage.getItem("authToken")).not.toBeNull()
    expect(requests).toEqual([])
  })

  test("in the code editor the host hands over the token", () => {
    const posted = vi.fn()
    window.vscode = { postMessage: posted }
    openPage()
    expect(state().loading).toBe(true)
    expect(posted).toHaveBeenCalledWith({ type: "requestAuthToken" })
    const handOver = (token: string) =>
      window.dispatchEvent(new MessageEvent("message", { data: { type: "storedAuthToken", token } }))
    handOver(testToken(annInWorkspace))
    expect(state()).toMatchObject({ loading: false, user: { workspaceId: "w1" } })
    state().switchWorkspace()
    // The host sends the token for `w1` once more. The user stays signed in but must not be
    // carried back into the workspace just left.
    handOver(testToken(annInWorkspace))
    expect(state()).toMatchObject({ needsWorkspaceSelection: true, user: { userId: "ann" } })
    expect(state().user?.workspaceId).toBeUndefined()
  })
})

describe("in the code editor", () => {
  const posted = vi.fn()
  const handOver = (token: string | null) =>
    window.dispatchEvent(new MessageEvent("message", { data: { type: "storedAuthToken", token } }))
  const ben = testToken({ userId: "ben" })

  beforeEach(() => {
    window.vscode = { postMessage: posted }
    vi.useFakeTimers()
  })

  test("a host that does not answer holds nobody up, and still counts when it does", () => {
    localStorage.setItem("authToken", testToken(annInWorkspace))
    openPage()
    // The host has ten seconds: at 9,999 ms the page still waits, and one more millisecond makes
    // it fall back on the token in the browser.
    vi.advanceTimersByTime(9_999)
    expect(state().loading).toBe(true)
    vi.advanceTimersByTime(1)
    expect(state()).toMatchObject({ loading: false, user: { userId: "ann" } })
    handOver(ben)
    expect(state().user?.userId).toBe("ben")
  })

  test("whoever has signed in on the form stays when the host answers late", async () => {
    openPage()
    vi.advanceTimersByTime(10_000)
    expect(state()).toMatchObject({ loading: false, user: null })
    // `iat` decides: the form's token is from 2, so the host's from 1 is passed over both times
    // and the one from 3 is taken, though it names another user.
    answers["POST /api/auth/login"] = { token: testToken({ ...ann, iat: 2 }) }
    await state().login("ann", "secret")
    // It was asked more than once.
    for (const _ of ["requestAuthToken", "webviewReady"]) handOver(testToken({ userId: "ben", iat: 1 }))
    expect(state().user?.userId).toBe("ann")
    handOver(testToken({ userId: "ben", iat: 3 }))
    expect(state().user?.userId).toBe("ben")
  })

  // The session that ends here has a token from 2. Afterwards one from 1 and the same one again
  // are refused, while one from 3 is let in.
  test.each([
    ["somebody else's", { userId: "ben", iat: 1 }],
    ["the one just ended", { ...ann, iat: 2 }],
  ])("whoever has signed out is not signed in by a late answer with %s", async (_, late) => {
    openPage()
    vi.advanceTimersByTime(10_000)
    answers["POST /api/auth/login"] = { token: testToken({ ...ann, iat: 2 }) }
    await state().login("ann", "secret")
    state().logout()
    handOver(testToken(late))
    expect([state().user, localStorage.getItem("authToken")]).toEqual([null, null])
    handOver(testToken({ ...ann, iat: 3 }))
    expect(state().user?.userId).toBe("ann")
  })

  test("an older token of the same user takes nothing back", () => {
    const issued = (iat: number) => testToken({ ...ann, iat, email: `${iat}@x.example` })
    openPage()
    handOver(issued(2))
    handOver(issued(1))
    expect([state().user?.email, localStorage.getItem("authToken")]).toEqual(["2@x.example", issued(2)])
    handOver(issued(3))
    expect(state().user?.email).toBe("3@x.example")
  })

  test("signing out takes the keys away from the host, too", () => {
    openPage()
    handOver(ben)
    state().logout()
    expect(posted).toHaveBeenCalledWith({ type: "clearZoteroConfig" })
    expect(posted).toHaveBeenCalledWith({ type: "logout" })
  })
})

describe("signing in", () => {
  test("a wrong password shows only its own reason", async () => {
    openPage()
    answers["POST /api/auth/login"] = () => {
      // Reports a refused request before the error reaches the caller. With nobody signed in, that
      // report must not turn into a message about an ended session.
      apiClient.onUnauthorized?.()
      throw new ApiError("Wrong password", 401)
    }
    await expect(state().login("ann", "x")).rejects.toThrow(/^Login failed: Wrong password$/)
    expect(state().sessionExpiredMessage).toBeNull()
  })

  test("goes back to the last workspace in the cloud, and works without it when that fails", async () => {
    localStorage.setItem("deploymentType", "cloud")
    localStorage.setItem("lastWorkspaceId", "w1")
    openPage()
    answers["POST /api/auth/login"] = { token: testToken(ann) }
    // The sign-in token names no workspace, so `w1` and the role come from this grant, here
    // wrapped in `data`; its `role` becomes `workspaceRole`.
    answers["POST /api/workspaces/w1/select"] = {
      data: { jwt: testToken(ann), workspaceId: "w1", workspaceName: "Lab", role: "OWNER" },
    }
    await state().login("ann", "secret")
    expect(state()).toMatchObject({
      needsWorkspaceSelection: false,
      user: { userId: "ann", workspaceId: "w1", workspaceRole: "OWNER" },
    })

    // The selection now fails, yet `login` must not reject: the user is signed in and has to
    // choose a workspace.
    answers["POST /api/workspaces/w1/select"] = new ApiError("Gone", 404)
    answers["PUT /api/auth/update-role"] = { jwt: testToken(ann), roles: ["ROLE_USER"] }
    await state().login("ann", "secret")
    expect(state()).toMatchObject({ needsWorkspaceSelection: true, user: { userId: "ann" } })
  })

  test("a server under maintenance shows that in place of an error", async () => {
    openPage()
    answers["POST /api/auth/login"] = new ApiError("Busy", 503, { message: "Back at noon" })
    // Resolves although the request failed; the text shown comes from the error's body, not from
    // its own "Busy".
    await state().login("ann", "secret")
    expect(state()).toMatchObject({ maintenanceActive: true, maintenanceMessage: "Back at noon", user: null })
  })

  test("a sign-up without a token asks for the confirmation of the address", async () => {
    openPage()
    expect(await state().signup("Ann", "ann@x.example", "secret")).toMatchObject({
      requiresVerification: true,
      email: "ann@x.example",
    })
    // This refusal comes in an ordinary answer, not as a thrown error, and still has to reject.
    answers["POST /api/auth/signup"] = { error: "Name is taken" }
    await expect(state().signup("Ann", "ann@x.example", "secret")).rejects.toThrow(/^Name is taken$/)
  })
})

describe("while signed in", () => {
  beforeEach(() => {
    localStorage.setItem("authToken", testToken({ ...annInWorkspace, exp: hourFromNow() }))
    localStorage.setItem("deploymentType", "cloud")
  })

  test.each([
    ["lives on", {}, "ann"],
    ["has ended on the server", new ApiError("Unauthorized", 401), undefined],
  ])("a refused request shows whether the session %s", async (_, refreshed, userId) => {
    localStorage.setItem("authToken", testToken({ ...ann, exp: hourFromNow() }))
    openPage()
    answers["GET /api/auth/refresh"] = refreshed
    apiClient.onUnauthorized?.()
    // Waiting for the request first matters where the session lives on: the user is there already,
    // and the next check would pass before anything was asked.
    await expect.poll(() => requests).toContain("GET /api/auth/refresh")
    await expect.poll(() => state().user?.userId).toBe(userId)
  })

  test("somebody who signs in in another tab is signed in here too", () => {
    openPage()
    // A browser sends this event only to the other tabs, so the test has to dispatch it itself.
    const storage = (claims: object) =>
      window.dispatchEvent(
        new StorageEvent("storage", {
          key: "authToken",
          newValue: testToken({ ...claims, exp: hourFromNow() }),
        }),
      )
    // This token names no workspace; as the user is the same, the one known here fills the gap.
    storage(ann)
    expect(state().user?.workspaceId).toBe("w1")
    storage({ userId: "bob", sub: "Bob" })
    expect(state().user?.username).toBe("Bob")
  })

  test("whoever signs out in one tab leaves nothing to see in the others", () => {
    openPage()
    localStorage.removeItem("authToken")
    window.dispatchEvent(new StorageEvent("storage", { key: "authToken", newValue: null }))
    expect(state().user).toBeNull()
  })

  test("who signs in again in another tab goes on here, in the same workspace", async () => {
    openPage()
    localStorage.removeItem("authToken")
    window.dispatchEvent(new StorageEvent("storage", { key: "authToken", newValue: null }))
    // The other tab's token names no workspace, so this page has to select `w1` again, where its
    // user was when the session ended.
    answers["POST /api/workspaces/w1/select"] = {
      jwt: testToken({ ...annInWorkspace, exp: hourFromNow() }),
      workspaceId: "w1",
    }
    const newValue = testToken({ ...ann, exp: hourFromNow() })
    localStorage.setItem("authToken", newValue)
    window.dispatchEvent(new StorageEvent("storage", { key: "authToken", newValue }))
    await expect.poll(() => state().user?.workspaceId).toBe("w1")
    expect(state().needsWorkspaceSelection).toBe(false)
  })

  test("a session that another tab has renewed goes on when the token known here runs out", () => {
    // Must come before the page opens, or the timers it sets would run on the real clock.
    vi.useFakeTimers()
    openPage()
    // Only the storage changes, without an event, so the page must look there when its own token
    // runs out.
    localStorage.setItem("authToken", testToken({ ...annInWorkspace, exp: hourFromNow() + 3600 }))
    // These are 61 minutes: past the first token's 60, short of the renewed one's 120.
    vi.advanceTimersByTime(3_660_000)
    expect(state().user).not.toBeNull()
  })

  test("a session that expires ends with a message", () => {
    vi.useFakeTimers()
    openPage()
    apiClient.onUnauthorized?.()
    expect(state().user).not.toBeNull()
    vi.advanceTimersByTime(3_660_000)
    expect(state()).toMatchObject({
      user: null,
      sessionExpiredMessage: "Session expired. Please login again.",
    })
  })

  test("answers that come after the sign-out change nothing", async () => {
    openPage()
    const selection = openRequest()
    answers["POST /api/workspaces/w1/select"] = selection.answer
    const refresh = state().refreshPermissions()
    state().logout()
    // The same grant is tried twice: as the late answer to the refresh, and handed over directly
    // once the user is signed out.
    const grant = { jwt: testToken(annInWorkspace), workspaceId: "w1" }
    selection.finish(grant)
    await refresh
    await state().selectWorkspace(grant)
    expect(state().user).toBeNull()
    expect(localStorage.getItem("authToken")).toBeNull()
  })

  test("refreshed permissions do not lead back into a workspace that the user has left", async () => {
    openPage()
    const selection = openRequest()
    answers["POST /api/workspaces/w1/select"] = selection.answer
    const refresh = state().refreshPermissions()
    state().switchWorkspace()
    selection.finish({ jwt: testToken(annInWorkspace), workspaceId: "w1" })
    await refresh
    expect(state().needsWorkspaceSelection).toBe(true)
    expect(state().user?.workspaceId).toBeUndefined()

    await state().selectWorkspace({ skipWorkspace: true })
    // Without a workspace the refresh goes through this request. Its token names `w1`, yet the
    // user has chosen to work without one, so the new roles count and the workspace does not.
    answers["GET /api/auth/refresh"] = { jwt: testToken({ ...annInWorkspace, roles: ["ROLE_USER"] }) }
    await state().refreshPermissions()
    expect(state()).toMatchObject({ needsWorkspaceSelection: false, user: { roles: ["ROLE_USER"] } })
    expect(state().user?.workspaceId).toBeUndefined()
  })

  test("a grant without a role takes it from its token", async () => {
    openPage()
    // The grant has no `role`, so the claim in its token counts.
    await state().selectWorkspace({
      jwt: testToken({ ...ann, workspaceId: "w2", workspaceRole: "ADMIN" }),
      workspaceId: "w2",
      workspaceName: "Field",
    })
    expect(state().user).toMatchObject({
      workspaceId: "w2",
      workspaceName: "Field",
      workspaceRole: "ADMIN",
    })
  })

  test("signing out leaves nothing of the user but the choice of the server", () => {
    openPage()
    const signedOut = vi.fn()
    window.addEventListener("kelvarin:signed-out", signedOut, { once: true })
    // Keys of different kinds, one of them scoped to another user: all of them must go at the
    // sign-out.
    const traces = [
      "zoteroApiKey",
      "zoteroUserId",
      "kelvarin_llm_api_key",
      "draft_p1",
      userScopedKey("x", "bob"),
    ]
    for (const key of traces) localStorage.setItem(key, "1")
    sessionStorage.setItem("kelvarin.assistant.sessionKey", "1")
    state().logout()
    for (const trace of traces) expect(localStorage.getItem(trace)).toBeNull()
    expect(localStorage.getItem("deploymentType")).not.toBeNull()
    expect(sessionStorage).toHaveLength(0)
    expect(signedOut).toHaveBeenCalledOnce()
  })
})
