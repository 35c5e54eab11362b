import { localStore } from "../core/browserStorage.ts"
import { readField, readText } from "../core/readField.ts"
import { userScopedKey } from "../core/session/sessionCleanup.ts"
import type { ChatEntry, GroupUndoState } from "./chat.ts"

/** What the browser keeps of the chats, for each user and ontology. */

const savedEntries = 120
const savedResultLength = 400

/** Where the signed-in user's chat about an ontology is kept. */
export function chatKey(projectId: string): string {
  return userScopedKey(`kelvarin.askAi.chat.${projectId}`)
}

export function loadAskAiChat(key: string): readonly ChatEntry[] {
  const saved = localStore.getJson(key)
  return Array.isArray(saved) ? saved.filter(isChatEntry) : []
}

/** A chat too long for the browser's storage is not saved; the one before it stays. */
export function saveAskAiChat(key: string, entries: readonly ChatEntry[]): void {
  localStore.set(
    key,
    JSON.stringify(entries.slice(-savedEntries).map(settleChatEntry).map(trimChatForStorage)),
  )
}

export function clearAskAiChat(key: string): void {
  localStore.remove(key)
}

/** An older version may have left other records there. */
function isChatEntry(entry: unknown): entry is ChatEntry {
  const role = readField(entry, "role")
  if (!readText(entry, "id")) return false
  if (role === "user") return readField(entry, "action") !== undefined
  const isKnown = ["answer", "error"].includes(readText(entry, "kind") ?? "")
  return role === "assistant" && (isKnown || Array.isArray(readField(entry, "groups")))
}

/** Without what ends with the page. A group that is being applied stays so: nobody knows yet what came of it. */
function settleChatEntry(entry: ChatEntry): ChatEntry {
  if (entry.role !== "assistant" || entry.kind !== "review") return entry
  const { applyAllRun: _run, undo = {}, ...kept } = entry
  const settled = Object.entries(undo).map(([id, { undone = false }]): [string, GroupUndoState] => [
    id,
    { undone },
  ])
  return { ...kept, undo: Object.fromEntries(settled) }
}

function trimChatForStorage(entry: ChatEntry): ChatEntry {
  if (entry.role !== "assistant" || entry.kind === "error") return entry
  const contextUsed = entry.contextUsed.map(used => {
    const text = typeof used.result === "string" ? used.result : JSON.stringify(used.result ?? null)
    if (text.length <= savedResultLength) return used
    return { ...used, result: `${text.slice(0, savedResultLength)}... (trimmed when saved)` }
  })
  return { ...entry, contextUsed }
}
