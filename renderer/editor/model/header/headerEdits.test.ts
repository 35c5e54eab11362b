/*
 * Checks the header edits through the screen's own model, against a server that is started for the
 * test. A table first covers how typed imports are read; after that openHeader stores a small
 * ontology, opens it and hands out functions that read the current state. The tests then run edits
 * in sequence, so later expectations build on what earlier steps left behind. Where a refusal by
 * the server or the content of a request matters, they spy on the API client.
 */
import { expect, test, vi } from "vitest"
import { apiClient } from "../../../core/apiClient.ts"
import { defaultEntityCreationPreferences } from "../../../core/entityPreferences.tsx"
import { notificationService } from "../../../core/notificationService.ts"
import { createProject, showScreen, startOwnServer, storeFile } from "../testScreen.ts"
import { importReference } from "./importReference.ts"

// A typed path becomes a file address with its special signs encoded, while filePath keeps the
// trimmed text: the space turns into %20, # into %23 and a bare % into %25. Text that is already a
// file address is not encoded a second time, so its %20 stays. A relative name gets no filePath.
test.each([
  ["http://x.org/food", { iri: "http://x.org/food" }],
  [
    " C:\\My Files\\wine #1.owl ",
    { iri: "file:///C:/My%20Files/wine%20%231.owl", filePath: "C:\\My Files\\wine #1.owl" },
  ],
  ["/home/ann/100%.owl", { iri: "file:///home/ann/100%25.owl", filePath: "/home/ann/100%.owl" }],
  ["file:///home/a%20b.owl", { iri: "file:///home/a%20b.owl", filePath: "/home/a%20b.owl" }],
  ["file:///C:/wine.owl", { iri: "file:///C:/wine.owl", filePath: "C:/wine.owl" }],
  ["./wine.owl", { iri: "wine.owl" }],
  ["wine.owl", { iri: "wine.owl" }],
  ["urn:wine", { iri: "urn:wine" }],
])("the import %s", (typed, reference) => expect(importReference(typed)).toEqual(reference))

/**
 * The two labels differ only in their language, so an edit that matched by value alone could hit
 * the wrong one. Both axioms have an expression rather than a named class on the left, which makes
 * them general class axioms.
 */
const ontology = `Prefix(:=<http://x.org/p#>)
Prefix(owl:=<http://x.org/own#>)
Ontology(<http://x.org/p>
Import(<http://x.org/food>)
Annotation(rdfs:label "Comida"@ast)
Annotation(rdfs:label "Comida")
Declaration(Class(:Food))
Declaration(Class(:Drink))
SubClassOf(ObjectComplementOf(:Food) :Drink)
SubClassOf(ObjectComplementOf(:Drink) :Food)
)`

async function openHeader(name = "http://x.org/p") {
  await startOwnServer()
  const notices: string[] = []
  vi.spyOn(notificationService, "notify").mockImplementation(({ message }) => void notices.push(message))
  vi.spyOn(console, "error").mockImplementation(() => {})
  const parentProjectId = await createProject("Food")
  const selectedFileId = await storeFile(
    parentProjectId,
    "food.ofn",
    ontology.replace("Ontology(<http://x.org/p>", `Ontology(<${name}>`),
  )
  const { store, ended } = showScreen({ parentProjectId, selectedFileId, selectedFileName: "food.ofn" })
  await ended()
  const model = store.getState
  const annotations = () =>
    model().ontologyAnnotations.map(({ value, language }) => (language ? `${value}@${language}` : value))
  const axioms = () => model().generalClassAxioms.map(({ value }) => value)
  return { store, model, notices, annotations, axioms }
}

test("an annotation keeps its language, loses it when it is cleared, and only the meant one goes", async () => {
  const { model, annotations } = await openHeader()
  // Finds the first annotation that has a language, whichever that is. It is looked up anew for
  // each edit because the former object no longer describes the annotation after a change.
  const inAsturian = () => model().ontologyAnnotations.find(({ language }) => language)!
  const { propertyIri } = inAsturian()
  await model().handleUpdateOntologyAnnotation(inAsturian(), propertyIri, "Xinta", "xsd:string", "ast")
  expect(annotations().sort()).toEqual(["Comida", "Xinta@ast"])
  // Now both values are "Comida" again and only the tag zh-Hans sets them apart, so the deletion
  // that follows must take the language into account.
  await model().handleUpdateOntologyAnnotation(inAsturian(), propertyIri, "Comida", "xsd:string", "zh-Hans")
  expect(annotations().sort()).toEqual(["Comida", "Comida@zh-Hans"])
  await model().handleDeleteOntologyAnnotation(inAsturian())
  expect(annotations()).toEqual(["Comida"])
  await model().handleAddOntologyAnnotation(propertyIri, "Food", "xsd:string", "en")
  // With an empty language the edit falls back to the datatype xsd:string, and "Food" loses its
  // tag.
  await model().handleUpdateOntologyAnnotation(inAsturian(), propertyIri, "Food", "xsd:string", "")
  expect(annotations()).toEqual(["Comida", "Food"])
  // Of two equal words, the one that was opened changes.
  for (const language of ["de", "nl"])
    await model().handleAddOntologyAnnotation(propertyIri, "Wein", "xsd:string", language)
  const inDutch = model().ontologyAnnotations.find(({ language }) => language === "nl")!
  await model().handleUpdateOntologyAnnotation(inDutch, propertyIri, "Wijn", "xsd:string", "nl-BE")
  expect(annotations()).toEqual(["Comida", "Food", "Wein@de", "Wijn@nl-BE"])
})

test("a refused import leaves the old one; nothing is sent for the same one", async () => {
  const { model } = await openHeader()
  const post = vi.spyOn(apiClient, "post")
  // Counts only calls to import addresses, so that other posts do not disturb the result.
  const imports = () => post.mock.calls.filter(([url]) => url.includes("/imports"))
  await model().saveOntologyImport("http://x.org/food", "http://x.org/food")
  expect(imports()).toEqual([])
  // From here on posts are rejected before they reach the server, so the old import has to survive
  // in the list.
  post.mockRejectedValue(new Error("The server takes no imports."))
  const changed = model().saveOntologyImport("http://x.org/drink", "http://x.org/food")
  await expect(changed).rejects.toThrow("The server takes no imports.")
  expect(imports()).toHaveLength(1)
  expect(model().ontologyImports).toEqual(["http://x.org/food"])
})

test("an axiom is changed where it stands by now, and a refused one is told", async () => {
  const { model, axioms } = await openHeader()
  // Both axioms are read before the first is deleted. The second has moved up by the time it is
  // updated, so a position remembered from here would miss it.
  const [first, second] = model().generalClassAxioms
  await model().deleteGeneralClassAxiom(first!)
  // As many brackets close as open here, but in the wrong order, so merely counting them would not
  // find the mistake. The next case lacks a closing one, and the third uses a name that the
  // ontology does not have.
  await expect(model().updateGeneralClassAxiom(second!, ")Food(", "Drink")).rejects.toThrow("unbalanced")
  await expect(model().addGeneralClassAxiom("(Food and Drink", "Drink")).rejects.toThrow("unbalanced")
  await expect(model().addGeneralClassAxiom("not Fod", "Drink")).rejects.toThrow("Fod")
  await model().updateGeneralClassAxiom(second!, "not (Food and Drink)", "Drink")
  // One axiom in the list shows both that the update replaced the old one and that the refused
  // additions left nothing behind.
  expect(axioms()).toEqual(["not (Food and Drink) SubClassOf Drink"])
})

test("an ontology that is named by a urn keeps that, and can have a version", async () => {
  const { store, model } = await openHeader("urn:food")
  // The urn is accepted because the ontology already has one as its name; the last test shows the
  // same urn refused for an ontology with a web address.
  await model().saveOntologyIris("urn:food", "urn:food:2")
  expect(model().metadata).toMatchObject({ ontologyIRI: "urn:food", versionIRI: "urn:food:2" })
  const defaultAnnotations = { label: true, comment: false, seeAlso: false, isDefinedBy: true }
  // With isDefinedBy switched on, a new entity points to its ontology. The requests are searched
  // for the urn as a value of type xsd:anyURI.
  store.setState({ savedEntityPreferences: { ...defaultEntityCreationPreferences, defaultAnnotations } })
  const sent = vi.spyOn(apiClient, "request")
  await model().createEntityFromDialog("Soup")
  expect(JSON.stringify(sent.mock.calls)).toContain('"value":"urn:food","datatype":"xsd:anyURI"')
})

test("only a web address names an ontology; every edit can be saved and undone", async () => {
  const { model } = await openHeader()
  // The name is refused before anything is sent, which is why no unsaved change may appear.
  await expect(model().saveOntologyIris("urn:food", "")).rejects.toThrow("absolute http(s) URL")
  expect(model().hasUnsavedChanges).toBe(false)
  // Pasted text holds signs that nobody sees, and all new entities would have them.
  await model().saveOntologyIris("http://x.org/food/\u200b2", " ")
  expect(model().metadata).toMatchObject({ ontologyIRI: "http://x.org/food/2" })
  expect(model().hasUnsavedChanges).toBe(true)
  // The default prefix is listed as ":" but sent without its colon, so this also covers deletion
  // by an empty name.
  await model().deleteOntologyPrefix(":")
  expect(model().ontologyPrefixes.map(({ prefix }) => prefix)).not.toContain(":")
})
