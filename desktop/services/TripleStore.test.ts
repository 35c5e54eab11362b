/*
 * Checks the generated triple store configuration by parsing it as Turtle, and the removal of lock
 * files on real files in a temporary folder. No triple store is started.
 */
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { Parser } from "n3"
import { expect, onTestFinished, test } from "vitest"
import { backendPlaces } from "./BackendPlaces.ts"
import { clearDatabaseLocks, configuration } from "./TripleStore.ts"

test("the configuration names four endpoints of one dataset", () => {
  // Backslashes and quotes in the path must not break the Turtle string. The base turns relative
  // names such as #service into full ones.
  const quads = new Parser({ baseIRI: "http://base" }).parse(configuration('C:\\Users\\"Ann"\\data'))
  const values = (property: string) =>
    quads.filter(({ predicate }) => predicate.value.endsWith(property)).map(({ object }) => object.value)
  expect(values("#endpoint")).toHaveLength(4)
  // Four names belong to the endpoints and "kelvarin" to the service itself.
  expect(values("fuseki#name").sort()).toEqual(["data", "get", "kelvarin", "query", "update"])
  // One value, because the query endpoint alone carries a time limit.
  expect(values("#cxtValue")).toEqual(["120000,120000"])
  expect(values("#location")).toEqual(['C:/Users/"Ann"/data'])
})

test("locks that nobody holds are removed; one that counts ends the start", () => {
  const userData = mkdtempSync(join(tmpdir(), "locks-"))
  onTestFinished(() => rmSync(userData, { recursive: true }))
  const places = backendPlaces(userData, "/app/backend")
  const project = join(places.tripleStoreBase, "databases/wine/Data-0001/tdb.lock")
  const main = join(places.tripleStoreData, "tdb.lock")
  const lock = (file: string, content: string) => {
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, content)
  }
  const lines: string[] = []
  // Process 7 is the only one that counts as running.
  const clear = () =>
    clearDatabaseLocks(
      places,
      pid => pid === 7,
      (_, text) => void lines.push(text),
    )
  // A number whose process is gone and a text without a number are both stale.
  lock(main, "6")
  lock(project, "unreadable")
  clear()
  expect([existsSync(main), existsSync(project)]).toEqual([false, false])
  expect(lines).toEqual([
    `Removed stale lock: ${main}`,
    `Removed stale lock: ${project}`,
    "Cleared 2 stale TDB2 lock file(s) before starting Fuseki",
  ])
  // The line break after the number must not matter.
  lock(project, "7\n")
  expect(clear).toThrow("(process 7) is still using the graph database")
  // The lock that counts is still there after the error.
  expect(existsSync(project)).toBe(true)
})
