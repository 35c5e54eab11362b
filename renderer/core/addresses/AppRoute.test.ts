/*
 * Checks that routes and addresses translate into each other, in both directions and for both
 * kinds of page. Web pages are tested through the window's own address, pages that are documents
 * of their own through URL objects passed in.
 */
import { beforeEach, describe, expect, test } from "vitest"
import { type AppRoute, parseRouteFromUrl, routeToUrl } from "./AppRoute.ts"

// Parsing reads the window's address by default, so one test's address must not reach the next.
beforeEach(() => window.history.replaceState(null, "", "/"))

const path = (route: AppRoute) => routeToUrl(route).replace(window.location.origin, "")

// An empty file name counts as none, and a reset token stays out of the written address.
test.each<[AppRoute, string]>([
  [{ view: "projectLibrary", projectName: "a/b" }, "/projects/a%2Fb"],
  [{ view: "projectLibrary" }, "/projects"],
  [{ view: "projectDashboard", projectName: "P" }, "/projects"],
  [{ view: "dashboard", projectName: "P", fileName: "" }, "/projects/P/editor"],
  [{ view: "dashboard", projectName: "P", fileName: "wine $&.owl" }, "/projects/P/files/wine%20%24%26.owl"],
  [{ view: "dashboard" }, "/editor"],
  [{ view: "invitation", inviteToken: "a b" }, "/invitation?token=a%20b"],
  [{ view: "login", isLoginView: true, resetToken: "secret" }, "/login"],
])("%j has the address %s", (route, address) => expect(path(route)).toBe(address))

// Not every pair works backwards: incomplete or unknown paths below "/projects" fall back to the
// list, and "100%" is kept because it cannot be decoded.
describe("reading an address", () => {
  test.each<[string, AppRoute | null]>([
    ["/projects/a%2Fb", { view: "projectLibrary", projectName: "a/b" }],
    ["/projects/100%", { view: "projectLibrary", projectName: "100%" }],
    ["/projects/P/editor", { view: "dashboard", projectName: "P" }],
    ["/projects/P/files/F", { view: "dashboard", projectName: "P", fileName: "F" }],
    ["/projects/P/files", { view: "projectDashboard" }],
    ["/projects/P/x/y", { view: "projectDashboard" }],
    ["/anything#/invite?invite=abc", { view: "invitation", inviteToken: "abc" }],
    ["/reset-password?token=xyz", { view: "login", isLoginView: true, resetToken: "xyz" }],
    ["/verify-email?token=x", null],
    ["/download", null],
    ["/", null],
  ])("%s", (address, route) => {
    window.history.replaceState(null, "", address)
    expect(parseRouteFromUrl()).toEqual(route)
  })
})

test.each([
  ["app://studio/index.html?v=2#/login", "app://studio/index.html#/projects/Wine"],
  ["file:///opt/studio/index.html", "file:///opt/studio/index.html#/projects/Wine"],
])("a page that is a document of its own keeps its address: %s", (page, address) => {
  const route: AppRoute = { view: "projectLibrary", projectName: "Wine" }
  expect(routeToUrl(route, new URL(page))).toBe(address)
  expect(parseRouteFromUrl(new URL(address))).toEqual(route)
  // A folder named "projects" on the disk is no route, since only the part behind "#" counts here.
  expect(parseRouteFromUrl(new URL("file:///opt/projects/index.html"))).toBeNull()
})
