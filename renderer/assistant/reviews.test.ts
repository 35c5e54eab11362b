/*
 * Runs proposed edits and questions against a server started for each test, to see what becomes of
 * them when something goes wrong midway: a changed document, a lost answer, a lock, a switch of
 * ontology, a sign-out. Most tests build a review with reviewed, store it and open its chat with
 * chatWith, then apply groups while a replaced fetch disturbs chosen requests. The outcome is read
 * twice: from the chat's decisions, and from the comments in the document that the server holds.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import type { ProposedEdit } from "../../protocol/routes/assistant.ts"
import { apiClient } from "../core/apiClient.ts"
import { sharedCopy } from "../core/ontologyCopy.ts"
import { readText } from "../core/readField.ts"
import { mutationService } from "../editing/mutationService.ts"
import { createProject, startOwnServer, storeFile } from "../editor/model/testScreen.ts"
import { editsAnswered } from "../ui/unfinishedWork.ts"
import { readEditor, tellAssistant } from "./assistantEditor.ts"
import { findReviewEntry, type ReviewEntry } from "./chat.ts"
import { ask, chatAbout, type OntologyChat } from "./chats.ts"
import { applyAllPending, applyGroup } from "./proposals.ts"
import { followRecoveryLock, isRecoveryLocked } from "./recoveryLock.ts"
import { chatKey } from "./savedChats.ts"
import { createAssistantSession, proposeEdits } from "./serverRequests.ts"
import { chooseProvider, fakeModelForTests } from "./testModel.ts"

const text = `@prefix : <http://x.org/#> .
@prefix owl: <http://www.w3.org/2002/07/owl#> .
@prefix rdfs: <http://www.w3.org/2000/01/rdf-schema#> .
<http://x.org/> a owl:Ontology .
:A a owl:Class ; rdfs:comment "one" .
:B a owl:Class ; rdfs:comment "one" .
:C a owl:Class ; rdfs:comment "one" .
`
/**
 * Never aborted; the requests merely need a signal.
 */
const { signal } = new AbortController()
let projectId: string

fakeModelForTests(2)
beforeEach(async () => {
  await startOwnServer()
  vi.spyOn(console, "error").mockImplementation(() => {})
  const project = await createProject("Food")
  projectId = `${project}--${await storeFile(project, "food.ttl", text)}`
  tellAssistant({ ...readEditor(), projectId, isPanelOpen: true })
})
afterEach(() => {
  tellAssistant()
  // Drops the chats kept in memory, so that the next test starts without them.
  window.dispatchEvent(new CustomEvent("kelvarin:signed-out"))
})

/** A chat in which a model proposes to change the comment of each class. */
async function reviewed(decisions: ReviewEntry["decisions"] = {}) {
  const request = { projectId, documentPath: "", actionType: "local-edit", actionContext: "{}" } as const
  const costs = { provider: "claude", model: "m", tokenBudget: 8000, retrievalAttempts: 8 }
  const { sessionId } = await createAssistantSession({ ...request, ...costs }, signal)
  // One group per class, so that each can be applied or fail by itself. The line number is also
  // the index into the split text, hence counted from zero.
  const edits = [4, 5, 6].map((startLine): readonly [ProposedEdit] => {
    const originalText = text.split("\n")[startLine]!
    const range = { startLine, lineCount: 1 }
    return [{ targetPath: "turtle", range, originalText, newText: originalText.replace("one", "two") }]
  })
  const asked = edits.map((edits, index) => ({ clientGroupId: `${index}`, edits }))
  // The server gives the groups ids of its own, and these are the keys of the decisions.
  const { groups } = await proposeEdits(sessionId, asked, signal)
  const entry: ReviewEntry = {
    id: "review",
    role: "assistant",
    kind: "review",
    sessionId,
    projectId,
    createdAt: 0,
    groups,
    decisions,
    errors: {},
    contextUsed: [],
    usage: [],
  }
  return { entry, ids: groups.map(({ serverGroupId }) => serverGroupId) }
}

function chatWith(entry: ReviewEntry): OntologyChat {
  // The entry must be stored before the chat is opened, since the chat takes its entries from
  // there.
  localStorage.setItem(chatKey(projectId), JSON.stringify([entry]))
  return chatAbout(projectId)
}

const standing = (chat: OntologyChat) =>
  Object.values(findReviewEntry(chat.getState(), "review")?.decisions ?? {})
/**
 * Asks the server, not the chat. Matches keep their quotes, so an untouched document gives '"one"'
 * three times.
 */
const comments = async () => {
  const answer = await apiClient.request("GET /api/ontology/{pid}/content", {
    copy: sharedCopy(projectId),
    query: { format: "turtle" },
  })
  return readText(answer, "content")?.match(/"(one|two)"/g)
}

test("several groups are applied until one cannot be; the rest is left and told", async () => {
  const { entry, ids } = await reviewed()
  const chat = chatWith(entry)
  // Kept so that the replacement can pass requests on without calling itself.
  const send = globalThis.fetch
  // Just before the second group reaches the server, class B is deleted, so the text that the
  // group was checked against is gone.
  const others = vi.spyOn(globalThis, "fetch").mockImplementation(async (...request) => {
    if (String(request[0]).includes(`${ids[1]}/apply`))
      await mutationService.applyMutations(sharedCopy(projectId), [
        { type: "deleteClass", iri: "http://x.org/#B" },
      ])
    return send(...request)
  })
  await applyAllPending(chat, "review")
  others.mockRestore()
  // The third group has no decision at all, because applying stopped at the conflict.
  expect(standing(chat)).toEqual(["applied", "conflict"])
  expect(findReviewEntry(chat.getState(), "review")?.applyAllSummary).toBe(
    "Applied 1 · Failed: group 2 (the document changed since it was checked) · Not attempted: 1",
  )
  // With unsaved text nothing is written over.
  tellAssistant({ ...readEditor(), hasUnsavedCodeViewChanges: true })
  await applyGroup(chat, "review", ids[2]!)
  // Two comments are left: A was changed, B is deleted, and C is untouched because the unsaved
  // text held its group back.
  expect(await comments()).toEqual(['"two"', '"one"'])
})

test("whether a group was applied is asked of the history, after a lost answer and after a reload", async () => {
  const { entry, ids } = await reviewed()
  const chat = chatWith(entry)
  const send = globalThis.fetch
  const loseAnswers = vi.spyOn(globalThis, "fetch").mockImplementation(async (...request) => {
    // The request is sent before the error is thrown, so the server has made the change and only
    // the answer is lost.
    const answer = await send(...request)
    if (String(request[0]).endsWith("/apply")) throw new TypeError("The connection broke")
    return answer
  })
  // Not awaited yet, so that the next line can ask while the edit is still under way.
  const applied = applyGroup(chat, "review", ids[0]!)
  // Undo pressed meanwhile means this edit.
  expect(await editsAnswered()).toBe(true)
  expect(await comments()).toContain('"two"')
  await applied
  loseAnswers.mockRestore()
  expect(standing(chat)).toEqual(["applied"])
  expect(await comments()).toEqual(['"two"', '"one"', '"one"'])

  // Signing out makes the page forget the chat; the one opened next has to read the stored entry,
  // as after a reload.
  window.dispatchEvent(new CustomEvent("kelvarin:signed-out"))
  // Both groups are stored as being applied, but only the first ever was. The history settles it:
  // the second becomes pending again.
  const reloaded = chatWith({ ...entry, decisions: { [ids[0]!]: "applying", [ids[1]!]: "applying" } })
  await expect.poll(() => standing(reloaded)).toEqual(["applied", "pending"])
})

test("a lock that an apply meets holds at once, and leaves the group to be applied later", async () => {
  const { entry, ids } = await reviewed()
  const chat = chatWith(entry)
  const unfollow = followRecoveryLock(projectId)
  const send = globalThis.fetch
  // The recovery route fails too, so the lock can be known from the refused apply alone, and must
  // outlast a question without an answer.
  const refuse = vi.spyOn(globalThis, "fetch").mockImplementation(async (...request) => {
    const address = String(request[0])
    if (address.endsWith("/apply")) return Response.json({}, { status: 423 })
    return address.endsWith("/recovery") ? Response.json({}, { status: 500 }) : send(...request)
  })
  await applyGroup(chat, "review", ids[0]!)
  expect(isRecoveryLocked(projectId)).toBe(true)
  expect(findReviewEntry(chat.getState(), "review")).toMatchObject({
    decisions: { [ids[0]!]: "pending" },
    errors: { [ids[0]!]: "The project is locked until an unfinished change is checked." },
  })
  refuse.mockRestore()
  // While locked, a focus asks the server again. It answers properly now and knows of no lock, so
  // the lock goes.
  window.dispatchEvent(new Event("focus"))
  await expect.poll(() => isRecoveryLocked(projectId)).toBe(false)
  unfollow()
})

test("another ontology ends the question and says so; signing out leaves nothing of the chat", async () => {
  await chooseProvider("claude")
  const chat = chatAbout(projectId)
  const answered = ask(chat, { text: "long answer", action: "ask" })
  // Waits until part of the answer is there, so that the switch falls in the middle of it.
  await expect.poll(() => chat.getState().question?.draft).toContain("Paragraph 1")
  tellAssistant({ ...readEditor(), projectId: "other" })
  // The question ends by itself after the switch; nothing here cancels it.
  await answered
  expect(chat.getState()).toMatchObject({
    question: null,
    entries: [
      { role: "user" },
      { text: "Cancelled because you switched to another project. Ask again to continue." },
    ],
  })
  tellAssistant({ ...readEditor(), projectId })
  await ask(chat, { text: "hello", action: "ask" })
  expect(chat.getState().entries.at(-1)).toMatchObject({ kind: "answer" })
  const key = chatKey(projectId)
  // Removed before signing out, so anything found later must have been written afterwards.
  localStorage.removeItem(key)
  window.dispatchEvent(new CustomEvent("kelvarin:signed-out"))
  // Gives a delayed save the time to write the key again, which the next check would then find.
  await new Promise(resolve => setTimeout(resolve, 400))
  expect(localStorage.getItem(key)).toBeNull()
  expect(chatAbout(projectId).getState().entries).toEqual([])
})
