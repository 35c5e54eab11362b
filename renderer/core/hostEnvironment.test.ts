/*
 * Checks how the page tells its host from the globals on `window`, and what depends on that: which
 * messages it believes, who the user is and which headers a request carries. `openIn` sets the
 * globals of one setting, and the cleanup after each test removes them, since the functions read
 * `window` anew at every call. The identity and header tests also put a token into local storage,
 * and expect none at their start.
 */
import { afterEach, describe, expect, test, vi } from "vitest"
import {
  arrayBufferToBase64,
  desktopAuthHeaders,
  hasCodeEditorHost,
  isDesktopApp,
  isHostBridged,
  isTrustedAuthMessage,
  isTrustedMessage,
  isVSCodeWebview,
  MissingUserIdError,
  optionalUserId,
  resolveUserIdentity,
  utf8ToBase64,
} from "./hostEnvironment.ts"
import { testToken } from "./testToken.ts"

type Setting = "desktop" | "codeEditor" | "webExtension" | "browser" | "browserWithHost"

/**
 * Adds globals and removes none, so two calls in one test would mix their settings.
 */
function openIn(setting: Setting) {
  // The desktop has `vscode` as well, which shows that `desktopBridge` outranks it;
  // `browserWithHost` shows that the bridge flag cancels `vscode`.
  const hosts: Record<Setting, object> = {
    desktop: { desktopBridge: {}, vscode: {} },
    codeEditor: { vscode: {} },
    webExtension: { vscode: {}, __KELVARIN_CONFIG__: { IS_WEB_EXTENSION: true } },
    browser: {},
    browserWithHost: { vscode: {}, __KELVARIN_BROWSER_BRIDGE__: true },
  }
  Object.assign(window, hosts[setting])
}

afterEach(() => {
  for (const name of ["desktopBridge", "vscode", "__KELVARIN_CONFIG__", "__KELVARIN_BROWSER_BRIDGE__"]) {
    Reflect.deleteProperty(window, name)
  }
})

// The four booleans stand in the order of the calls in the `expect` below, which is also that of
// the title.
test.each<[Setting, boolean, boolean, boolean, boolean]>([
  ["desktop", true, false, false, true],
  ["codeEditor", false, true, true, true],
  ["webExtension", false, false, true, true],
  ["browser", false, false, false, false],
  ["browserWithHost", false, false, false, false],
])("%s: desktop %s, webview %s, code editor %s, bridged %s", (setting, ...facts) => {
  openIn(setting)
  expect([isDesktopApp(), isVSCodeWebview(), hasCodeEditorHost(), isHostBridged()]).toEqual(facts)
})

describe("messages", () => {
  // `stranger` and `editor` name no source, so the event's source is null and never equals
  // `window`; only their origin tells them apart.
  const senders = {
    itself: { source: window, origin: window.location.origin },
    stranger: { origin: "https://evil.example" },
    editor: { origin: "vscode-webview://abc" },
  }

  // The page's own messages pass as ordinary ones everywhere, but may bring a token only on the
  // desktop. In the code editor, "itself" fails for the token because its source is `window`,
  // while "editor" passes because its origin is not an http site.
  test.each<[Setting, keyof typeof senders, boolean, boolean]>([
    ["desktop", "itself", true, true],
    ["desktop", "editor", false, false],
    ["codeEditor", "itself", true, false],
    ["codeEditor", "editor", true, true],
    ["codeEditor", "stranger", false, false],
    ["browser", "itself", true, false],
    ["browser", "stranger", false, false],
  ])("in %s from %s: believed %s, with a token %s", (setting, sender, isBelieved, isTokenBelieved) => {
    openIn(setting)
    // `storedAuthToken` alone takes the stricter path; any other type, such as `fileReady`, is
    // judged as an ordinary message.
    const message = (type: string) => new MessageEvent("message", { ...senders[sender], data: { type } })
    expect(isTrustedMessage(message("fileReady"))).toBe(isBelieved)
    expect(isTrustedAuthMessage(message("storedAuthToken"))).toBe(isTokenBelieved)
  })
})

test("in a frame the page around it is the host; no other frame is, whatever it calls itself", () => {
  openIn("codeEditor")
  // A frame has a `contentWindow` only once it is attached to the document.
  const [host, stranger] = ["a", "b"].map(() => document.body.appendChild(document.createElement("iframe")))
  vi.spyOn(window, "parent", "get").mockReturnValue(host!.contentWindow as Window)
  const hears = (source: Window | null | undefined, origin: string) => {
    const message = new MessageEvent("message", {
      source: source ?? null,
      origin,
      data: { type: "storedAuthToken" },
    })
    return [isTrustedMessage(message), isTrustedAuthMessage(message)]
  }
  expect(hears(host?.contentWindow, "https://editor.example")).toEqual([true, true])
  // Inside a frame the source alone decides about the host. The page's own origin is in the list
  // because the other accepted sender, the page itself, must match in source as well as origin.
  for (const origin of ["null", "", "vscode-webview://abc", window.location.origin])
    expect(hears(stranger?.contentWindow, origin), origin).toEqual([false, false])
  // Later tests need `window.parent` to be the window itself again.
  vi.restoreAllMocks()
})

describe("identity", () => {
  // The token's id wins over the argument, but a given username wins over the token's email. The
  // "ë" takes two bytes in UTF-8 and survives only if the payload is decoded as bytes after
  // `atob`.
  test.each([
    [
      { userId: "u1", email: "zoë@x.example" },
      "other",
      undefined,
      { userId: "u1", username: "zoë@x.example" },
    ],
    [{ id: "u2" }, undefined, "Ann", { userId: "u2", username: "Ann" }],
    [{}, "given", undefined, { userId: "given", username: "Anonymous" }],
  ])("claims %j with %s and %s", (claims, userId, username, identity) => {
    localStorage.setItem("authToken", testToken(claims))
    expect(resolveUserIdentity(userId, username)).toEqual(identity)
  })

  // "unreadable" has one part instead of three, so it yields no claims, and the argument
  // "anonymous" counts as no id. With a token present that throws, which `optionalUserId` turns
  // into undefined.
  test("a session that names nobody is an error, no session is anonymous", () => {
    expect(resolveUserIdentity()).toEqual({ userId: "anonymous", username: "Anonymous" })
    localStorage.setItem("authToken", "unreadable")
    expect(() => resolveUserIdentity("anonymous")).toThrow(MissingUserIdError)
    expect(optionalUserId()).toBeUndefined()
  })

  test("the desktop has one user, whatever is stored", () => {
    openIn("desktop")
    localStorage.setItem("authToken", testToken({ userId: "u1" }))
    expect(resolveUserIdentity("u3")).toEqual({ userId: "desktop-user-local", username: "Desktop User" })
  })
})

// The setting is a plain browser here, since on the desktop `getAuthHeaders` ignores a stored
// token.
test("the desktop's local user shows the key of this launch; whoever has a token shows that alone", () => {
  expect(desktopAuthHeaders()).toEqual({})
  Object.assign(window, { __DESKTOP_LAUNCH_KEY__: "launch" })
  expect(desktopAuthHeaders()).toEqual({ "X-Kelvarin-Desktop-Key": "launch" })
  localStorage.setItem("authToken", "token")
  expect(desktopAuthHeaders()).toEqual({ Authorization: "Bearer token" })
  // The cleanup after each test does not cover this global.
  delete window.__DESKTOP_LAUNCH_KEY__
})

// 70,001 bytes make slices of 32,768, 32,768 and 4,465. The slice length is no multiple of three,
// so encoding each slice by itself would put padding in the middle. The index wraps at 256, which
// brings in every byte value.
test("base64 of texts and of content longer than one slice", () => {
  expect(utf8ToBase64("Wähle é")).toBe(Buffer.from("Wähle é").toString("base64"))
  const bytes = Uint8Array.from({ length: 70_001 }, (_, index) => index)
  expect(arrayBufferToBase64(bytes)).toBe(Buffer.from(bytes).toString("base64"))
  expect(arrayBufferToBase64(new ArrayBuffer(0))).toBe("")
})
