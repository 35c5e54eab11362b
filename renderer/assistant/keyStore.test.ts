/*
 * Plays the life of a key through the real key store and settings, against a make-believe desktop
 * bridge, a code editor that stays silent, and the browser's own storage. Each openPage loads the
 * modules anew while storage and the desktop's sealed key remain, so opening twice acts as a
 * reload. Storing a key returns before it is saved, which is why many checks poll.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import type { DesktopBridge } from "../../protocol/desktopBridge.ts"

/** A page of its own: the key is looked for once in a page's life. */
async function openPage() {
  // The key store holds its key, mode and pending load in module variables; without the reset, a
  // second page would inherit them. The notification service has to come from the same round of
  // imports, or a spy would sit on another instance.
  vi.resetModules()
  const [keys, settings, { notificationService }] = await Promise.all([
    import("./keyStore.ts"),
    import("./settings.ts"),
    import("../core/notificationService.ts"),
  ])
  return { ...keys, ...settings, notificationService }
}

/**
 * Lives outside the modules, so it survives a new page. The bridge reads it at each call, which
 * lets a test change a fault midway.
 */
const desktop = { sealed: "", isSecure: true, isDown: false }

beforeEach(() => void Object.assign(desktop, { sealed: "", isSecure: true, isDown: false }))

afterEach(() => {
  delete window.desktopBridge
  delete window.vscode
  vi.useRealTimers()
  vi.restoreAllMocks()
})

function inDesktop() {
  // Being async, it turns the throw into a rejected promise, as a real bridge call would fail.
  const answer = async <Answer>(give: () => Answer): Promise<Answer> => {
    if (desktop.isDown) throw new Error("The bridge is down")
    return give()
  }
  const bridge: Pick<DesktopBridge, "getAssistantKey" | "setAssistantKey"> = {
    getAssistantKey: () => answer(() => ({ value: desktop.sealed, secure: desktop.isSecure })),
    setAssistantKey: key =>
      answer(() => {
        // Without secure sealing nothing is kept, not even an earlier key.
        desktop.sealed = desktop.isSecure ? key : ""
        return { secure: desktop.isSecure }
      }),
  }
  Object.assign(window, { desktopBridge: bridge })
}

test("a key that an older version left unsealed is sealed once and gone from there", async () => {
  inDesktop()
  localStorage.setItem("kelvarin_llm_api_key", " old-key ")
  const page = await openPage()
  // The first read starts the search and does not wait for it, so it is still empty.
  expect(page.readAssistantKey()).toBe("")
  await page.loadAssistantKey()
  expect(page.readAssistantKey()).toBe("old-key")
  expect(desktop.sealed).toBe("old-key")
  expect(JSON.stringify({ ...localStorage, ...sessionStorage })).not.toContain("old-key")
  // The key that is already there wins.
  localStorage.setItem("kelvarin_llm_api_key", "older")
  const next = await openPage()
  await next.loadAssistantKey()
  expect(next.readAssistantKey()).toBe("old-key")
  // The old copy is removed even when its value is not used.
  expect(localStorage.getItem("kelvarin_llm_api_key")).toBeNull()
})

test.each([
  ["sealing is not secure", { isSecure: false }],
  ["the bridge fails", { isDown: true }],
])(
  "when %s the key lives as long as the session, and a sealed one leaves no copy there",
  async (_, fault) => {
    inDesktop()
    const page = await openPage()
    // The fault comes after the page has opened, so it strikes the save.
    Object.assign(desktop, fault)
    page.storeAssistantKey("first", "claude")
    await expect.poll(() => sessionStorage.getItem("kelvarin.assistant.sessionKey")).toBe("first")
    expect(page.assistantKeyStorageMode()).toBe("session")
    Object.assign(desktop, { isSecure: true, isDown: false })
    page.storeAssistantKey("second", "claude")
    await expect.poll(() => page.assistantKeyStorageMode()).toBe("secure")
    // The provider's name beside the key has to go as well, not just the key.
    expect(sessionStorage).toHaveLength(0)
  },
)

test("a saved key stays its provider's, whatever is chosen when the page opens again", async () => {
  inDesktop()
  const page = await openPage()
  page.saveAssistantProvider("claude")
  page.storeAssistantKey("claude-key")
  await expect.poll(() => page.assistantKeyStorageMode()).toBe("secure")
  page.saveAssistantProvider("openai")
  // The key is still held, but for claude, and the chosen provider is now openai.
  expect(page.hasAssistantKey()).toBe(false)
  const next = await openPage()
  await next.loadAssistantKey()
  expect(next.readAssistantKey()).toBe("")
  expect(next.readAssistantKey("claude")).toBe("claude-key")
})

test("removing the key while it loads leaves none; one that stays behind is told", async () => {
  inDesktop()
  desktop.sealed = "old"
  const page = await openPage()
  const loaded = page.loadAssistantKey()
  // The load is still waiting for the bridge. Removing raises the count of changes, so the late
  // "old" is dropped when it arrives.
  page.storeAssistantKey("")
  await loaded
  expect(page.readAssistantKey()).toBe("")
  expect(desktop.sealed).toBe("")

  const told = vi.spyOn(page.notificationService, "error").mockImplementation(() => {})
  desktop.sealed = "stuck"
  // The removal is tried twice; the user is told once both attempts have failed.
  desktop.isDown = true
  page.storeAssistantKey("")
  await expect
    .poll(() => told)
    .toHaveBeenCalledWith(expect.anything(), "Your saved API key could not be removed. Try again.")
})

test("a code editor that does not know the question is not waited for", async () => {
  vi.useFakeTimers()
  const asked: unknown[] = []
  Object.assign(window, { vscode: { postMessage: (message: unknown) => asked.push(message) } })
  sessionStorage.setItem("kelvarin.assistant.sessionKey", "of-session")
  const page = await openPage()
  // The question is posted before loadAssistantKey returns, so it can be read here without
  // waiting.
  const loaded = page.loadAssistantKey()
  // Any page may send such a message.
  const [{ requestId }] = asked as [{ requestId: string }]
  // Type and request id are right, so the foreign origin is all that can give this message away.
  const data = { type: "assistantKeyResult", requestId, value: "planted", secure: true }
  window.dispatchEvent(new MessageEvent("message", { data, origin: "https://elsewhere.example" }))
  // As long as the key store waits for the editor. After that the request fails and the session's
  // key is used.
  await vi.advanceTimersByTimeAsync(3000)
  await loaded
  expect(page.readAssistantKey()).toBe("of-session")
})

test("signing out forgets the key, and a mangled one is refused when it is typed", async () => {
  const page = await openPage()
  page.storeAssistantKey("mine")
  // The held key and the session's copy are cleared within the event itself. The save of "mine"
  // that is still under way then sees a newer change and writes nothing more.
  window.dispatchEvent(new CustomEvent("kelvarin:signed-out"))
  expect(page.hasAssistantKey()).toBe(false)
  expect(sessionStorage).toHaveLength(0)
  // An ellipsis from a shortened display, a space in the middle and an invisible zero-width space.
  // Spaces around a key are harmless, as they are trimmed.
  expect(["sk-ab…yz", "sk ab", "sk-\u200bab"].map(key => page.keyFault(key) === null)).toEqual([
    false,
    false,
    false,
  ])
  expect(page.keyFault(" sk-proj_A1 ")).toBeNull()
})
