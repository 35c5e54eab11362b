/*
 * Checks that personal notes, the last opened place and the sync mode of an ontology, are kept on
 * disk and read by a second server on the same data folder. Bad values and unknown ontologies must
 * be refused on the way.
 */
import { expect, test } from "vitest"
import { testServer } from "../testServer.ts"

test("the last place and how each ontology is edited survive a restart", async () => {
  const server = await testServer()
  const { id } = await server.project("Food", {})
  const put = async (path: string, body: object) => (await server.ask("PUT", path, body)).status
  const nowhere = { projectId: null, projectName: null, fileId: null, fileName: null }
  const place = { projectId: "p1", projectName: "Food", fileId: "f1", fileName: "pizza.ttl" }
  expect((await server.ask("GET", "/api/auth/last-opened")).body).toEqual(nowhere)
  // Both requests are sent at the same time and change notes of the same user, so neither may
  // overwrite what the other has stored.
  const saved = [
    put("/api/auth/last-opened", place),
    put(`/api/preferences/${id}--f1`, { syncMode: "private" }),
  ]
  expect(await Promise.all(saved)).toEqual([200, 200])
  expect(await put(`/api/preferences/${id}--f1`, { syncMode: "other" })).toBe(400)
  expect(await put("/api/preferences/made-up", { syncMode: "private" })).toBe(404)
  await server.close()

  const restarted = await testServer({ dataFolder: server.dataFolder })
  const get = async (path: string) => (await restarted.ask("GET", path)).body
  expect(await get("/api/auth/last-opened")).toEqual(place)
  expect(await get(`/api/preferences/${id}--f1`)).toEqual({ syncMode: "private" })
  // "toString" is a property that plain objects inherit, so a lookup without an own-property check
  // would find a function here.
  expect(await get("/api/preferences/toString")).toEqual({ syncMode: null })
  await restarted.ask("PUT", "/api/auth/last-opened", nowhere)
  expect(await get("/api/auth/last-opened")).toEqual(nowhere)
})
