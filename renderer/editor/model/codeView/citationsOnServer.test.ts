/*
 * Tests citations in the source text against the server that startOwnServer provides before each
 * test. The helper stores a small ontology in a new project, opens it on a screen and loads it as
 * Turtle; the tests then cite, change format, undo and save through the store. A second user's
 * edit is sent as a direct request, past the screen's own operations. What reaches the screen or
 * the server later is polled for.
 */
import { beforeEach, expect, test } from "vitest"
import { SourceText } from "../../../codeView/SourceText.ts"
import { apiClient } from "../../../core/apiClient.ts"
import { createProject, showScreen, startOwnServer, storeFile } from "../testScreen.ts"

const ontology = `@prefix : <http://x.org/w#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
<http://x.org/w> a owl:Ontology .

:Beer a owl:Class .
`

async function openSource() {
  const parentProjectId = await createProject("Cellar")
  const selectedFileId = await storeFile(parentProjectId, "wine.ttl", ontology)
  const { store, ended } = showScreen({ parentProjectId, selectedFileId, selectedFileName: "wine.ttl" })
  await ended()
  const model = store.getState
  await model().fetchCodeViewContent("turtle")
  const show = (format: "turtle" | "rdfxml") =>
    new Promise<void>(resolve => {
      // The promise ends in one of two ways: when the new format has been loaded, or at once if a
      // question stands in the way, because the load then waits for an answer.
      model().replaceSourceSafely(() => void model().fetchCodeViewContent(format, true).then(resolve))
      if (model().dialogs.confirm) resolve()
    })
  return {
    model,
    show,
    text: () => model().codeViewContent?.text ?? "",
    undo() {
      // The history only describes the step; the caller applies it. With start 10, removed "abc"
      // and nothing inserted, characters 10 to 13 are cut out.
      const { start, removed, inserted } = model().codeViewHistory.undo()!
      model().handleCodeViewEdit(model().codeViewContent!.replace(start, start + removed.length, inserted))
    },
    addClassAsBob: () =>
      apiClient.request("POST /api/ontology/mutations/{pid}", {
        copy: model().copy,
        body: {
          ops: [{ type: "createClass", iri: "http://x.org/w#Perry", label: "" }],
          userId: "b",
          username: "Bob",
          sessionId: "s",
        },
      }),
    cite: async (key: string, line = 4) => {
      model().startCitationInsertion({ key, data: { title: `About ${key}` } })
      await model().insertCitationAtLine(line)
    },
  }
}

beforeEach(startOwnServer)

test("a citation stands in every format, until its insertion is taken back", async () => {
  const { model, show, text, cite, undo } = await openSource()
  await cite("A1")
  await show("rdfxml")
  expect(text()).toContain("urn:citation:A1")
  // What others do is compared with the ontology's own text, else the citation would count as deleted by them.
  expect(model().codeViewBase?.text).not.toContain("urn:citation:A1")
  await show("turtle")
  await cite("B2")
  undo()
  expect(text()).not.toContain("urn:citation:B2")
  const read = () =>
    apiClient.request("GET /api/ontology/{pid}/content", {
      copy: model().copy,
      query: { format: "rdfxml" },
    })
  // Polled, as the undo returns without waiting for the server. The pattern covers every citation
  // key, not B2 alone.
  await expect.poll(async () => JSON.stringify(await read())).not.toContain("urn:citation:")
})

test("other edits beside a citation are not left without a question", async () => {
  const { model, show, text, cite } = await openSource()
  // An unfinished statement is an unsaved edit that is no citation, so changing the format would
  // lose it.
  model().handleCodeViewEdit(new SourceText(`${text()}:Half a`))
  await cite("A1")
  await show("rdfxml")
  expect(model().dialogs.confirm).toBeTruthy()
  expect(text()).toContain(":Half a")
})

test("a citation that the server has let go of is not left without a question", async () => {
  const { model, show, text, cite, addClassAsBob } = await openSource()
  await cite("A1")
  await addClassAsBob()
  // Not awaited: show looks for the question once, right after its call, so one that opens later
  // would leave this promise pending.
  void show("rdfxml")
  await expect.poll(() => model().dialogs.confirm).toBeTruthy()
  expect(text()).toContain("urn:citation:A1")
})

test("of two citations, the pressed one goes, and nothing that others add before the user confirms", async () => {
  const { model, text, cite, addClassAsBob } = await openSource()
  await cite("A1")
  await cite("B2", text().split("\n").length)
  await model().saveCodeView()
  // The title given by cite marks the line to remove, as an index counted from 0.
  model().removeCitationAtLine(
    text()
      .split("\n")
      .findLastIndex(line => line.includes("About B2")),
  )
  // Bob's class arrives between the question and its answer, so the text the question was about is
  // out of date when the user confirms.
  await addClassAsBob()
  void model().fetchCodeViewContent("turtle", true, true)
  await expect.poll(text).toContain(":Perry")
  await model().dialogs.confirm?.onConfirm?.()
  await expect.poll(text).not.toContain("urn:citation:B2")
  expect(text()).toContain("urn:citation:A1")
  expect(text()).toContain(":Perry")
})

test("a formatted citation is taken back by itself, and what was typed before it after that", async () => {
  const { model, text, undo } = await openSource()
  const loaded = text()
  // The blank lines are a step of their own in the history, so the first undo must stop at them
  // and only the second reach the loaded text.
  model().handleCodeViewEdit(model().changeWholeSource(`${loaded}\n\n\n`))
  await model().appendCitation("# Smith 2020")
  undo()
  expect(text()).toBe(`${loaded}\n\n\n`)
  undo()
  expect(text()).toBe(loaded)
})
