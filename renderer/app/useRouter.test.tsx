/*
 * Renders the hook in a simulated browser page and checks what it leaves in the address, in
 * `window.history` and in `sessionStorage`, and which routes it hands to the application. The
 * hook's callback is a mere recorder, so a test has to call `goTo` itself to play the application
 * following a route. Tests share one browser history that can't be emptied, so its length is
 * compared with a value taken in the same test.
 */
import { act, renderHook } from "@testing-library/react"
import { beforeEach, expect, test, vi } from "vitest"
import type { AppRoute } from "../core/addresses/AppRoute.ts"
import { useRouter } from "./useRouter.ts"

const dashboard: AppRoute = { view: "projectDashboard", projectId: null, projectName: "" }
const library: AppRoute = { view: "projectLibrary", projectId: "p1", projectName: "Wine" }
const editor: AppRoute = { ...library, view: "dashboard", fileId: "f1", fileName: "wine.owl" }

beforeEach(() => {
  // Replaces the current entry alone; entries pushed by earlier tests stay behind it. The null
  // state keeps the router from taking the entry for one of its own.
  window.history.replaceState(null, "", "/")
  sessionStorage.clear()
})

/** An application that is where it is told to be. */
function openApp(start: AppRoute) {
  const handedOn = vi.fn()
  const { result, rerender } = renderHook(({ route }) => useRouter(route, handedOn), {
    initialProps: { route: start },
  })
  // The hook returns the same router object after each rendering, so this one remains valid after
  // `goTo`.
  return { router: result.current, handedOn, goTo: (route: AppRoute) => rerender({ route }) }
}

const storedViews = () =>
  JSON.parse(sessionStorage.getItem("kelvarin_route_history") ?? "[]").map(({ view }: AppRoute) => view)

async function stepBack() {
  // The listener has to be there before `back()`, which returns before the step has happened. The
  // hook's own listener was added earlier and so runs first.
  const stepped = new Promise(resolve => window.addEventListener("popstate", resolve, { once: true }))
  window.history.back()
  await act(() => stepped)
}

test("every place gets its address, and a step back hands its route on", async () => {
  const { goTo, handedOn } = openApp(dashboard)
  const length = window.history.length
  goTo(library)
  goTo(editor)
  // A new object with equal fields is no move: three calls, but two new entries.
  goTo({ ...editor })
  expect(window.location.pathname).toBe("/projects/Wine/files/wine.owl")
  expect(window.history.length).toBe(length + 2)
  expect(storedViews()).toEqual(["projectDashboard", "projectLibrary", "dashboard"])
  await stepBack()
  expect(handedOn).toHaveBeenCalledExactlyOnceWith(library, true)
})

test("knowing more of a place adds no step to the way back", () => {
  window.history.replaceState(null, "", "/projects/Wine")
  const { goTo, handedOn } = openApp(dashboard)
  // The address gives the project's name but no id, so only these fields can be known yet.
  expect(handedOn).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ view: "projectLibrary", projectName: "Wine" }),
    false,
  )
  const length = window.history.length
  goTo(library)
  expect(window.history.length).toBe(length)
  // Storage was cleared, so there is no visit mark and the entry equals the bare route.
  expect(window.history.state).toEqual(library)
})

test("a reload leads to the place that the address names, with the way back as it was", () => {
  const first = openApp(dashboard)
  first.goTo(library)
  const length = window.history.length
  const { handedOn } = openApp(dashboard)
  expect(handedOn).toHaveBeenCalledExactlyOnceWith(library, false)
  expect(window.history.length).toBe(length)
})

test("a new document in the same tab gets the tab's history back", () => {
  // The last item is no route and gets dropped. The first replaces the current entry and the
  // second is pushed, hence one entry more.
  sessionStorage.setItem("kelvarin_route_history", JSON.stringify([dashboard, library, { view: "nonsense" }]))
  const length = window.history.length
  const { handedOn } = openApp(library)
  expect(handedOn).not.toHaveBeenCalled()
  expect(window.history.length).toBe(length + 1)
  expect(window.location.pathname).toBe("/projects/Wine")
})

test("a password-reset link is opened once and its token kept nowhere", () => {
  window.history.replaceState(null, "", "/#/reset-password?token=T0ken")
  const login: AppRoute = { view: "login", isLoginView: true }
  const { handedOn, goTo } = openApp(login)
  expect(handedOn).toHaveBeenCalledExactlyOnceWith({ ...login, resetToken: "T0ken" }, false)
  goTo({ ...login })
  const kept = [JSON.stringify(sessionStorage), JSON.stringify(window.history.state), window.location.href]
  expect(kept.join()).not.toContain("T0ken")
})

test("the list keeps the last fifty places, the choice of a workspace starts it anew", () => {
  const { goTo } = openApp(dashboard)
  // With the dashboard these are 51 places, so the dashboard falls out at the front.
  for (let index = 0; index < 50; index++) goTo({ ...library, projectName: `P${index}` })
  expect(storedViews()).toHaveLength(50)
  expect(storedViews()[0]).toBe("projectLibrary")
  goTo({ view: "workspace" })
  expect(storedViews()).toEqual(["workspace"])
})

test("stepping back on the choice of a workspace changes nothing", async () => {
  const { goTo, handedOn } = openApp(dashboard)
  goTo(library)
  goTo({ view: "workspace" })
  // The step arrives at the dashboard's entry, whereupon the router pushes the workspace again.
  await stepBack()
  expect(window.location.pathname).toBe("/workspace")
  expect(handedOn).not.toHaveBeenCalled()
})

test("a step back leads nobody to the places of whoever was here before", async () => {
  const { router, goTo, handedOn } = openApp(dashboard)
  goTo(library)
  // Gives later entries a new visit mark. The library's entry lacks it, so stepping onto it
  // rewrites that entry with the login route.
  router.clearHistory()
  const login: AppRoute = { view: "login", isLoginView: true }
  goTo(login)
  await stepBack()
  expect(handedOn).not.toHaveBeenCalled()
  expect(window.location.pathname).toBe("/login")
})

test("the feedback page keeps its address while the application follows below", () => {
  window.history.replaceState(null, "", "/report-bug?project=Wine")
  const { goTo } = openApp(dashboard)
  goTo(library)
  expect(window.location.pathname).toBe("/report-bug")
})
