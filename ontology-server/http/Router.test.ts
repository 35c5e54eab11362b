/*
 * Registers overlapping paths in one router and checks which of them wins and what its parameters
 * hold. Further tests cover the types of `on` and the requests that end without a route.
 */
import { expect, test } from "vitest"
import type { RouteName } from "../../protocol/routes/routes.ts"
import { Router } from "./Router.ts"

const router = new Router()
const paths = ["/a/{id}", "/a/my", "/a/{id}/files/{file}", "/a/my/{other}/files", "/{any}/last"]
const handlers = new Map<string, () => object>(paths.map(path => [path, () => ({ path })]))
for (const [path, handler] of handlers) router.on(`GET ${path}` as RouteName, handler as () => never)

// In the third case "my" first matches as a word, but "/a/my/{other}/files" fails at the last
// segment, so the search goes back and takes "my" as the id. Segments are split before they are
// decoded, and decoded once: "f%2F1%2525" stays one segment and becomes "f/1%25".
test.each([
  ["/a/x1", "/a/{id}", { id: "x1" }],
  ["/a/my", "/a/my", {}],
  ["/a/my/files/f%2F1%2525", "/a/{id}/files/{file}", { id: "my", file: "f/1%25" }],
  ["/a/my/x/files/", "/a/my/{other}/files", { other: "x" }],
  ["/a/last", "/a/{id}", { id: "last" }],
  ["/b/last", "/{any}/last", { any: "b" }],
])("%s is answered by %s", (path, expected, params) => {
  const found = router.find("GET", path)
  expect(found?.params).toEqual(params)
  expect(found?.route.handler).toBe(handlers.get(expected))
})

// The type checker does the main work: it complains about an expected error that does not occur.
// The handlers never run.
test("the type check refuses what the route table does not name", () => {
  const typed = new Router()
  // @ts-expect-error: the answer lacks its field
  typed.on("GET /api/preferences/{id}", () => ({ mode: "public" }))
  // @ts-expect-error: the page does not send this field
  typed.on("PUT /api/preferences/{id}", ({ body }) => void body.text("mode"))
  // @ts-expect-error: the path has no such parameter
  typed.on("PATCH /api/projects/{projectId}/rename", ({ params }) => ({ project: params.pid }))
  expect(typed.find("GET", "/api/preferences/x")?.params).toEqual({ id: "x" })
})

test("what no route covers is not found, what cannot be decoded is refused", () => {
  expect(router.find("GET", "/a")).toBeUndefined()
  // An empty segment never fills a parameter.
  expect(router.find("GET", "/a//files/x")).toBeUndefined()
  expect(router.find("POST", "/a/x")).toBeUndefined()
  expect(() => router.find("GET", "/a/%E0%A4%A")).toThrow("malformed")
})
