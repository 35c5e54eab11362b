/*
 * Makes random edits, undos and redos on one long-lived screen and compares its visible rows after
 * each step with those of a screen newly opened on the same file. The numbers come from a fixed
 * seed, so a failing step can be repeated. Both screens must come to rest before they are
 * compared, because changes reach the tree with a delay.
 */
import { beforeEach, expect, test, vi } from "vitest"
import type { MutationOp } from "../../../../protocol/mutations.ts"
import { notificationService } from "../../../core/notificationService.ts"
import { mutationService } from "../../../editing/mutationService.ts"
import { undoRunController } from "../../../editing/undo/UndoRunController.ts"
import { owlThing } from "../../../ontology/classItem.ts"
import { flattenTree } from "../../../ontology/entityTree.ts"
import { visibleRows } from "../../../ontology/HierarchyNode.ts"
import type { EditorScreenStore } from "../createEditorScreenStore.ts"
import { createProject, showScreen, startOwnServer, storeFile } from "../testScreen.ts"

beforeEach(startOwnServer)

const iri = (name: string) => `http://x.org/p#${name}`
const words = ["apple", "beet", "corn", "date", "egg", "fig", "grape", "ham", "ice", "jam", "kale", "lime"]
/**
 * Every fourth word is a top class and the next three stand below it: beet, corn and date below
 * apple, then egg and ice begin the next groups.
 */
const ontology = `Prefix(:=<http://x.org/p#>)
Ontology(<http://x.org/p>
${words.map((word, index) => `Declaration(Class(:${word})) ${index % 4 ? `SubClassOf(:${word} :${words[index - (index % 4)]})` : ""}`).join("\n")}
)`

/** The same numbers at every run. */
function randomFrom(seed: number) {
  let state = seed
  return (limit: number) => {
    // The seed must not be 0, or every number would be 0. From 2 the state becomes 96542, so a
    // limit of 12 gives 2. The product stays far below the largest exact integer.
    state = (state * 48_271) % 2_147_483_647
    return state % limit
  }
}

/** What the user sees of the tree. */
function rows(store: EditorScreenStore): string[] {
  const model = store.getState()
  const open = new Set(model.openNodes())
  // The mark on a closed row that has children makes a wrong `hasChildren` show up in the
  // comparison too.
  return visibleRows(model.filterRecursively(), open, true).map(
    ({ node, level }) =>
      "  ".repeat(level) + node.label + (node.hasChildren && !open.has(node.id) ? " …" : ""),
  )
}

/** Waits until the rows have come to rest. */
async function settled(store: EditorScreenStore, pause = 600): Promise<void> {
  // At rest means that two readings, one pause apart, are equal; there is thus at least one pause.
  let former: string[] = []
  do {
    former = rows(store)
    await new Promise(resolve => setTimeout(resolve, pause))
  } while (former.join() !== rows(store).join())
}

test("after every edit, undo and redo the tree is as if it were read anew, during a search too", async () => {
  vi.spyOn(notificationService, "notify").mockImplementation(() => {})
  const random = randomFrom(2)
  const parentProjectId = await createProject("Kitchen")
  const selectedFileId = await storeFile(parentProjectId, "kitchen.ofn", ontology)
  const inputs = { parentProjectId, selectedFileId, selectedFileName: "kitchen.ofn" }
  const { store, ended } = showScreen(inputs)
  await ended()
  const { copy } = store.getState()
  // Parents stand before their children in the list, so each row is there before it is toggled.
  for (const word of words) await store.getState().toggleNode(iri(word))

  // Grows with each created class and never shrinks, so an edit may also name a class that is
  // already deleted.
  const names = [...words]
  const any = () => names[random(names.length)]!
  // One of the seven is drawn at each step; undo stands twice and so comes up twice as often as
  // redo.
  const edits: (() => MutationOp[] | "undo" | "redo")[] = [
    () => {
      // The count makes the name unique: with twelve names so far, beet becomes "beet12".
      const name = `${words[random(words.length)]}${names.length}`
      const parent = random(3) ? iri(any()) : owlThing
      names.push(name)
      return [{ type: "createClass", iri: iri(name), label: "", parent }]
    },
    () => {
      // Never in a circle: how often one is shown depends on how it was opened.
      const place = 1 + random(names.length - 1)
      // The target always stands earlier in `names`, as every parent does: place 5 takes one of 0
      // to 4. Place 0 is left out because nothing precedes it.
      return [{ type: "addSubClassOf", iri: iri(names[place]!), target: iri(names[random(place)]!) }]
    },
    () => [
      { type: "updateClassLabel", iri: iri(any()), label: `${words[random(words.length)]} ${random(90)}` },
    ],
    () => [{ type: "deleteClass", iri: iri(any()) }],
    () => "undo",
    () => "undo",
    () => "redo",
  ]
  for (let step = 1; step <= 14; step++) {
    // Steps 4, 8 and 12 run without a search. The others look for "e", which apple has and corn
    // does not.
    const searchQuery = step % 4 === 0 ? "" : "e"
    store.setState({ searchQuery })
    const edit = edits[random(edits.length)]!()
    // An edit that is refused counts as a step without a change; the trees must still agree.
    if (typeof edit === "string") await undoRunController.press(copy, edit)
    else await mutationService.applyMutations(copy, edit).catch(() => {})
    await settled(store)
    const fresh = showScreen(inputs)
    await fresh.ended()
    const { expandedNodes, classHierarchy } = store.getState()
    // A search shows below its matches what is loaded there.
    const loaded = flattenTree(classHierarchy).flatMap(({ id, children }) => (children?.length ? [id] : []))
    // The word itself is unused; the list only sets the number of rounds.
    for (const _ of words) await fresh.store.getState().readClasses(loaded)
    // What is open without the search would be loaded too until its answer comes.
    fresh.store.setState({ expandedNodes: searchQuery ? [] : expandedNodes, searchQuery })
    await settled(fresh.store, 200)
    // Step and edit stand on both sides only so that a failure shows them.
    const isSame = () => expect([step, edit, rows(store)]).toEqual([step, edit, rows(fresh.store)])
    await vi.waitFor(isSame, { timeout: 120_000, interval: 200 })
    fresh.end()
  }
})
