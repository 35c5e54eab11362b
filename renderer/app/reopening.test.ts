/*
 * Plays a returning user's visit and checks which project and file end up selected. Each test
 * builds a page with `openPage`, which joins a real app state, the real `handleRouteChange` and
 * canned server answers, then awaits `begin` and compares the pair from `place`. Local storage,
 * session storage and the address carry the user's past, so they are set before `begin` runs and
 * are reset around each test.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { ApiError, apiClient } from "../core/apiClient.ts"
import { createAppState } from "../core/appState.ts"
import { notificationService } from "../core/notificationService.ts"
import { handleRouteChange } from "./applyRoute.ts"
import { freshDashboard } from "./projectAndFileChoice.ts"
import { createReopening } from "./reopening.ts"

beforeEach(() => {
  for (const level of ["log", "warn"] as const) vi.spyOn(console, level).mockImplementation(() => {})
  // Forgetting a place writes to the server, so the stub keeps that local and lets tests look at
  // the calls.
  vi.spyOn(apiClient, "put").mockResolvedValue({})
  localStorage.clear()
  // A tab mark left by an earlier test would make the next tab count as an old one, and no file
  // would open.
  sessionStorage.clear()
})
afterEach(() => {
  window.history.replaceState(null, "", "/")
  vi.restoreAllMocks()
})

const nowhere = { projectId: null, projectName: null, fileId: null, fileName: null }
const wine = { projectId: "p1", projectName: "Wine", fileId: "f1", fileName: "wine.ttl" }

/**
 * Set the address before calling this: `createReopening` reads the pathname once, when it is made.
 * `minutesAway` dates the last editor activity.
 */
function openPage(answers: Record<string, unknown>, minutesAway = 10) {
  localStorage.setItem("kelvarin_lastEditorActiveAt", String(Date.now() - minutesAway * 60_000))
  vi.spyOn(apiClient, "get").mockImplementation(async url => {
    // Answers are keyed by path without the query. A path that is not listed fails with 404, which
    // is how a test says that a project is gone.
    const answer = answers[url.replace(/\?.*/, "")]
    if (answer === undefined) throw new ApiError("Not found", 404)
    if (answer instanceof Error) throw answer
    return answer as never
  })
  const store = createAppState()
  const go = (route: Parameters<typeof handleRouteChange>[1]) => handleRouteChange(store, route)
  const reopening = createReopening(store, route => go({ view: "projectDashboard", ...route }))
  const place = () => {
    const { selectedProjectId, selectedFileId } = store.getState()
    return [selectedProjectId, selectedFileId]
  }
  return { reopening, go, place }
}

/**
 * Empty objects are enough for the projects, since reopening only cares whether the request
 * succeeds.
 */
const known = { "/api/auth/last-opened": wine, "/api/projects/p1": {}, "/api/projects/p2": {} }

// The limit is 30 minutes: 10 is below it and opens the file, 31 is above it and opens only the
// project.
test.each([
  [10, ["p1", "f1"]],
  [31, ["p1", null]],
])("after %i minutes a new tab opens %o", async (minutes, expected) => {
  const { reopening, place } = openPage(known, minutes)
  await reopening.begin()
  expect(place()).toEqual(expected)
})

test("signing in again in the same tab opens the project, not the file", async () => {
  // With this mark the tab is not new, so even 10 minutes of absence do not bring back the file.
  sessionStorage.setItem("kelvarin_tab_active", "true")
  const { reopening, place } = openPage(known)
  await reopening.begin()
  expect(place()).toEqual(["p1", null])
})

// The server names p1 without a file. A local record of p1 supplies the missing file, while one of
// p2 is ignored as a whole.
test.each([
  ["p1", ["p1", "local"]],
  ["p2", ["p1", null]],
])("a file that this browser remembers of %s", async (projectId, expected) => {
  const local = { ProjectId: projectId, ProjectName: "Wine", FileId: "local", FileName: "local.ttl" }
  for (const [name, value] of Object.entries(local))
    localStorage.setItem(`kelvarin_lastWorkspace${name}`, value)
  const server = { ...wine, fileId: null, fileName: null }
  const { reopening, place } = openPage({ ...known, "/api/auth/last-opened": server })
  await reopening.begin()
  expect(place()).toEqual(expected)
})

test("whoever goes somewhere meanwhile stays there", async () => {
  const { reopening, go, place } = openPage(known)
  const opening = reopening.begin()
  // `begin` has already sent its first request here, so the answer arrives after the move and is
  // dropped.
  go(freshDashboard)
  await opening
  expect(place()).toEqual([null, null])
})

test("a project that is gone is forgotten", async () => {
  const { reopening, place } = openPage({ "/api/auth/last-opened": wine })
  await reopening.begin()
  expect(place()).toEqual([null, null])
  expect(vi.mocked(apiClient.put)).toHaveBeenCalledWith("/api/auth/last-opened", nowhere, expect.anything())
})

// Only 403 and 404 count as a lost project. Undefined is an error without any status.
test.each([503, undefined])("a project is not forgotten because the server fails (%s)", async status => {
  const failure = new ApiError("Busy", status)
  const { reopening, place } = openPage({ "/api/auth/last-opened": wine, "/api/projects/p1": failure })
  await reopening.begin()
  expect(place()).toEqual([null, null])
  expect(vi.mocked(apiClient.put)).not.toHaveBeenCalled()
})

// `%20` is decoded before names are compared; an extra segment or a broken escape names no place.
// Even then p1, the last place, stays closed, because the path starts with `/projects/`.
test.each([
  ["/projects/Red%20Wine/files/wine.ttl", ["p2", "f2"]],
  ["/projects/Red%20Wine/files/gone.ttl", ["p2", null]],
  ["/projects/Red%20Wine/files/wine.ttl/more", [null, null]],
  ["/projects/Wine/files/%E0%A4%A", [null, null]],
  ["/projects/Red%20Wine", ["p2", null]],
  ["/projects/Gone", [null, null]],
])("the page opened on %s", async (path, expected) => {
  window.history.replaceState(null, "", path)
  const { reopening, place } = openPage({
    ...known,
    "/api/projects/my": { projects: [{ projectId: "p2", name: "Red Wine" }] },
    "/api/projects/p2/files": { files: [{ id: "f2", name: "wine.ttl" }] },
  })
  await reopening.begin()
  expect(place()).toEqual(expected)
})

test("a link to another file of a project that this tab has shown opens the file", async () => {
  window.history.replaceState(null, "", "/projects/Wine/files/red.ttl")
  const { reopening, go, place } = openPage({
    "/api/projects/my": { projects: [{ projectId: "p1", name: "Wine" }] },
    "/api/projects/p1/files": { files: [{ id: "f2", name: "red.ttl" }] },
  })
  // A selected project normally stops `begin`; it goes on here because the address names a file
  // and none is selected.
  go({ view: "projectLibrary", projectId: "p1", projectName: "Wine" })
  await reopening.begin()
  expect(place()).toEqual(["p1", "f2"])
})

test("a link waits for the signing in and for the choice of a workspace", async () => {
  window.history.replaceState(null, "", "/projects/Wine/files/wine.ttl")
  const { reopening, go, place } = openPage({
    "/api/projects/my": { projects: [{ projectId: "p1", name: "Wine" }] },
    "/api/projects/p1/files": { files: [{ id: "f1", name: "wine.ttl" }] },
  })
  const opening = reopening.begin()
  // Unlike an ordinary move, this one does not cancel the link: `begin` lets a zero delay pass
  // before its first request, and only later moves count.
  go(freshDashboard)
  await opening
  expect(place()).toEqual(["p1", "f1"])
})

test("whoever follows a link hears of it when the server does not answer", async () => {
  window.history.replaceState(null, "", "/projects/Wine/files/wine.ttl")
  const told = vi.spyOn(notificationService, "error").mockImplementation(() => {})
  const { reopening } = openPage({ "/api/projects/my": new ApiError("Network error.") })
  await reopening.begin()
  expect(told).toHaveBeenCalledExactlyOnceWith("Link Not Opened", "“wine.ttl”: Network error.")
})
