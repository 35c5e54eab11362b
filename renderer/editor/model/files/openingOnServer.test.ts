/*
 * These tests run the editor's store against a server and check the state that results from
 * opening, comparing, replacing and saving ontology files. Each one creates a project, usually
 * stores texts in it, passes the ids to showScreen and awaits ended() before it looks at the
 * store. The computer's side is played by functions assigned onto window.desktopBridge. What the
 * store does without being awaited is polled for.
 */
import { beforeEach, expect, test, vi } from "vitest"
import { signOf } from "../../../../desktop/main/signOf.ts"
import { apiClient } from "../../../core/apiClient.ts"
import { linkDesktopFile, linkWrittenFile } from "../../../core/desktop/desktopFiles.ts"
import { notificationService } from "../../../core/notificationService.ts"
import { sharedCopy } from "../../../core/ontologyCopy.ts"
import { editorCommands } from "../commands.ts"
import { createProject, outline, showScreen, startOwnServer, storeFile } from "../testScreen.ts"

const iri = (name: string) => `http://x.org/p#${name}`

/**
 * Five classes are named here, although only Food and Drink are declared: Pizza, Margherita and
 * Soup exist through their SubClassOf axioms alone. The tests count on this, as they do on :lunch
 * being the one individual and Drink sorting before Food.
 */
const ontology = `Prefix(:=<http://x.org/p#>)
Ontology(<http://x.org/p>
Declaration(Class(:Food))
Declaration(Class(:Drink))
SubClassOf(:Pizza :Food)
SubClassOf(:Margherita :Pizza)
SubClassOf(:Soup :Food)
Declaration(ObjectProperty(:hasTopping))
Declaration(DataProperty(:weight))
ClassAssertion(:Margherita :lunch)
)`

beforeEach(startOwnServer)

test("a stored file opens by itself; its search finds what is not loaded", async () => {
  const parentProjectId = await createProject("Pizza")
  const selectedFileId = await storeFile(parentProjectId, "pizza.ofn", ontology)
  const { store, ended } = showScreen({ parentProjectId, selectedFileId, selectedFileName: "pizza.ofn" })
  await ended()
  // Only the first level is there after opening. Pizza and Soup are missing under Food because
  // deeper levels are not loaded yet, which is what makes the search below a real test.
  expect(outline(store.getState().classHierarchy)).toBe("owl:Thing(Drink Food)")
  expect(store.getState()).toMatchObject({
    metadata: { classCount: 5, individualCount: 1 },
    objectPropertyHierarchy: [{ children: [{ label: "hasTopping" }] }],
    dataPropertyHierarchy: [{ children: [{ label: "weight" }] }],
    individuals: [{ label: "lunch" }],
    loadFailure: null,
  })

  store.setState({ searchQuery: "margh" })
  // Margherita is not in the state when the search starts, so its whole path has to arrive from
  // the server first. Drink and Soup do not match and drop out of the filtered tree.
  await expect
    .poll(() => outline(store.getState().filterRecursively()))
    .toBe("owl:Thing(Food(Pizza(Margherita)))")
  // The nodes that a search opens are computed by openNodes() and not written to expandedNodes, so
  // the user's own expansions stay as they were.
  expect(store.getState().openNodes()).toContain(iri("Pizza"))
  expect(store.getState().expandedNodes).not.toContain(iri("Pizza"))

  // The path is owl:Thing, its second child Food (after Drink), then Pizza, then Margherita. It
  // reads classHierarchy itself, so the branch that was found must have been merged into the
  // loaded tree, with the one instance :lunch counted.
  const margherita = store.getState().classHierarchy[0]?.children?.[1]?.children?.[0]?.children?.[0]
  expect(margherita).toMatchObject({ id: iri("Margherita"), totalInstanceCount: 1 })
})

test("what only imports have is listed when they are taken in", async () => {
  const parentProjectId = await createProject("Zoo")
  // This ontology holds nothing but an import, so whatever is listed for it must come from
  // pizza.ofn. The import names the ontology's IRI, not a file name.
  const zoo = "Ontology(<http://x.org/zoo> Import(<http://x.org/p>))"
  const selectedFileId = await storeFile(parentProjectId, "zoo.ofn", zoo)
  await storeFile(parentProjectId, "pizza.ofn", ontology)
  const { store, ended } = showScreen({ parentProjectId, selectedFileId, selectedFileName: "zoo.ofn" })
  await ended()
  expect(store.getState().individuals).toEqual([])
  const request = {
    copy: store.getState().copy,
    query: { scope: "closure" },
  } as const
  // The server has to know the import before the scope is switched. Otherwise the first "closure"
  // below could be answered with an empty list.
  await expect.poll(() => apiClient.request("GET /api/ontology/individuals/{pid}", request)).toHaveLength(1)
  // The scope goes there, back and there again, so a list that is merely kept from the step before
  // would fail. An array in toMatchObject must also have the same length, so [] demands an empty
  // list.
  for (const [importsScope, individuals] of [
    ["closure", [{ label: "lunch" }]],
    ["active", []],
    ["closure", [{ label: "lunch" }]],
  ] as const) {
    store.setState({ importsScope })
    await expect.poll(() => store.getState().individuals).toMatchObject(individuals)
  }
})

// The first row keeps the stored file's functional syntax and renames one class; the second is
// Turtle, which cannot be set against it.
test.each([
  [ontology.replace("Soup", "Stew"), true],
  ["<http://x.org/p#Stew> a <http://www.w3.org/2002/07/owl#Class> .", false],
])("a file is compared with the project's edits only in their format", async (fileContent, isCompared) => {
  const parentProjectId = await createProject("Pizza")
  const selectedFileId = await storeFile(parentProjectId, "pizza.ofn", ontology)
  await linkDesktopFile({ filePath: "/home/ann/pizza.ofn" }, parentProjectId, selectedFileId)
  const file = {
    fileName: "pizza.ofn",
    filePath: "/home/ann/pizza.ofn",
    fileContent,
    before: "",
    sign: "new",
  }
  // Only this one function of the bridge is replaced; its others stay in place.
  Object.assign(window.desktopBridge ?? {}, { readChangedFile: async () => file })
  const { store, ended } = showScreen({ parentProjectId, selectedFileId, selectedFileName: "pizza.ofn" })
  await ended()
  await expect.poll(() => store.getState().dialogs.fileChanged).toBeDefined()
  // The dialog comes up in both rows and only its comparison is null for the other format. The
  // poll above is needed: without a dialog, the optional chain gives undefined, which also differs
  // from null.
  expect(store.getState().dialogs.fileChanged?.comparison !== null).toBe(isCompared)
})

test("an import that another program has changed is told of once for each version", async () => {
  const parentProjectId = await createProject("Zoo")
  const zoo = "Ontology(<http://x.org/zoo> Import(<http://x.org/p>))"
  const selectedFileId = await storeFile(parentProjectId, "zoo.ofn", zoo)
  for (const name of ["pizza.ofn", "soup.ofn"]) {
    const id = await storeFile(parentProjectId, name, ontology)
    await linkDesktopFile({ filePath: `/home/ann/${name}` }, parentProjectId, id)
  }
  let sign: string | undefined
  // The function reads the outer variable anew at each call, so assigning sign later changes the
  // answer. While sign is undefined, no file counts as changed, and soup.ofn never does.
  const readChangedFile = async (path: string) => (path.endsWith("pizza.ofn") && sign ? { sign } : null)
  Object.assign(window.desktopBridge ?? {}, { readChangedFile })
  const notices = vi.spyOn(notificationService, "warning")
  const { store, ended } = showScreen({ parentProjectId, selectedFileId, selectedFileName: "zoo.ofn" })
  await ended()
  await store.getState().checkImportsOnDisk()
  expect(notices).not.toHaveBeenCalled()
  // The loop head assigns the outer sign. Each of the two versions is checked twice, which makes
  // four checks, of which only two may give a notice.
  for (sign of ["pulled", "pulled again"]) for (const _ of [1, 2]) await store.getState().checkImportsOnDisk()
  const text = expect.stringMatching(/^Another program has changed pizza.ofn. /)
  expect(notices.mock.calls).toEqual([1, 2].map(() => ["Changed on Your Computer", text]))
})

test("a project without a file gets an empty ontology", async () => {
  const parentProjectId = await createProject("My Ontology!")
  const onFileSelected = vi.fn()
  const { store, ended } = showScreen({
    parentProjectId,
    projectName: "My Ontology!",
    selectedFileId: "__editor__",
    onFileSelected,
  })
  await ended()
  // The file name is derived from the project's name: "My Ontology!" becomes my-ontology.owl. The
  // host is then told the id of the new file in place of "__editor__".
  expect(store.getState()).toMatchObject({ activeFileName: "my-ontology.owl", loadFailure: null })
  expect(onFileSelected).toHaveBeenCalledWith(store.getState().currentFileId, "my-ontology.owl")
})

test("a file of this computer takes the place of the one with its name, or stands beside it", async () => {
  const parentProjectId = await createProject("Pizza")
  const selectedFileId = await storeFile(parentProjectId, "pizza.ofn", ontology)
  const { store, ended } = showScreen({ parentProjectId, selectedFileId, selectedFileName: "pizza.ofn" })
  await ended()
  // Soup is named in this axiom only, so taking it out leaves four of the five classes. That
  // number shows below that the new content was read.
  const picked = { fileName: "pizza.ofn", fileContent: ontology.replace("SubClassOf(:Soup :Food)", "") }
  Object.assign(window.desktopBridge ?? {}, {
    openFile: async () => ({ ...picked, fileSize: 1, filePath: `/home/ann/${picked.fileName}` }),
  })
  const { openLocalFile, answerDuplicateFilePrompt, submitDuplicateFileCopy } = store.getState()

  await openLocalFile()
  // openLocalFile has already resolved while the question is still open; the answer carries the
  // opening on. Replacing keeps the file's id, so the project gains no second file.
  answerDuplicateFilePrompt("replace")
  await expect.poll(() => store.getState().metadata?.classCount).toBe(4)
  expect(store.getState()).toMatchObject({ activeFileName: "pizza.ofn", currentFileId: selectedFileId })

  // Another one of this name, from another folder.
  Object.assign(window.desktopBridge ?? {}, { openFile: async () => ({ ...picked, fileSize: 1 }) })
  await openLocalFile()
  expect(store.getState().duplicateCopyName).toBe("pizza-copy-1.ofn")
  await submitDuplicateFileCopy()
  // What was replaced is not saved yet.
  await expect.poll(() => store.getState().dialogs.leave).toBeDefined()
  // The copy is opened only after the user agrees to leave, since the replaced content still
  // counts as unsaved work.
  store.getState().dialogs.leave?.onLeave()
  await expect.poll(() => store.getState().activeFileName).toBe("pizza-copy-1.ofn")
})

test("each save offers to update an older file on this computer, and means that one, whichever is open by then", async () => {
  const parentProjectId = await createProject("Food")
  const disk = new Map<string, string>()
  Object.assign(window.desktopBridge ?? {}, {
    // There are three answers: null when nothing is at the path, false when the content has the
    // given sign, and true when it differs.
    isFileUnlike: async (path: string, sign: string) => {
      const content = disk.get(path)
      return content === undefined ? null : signOf(Buffer.from(content)) !== sign
    },
    // Map.set returns the map, so the result is true, which reports a successful write.
    writeBack: async (path: string, content: string) => Boolean(disk.set(path, content)),
  })
  const ids: string[] = []
  for (const name of ["pizza", "soup"]) {
    // Each file gets an ontology IRI and prefix of its own, so a Calzone in pizza.ofn cannot be
    // mistaken for one in soup.ofn.
    const content = ontology.replaceAll("x.org/p", `x.org/${name}`)
    const id = await storeFile(parentProjectId, `${name}.ofn`, content)
    disk.set(`/home/ann/${name}.ofn`, content)
    await linkDesktopFile({ filePath: `/home/ann/${name}.ofn` }, parentProjectId, id)
    ids.push(id)
  }
  const [pizza = "", soup = ""] = ids
  const { store, ended } = showScreen({
    parentProjectId,
    selectedFileId: pizza,
    selectedFileName: "pizza.ofn",
  })
  await ended()
  const notices = vi.spyOn(notificationService, "notify")
  // This reads the latest notice, so it relies on each save giving one; a silent save would return
  // the message of the save before.
  const save = async () => {
    await editorCommands.save.run(store.getState())
    const { message = "", actions = [] } = notices.mock.lastCall?.[0] ?? {}
    return { message, offer: actions[0] }
  }
  expect(await save()).toEqual({ message: "Nothing to save — already up to date.", offer: undefined })

  // The class is added directly on the server, under the same project--file key that the store
  // uses for an open file.
  await apiClient.request("POST /api/ontology/mutations/{pid}", {
    copy: sharedCopy(`${parentProjectId}--${pizza}`),
    body: {
      userId: "u",
      username: "Ann",
      sessionId: "s",
      ops: [
        {
          type: "createClass",
          iri: "http://x.org/pizza#Calzone",
          label: "Calzone",
          parent: "http://x.org/pizza#Pizza",
        },
      ],
    },
  })
  const older = "pizza.ofn on your computer is not up to date."
  expect((await save()).message).toBe(`Your changes were saved in the project. ${older}`)
  // Nothing is left to save in the project by now, but the file on disk is still the older one, so
  // the offer is made again.
  const { message, offer } = await save()
  expect(message).toBe(`Everything is saved in the project. ${older}`)

  await store.getState().handleLoadProjectFile(soup, "soup.ofn")
  await expect.poll(() => store.getState().activeFileName).toBe("soup.ofn")
  // The offer was made for pizza.ofn and is taken up while soup.ofn is open. It must write the
  // file it was made for, not the open one.
  offer?.run()
  await expect.poll(() => disk.get("/home/ann/pizza.ofn")).toContain("Calzone")
  expect(disk.get("/home/ann/soup.ofn")).not.toContain("Calzone")
  await store.getState().handleLoadProjectFile(pizza, "pizza.ofn")
  await expect.poll(() => store.getState().activeFileName).toBe("pizza.ofn")
  // After the write, the disk has the content whose sign is asked about, so there is nothing to
  // offer.
  expect((await save()).offer).toBeUndefined()

  // Somebody has moved the file: that is said once, and then it is known by its next place.
  disk.delete("/home/ann/pizza.ofn")
  expect((await save()).message).toContain("pizza.ofn is not in its place on your computer any more")
  expect((await save()).message).toBe("Nothing to save — already up to date.")
  disk.set("/home/ann/food/pizza.ofn", "")
  // Linking the new path ends the silence about the missing file: the next save compares the file
  // at that place and offers to update it.
  await linkWrittenFile("/home/ann/food/pizza.ofn", parentProjectId, pizza)
  expect((await save()).offer?.label).toBe("Update pizza.ofn")
})
