/*
 * Drives one page of Chromium over a DevTools session and offers it with the methods and events of
 * Electron's WebContents. The session is held back until the listeners are attached and the page
 * scripts installed, and whatever talks to the page waits for that. DevTools events then update
 * the address and the loading state and are emitted again under Electron's names. Messages of the
 * bridge script arrive through a binding, while synchronous questions arrive as intercepted
 * requests. The context id of the bridge world ties messages in both directions to the document
 * that is loaded now.
 */
import { randomBytes } from "node:crypto"
import type * as Electron from "electron"
import { type DevToolsSession, runningChromium } from "./Chromium.ts"
import { ipcMain } from "./IpcMain.ts"
import { readFromPage, tellPage } from "./longTexts.ts"
import { PartOfElectron, PreventableEvent } from "./PartOfElectron.ts"
import { protocol } from "./Protocol.ts"
import type { FromPage, ToPage } from "./pageMessages.ts"
import { pageScripts } from "./pageScripts.ts"

const bridgeWorldName = "bridge"
const questionAddress = "http://chromium-shell.localhost/"

type WindowOpenHandler = Parameters<Electron.WebContents["setWindowOpenHandler"]>[0]

/** A frame as the request channels see it. */
export interface Frame {
  readonly url: string
  readonly parent: null
}

/** The page of one window. */
export class WebContents extends PartOfElectron {
  readonly mainFrame: Frame
  private readonly page: Promise<DevToolsSession>
  /**
   * Handed to the page scripts, which need it to form the address of a question. A request to that
   * host with another path gets a 404.
   */
  private readonly secret = randomBytes(16).toString("hex")
  private url = ""
  private loading = false
  private destroyed = false
  private devToolsOpen = false
  private devTools: Promise<string | undefined> = Promise.resolve(undefined)
  /**
   * Undefined until the first document has its bridge world, and again after a crash; messages to
   * the page are dropped meanwhile. A new document brings a new id.
   */
  private bridgeWorld: number | undefined
  private told: Promise<void> = Promise.resolve()
  private openHandler: WindowOpenHandler = () => ({ action: "allow" })
  /** The address that the desktop process itself asked for; the page needs leave for any other. */
  private requestedAddress: string | undefined

  constructor(page: Promise<DevToolsSession>, bridgeScript: string | undefined) {
    super()
    // The getter below must read the address at the moment of access, so that mainFrame follows
    // the page. Inside it, "this" would be the frame and not the WebContents.
    const currentUrl = () => this.url
    this.mainFrame = {
      get url() {
        return currentUrl()
      },
      parent: null,
    }
    this.page = page.then(async session => {
      await this.prepare(session, bridgeScript)
      return session
    })
    // Keeps a failed start from counting as an unhandled rejection when nobody is waiting yet.
    // Callers that await the page still get the error.
    this.page.catch(() => undefined)
  }

  getURL(): string {
    return this.url
  }

  isLoading(): boolean {
    return this.loading
  }

  isLoadingMainFrame(): boolean {
    return this.loading
  }

  isDestroyed(): boolean {
    return this.destroyed
  }

  async loadURL(address: string): Promise<void> {
    this.loading = true
    this.requestedAddress = protocol.toWeb(address)
    const session = await this.page
    const { errorText } = await session.send("Page.navigate", { url: this.requestedAddress })
    if (!errorText) return
    this.loading = false
    // The code is -2 whatever the error was; errorText tells them apart. Listeners get the address
    // as the caller wrote it, not its web form.
    this.emit("did-fail-load", new PreventableEvent(), -2, errorText, address, true)
    throw new Error(`${errorText} (-2) loading '${address}'`)
  }

  reload(): void {
    this.page.then(session => session.send("Page.reload")).catch(() => undefined)
  }

  async executeJavaScript(code: string, userGesture = false): Promise<unknown> {
    const session = await this.page
    const { result, exceptionDetails } = await session.send("Runtime.evaluate", {
      expression: code,
      awaitPromise: true,
      returnByValue: true,
      userGesture,
    })
    if (exceptionDetails) {
      // A thrown Error has a description, a thrown string has none; the general text stands in for
      // it then.
      throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    }
    return result.value
  }

  /** An event to the bridge script. Lost when the page is not there, as in Electron. */
  send(channel: string, ...args: unknown[]): void {
    this.tell({ kind: "event", channel, args })
  }

  tell(message: ToPage): void {
    // Read now and not when the message's turn comes: one that waits behind a long text must not
    // land in a later document.
    const contextId = this.bridgeWorld
    if (contextId === undefined || this.destroyed) return
    // One after another, since a long one takes longer.
    this.told = Promise.all([this.page, this.told])
      .then(([session]) => tellPage(session, contextId, message))
      .catch(() => undefined)
  }

  setWindowOpenHandler(handler: WindowOpenHandler): void {
    this.openHandler = handler
  }

  isDevToolsOpened(): boolean {
    return this.devToolsOpen
  }

  openDevTools(): void {
    if (!this.devToolsOpen) this.toggleDevTools()
  }

  closeDevTools(): void {
    if (this.devToolsOpen) this.toggleDevTools()
  }

  toggleDevTools(): void {
    // The flag changes at once, and the window follows in the queue. Two quick calls on a closed
    // window leave the flag false before the first queued step reads it, so nothing opens.
    this.devToolsOpen = !this.devToolsOpen
    if (!runningChromium().headless) {
      this.devTools = this.devTools.then(shown => this.showDevTools(shown)).catch(() => undefined)
    }
    this.emit(this.devToolsOpen ? "devtools-opened" : "devtools-closed")
  }

  /** Called by the window when it has closed. */
  end(): void {
    this.destroyed = true
    this.loading = false
    this.emit("destroyed")
  }

  /** Opens or closes the window of the developer tools, whatever is due now; gives its id while it shows. */
  private async showDevTools(shown: string | undefined): Promise<string | undefined> {
    const { targetId } = await this.page
    if (this.devToolsOpen) {
      return shown ?? (await runningChromium().send("Target.openDevTools", { targetId })).targetId
    }
    if (shown) await runningChromium().send("Target.closeTarget", { targetId: shown })
    return undefined
  }

  private async prepare(session: DevToolsSession, bridgeScript: string | undefined): Promise<void> {
    const isMainFrame = (frameId: string | undefined) => frameId === mainFrameId
    const { frameTree } = await session.send("Page.getFrameTree")
    const mainFrameId = frameTree.frame.id

    // The listeners are attached before the commands at the end are sent, since enabling a domain
    // can bring events at once: Runtime.enable reports the contexts that exist already.
    session.on("Page.frameStartedLoading", ({ frameId }) => {
      if (!isMainFrame(frameId)) return
      this.loading = true
      this.emit("did-start-loading")
    })
    session.on("Page.frameStoppedLoading", ({ frameId }) => {
      if (!isMainFrame(frameId)) return
      this.loading = false
      this.emit("did-stop-loading")
    })
    session.on("Page.frameNavigated", ({ frame }) => {
      if (frame.parentId) return
      this.url = protocol.fromWeb(frame.url)
      this.emit("did-navigate", new PreventableEvent(), this.url)
    })
    session.on("Page.loadEventFired", () => {
      // As in Electron, the page counts as loading until "did-stop-loading".
      if (this.url !== "about:blank") this.emit("did-finish-load")
    })
    // The window began with an empty page, to which "back" would lead.
    this.once("did-finish-load", () => {
      session.send("Page.resetNavigationHistory").catch(() => undefined)
    })
    // A question before unloading means that the window is about to close, unless the page goes elsewhere.
    let leaving = false
    session.on("Page.frameRequestedNavigation", ({ frameId, url, disposition }) => {
      if (disposition === "newTab" || disposition === "newWindow") this.openWindow(url)
      else leaving ||= isMainFrame(frameId)
    })
    session.on("Page.frameStartedNavigating", ({ frameId }) => {
      leaving ||= isMainFrame(frameId)
    })
    session.on("Page.frameStoppedLoading", () => {
      leaving = false
    })
    session.on("Page.javascriptDialogOpening", ({ type }) => {
      if (type !== "beforeunload") return
      // While the page is leaving, the question is accepted and the navigation goes on. Otherwise
      // the page stays, and "close-requested" passes the decision to the listeners.
      session.send("Page.handleJavaScriptDialog", { accept: leaving }).catch(() => undefined)
      if (!leaving) this.emit("close-requested")
    })
    session.on("Inspector.targetCrashed", () => {
      // The context died with the process. Clearing its id makes tell drop messages until a new
      // document brings another.
      this.bridgeWorld = undefined
      this.loading = false
      this.emit("render-process-gone", new PreventableEvent(), { reason: "crashed", exitCode: 1 })
    })
    session.on("Page.windowOpen", ({ url }) => this.openWindow(url))
    session.on("Runtime.executionContextCreated", ({ context }) => {
      // Child frames run the bridge script in a world of the same name, so the name alone would
      // not do.
      if (context.name === bridgeWorldName && isMainFrame(context.auxData?.frameId))
        this.bridgeWorld = context.id
    })
    session.on("Runtime.bindingCalled", ({ payload, executionContextId }) => {
      readFromPage(session, executionContextId, payload)
        .then(message => this.receive(message, executionContextId))
        .catch(error => console.error("A message of the page was lost:", error))
    })
    session.on("Fetch.requestPaused", ({ requestId, request, frameId, resourceType }) => {
      const answer = (response: Response) => fulfil(session, requestId, response)
      if (request.url.startsWith(questionAddress)) {
        const known = request.url === questionAddress + this.secret
        return void answer(
          known ? this.answerQuestion(request.postData) : new Response(null, { status: 404 }),
        )
      }
      // This stands before the lookup of own schemes, so that their documents need leave as well.
      // Documents in child frames are not asked about.
      if (resourceType === "Document" && isMainFrame(frameId) && !this.mayNavigate(request.url)) {
        return void session.send("Fetch.failRequest", { requestId, errorReason: "Aborted" })
      }
      const own = protocol.answer(request.url, request.method)
      if (own) void own.then(answer)
      else void session.send("Fetch.continueRequest", { requestId }).catch(() => undefined)
    })

    const scripts = await pageScripts(this.secret, !runningChromium().headless, bridgeScript)
    // The schemes are read once, here. For one that is handled later, this page's documents are
    // still intercepted, but its images or scripts are not.
    await Promise.all([
      session.send("Page.enable"),
      session.send("Inspector.enable"),
      session.send("Runtime.enable"),
      session.send("Runtime.addBinding", {
        name: "chromiumShellSend",
        executionContextName: bridgeWorldName,
      }),
      session.send("Page.addScriptToEvaluateOnNewDocument", { source: scripts.page }),
      session.send("Page.addScriptToEvaluateOnNewDocument", {
        source: scripts.bridge,
        worldName: bridgeWorldName,
      }),
      session.send("Fetch.enable", {
        patterns: [
          { urlPattern: `${questionAddress}*` },
          { urlPattern: "*", resourceType: "Document" },
          ...protocol.webPatterns().map(urlPattern => ({ urlPattern })),
        ],
      }),
    ])
  }

  private async receive(message: FromPage, contextId: number): Promise<void> {
    // Reading a message takes time, and its document may have been replaced since.
    if (contextId !== this.bridgeWorld) return
    if (message.kind === "request") {
      const answer = await ipcMain.answer(this, message.channel, message.args)
      // Checked again after the wait: the request's id means nothing to a document that came
      // later.
      if (contextId === this.bridgeWorld) this.tell({ kind: "answer", id: message.id, ...answer })
    } else if (message.kind === "message") {
      ipcMain.deliver(this, message.channel, message.args)
    } else if (message.kind === "dialog") {
      this.emit("dialog-answered", message.id, message.answer)
    } else if (message.kind === "folder") {
      this.emit("folder-asked", message.id, message.path)
    } else if (message.kind === "files") {
      // The message says merely that files are waiting; their paths are fetched one by one.
      await tellPaths(await this.page, contextId)
    } else if (message.newWindow) {
      this.openWindow(message.url)
    } else {
      this.emit("will-navigate", new PreventableEvent(), message.url, false, true)
    }
  }

  /** The page waits meanwhile. */
  private answerQuestion(text = "{}"): Response {
    const question: { key?: Electron.Input; channel?: string; args?: readonly unknown[] } = JSON.parse(text)
    if (question.key) {
      const event = new PreventableEvent()
      this.emit("before-input-event", event, question.key)
      // Listeners run during emit, so their decision is known here. An empty body lets the key
      // through to the page.
      return new Response(event.defaultPrevented ? "held back" : "")
    }
    return Response.json(ipcMain.deliver(this, question.channel ?? "", question.args ?? []))
  }

  private mayNavigate(webAddress: string): boolean {
    const requested = this.requestedAddress
    // The leave is used up by one document request of the main frame. The next one, if loadURL has
    // not been called again, goes to the "will-navigate" listeners.
    this.requestedAddress = undefined
    if (requested !== undefined) return true
    const event = new PreventableEvent()
    this.emit("will-navigate", event, protocol.fromWeb(webAddress), false, true)
    return !event.defaultPrevented
  }

  /** The window that Chromium opens for it is closed again by the application. */
  private openWindow(address: string): void {
    const { action } = this.openHandler({
      url: address,
      frameName: "",
      features: "",
      disposition: "foreground-tab",
      referrer: { url: "", policy: "default" },
    })
    // The initial handler allows, so a window opened before setWindowOpenHandler was called ends
    // here, too.
    if (action === "allow") throw new Error("chromium-shell does not implement windows opened by a page")
  }
}

/**
 * Takes the waiting files one at a time until the page returns something that is no object. The
 * file stays in the page and is named by its objectId: DevTools looks up the path for that id, and
 * the same id hands the path back with the file as "this".
 */
async function tellPaths(session: DevToolsSession, contextId: number): Promise<void> {
  for (;;) {
    const expression = "chromiumShellNextFile()"
    const { objectId } = (await session.send("Runtime.evaluate", { expression, contextId })).result
    if (objectId === undefined) return
    const { path } = await session.send("DOM.getFileInfo", { objectId })
    await session.send("Runtime.callFunctionOn", {
      objectId,
      functionDeclaration: "function (path) { chromiumShellFound(this, path) }",
      arguments: [{ value: path }],
    })
  }
}

async function fulfil(session: DevToolsSession, requestId: string, response: Response): Promise<void> {
  const body = Buffer.from(await response.arrayBuffer()).toString("base64")
  const headers = [...response.headers].map(([name, value]) => ({ name, value }))
  await session
    .send("Fetch.fulfillRequest", {
      requestId,
      responseCode: response.status,
      responseHeaders: [{ name: "Access-Control-Allow-Origin", value: "*" }, ...headers],
      body,
    })
    .catch(() => undefined)
}
