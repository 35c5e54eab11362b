import { expect, test } from "vitest"
import { createProject, outline, showScreen, startOwnServer, storeFile } from "../testScreen.ts"

const people = `Prefix(:=<http://x.org/p#>)
Ontology(<http://x.org/p> Import(<http://x.org/base>)
Declaration(ObjectProperty(:knows))
ClassAssertion(:Person :Ann)
ClassAssertion(:Person :Anton)
)`
const base = `Prefix(:=<http://x.org/base#>)
Ontology(<http://x.org/base> Declaration(ObjectProperty(:knowsOf)))`

test("a search finds what the lists do not hold: later individuals and imported properties", async () => {
  await startOwnServer()
  const parentProjectId = await createProject("People")
  await storeFile(parentProjectId, "base.ofn", base)
  const selectedFileId = await storeFile(parentProjectId, "people.ofn", people)
  const { store, ended } = showScreen({ parentProjectId, selectedFileId, selectedFileName: "people.ofn" })
  await ended()
  const found = () => outline(store.getState().filterRecursively())

  // As if more than 10,000 stood before Anton.
  store.setState(({ individuals }) => ({ individuals: individuals.slice(0, 1) }))
  store.setState({ entitiesTab: "Individuals", searchQuery: "an" })
  await expect.poll(() => found()).toBe("Ann Anton")

  store.setState({ entitiesTab: "ObjectProperties", searchQuery: "knows", importsScope: "closure" })
  await expect.poll(() => found()).toBe("owl:topObjectProperty(knows knowsOf)")
})
