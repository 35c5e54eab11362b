/*
 * Sends routes through handleRouteChange into a fresh store and reads the resulting state. Names
 * are resolved through the map that earlier routes have filled, so the order of calls inside a
 * test is part of what it checks.
 */
import { beforeEach, expect, test, vi } from "vitest"
import type { AppRoute } from "../core/addresses/AppRoute.ts"
import { apiClient } from "../core/apiClient.ts"
import { type AppStore, createAppState } from "../core/appState.ts"
import { handleRouteChange } from "./applyRoute.ts"

let store: AppStore

beforeEach(() => {
  vi.spyOn(console, "log").mockImplementation(() => {})
  vi.spyOn(apiClient, "put").mockResolvedValue({})
  store = createAppState()
})

function goTo(route: AppRoute) {
  handleRouteChange(store, route)
  return store.getState()
}

test("a name leads to its project only while one project bears it", () => {
  const open = (projectName: string, projectId?: string) =>
    goTo({ view: "projectLibrary", projectName, projectId }).selectedProjectId
  open("Wine", "p1")
  open("Food", "p2")
  // The detour over Food matters: a name equal to the open project's keeps the open id and never
  // reaches the map.
  expect(open("Wine")).toBe("p1")
  // A second id for Wine turns its entry into null, and later visits leave it null.
  open("Wine", "p3")
  open("Food", "p2")
  expect(open("Wine")).toBeNull()
  expect(open("constructor")).toBeNull()
})

test("a file's name leads to it in its own project only", () => {
  const open = (projectId: string | undefined, projectName: string, fileId?: string) =>
    goTo({ view: "dashboard", projectId, projectName, fileId, fileName: "wine.ttl" }).selectedFileId
  open("p1", "Wine", "f1")
  // The file map is keyed by project and name, so p1/wine.ttl does not answer for p2/wine.ttl.
  expect(open("p2", "Food")).toBeNull()
  expect(open(undefined, "Unknown")).toBeNull()
  expect(open(undefined, "Wine")).toBe("f1")
})

test("an absent field changes nothing, a null clears", () => {
  const file = { selectedFileId: "f1", selectedFileName: "wine.owl" }
  goTo({ view: "dashboard", projectId: "p1", projectName: "Wine", fileId: "f1", fileName: "wine.owl" })
  expect(goTo({ view: "login" })).toMatchObject({ selectedProjectId: "p1", ...file })
  // Undefined fields are filtered out before the state is set, but null passes and overwrites.
  expect(goTo({ view: "projectLibrary", fileId: null })).toMatchObject({
    selectedProjectId: "p1",
    selectedFileId: null,
  })
  expect(goTo({ view: "projectDashboard" })).toMatchObject({
    selectedProjectId: null,
    selectedProjectName: "",
  })
})

test("the editor opens without a project, and then nobody must choose a workspace", () => {
  expect(goTo({ view: "dashboard" })).toMatchObject({
    selectedFileId: "__editor__",
    skipWorkspaceRequested: true,
  })
})

test("the deployment is asked for anew where its address leads", () => {
  expect(goTo({ view: "deployment" }).deploymentType).toBeNull()
  expect(goTo({ view: "deployment", deploymentType: "cloud" }).deploymentType).toBe("cloud")
})
