/*
 * Drives the bridge's event listeners by hand to show which subscriber receives a file that came
 * early.
 */
import { expect, test } from "vitest"
import type { OntologyFilePayload } from "../../protocol/records.ts"
import { createDesktopBridge, type Subscribe } from "./createDesktopBridge.ts"
import { testSurroundings } from "./testSurroundings.ts"

test("a file that arrives before the page listens waits for the first subscriber", () => {
  const listeners = new Map<string, (data: never) => void>()
  const subscribe: Subscribe = (event, callback) => {
    listeners.set(event, callback)
    return () => {}
  }
  const bridge = createDesktopBridge({
    request: testSurroundings({}).surroundings.request,
    subscribe,
    hasTripleStore: true,
    getPathForFile: () => "",
    pollImportStatus: () => {},
  })
  // Calls the listener that the bridge registered while it was being built, before any page
  // callback exists.
  const deliver = (fileName: string) => listeners.get("menu:open-file")?.({ fileName } as never)
  const first: string[] = []
  const second: string[] = []
  const into = (names: string[]) => (file: OntologyFilePayload) => void names.push(file.fileName)

  // With nobody listening the second file replaces the first. The first subscriber takes
  // `early.owl` alone; `late.owl` reaches both.
  deliver("old.owl")
  deliver("early.owl")
  bridge.onMenuOpenFile(into(first))
  bridge.onMenuOpenFile(into(second))
  deliver("late.owl")
  expect([first, second]).toEqual([["early.owl", "late.owl"], ["late.owl"]])
})
