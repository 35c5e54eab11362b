/*
 * Tests the source view through the editor's store, with requests answered by functions instead of
 * a server. Most tests wait for the first text, type, switch ontology or copy, and check what is
 * shown, what was sent and what counts as unsaved. Tests about timing keep a request's resolver
 * and call it later, so that they decide when an answer arrives. Texts such as "p rdfxml 1." tell
 * which request they came from, which makes a wrong or late answer visible.
 */
import { IDBFactory } from "fake-indexeddb"
import { expect, onTestFinished, test, vi } from "vitest"
import { SourceText } from "../../../codeView/SourceText.ts"
import { publishCommittedChange } from "../../../core/committedChanges.ts"
import { notificationService } from "../../../core/notificationService.ts"
import { forgetUnsavedTexts } from "../../../core/unsavedTexts.ts"
import { createEditorScreenStore } from "../createEditorScreenStore.ts"
import { startScreen } from "../startScreen.ts"
import { showOntology } from "../testOntology.ts"
import { type AnsweredRequest, answerRequests } from "../testRequests.ts"

type Answers = Parameters<typeof answerRequests>[0]

/** The source view of the ontology "p"; every text names its ontology, format and version. */
function codeView(answers: Answers = {}) {
  // One counter serves both ontologies. A save raises it and answers with the new number, 2 after
  // 1; changeElsewhere raises it without a save.
  let version = 1
  // A test's own answers are spread last and so replace the default of the same name.
  const requests = answerRequests({
    "GET /api/ontology/": () => ({}),
    "GET /api/ontology/p/content-page": () => ({ success: true, totalBytes: 10 }),
    "GET /api/ontology/q/content-page": () => ({ success: true, totalBytes: 10 }),
    "GET /api/ontology/p/content": ({ params }) => text("p", params, version),
    "GET /api/ontology/q/content": ({ params }) => text("q", params, version),
    "POST /api/ontology/p/code-view-save": () => ({ success: true, sourceVersion: ++version }),
    ...answers,
  })
  const store = createEditorScreenStore()
  showOntology(store, "p")
  const end = startScreen(store)
  onTestFinished(() => {
    // Unsaved text would be kept for the next test.
    store.setState({ hasUnsavedCodeViewChanges: false })
    end()
  })
  // With this tab active the screen loads the first text without being asked, so the tests only
  // wait for it.
  store.setState({ activeEditorTab: "CodeView" })
  const shown = () => store.getState().codeViewContent?.text
  return {
    store,
    shown,
    until: (expected: string) => expect.poll(() => shown()).toBe(expected),
    type: (typed: string) => store.getState().handleCodeViewEdit(new SourceText(typed)),
    saves: () => requests.filter(({ name }) => name.includes("code-view-save")).map(({ body }) => body),
    // The version goes up before the news goes out, so a reload caused by the news is answered
    // with the newer text.
    changeElsewhere: () => {
      version++
      publishCommittedChange({ projectId: "p", direction: "UNDO", draft: false })
    },
  }
}

const text = (id: string, { format }: AnsweredRequest["params"], version: number) => ({
  success: true,
  content: `${id} ${format} ${version}.`,
  sourceVersion: version,
})

test("the last format asked for is shown, whatever order the answers come in; a failure leaves the text alone", async () => {
  // Resolvers by format, so that the test can answer in another order than it asked.
  const waiting = new Map<unknown, (answer: object) => void>()
  const { store, until, shown } = codeView({
    "GET /api/ontology/p/content": ({ params }) =>
      params.format === "rdfxml"
        ? text("p", params, 1)
        : new Promise(resolve => waiting.set(params.format, resolve)),
  })
  await until("p rdfxml 1.")
  void store.getState().fetchCodeViewContent("turtle")
  // The resolver exists only once the request has gone out; answering earlier would do nothing
  // because of the optional call.
  await expect.poll(() => waiting.has("turtle")).toBe(true)
  void store.getState().fetchCodeViewContent("jsonld")
  await expect.poll(() => waiting.has("jsonld")).toBe(true)
  waiting.get("jsonld")?.({ success: true, content: "{}" })
  await until("{}")
  // Turtle was asked for before JSON-LD, so this late answer must not replace "{}".
  waiting.get("turtle")?.({ success: true, content: "late" })
  void store.getState().fetchCodeViewContent("manchester")
  await expect.poll(() => waiting.has("manchester")).toBe(true)
  waiting.get("manchester")?.({ success: false, error: "No room for rules" })
  await expect.poll(() => store.getState().codeViewLoading).toBe(false)
  // The failure is held apart from the text: content and format both stay at JSON-LD, the last
  // that loaded.
  expect([shown(), store.getState().codeViewFormat, store.getState().codeViewLoadFailure]).toEqual([
    "{}",
    "jsonld",
    [
      "// Error loading manchester content: No room for rules",
      "// Try using Turtle or RDF/XML format instead.",
    ],
  ])
})

test("a text that an edit has overtaken is loaded again; one that cannot be loaded is not asked for without end", async () => {
  // Keeps the resolver of the latest request only, so a reply goes to whatever was asked for last.
  let answer = (_: object) => {}
  const { store, until, shown, changeElsewhere } = codeView({
    "GET /api/ontology/p/content": () => new Promise(resolve => (answer = resolve)),
  })
  const reply = async (content: object) => {
    // A load must be under way, and the short pause lets its request go out; otherwise the reply
    // would go to the resolver of the request before.
    await expect
      .poll(() => store.getState().codeViewLoading || store.getState().codeViewRefreshing)
      .toBe(true)
    await new Promise(resolve => setTimeout(resolve, 20))
    answer({ success: true, sourceVersion: 1, ...content })
  }
  await new Promise(resolve => setTimeout(resolve, 20))
  // The edit falls while the first request is still open. Its answer "before" is thus out of date
  // on arrival, and a second request follows, which gets "after".
  changeElsewhere()
  await reply({ content: "before" })
  await reply({ content: "after" })
  await until("after")
  changeElsewhere()
  await reply({ success: false, error: "Too many names" })
  await expect.poll(() => store.getState().codeViewLoadFailure).not.toBeNull()
  // Time for a repeated request to show itself. Nobody would answer it, so codeViewRefreshing
  // would then stay true.
  await new Promise(resolve => setTimeout(resolve, 20))
  expect([shown(), store.getState().codeViewRefreshing]).toEqual(["after", false])
})

test("the format that was chosen while the file was still being opened is the one that is shown", async () => {
  let answer = (_: object) => {}
  const { store, until } = codeView({
    "GET /api/ontology/p/content": () => new Promise(resolve => (answer = resolve)),
  })
  // Stands for a file that is still being opened while the user already picks Turtle.
  store.setState({ fileLoadInFlight: true })
  void store.getState().fetchCodeViewContent("turtle")
  await new Promise(resolve => setTimeout(resolve, 20))
  store.setState({ fileLoadInFlight: false })
  // Gives the end of the opening time to start a load of its own, which must not put another
  // format in place of the chosen one.
  await new Promise(resolve => setTimeout(resolve, 20))
  answer({ success: true, content: "turtle", sourceVersion: 1 })
  await until("turtle")
  expect(store.getState().codeViewFormat).toBe("turtle")
})

test("typed text outlives edits elsewhere and visits to other ontologies, and never gets into them", async () => {
  const { store, until, shown, type, changeElsewhere } = codeView()
  await until("p rdfxml 1.")
  changeElsewhere()
  await until("p rdfxml 2.")
  // An emptied text is an edit like any other, so the change elsewhere must not fill it again.
  type("")
  changeElsewhere()
  type("<mine/>")
  // Stale means that the typed text began from a version older than the current one.
  await expect.poll(() => store.getState().codeViewStale).toBe(true)
  showOntology(store, "q")
  // Version 3 comes from the shared counter: 1 at the start and two changes elsewhere.
  await until("q rdfxml 3.")
  expect(store.getState().hasUnsavedCodeViewChanges).toBe(false)
  showOntology(store, "p")
  await until("<mine/>")
  expect(store.getState().hasUnsavedCodeViewChanges).toBe(true)
  // dispatchEvent returns false when a listener has prevented the default, which is how a page
  // asks before it is left; hence the negation.
  const asksOnLeaving = () => !window.dispatchEvent(new Event("beforeunload", { cancelable: true }))
  // The restored text is unsaved, yet leaving raises no question until something new is typed.
  expect(asksOnLeaving()).toBe(false)
  type("<mine/> ")
  expect(asksOnLeaving()).toBe(true)
  type("<mine/>")
  store.getState().replaceSourceSafely(() => void store.getState().fetchCodeViewContent("turtle"))
  // Nothing is loaded while the question is open; only the confirmation below runs the callback
  // that fetches Turtle.
  expect(shown()).toBe("<mine/>")
  store.getState().dialogs.confirm?.onConfirm()
  await until("p turtle 3.")
})

test("typed text outlives its tab with what it began from; no other tab takes it before, nor what was saved", async () => {
  // A fresh database keeps texts of other tests out of this one.
  vi.stubGlobal("indexedDB", new IDBFactory())
  onTestFinished(() => void vi.unstubAllGlobals())
  const { store, until, type } = codeView()
  await until("p rdfxml 1.")
  const inNewTab = async () => {
    // A module imported after the reset starts without the state of the first one, as in a new
    // tab. What the two share is the database.
    vi.resetModules()
    const { readKeptSource } = await import("./keptSources.ts")
    return readKeptSource(store.getState())
  }
  const goes = () => window.dispatchEvent(new Event("pagehide"))
  const comesBack = () => window.dispatchEvent(new Event("pageshow"))
  type("<mine/>")
  // Typing the loaded text again leaves nothing to save, so the flag goes back to false.
  type("p rdfxml 1.")
  expect(store.getState().hasUnsavedCodeViewChanges).toBe(false)
  type("<mine/>")
  goes()
  comesBack()
  // The first tab has gone and come back, so the text is its own again and another tab must not
  // get it.
  expect(await inNewTab()).toBeNull()
  expect(await store.getState().saveCodeView()).toBe(true)
  await until("p rdfxml 2.")
  goes()
  // After the save there is nothing unsaved to keep, even though the tab has gone.
  expect(await inNewTab()).toBeNull()

  comesBack()
  type("p <mine/> 2.")
  goes()
  // This time the tab does not come back, so its text can be taken over. Base, format and version
  // come with it, as the new tab needs them to compare and to save.
  const source = await inNewTab()
  expect([source?.codeViewContent?.text, source?.codeViewBase?.text]).toEqual(["p <mine/> 2.", "p rdfxml 2."])
  expect(source).toMatchObject({ codeViewFormat: "rdfxml", codeViewSourceVersion: 2 })
})

test("saves follow each other with the latest version, and what is typed meanwhile is still to be saved", async () => {
  const { store, until, type, saves } = codeView()
  await until("p rdfxml 1.")
  const { saveCodeView } = store.getState()
  type("<one/>")
  // Not awaited, so that the second save is asked for while the first is under way. It has to wait
  // for the first answer: sent at once, it would name version 1 again instead of 2.
  const first = saveCodeView()
  type("<two/>")
  const second = saveCodeView()
  type("<three/>")
  expect([await first, await second]).toEqual([true, true])
  expect(saves()).toEqual([
    { content: "<one/>", format: "rdfxml", expectedSourceVersion: 1 },
    { content: "<two/>", format: "rdfxml", expectedSourceVersion: 2 },
  ])
  // Two saves have raised the version from 1 to 3, but the text on screen is the third one, which
  // neither of them carried.
  expect(store.getState()).toMatchObject({ hasUnsavedCodeViewChanges: true, codeViewSourceVersion: 3 })
  expect(await saveCodeView()).toBe(true)
  expect(store.getState()).toMatchObject({ hasUnsavedCodeViewChanges: false, codeViewStale: false })
})

test("a text that was loaded during a save is not taken for the saved one, nor does a discarded one follow it", async () => {
  let answer = (_: object) => {}
  const { store, until, type, saves } = codeView({
    "POST /api/ontology/p/code-view-save": () => new Promise(resolve => (answer = resolve)),
  })
  await until("p rdfxml 1.")
  type("<one/>")
  const first = store.getState().saveCodeView()
  // The first request must be out before more is typed, so that it surely carries the first text.
  await expect.poll(() => saves()).toHaveLength(1)
  type("<two/>")
  const second = store.getState().saveCodeView()
  // Loading without a question discards what was typed, and with it the second save, which has not
  // been sent yet.
  await store.getState().fetchCodeViewContent("turtle")
  await until("p turtle 1.")
  answer({ success: true, sourceVersion: 2 })
  // The first save did reach the server and counts as done; the second was dropped, hence false
  // and a single request.
  expect([await first, await second]).toEqual([true, false])
  expect(saves()).toHaveLength(1)
  // The Turtle text was delivered as version 1. Taking over the 2 from the save's answer would
  // claim a version that this text does not have.
  expect(store.getState()).toMatchObject({ hasUnsavedCodeViewChanges: false, codeViewSourceVersion: 1 })
})

/**
 * Each row gives the name of the case, the properties put on the thrown error, and what the dialog
 * must contain. In the first, status 409 outweighs the error type; in the last, a long message
 * gives way to a general sentence.
 */
const refusals: readonly [string, object, object][] = [
  [
    "a conflict, whatever else it names",
    { status: 409, data: { errorType: "SYNTAX_ERROR" } },
    { error: null },
  ],
  [
    "an inconsistency",
    { status: 422, data: { errorType: "INCONSISTENT_ONTOLOGY", error: "A is B" } },
    { error: "A is B" },
  ],
  [
    "a server's internals",
    { status: 500, message: "x".repeat(200) },
    { error: "Something went wrong on the server. Try again in a moment." },
  ],
]

test.each(refusals)("%s is explained, and the text stays", async (_, failure, request) => {
  const { store, until, type, shown } = codeView({
    "POST /api/ontology/p/code-view-save": () => Promise.reject(Object.assign(new Error("refused"), failure)),
  })
  await until("p rdfxml 1.")
  type("<mine/>")
  expect(await store.getState().saveCodeView()).toBe(false)
  expect(store.getState().dialogs.sourceNotSaved).toMatchObject(request)
  // A refused save must leave both the text and its unsaved mark, or the user's work could be lost
  // on the next load.
  expect([shown(), store.getState().hasUnsavedCodeViewChanges]).toEqual(["<mine/>", true])
})

test("a text that was not saved is not written into the other copy, to which the user has come meanwhile", async () => {
  const work = workIn("private")
  const { store, until, type, saves } = codeView({
    "POST /api/ontology/p/code-view-save": () => Promise.reject(new Error("refused")),
  })
  store.setState(work)
  await until("p rdfxml 1.")
  type("<mine/>")
  await store.getState().saveCodeView()
  store.setState(workIn("public"))
  await until("p rdfxml 1.")
  // The retry belongs to the private copy's text. Pressed in the public copy, it must send
  // nothing.
  store.getState().dialogs.sourceNotSaved?.onRetry()
  await expect.poll(() => store.getState().codeViewLoading).toBe(false)
  // The one request is the refused save from the private copy.
  expect(saves()).toHaveLength(1)
})

/** Edits go there until the test ends. */
function workIn(syncMode: "public" | "private", projectId = "p") {
  // Unsaved texts are held outside the store, so a new store alone would not be rid of them.
  onTestFinished(forgetUnsavedTexts)
  return { copy: { projectId, isDraft: syncMode === "private" } }
}

test("text that must go into a draft goes there with its author, and never over what is typed there already", async () => {
  const savedIn: unknown[] = []
  const { store, until, type } = codeView({
    "POST /api/ontology/p/code-view-save": ({ params }) => {
      // The parameter arrives as the text "true" for a draft and is missing for the public copy.
      savedIn.push(params.draft === "true")
      if (params.draft) return { success: true, sourceVersion: 2 }
      throw Object.assign(new Error("refused"), { status: 403, publicEditNotified: true })
    },
  })
  await until("p rdfxml 1.")
  type("<mine/>")
  expect(await store.getState().saveCodeView()).toBe(false)
  // The error says that the user has been told already, so no second dialog opens.
  expect(store.getState().dialogs.sourceNotSaved).toBeUndefined()

  store.setState(workIn("private"))
  await expect.poll(() => store.getState().isCodeViewDraft).toBe(true)
  // The refused text follows the user into the draft, where the save below succeeds.
  await until("<mine/>")
  await expect.poll(() => store.getState().codeViewStale).toBe(false)
  expect(await store.getState().saveCodeView()).toBe(true)
  expect(savedIn).toEqual([false, true])

  // From here each copy has a typed text of its own. Going back and forth must bring back the
  // right one and never carry one over the other.
  type("<draft/>")
  store.setState(workIn("public"))
  await until("p rdfxml 1.")
  type("<public/>")
  store.setState(workIn("private"))
  await until("<draft/>")
  store.setState(workIn("public"))
  await until("<public/>")
})

test("whoever saves while the text is on its way into the draft has it saved there", async () => {
  const savedIn: unknown[] = []
  const { store, until, type } = codeView({
    "POST /api/ontology/p/code-view-save": ({ params }) => {
      savedIn.push(params.draft === "true")
      return { success: true, sourceVersion: 2 }
    },
  })
  await until("p rdfxml 1.")
  type("<mine/>")
  store.setState(workIn("private"))
  // Waits a single microtask: the change of copy has begun, but the text may still be on its way.
  // A longer wait could miss the moment under test.
  await null
  expect(await store.getState().saveCodeView()).toBe(true)
  // One save, and into the draft: nothing may reach the public copy in passing.
  expect(savedIn).toEqual([true])
  expect(store.getState()).toMatchObject({ hasUnsavedCodeViewChanges: false, codeViewStale: false })
})

test("text that was typed while its file was still being opened comes along into the draft, too", async () => {
  const { store, until, type } = codeView({
    "POST /api/ontology/q/code-view-save": () => ({ success: true, sourceVersion: 2 }),
  })
  await until("p rdfxml 1.")
  showOntology(store, "q")
  // The text is loaded and typed in while the file still counts as being opened.
  store.setState({ fileLoadInFlight: true })
  void store.getState().fetchCodeViewContent("turtle")
  await until("q turtle 1.")
  type("<mine/>.")
  // The copy changes and the opening ends in one update, so there is no moment in between at which
  // the text could settle in the public copy.
  store.setState({ ...workIn("private", "q"), fileLoadInFlight: false })
  await null
  expect(await store.getState().saveCodeView()).toBe(true)
})

test("typed text of a draft comes back to whoever turns to it while that of everybody is looked for", async () => {
  vi.stubGlobal("indexedDB", new IDBFactory())
  onTestFinished(() => void vi.unstubAllGlobals())
  const { store, until, type } = codeView()
  store.setState(workIn("private"))
  await until("p rdfxml 1.")
  type("<draft/>")
  showOntology(store, "q")
  store.setState(workIn("public", "q"))
  await until("q rdfxml 1.")
  showOntology(store, "p")
  // One microtask lets the search for the public copy's text begin without letting it finish; then
  // the copy changes under it.
  await null
  store.setState(workIn("private"))
  await until("<draft/>")
  expect(store.getState().isCodeViewDraft).toBe(true)
})

test("a text that was saved after its user had left it is not unsaved when they are back", async () => {
  let answer = (_: object) => {}
  const { store, until, type, saves } = codeView({
    "POST /api/ontology/p/code-view-save": () => new Promise(resolve => (answer = resolve)),
  })
  await until("p rdfxml 1.")
  type("<mine/>")
  const saved = store.getState().saveCodeView()
  await expect.poll(() => saves()).toHaveLength(1)
  // The user leaves while the save is still unanswered, so its success has to be noted for a text
  // that is no longer shown.
  showOntology(store, "q")
  await until("q rdfxml 1.")
  answer({ success: true, sourceVersion: 2 })
  expect(await saved).toBe(true)
  showOntology(store, "p")
  // The answers here keep version 1. What counts is that the loaded text appears and not the typed
  // one, which would come back if it were still held as unsaved.
  await until("p rdfxml 1.")
})

test("whoever undoes too much can redo it, although others have changed the ontology", async () => {
  const { store, until, type, shown, changeElsewhere } = codeView()
  await until("p rdfxml 1.")
  const { codeViewHistory: history, changeWholeSource } = store.getState()
  // changeWholeSource records the change as a step that can be undone and returns the new text;
  // showing it is a separate call.
  type(changeWholeSource("<mine/>").text)
  changeElsewhere()
  await expect.poll(() => store.getState().codeViewStale).toBe(true)
  // undo only returns the step, so the earlier text is typed by hand below.
  history.undo()
  type("p rdfxml 1.")
  // The text equals its base again and is stale, so a reload would be possible. The pause gives it
  // time to happen; it must not, as it would cost the user the redo.
  await new Promise(resolve => setTimeout(resolve, 50))
  expect([shown(), store.getState().codeViewHistory.redo()?.inserted]).toEqual(["p rdfxml 1.", "<mine/>"])
  // The redo above used up the last step, so after this edit nothing is left to redo and version 2
  // may come in.
  type("p rdfxml 1.")
  await until("p rdfxml 2.")
})

test("a save that deletes most of the ontology, or names what nobody declares, is asked about", async () => {
  const { store, until, type, saves } = codeView({
    "POST /api/ontology/p/code-view-save": ({ body }) => {
      // The server refuses until the request says that the large reduction is meant.
      if (JSON.stringify(body).includes("confirmLargeReduction")) return { success: true }
      const data = { errorType: "SUSPICIOUS_SIZE_REDUCTION", oldAxiomCount: 90, newAxiomCount: 2 }
      throw Object.assign(new Error("refused"), { status: 422, data })
    },
  })
  await until("p rdfxml 1.")
  void store.getState().fetchCodeViewContent("turtle")
  await until("p turtle 1.")
  type("@prefix owl: <http://www.w3.org/2002/07/owl#> . <x#A> owl:sameAs <x#B> .")
  await store.getState().saveCodeView()
  const { preSaveIssues, pendingSaveText, saveCodeView } = store.getState()
  // The check before saving found x#B, which is named but nowhere declared, and so held the save
  // back before any request.
  expect([preSaveIssues.map(({ iri }) => iri), saves()]).toEqual([["x#B"], []])
  // Sends the text that was held back, now without that check, and so meets the server's own
  // refusal.
  await saveCodeView(pendingSaveText ?? undefined, { skipLint: true })
  // The numbers come from the refusal: 2 new axioms against 90 old ones.
  expect(store.getState().dialogs.confirm?.message).toMatch(/^This save keeps 2 of 90 axioms\./)
  store.getState().dialogs.confirm?.onConfirm()
  await expect.poll(() => store.getState().hasUnsavedCodeViewChanges).toBe(false)
})

test("a text that is plainly broken is not sent", async () => {
  const notify = vi.spyOn(notificationService, "notify")
  const { store, until, type, saves } = codeView()
  await until("p rdfxml 1.")
  // The inner element is closed by the wrong tag, which can be seen without a server.
  type("<a>\n<b></a>")
  await store.getState().saveCodeView()
  expect(store.getState().codeViewSyntaxError).toMatch(/\S/)
  const message = "Fix the highlighted error before saving."
  expect(notify).toHaveBeenLastCalledWith(expect.objectContaining({ title: "XML Validation Error", message }))
  expect(saves()).toEqual([])
  type("<a/>")
  void store.getState().saveCodeView()
  // lastCall is read in the same turn, so the save must have raised its notification before it
  // first waited. The promise in it has to end without an error.
  await expect(notify.mock.lastCall?.[0].during).resolves.toBeUndefined()
})

test("a text that is too large comes in pages, which lead to any line and are never saved", async () => {
  // The start line is echoed in the content, so the text shown tells which page was asked for.
  const page = ({ params }: AnsweredRequest) => ({
    success: true,
    content: `from ${params.startLine}`,
    lineCount: 5,
    totalLines: "25000",
    totalBytes: 12 * 1_048_576,
  })
  const { store, until, saves } = codeView({ "GET /api/ontology/p/content-page": page })
  await until("p rdfxml 1.")
  void store.getState().fetchCodeViewContent("owlxml")
  await until("from 0")
  // Far past the end: with 25000 lines counted from 0, the request is brought back to the last
  // one, 24999.
  void store.getState().loadCodeViewPage(99_999)
  await until("from 24999")
  store.getState().handleShowInCodeView("OWLXML", 12_345)
  await until("from 12345")
  await expect.poll(() => [...(store.getState().highlightedLineNumbers ?? [])]).toEqual([[1, "full"]])
  // A page is only a part; saving it would put a few lines in place of the whole ontology.
  expect(await store.getState().saveCodeView()).toBe(false)
  expect(saves()).toEqual([])
})

test("authors of a citation by hand are told apart by commas", () => {
  const { store } = codeView()
  const form = {
    title: "T",
    authors: "Ann May Lee, Bob",
    year: "2026",
    doi: "",
    url: "",
    itemType: "book",
    publicationTitle: "",
  }
  // The last word of each name becomes the last name: "Ann May Lee" gives "Ann May" and "Lee",
  // while a single word leaves the first name empty.
  store.getState().createManualCitation(form)
  expect(store.getState().pendingCitation?.data?.creators).toEqual([
    { firstName: "Ann May", lastName: "Lee", creatorType: "author" },
    { firstName: "", lastName: "Bob", creatorType: "author" },
  ])
})

test("an answer for an ontology that was left opens nothing", async () => {
  let refuse = (_: unknown) => {}
  const { store, until, type } = codeView({
    "POST /api/ontology/p/code-view-save": () => new Promise((_, reject) => (refuse = reject)),
  })
  await until("p rdfxml 1.")
  type("<mine/>")
  const saved = store.getState().saveCodeView()
  await expect.poll(() => store.getState().preSaveIssues).toEqual([])
  // One more turn of the timer lets the request go out; until then refuse is still the empty
  // function.
  await new Promise(resolve => setTimeout(resolve))
  showOntology(store, "q")
  // A conflict would open a dialog if the user were still at "p".
  refuse(Object.assign(new Error("refused"), { status: 409 }))
  expect(await saved).toBe(false)
  expect(store.getState().dialogs.sourceNotSaved).toBeUndefined()
})
