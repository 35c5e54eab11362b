import { clear, createStore, del, get, keys, promisifyRequest, type UseStore } from "idb-keyval"
import { hasTabEnded, tabId } from "./livingTabs.ts"

/**
 * What was typed and no server has yet. It lies on the user's disk, so that no reload, crash or kill takes it. Keys
 * begin with the user's id: nobody meets the texts of others. Signing out deletes them.
 */

const usualPause = 1000

/** Not on the disk yet, or never where the browser offers none: then it outlives its screen at least. */
const waiting = new Map<
  string,
  { readonly value: () => unknown; readonly timer: ReturnType<typeof setTimeout> }
>()
let hasSignedOut = false
let opened: UseStore | undefined

const disk: UseStore = async (mode, callback) => {
  opened ??= createStore("kelvarin-unsaved-texts", "texts")
  return opened(mode, callback)
}

const tabMark = " tab "

/** The key of a text that each tab has for itself. */
export function keyInTab(key: string): string {
  return `${key}${tabMark}${tabId}`
}

/** Keeps a value, which is asked for when typing pauses. */
export function keepUnsavedText(key: string, value: () => unknown, pause = usualPause): void {
  // A screen that closes because its user has signed out leaves nothing behind.
  if (hasSignedOut) return
  clearTimeout(waiting.get(key)?.timer)
  waiting.set(key, { value, timer: setTimeout(() => write(key), pause) })
}

export async function readUnsavedText(key: string): Promise<unknown> {
  hasSignedOut = false
  if (waiting.has(key)) return waiting.get(key)?.value()
  return (await get(key, disk).catch(() => undefined)) ?? (await takeOver(key))
}

/** What an ended tab has left becomes that of the tab which asks first. */
async function takeOver(key: string): Promise<unknown> {
  const [asked, thisTab] = key.split(tabMark)
  if (thisTab === undefined) return
  for (const name of await keys<string>(disk).catch(() => [])) {
    const [text, tab] = name.split(tabMark)
    if (text !== asked || (tab !== undefined && !(await hasTabEnded(tab)))) continue
    // A full disk takes no second copy, and the first stays where it is.
    const left = await disk("readwrite", store => moveText(store, name, key)).catch(() => get(name, disk))
    if (left !== undefined) return left
  }
}

async function moveText(store: IDBObjectStore, from: string, to: string): Promise<unknown> {
  const text = await promisifyRequest(store.get(from))
  if (text === undefined) return
  store.put(text, to)
  await promisifyRequest(store.delete(from))
  return text
}

export function dropUnsavedText(key: string): void {
  clearTimeout(waiting.get(key)?.timer)
  waiting.delete(key)
  void del(key, disk).catch(() => {})
}

export function forgetUnsavedTexts(): void {
  hasSignedOut = true
  for (const { timer } of waiting.values()) clearTimeout(timer)
  waiting.clear()
  void clear(disk).catch(() => {})
}

function write(key: string): void {
  const text = waiting.get(key)
  if (!text) return
  disk("readwrite", store => {
    store.put(text.value(), key)
    // A page that goes away would not come to it.
    store.transaction.commit()
    return promisifyRequest(store.transaction)
  }).then(
    () => waiting.get(key) === text && waiting.delete(key),
    error => console.warn("An unsaved text could not be written to the disk:", error),
  )
}

window.addEventListener("pagehide", () => {
  for (const key of waiting.keys()) write(key)
})
