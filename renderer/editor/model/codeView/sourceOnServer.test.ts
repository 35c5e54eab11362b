/*
 * Takes a typed source text through saves, merges with another user's edits, undo and redo,
 * against a server of its own. The steps build on each other: each typed text is made from the one
 * shown at that moment, so their order matters.
 */
import { expect, test } from "vitest"
import type { TextEdit } from "../../../codeView/EditHistory.ts"
import { SourceText } from "../../../codeView/SourceText.ts"
import { apiClient } from "../../../core/apiClient.ts"
import { sharedCopy } from "../../../core/ontologyCopy.ts"
import { editorCommands } from "../commands.ts"
import { createProject, showScreen, startOwnServer, storeFile } from "../testScreen.ts"

const ontology = `@prefix : <http://x.org/w#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
<http://x.org/w> a owl:Ontology .
:Beer a owl:Class ; rdfs:label "Beer" .
:Cider a owl:Class .
:Wine a owl:Class ; rdfs:label "Wine" .
`

test("what was deleted and changed before a save stays so when others' edits come in, and Undo leads back", async () => {
  await startOwnServer()
  const parentProjectId = await createProject("Cellar")
  const selectedFileId = await storeFile(parentProjectId, "wine.ttl", ontology)
  const { store, ended } = showScreen({ parentProjectId, selectedFileId, selectedFileName: "wine.ttl" })
  await ended()
  const model = store.getState
  const shown = () => model().codeViewContent?.text ?? ""
  const type = (text: string) => model().handleCodeViewEdit(new SourceText(text))
  await model().fetchCodeViewContent("turtle")
  store.setState({ activeEditorTab: "CodeView" })

  // Typed in an order and a layout of one's own.
  const start = shown().slice(0, shown().indexOf(":Beer"))
  // Wine is left out and Beer becomes "Ale", so this one save carries a deletion and a change
  // besides the new order.
  type(`${start}:Cider a owl:Class.\n:Beer a owl:Class;rdfs:label "Ale".`)
  expect(editorCommands.save.isEnabled(model())).toBe(true)
  await editorCommands.save.run(model())
  expect([model().hasUnsavedCodeViewChanges, model().hasUnsavedChanges]).toEqual([false, false])
  // Typing must wait for the text as the server writes it: what is typed during that refresh would
  // stay, and only the base beneath it would be replaced.
  await expect.poll(() => model().isCodeViewAsTyped).toBe(false)
  const mine = `${shown().replace(/^:Cider.*\n+/m, "")}\n:Mead a owl:Class .\n`
  type(mine)
  const pid = model().currentProjectId ?? ""
  const addAsBob = (name: string) =>
    apiClient.request("POST /api/ontology/mutations/{pid}", {
      copy: sharedCopy(pid),
      body: {
        ops: [{ type: "createClass", iri: `http://x.org/w#${name}`, label: "" }],
        userId: "b",
        username: "Bob",
        sessionId: "s",
      },
    })
  // `meanwhile` runs after the comparison is made and before it is applied, so the comparison
  // cannot know of what it adds. Every difference that is not purely the others' is kept as one's
  // own.
  const merge = async (meanwhile?: () => Promise<unknown>) => {
    await model().compareWithLatest()
    const comparison = model().dialogs.compareSources
    if (!comparison) throw new Error("Nothing to compare")
    await meanwhile?.()
    const own = comparison.differences.filter(({ changedBy }) => changedBy !== "others")
    model().editMergedSource(comparison, new Set(own))
  }
  await addAsBob("Perry")
  await merge()
  expect(model().codeViewStale).toBe(false)

  // Applies a step of the history to the text and reports it as an edit; `undo` and `redo` only
  // hand out the step.
  const travel = (edit: TextEdit | undefined) => {
    if (!edit) throw new Error("No step")
    const { start, removed, inserted } = edit
    model().handleCodeViewEdit(model().codeViewContent!.replace(start, start + removed.length, inserted))
  }
  // The merge is one step, so a single undo gives exactly `mine`, without Perry, and that text is
  // refused.
  travel(model().codeViewHistory.undo())
  expect(shown()).toBe(mine)
  expect(await model().saveCodeView()).toBe(false)
  expect(model().dialogs.sourceNotSaved).toMatchObject({ error: null })

  travel(model().codeViewHistory.redo())
  expect(await model().saveCodeView()).toBe(true)
  await expect.poll(() => model().isCodeViewAsTyped).toBe(false)
  // Perry's label is empty, so the pattern finds no quoted word for it. Cider and Wine stay
  // deleted.
  expect(shown().match(/^:\w+|"\w+"/gm)).toEqual([":Beer", '"Ale"', ":Mead", ":Perry"])

  type(`${shown()}\n:Rum a owl:Class .\n`)
  await addAsBob("Port")
  await merge(() => addAsBob("Sake"))
  // Sake came after the comparison, so the merged text is already behind again.
  expect(model().codeViewStale).toBe(true)
  // What was taken back again leaves nothing to lose.
  await apiClient.request("POST /api/ontology/{pid}/undo", { copy: sharedCopy(pid), body: {} })
  expect(await model().saveCodeView()).toBe(true)
})
