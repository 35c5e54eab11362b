import { newOperationId } from "./hostEnvironment.ts"

/** Tabs of one browser share its storage. By these names none takes what another one still works on. */
export const tabId = newOperationId()

/** A page that is loaded anew may not be gone yet, and a busy one takes a moment to answer. */
const patience = 1000

export const hasTabEnded = navigator.locks ? lockTabs() : askTabs()

/** A tab keeps the lock of its name until it ends, however that comes. */
function lockTabs(): (tab: string) => Promise<boolean> {
  const nameOf = (tab: string) => `kelvarin tab ${tab}`
  // A page that is denied storage is denied locks, too, and shares nothing with other tabs.
  navigator.locks.request(nameOf(tabId), () => new Promise(() => {})).catch(() => {})
  return tab =>
    navigator.locks
      .request(nameOf(tab), { signal: AbortSignal.timeout(patience) }, () => true)
      .catch(() => false)
}

/** Pages that are not served securely have no locks: their tabs ask each other. */
function askTabs(): (tab: string) => Promise<boolean> {
  const channel = new BroadcastChannel("kelvarin-tabs")
  const waiting = new Map<string, () => void>()
  let isGone = false
  window.addEventListener("pagehide", () => {
    isGone = true
  })
  window.addEventListener("pageshow", () => {
    isGone = false
  })
  channel.onmessage = ({ data: { asked, answered } }) => {
    if (asked === tabId && !isGone) channel.postMessage({ answered: tabId })
    waiting.get(answered)?.()
  }
  return tab =>
    new Promise(resolve => {
      const timer = setTimeout(resolve, patience, true)
      waiting.set(tab, () => {
        clearTimeout(timer)
        resolve(false)
      })
      channel.postMessage({ asked: tab })
    })
}
