/*
 * Runs the shell against a real headless Chromium and checks its behaviour from both sides, the
 * process and the page. One window is made before the tests and shared by them, so listeners,
 * handlers and page variables of an earlier test can still be there in a later one. Code is run in
 * the page to click, read and send, and polling bridges the time until an effect shows. The crash
 * comes last, since it ends the page that the others use.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type * as Electron from "electron"
import { afterAll, beforeAll, expect, test } from "vitest"

const folder = mkdtempSync(join(tmpdir(), "chromium-shell-"))
// Set before the dynamic imports below: static ones would be loaded ahead of these lines.
process.env.SHELL_USER_DATA = folder
process.env.SHELL_HEADLESS = "1"
const { app, BrowserWindow, dialog, ipcMain, protocol } = await import("./electron.ts")
const { closeChromium, runningChromium } = await import("./Chromium.ts")
const { openDialogs } = await import("./Dialog.ts")

/**
 * The wrapper around the callback is kept in a constant because removeListener needs the very
 * function that was added.
 */
const bridgeScript = `
  const { contextBridge, ipcRenderer } = require("electron")
  const atStart = ipcRenderer.sendSync("greeting", "start")
  contextBridge.exposeInMainWorld("bridge", {
    atStart,
    ask: (...args) => ipcRenderer.invoke("ask", ...args),
    fail: () => ipcRenderer.invoke("fail"),
    onNews: callback => {
      const listener = (_event, news) => callback(news)
      ipcRenderer.on("news", listener)
      return () => ipcRenderer.removeListener("news", listener)
    },
    nameOf: file => file.name,
    reply: () => window.dispatchEvent(new MessageEvent("message",
      { data: { type: "reply" }, source: window, origin: location.origin })),
  })`

/**
 * The first script copies what the bridge exposes, which shows whether it was there in time. The
 * list "heard" gathers the keys that get through to the page.
 */
const page = `<title>Page</title><script>
    window.early = bridge.atStart
    window.heard = []
    addEventListener("keydown", event => heard.push(event.key))
  </script>
  <a id="away" href="http://away.example/">away</a>
  <a id="new" href="http://new.example/" target="_blank">new</a>
  <a id="mail" href="mailto:somebody@example.org">mail</a>`

let window: InstanceType<typeof BrowserWindow>
/**
 * The second argument marks the code as a user's gesture, so the clicks in the tests count as a
 * person's.
 */
const run = (code: string) => window.webContents.executeJavaScript(code, true)

beforeAll(async () => {
  const preload = join(folder, "bridge.cjs")
  writeFileSync(preload, bridgeScript)
  ipcMain.on("greeting", (event: Electron.IpcMainEvent, word: string) => {
    event.returnValue = { word, from: event.senderFrame?.url }
  })
  ipcMain.handle("ask", (_event, ...args) => args)
  ipcMain.handle("fail", () => {
    throw new Error("no such thing")
  })
  // Must come before the window is made, as the page collects the handled schemes while it is
  // prepared. Whatever the path, the answer is the same page.
  protocol.handle("app", () => new Response(page, { headers: { "Content-Type": "text/html" } }))
  await app.whenReady()
  window = new BrowserWindow({ webPreferences: { preload } })
  // Listening starts before loadURL, as the event might otherwise pass unnoticed before the
  // promise is awaited.
  const loaded = new Promise(resolve => window.webContents.once("did-finish-load", resolve))
  await window.loadURL("app://page/index.html")
  await loaded
})

afterAll(async () => {
  // Nothing is to quit this process with the last window.
  app.on("window-all-closed", () => {})
  await closeChromium()
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
})

test("the page's own scheme has a fixed origin, and the process knows the page by its real address", async () => {
  expect(window.webContents.getURL()).toBe("app://page/index.html")
  expect(await run("location.origin")).toBe("http://page.app.localhost")
})

test("what the bridge script exposes is there before the page's first script", async () => {
  expect(await run("early")).toEqual({ word: "start", from: "app://page/index.html" })
  // The assignment must pass without an exception, and neither "require" nor the binding may be
  // visible in the page's own world. The two "undefined" are joined into one string.
  expect(await run("bridge.atStart = 1; typeof require + typeof chromiumShellSend")).toBe(
    "undefinedundefined",
  )
})

test("requests, failures, files and events cross both worlds", async () => {
  expect(await run(`bridge.ask("ä", { list: [1, null] })`)).toEqual(["ä", { list: [1, null] }])
  await expect(run("bridge.fail()")).rejects.toThrow(
    "Error invoking remote method 'fail': Error: no such thing",
  )
  expect(await run(`bridge.nameOf(new File(["x"], "wine.ttl"))`)).toBe("wine.ttl")

  await run("news = []; stop = bridge.onNews(item => news.push(item))")
  window.webContents.send("news", "first")
  await expect.poll(() => run("news")).toEqual(["first"])
  await run("stop()")
  window.webContents.send("news", "second")
  // The answer to "ask" is queued behind the second event. Once it is there, "second" would have
  // been heard, so no waiting time is needed to show its absence.
  expect(await run("bridge.ask().then(() => news)")).toEqual(["first"])
})

test("long texts arrive whole and in their order", async () => {
  // A byte order mark, a quote, a line break and letters of two and three bytes in UTF-8 show any
  // loss or wrong decoding. The length is 4 + 2 × 100,000 = 200,004.
  const letters = `\uFEFF"ä\n${"é日".repeat(100_000)}`
  // More than Chromium takes in one command.
  const huge = "x".repeat(110_000_000)
  await run("news = []; stop = bridge.onNews(({ text }) => news.push(text))")
  // The longest goes first: if the messages did not wait for each other, the short one could
  // overtake it.
  for (const text of [huge, letters, "short"]) window.webContents.send("news", { text })
  // Lengths are compared so that the huge text need not travel back.
  await expect.poll(() => run("news.map(text => text.length)")).toEqual([huge.length, letters.length, 5])
  expect(await run("bridge.ask(news[1]).then(([back]) => back === news[1])")).toBe(true)
  expect(await run("news[1]")).toBe(letters)
  await run("stop()")
})

test("a message event of the bridge reaches the page with data, source and origin", async () => {
  const received = await run(`new Promise(resolve => {
    addEventListener("message", event =>
      resolve([event.data.type, event.source === window, event.origin === location.origin]), { once: true })
    bridge.reply()
  })`)
  expect(received).toEqual(["reply", true, true])
})

test("the process sees a shortcut first and may keep it from the page", async () => {
  const seen: string[] = []
  window.webContents.on("before-input-event", (event, input) => {
    seen.push(input.key)
    if (input.key === "F12") event.preventDefault()
  })
  for (const key of ["F12", "F11"]) await press(key)
  // F12 was pressed first, so its absence from the list shows that it was held back and not merely
  // late.
  await expect.poll(() => run("heard")).toEqual(["F11"])
  expect(seen).toEqual(["F12", "F11"])
})

test("the process decides where the page may go, and refuses new windows", async () => {
  const asked: string[] = []
  // This listener stays for the rest of the file. The later calls of loadURL still work, because
  // an address that the process asks for raises no "will-navigate".
  window.webContents.on("will-navigate", (event, url) => {
    event.preventDefault()
    asked.push(url)
  })
  window.webContents.setWindowOpenHandler(({ url }) => {
    asked.push(`new ${url}`)
    return { action: "deny" }
  })
  for (const link of ["away", "new", "mail"]) {
    // Each click is waited for before the next, which fixes the order of the list compared below.
    const before = asked.length
    await run(`document.getElementById("${link}").click()`)
    await expect.poll(() => asked.length).toBe(before + 1)
  }
  expect(asked).toEqual(["http://away.example/", "new http://new.example/", "mailto:somebody@example.org"])
  expect(await run("document.title")).toBe("Page")
  await expect
    .poll(async () => (await runningChromium().send("Target.getTargets")).targetInfos.map(({ url }) => url))
    .not.toContain("http://new.example/")
})

test("a person answers a dialog in the window", async () => {
  const answer = dialog.showMessageBox(window, { message: "Save?", buttons: ["Save", "Cancel"] })
  // The dialog is drawn in a shadow root. The optional steps give undefined while it is not there
  // yet, so the poll goes on instead of failing.
  const button = `document.querySelector("chromium-shell")?.shadowRoot.querySelectorAll("button")[0]`
  await expect.poll(() => run(`${button}?.textContent`)).toBe("Save")
  await run(`${button}.click()`)
  expect(await answer).toEqual({ response: 0, checkboxChecked: false })
  expect(openDialogs.size).toBe(0)
})

test("a person finds a file in the open dialog", async () => {
  const path = join(folder, "found", "wine.ttl")
  mkdirSync(join(folder, "found"))
  for (const name of ["wine.ttl", "notes.txt"]) writeFileSync(join(folder, "found", name), "")
  const filters = [{ name: "Ontologies", extensions: ["ttl"] }]
  const answer = dialog.showOpenDialog(window, { defaultPath: folder, filters })
  const buttons = `[...document.querySelector("chromium-shell")?.shadowRoot.querySelectorAll("button") ?? []]`
  const labels = () => run(`${buttons}.map(button => button.textContent)`)
  const press = (label: string) => run(`${buttons}.find(button => button.textContent === "${label}").click()`)
  await expect.poll(labels).toContain("found/")
  await press("found/")
  // The filter for "ttl" hides notes.txt, while the folder was offered in spite of it.
  await expect.poll(labels).toEqual(["‹ Up", "wine.ttl", "Cancel", "Open"])
  await press("wine.ttl")
  await press("Open")
  expect(await answer).toEqual({ canceled: false, filePaths: [path] })
})

test("a download goes where the user says", async () => {
  await run(`Object.assign(document.createElement("a"),
    { href: URL.createObjectURL(new Blob(["<a> a <b> ."])), download: "wine.ttl" }).click()`)
  await expect.poll(() => openDialogs.size).toBe(1)
  const [save] = openDialogs.values()
  expect(save?.question).toMatchObject({ type: "save", proposal: expect.stringMatching(/wine\.ttl$/) })
  const path = join(folder, "chosen.ttl")
  // Answered directly through the open dialog, without a click in the page.
  save?.answer(path)
  // Gives false until the file exists, then its text, so a file that is still being written is
  // read again.
  await expect.poll(() => existsSync(path) && readFileSync(path, "utf8")).toBe("<a> a <b> .")
})

test("a file that is there is replaced only on request", async () => {
  const path = join(folder, "kept.ttl")
  writeFileSync(path, "")
  // Waits until the open dialogs contain the text, then answers them. Below, 1 declines the
  // replacement and leads back to the save dialog, which now proposes kept.ttl; 0 then accepts it.
  const reply = async (text: RegExp, answer: string | number) => {
    await expect.poll(() => JSON.stringify([...openDialogs.values()])).toMatch(text)
    for (const open of openDialogs.values()) open.answer(answer)
  }
  const saved = dialog.showSaveDialog(window, {})
  await reply(/"save"/, path)
  await reply(/kept.ttl” is there already/, 1)
  await reply(/"save".*kept.ttl/, path)
  await reply(/is there already/, 0)
  expect(await saved).toEqual({ canceled: false, filePath: path })
})

test("a listener may keep the window open", async () => {
  const keep = (event: { preventDefault(): void }) => event.preventDefault()
  window.on("close", keep)
  window.close()
  expect(window.isDestroyed()).toBe(false)
  // Without this, the window would refuse to close from here on.
  window.off("close", keep)
})

test("what is missing says its name", () => {
  // Reading the property is enough to throw; it need not be called. Reflect.get takes a name that
  // the type does not have.
  expect(() => Reflect.get(window, "setOpacity")).toThrow(
    "chromium-shell does not implement BrowserWindow.setOpacity",
  )
})

/**
 * Sends the key through a DevTools session of its own, attached to the target whose title is
 * "Page", so it arrives as input and not as an event made by a script.
 */
async function press(key: string): Promise<void> {
  const { targetInfos } = await runningChromium().send("Target.getTargets")
  const targetId = targetInfos.find(({ title }) => title === "Page")?.targetId ?? ""
  const { sessionId } = await runningChromium().send("Target.attachToTarget", { targetId, flatten: true })
  for (const type of ["rawKeyDown", "keyUp"] as const) {
    await runningChromium().send("Input.dispatchKeyEvent", { type, key }, sessionId)
  }
}

test("a page whose process has ended says so, and can be loaded again", async () => {
  const gone = new Promise(resolve =>
    window.webContents.once("render-process-gone", (_event, details) => resolve(details)),
  )
  // Not awaited, since the process ends under this navigation; the event is what counts. A
  // rejection is swallowed so that it does not fail the run.
  void window.loadURL("chrome://crash").catch(() => undefined)
  expect(await gone).toMatchObject({ reason: "crashed" })
  const loaded = new Promise(resolve => window.webContents.once("did-finish-load", resolve))
  await window.loadURL("app://page/index.html")
  await loaded
  expect(await run("document.title")).toBe("Page")
})
