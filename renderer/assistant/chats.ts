/*
 * Keeps one store for each ontology and runs the questions asked there. `ask` starts a request and
 * turns its stages, drafts and outcome into events for `follow`; a change of the entries plans a
 * delayed save. Three maps are shared by the whole module: the chats, the saves that wait and the
 * running questions. Cancelling or abandoning aborts the request and itself sends the closing
 * event, after which `ask` sees the aborted signal and adds nothing.
 */
import { createStore, type StoreApi } from "zustand/vanilla"
import { onPageEvent } from "../../protocol/pageEvents.ts"
import { type AskAiRunResult, runAskAiRequest } from "./agentLoop.ts"
import { readEditor, subscribeEditor } from "./assistantEditor.ts"
import {
  answerEntry,
  type Chat,
  type ChatEntry,
  type ChatEvent,
  type ErrorEntry,
  emptyChat,
  follow,
  newEntryId,
  type Prompt,
} from "./chat.ts"
import { classifyDeadEnd, parseAssistantError, shownFailure } from "./failures.ts"
import { buildAskAiHistory } from "./history.ts"
import { startPendingCheckPolls } from "./proposalChecks.ts"
import { resumeReviews } from "./proposals.ts"
import { isRecoveryLocked, noteRecoveryProblem } from "./recoveryLock.ts"
import { chatKey, clearAskAiChat, loadAskAiChat, saveAskAiChat } from "./savedChats.ts"
import { withCodeSelectionContext } from "./selectionContext.ts"

/**
 * The chats of the signed-in user, one for each ontology. A chat outlives the panel that shows it: what was asked and
 * applied goes on, and its end is found there.
 */
export interface OntologyChat extends Pick<StoreApi<Chat>, "getState" | "getInitialState" | "subscribe"> {
  readonly projectId: string
  follow(event: ChatEvent): void
}

const CHAT_SAVE_DELAY_MS = 300

/**
 * By the key under which a chat is saved, not by the bare project id.
 */
const chats = new Map<string, OntologyChat>()
/**
 * A key in here means that changes of that chat are not written yet.
 */
const waitingSaves = new Map<string, ReturnType<typeof setTimeout>>()
/** By the id of the question. */
const questions = new Map<string, { readonly controller: AbortController; draft: string }>()

export function chatAbout(projectId: string): OntologyChat {
  const key = chatKey(projectId)
  const known = chats.get(key)
  if (known) return known
  const store = createStore<Chat>()(() => ({ ...emptyChat, entries: loadAskAiChat(key) }))
  const chat: OntologyChat = {
    ...store,
    projectId,
    // `true` replaces the whole state instead of merging. If `follow` returns the same chat, the
    // store tells nobody.
    follow: event => store.setState(state => follow(state, event), true),
  }
  // Must come before `resumeReviews`: `save` finds the entries through this map, and events sent
  // from there on are to be saved as well.
  chats.set(key, chat)
  store.subscribe(({ entries }, before) => {
    // Typing, status and drafts keep the same array, so they cause no writing.
    if (entries !== before.entries) saveLater(key)
  })
  resumeReviews(chat)
  return chat
}

function saveLater(key: string): void {
  // Each change starts the wait again: changes at 0 and 200 ms are written once, at 500 ms.
  clearTimeout(waitingSaves.get(key))
  waitingSaves.set(
    key,
    setTimeout(() => save(key), CHAT_SAVE_DELAY_MS),
  )
}

function save(key: string): void {
  clearTimeout(waitingSaves.get(key))
  waitingSaves.delete(key)
  // No entries, or no such chat, means that the saved one is removed.
  const entries = chats.get(key)?.getState().entries ?? []
  if (entries.length > 0) saveAskAiChat(key, entries)
  else clearAskAiChat(key)
}

window.addEventListener("pagehide", () => {
  // The page may be gone before the delay is over, so waiting saves are written now. The keys are
  // copied first because `save` deletes them from the map.
  for (const key of [...waitingSaves.keys()]) save(key)
})

onPageEvent("kelvarin:signed-out", () => {
  for (const { controller } of questions.values()) controller.abort()
  questions.clear()
  // The timers must be stopped before the chats go: one that still fired would find no chat and
  // remove the saved one.
  for (const timer of waitingSaves.values()) clearTimeout(timer)
  waitingSaves.clear()
  chats.clear()
})

// Other tabs of the editor end nothing: the panel is still open there.
subscribeEditor((editor, { projectId, isPanelOpen }) => {
  // These two values are from the record before the change; with no panel open then, there is
  // nothing to give up.
  if (!projectId || !isPanelOpen) return
  const isSwitched = editor.projectId !== projectId
  if (!isSwitched && editor.isPanelOpen) return
  const reason = "Cancelled because you switched to another project. Ask again to continue."
  const chat = chats.get(chatKey(projectId))
  // Only a switch to another project leaves a reason in the chat. Closing the panel or the editor
  // ends the question without a word.
  if (chat) abandonRun(chat, isSwitched && editor.projectId ? reason : undefined)
})

onPageEvent("ontologyRollback", ({ changeSetId, direction }) => {
  if (!changeSetId || !direction) return
  for (const chat of chats.values())
    chat.follow({ type: "rolledBack", changeSetId, isUndone: direction === "UNDO" })
})

/** Asks about the ontology; another question must have ended. Never rejects. */
export async function ask(chat: OntologyChat, { text, action }: Prompt, fromRetry = false): Promise<void> {
  const { projectId } = chat
  // Read before `asked` is sent, so the history built from `entries` lacks the new question, which
  // goes to the request separately.
  const { entries, question } = chat.getState()
  const prompt: Prompt = { text: text.trim(), action }
  if (!prompt.text || question || isRecoveryLocked(projectId)) return
  const { documentPath, editorSelection, onClearEditorSelection } = readEditor()
  const context = withCodeSelectionContext(prompt.text, fromRetry ? null : editorSelection)
  // A selection serves one question. A retry neither sends nor clears what is selected now.
  if (editorSelection && !fromRetry) onClearEditorSelection()

  const id = newEntryId()
  const running = { controller: new AbortController(), draft: "" }
  const { signal } = running.controller
  questions.set(id, running)
  chat.follow({ type: "asked", id, prompt, at: Date.now() })
  const { isDraft: draft } = readEditor()
  let frame: number | undefined
  const showDraft = () => {
    frame = undefined
    chat.follow({ type: "drafted", id, draft: running.draft })
  }
  try {
    const result = await runAskAiRequest({
      ...context,
      projectId,
      documentPath: documentPath ?? undefined,
      action,
      history: buildAskAiHistory(entries),
      draft,
      signal,
      onStage: event => chat.follow({ type: "progressed", id, event, at: Date.now() }),
      // Pieces come faster than the screen is drawn.
      onDraft(text) {
        // The text is kept at once, but only one frame waits at a time: three pieces before the
        // next frame give one `drafted` event, with the third text.
        running.draft = text
        frame ??= requestAnimationFrame(showDraft)
      },
    })
    // Whoever cancelled or abandoned the question has closed it already, so a late result is
    // dropped.
    if (signal.aborted) return
    const entry = toChatEntry(`${id}-end`, result, chat, prompt, draft)
    chat.follow({ type: "ended", id, entry })
    startPendingCheckPolls(chat, entry)
  } catch (error) {
    if (signal.aborted) return
    const fallback = "Something went wrong talking to the assistant."
    chat.follow({ type: "ended", id, entry: failureEntry(`${id}-end`, error, fallback, chat, prompt) })
  } finally {
    questions.delete(id)
    if (frame !== undefined) cancelAnimationFrame(frame)
  }
}

function toChatEntry(
  id: string,
  { outcome, sessionId, contextUsed, usage }: AskAiRunResult,
  chat: OntologyChat,
  prompt: Prompt,
  draft: boolean,
): ChatEntry {
  switch (outcome.kind) {
    case "answer":
      return { ...answerEntry(id, outcome.text), contextUsed, usage }
    case "propose": {
      const { groups } = outcome.result
      // Groups that have not passed start as failed and cannot be approved; the others wait for
      // the user.
      return {
        id,
        role: "assistant",
        kind: "review",
        sessionId,
        projectId: chat.projectId,
        ...(draft && { draft }),
        createdAt: Date.now(),
        explanation: outcome.explanation,
        groups,
        decisions: Object.fromEntries(
          groups.map(group => [group.serverGroupId, group.validation.passed ? "pending" : "failed"]),
        ),
        errors: {},
        contextUsed,
        usage,
      }
    }
    case "stopped":
      // With a code the outcome is handled like a thrown error and may offer a retry; without one
      // only its reason is shown.
      return outcome.errorCode
        ? failureEntry(id, outcome, outcome.reason, chat, prompt)
        : { id, role: "assistant", kind: "error", text: outcome.reason }
  }
}

function failureEntry(
  id: string,
  failure: unknown,
  fallback: string,
  { projectId }: OntologyChat,
  prompt: Prompt,
): ErrorEntry {
  const info = parseAssistantError(failure, fallback)
  const deadEnd = classifyDeadEnd(info)
  const entry = { id, role: "assistant", kind: "error" } as const
  if (!deadEnd) return { ...entry, text: shownFailure(failure, info) }
  const { action, message: text } = deadEnd
  // Besides describing the failure, this reports it to the recovery lock, which `ask` consults
  // before it starts.
  if (action.kind === "recovery") noteRecoveryProblem(projectId)
  const seconds = action.kind === "retry-after" ? action.seconds : undefined
  // 30 seconds give a time 30,000 ms from now. Missing or zero seconds give null, while the prompt
  // can still be asked again.
  return { ...entry, text, deadEnd, retry: prompt, retryAt: seconds ? Date.now() + seconds * 1000 : null }
}

/** The user has read enough: what the model has written so far stays. */
export function cancelRun(chat: OntologyChat): void {
  const { question } = chat.getState()
  if (!question) return
  const running = questions.get(question.id)
  running?.controller.abort()
  // The draft comes from `running`, since the one in the store may be a frame behind.
  chat.follow({ type: "cancelled", id: question.id, draft: running?.draft ?? "" })
}

/** Nobody waits for the answer any more; the reason, if any, is found in the chat. */
function abandonRun(chat: OntologyChat, reason?: string): void {
  // Unlike `cancelRun`, this drops what the model has written so far.
  const { question } = chat.getState()
  if (!question) return
  questions.get(question.id)?.controller.abort()
  const id = `${question.id}-end`
  const entry: ChatEntry | undefined = reason
    ? { id, role: "assistant", kind: "error", text: reason }
    : undefined
  chat.follow({ type: "ended", id: question.id, ...(entry && { entry }) })
}

export function clearChat(chat: OntologyChat): void {
  // Must come first: once `cleared` has removed the question, its id is no longer there to find
  // the controller by.
  abandonRun(chat)
  chat.follow({ type: "cleared" })
}
