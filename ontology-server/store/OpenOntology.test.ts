import { mkdtemp, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test } from "vitest"
import { desktopUser } from "../http/User.ts"
import type { Axiom } from "../owl/axioms.ts"
import { Ontology } from "../owl/Ontology.ts"
import { OpenOntology } from "./OpenOntology.ts"

const x = (name: string) => `http://x.org/#${name}`
const pizza: Axiom = { type: "Declaration", kind: "Class", entity: x("Pizza") }
const food: Axiom = { type: "SubClassOf", subClass: x("Pizza"), superClass: x("Food") }
const note = { user: desktopUser, label: "Edit", operations: [] }

let folder: string
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "ontology-"))
})
afterEach(() => rm(folder, { recursive: true }))

const restore = (...stored: Axiom[]) =>
  OpenOntology.restore(
    { ontologyId: "p--f", projectId: "p", fileId: "f", folder, path: join(folder, "content"), name: "x.ttl" },
    { ontology: Ontology.of(stored), format: "functional", storedBytes: 0 },
  )

test("edits come back after a restart, with what they left unsaved", async () => {
  const open = await restore(pizza)
  expect(await open.commit({ added: [pizza], removed: [food] }, note)).toBeUndefined()
  expect(open).toMatchObject({ sourceVersion: 1, unsavedCount: 0 })
  const first = await open.commit({ added: [food], removed: [pizza] }, note)
  const again = await restore(pizza)
  expect([...again.ontology.axioms()]).toEqual([food])
  expect(again).toMatchObject({ sourceVersion: 2, unsavedCount: 1, updatedAt: open.updatedAt })
  expect(again.history.nextUndos(9).map(entry => entry.set.id)).toEqual([first])
  await again.commit({ added: [pizza], removed: [food] }, note)
  expect(again.unsavedCount).toBe(0)
})
