import { expect, test, vi } from "vitest"
import { OntologyImports } from "../../../../ontology-server/imports/OntologyImports.ts"
import { createProject, outline, showScreen, startOwnServer, storeFile } from "../testScreen.ts"

// The server's patience lasts ten seconds.
vi.mock("node:timers/promises", async original => {
  const { setTimeout: wait, ...others } = await original<typeof import("node:timers/promises")>()
  return {
    ...others,
    setTimeout: (time: number, ...more: []) => wait(Math.min(time, 200), ...more),
  }
})

test("names that imports give come into the lists once these have been read", async () => {
  const { of } = OntologyImports.prototype
  let endReading = () => {}
  const reading = new Promise<void>(resolve => {
    endReading = resolve
  })
  vi.spyOn(OntologyImports.prototype, "of").mockImplementation(async function (this: OntologyImports, open) {
    await reading
    return of.call(this, open)
  })
  await startOwnServer()
  const parentProjectId = await createProject("Zoo")
  const start = "Prefix(:=<http://x.org/animals#>) Ontology("
  const selectedFileId = await storeFile(
    parentProjectId,
    "zoo.ofn",
    `${start}<http://x.org/zoo> Import(<http://x.org/animals>) Declaration(Class(:X_0)))`,
  )
  await storeFile(
    parentProjectId,
    "animals.ofn",
    `${start}<http://x.org/animals> AnnotationAssertion(rdfs:label :X_0 "Zebra"))`,
  )
  const { store, ended } = showScreen({ parentProjectId, selectedFileId, selectedFileName: "zoo.ofn" })
  await ended()
  const tree = () => outline(store.getState().classHierarchy)
  expect(tree()).toBe("owl:Thing(X_0)")
  endReading()
  await expect.poll(tree).toBe("owl:Thing(Zebra)")
})
