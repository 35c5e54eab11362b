/*
 * Checks the hierarchy search against a server that the tests start themselves. Each test stores
 * ontologies in a new project, shows the screen, waits for it to settle, then sets the search
 * state directly and compares the filtered tree as an outline. The answers arrive later, so the
 * expectations poll the store.
 */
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
  // Both names contain "an", but the shortened list holds only Ann, so Anton has to come from the
  // server's answer.
  store.setState({ entitiesTab: "Individuals", searchQuery: "an" })
  await expect.poll(() => found()).toBe("Ann Anton")

  // `knowsOf` is declared in the imported ontology alone, hence the scope "closure"; it is
  // expected beside `knows` under the top property.
  store.setState({ entitiesTab: "ObjectProperties", searchQuery: "knows", importsScope: "closure" })
  await expect.poll(() => found()).toBe("owl:topObjectProperty(knows knowsOf)")
})

test("a match shows all that stands below it, also where something else was found there", async () => {
  await startOwnServer()
  const parentProjectId = await createProject("Harbour")
  // Each pair is a subclass followed by its superclass.
  const below = [":Boat :Vehicle", ":SailingBoat :Boat", ":Ferry :Boat", ":CarFerry :Ferry", ":Car :Vehicle"]
  const harbour = `Prefix(:=<http://x.org/h#>) Ontology(<http://x.org/h>
    ${below.map(names => `SubClassOf(${names})`).join(" ")})`
  const selectedFileId = await storeFile(parentProjectId, "harbour.ofn", harbour)
  const { store, ended } = showScreen({ parentProjectId, selectedFileId, selectedFileName: "harbour.ofn" })
  await ended()
  store.setState({ searchQuery: "boat" })
  // The rows follow `shownSearch`, not `searchQuery`; reading them sooner could give the
  // unfiltered tree.
  await expect.poll(() => store.getState().shownSearch).toBe("boat")
  // Ferry does not match "boat" but stands below Boat, which does. Car neither matches nor stands
  // below a match, so it is absent.
  expect(outline(store.getState().filterRecursively())).toBe("owl:Thing(Vehicle(Boat(Ferry SailingBoat)))")
  expect(store.getState().openNodes()).not.toContain("http://x.org/h#Ferry")
})
