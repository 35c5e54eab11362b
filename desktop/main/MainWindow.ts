import { app, BrowserWindow, dialog, Menu } from "electron"
import { type DraftQuestion, draftRequests, mayClose } from "./DraftCheck.ts"
import { behaveLikeABrowser } from "./likeABrowser.ts"
import { openOutside } from "./openOutside.ts"
import { sendToPage } from "./sendToPage.ts"
import { undoRedoKind } from "./UndoShortcut.ts"

interface MainWindowOptions {
  /** Where the page is loaded from; it may go nowhere else. */
  readonly pageAddress: string
  readonly bridgeScript: string
  /** The backend's address for the page. */
  readonly editorUrl: string
  readonly launchKey: string
  readonly isDev: boolean
  /** The backend has been stopped for the quit, so nothing can be asked of it any more. */
  readonly isBackendStopped: () => boolean
  /** Asks the user when the page holds edited text that would be lost. */
  readonly mayLoseSource: () => Promise<boolean>
  readonly onPageReplaced: () => void
  readonly onPageLoaded: () => void
  readonly onFirstShown: () => void
  /** The user keeps the window, and with it the application. */
  readonly onCloseCancelled: () => void
}

const showAfterLoadMs = 500
const showAtLatestMs = 8000

export function createMainWindow(options: MainWindowOptions): BrowserWindow {
  const { pageAddress, isDev, editorUrl, launchKey } = options
  const window = new BrowserWindow({
    width: 1400,
    height: 900,
    minWidth: 960,
    minHeight: 600,
    title: "Kelvarin Studio",
    show: false,
    // The page's own dark ground, until it has painted.
    backgroundColor: "#14161b",
    // Its dictionaries come from elsewhere, and know no names of classes.
    webPreferences: { preload: options.bridgeScript, spellcheck: false },
  })
  const page = window.webContents
  // The page draws its own menu bar. macOS keeps its menu above the windows, which gives copy and paste their keys.
  window.removeMenu()
  behaveLikeABrowser(page, items => Menu.buildFromTemplate(items).popup({ window }))

  page.on("before-input-event", (event, input) => {
    const { type, key, control, shift, isAutoRepeat } = input
    if (type === "keyDown" && (key === "F12" || (key.toUpperCase() === "I" && control && shift))) {
      event.preventDefault()
      page.toggleDevTools()
      return
    }
    const kind = undoRedoKind(input)
    if (!kind) return
    event.preventDefault()
    if (!isAutoRepeat) sendToPage(window, "menu:undo-redo", kind)
  })

  page.on("will-navigate", (event, address) => {
    if (isOwnPage(address, pageAddress)) return
    event.preventDefault()
    openOutside(address)
  })
  page.setWindowOpenHandler(({ url }) => {
    openOutside(url)
    return { action: "deny" }
  })

  const showMain = () => {
    if (window.isDestroyed() || window.isVisible()) return
    options.onFirstShown()
    window.show()
  }
  window.once("ready-to-show", showMain)
  page.once("did-finish-load", () => setTimeout(showMain, showAfterLoadMs))
  setTimeout(showMain, showAtLatestMs)

  page.on("render-process-gone", (_event, { reason }) => {
    if (reason !== "clean-exit") void offerToLoadAgain(window)
  })
  page.on("did-navigate", options.onPageReplaced)
  page.on("did-finish-load", () => {
    if (!isOwnPage(page.getURL(), pageAddress)) return
    page
      .executeJavaScript(injection({ editorUrl, launchKey, isDev }))
      .catch(error => console.error("The page did not take its settings:", error))
    // The page can count as loading for a moment more, and files are only sent to one that does not.
    if (page.isLoadingMainFrame()) page.once("did-stop-loading", options.onPageLoaded)
    else options.onPageLoaded()
  })

  askBeforeClosing(window, options)
  window.loadURL(pageAddress).catch(error => console.error(`The page could not be loaded: ${error}`))
  if (isDev) page.openDevTools()
  return window
}

/** A page whose process has ended shows nothing any more, and cannot say so. */
async function offerToLoadAgain(window: BrowserWindow): Promise<void> {
  const { response } = await dialog.showMessageBox({
    type: "error",
    title: "Kelvarin Studio",
    message: "The window has stopped working.",
    detail: "All edits that were made in it are kept. Load it again to go on.",
    buttons: ["Load Again", "Quit"],
    defaultId: 0,
    cancelId: 1,
  })
  if (response !== 0) app.quit()
  else if (!window.isDestroyed()) window.webContents.reload()
}

/** The page's own views have addresses of the same origin. */
export function isOwnPage(address: string, pageAddress: string): boolean {
  if (!URL.canParse(address)) return false
  const [one, other] = [new URL(address), new URL(pageAddress)]
  // A scheme of our own has no origin that could be compared.
  return one.protocol === other.protocol && one.host === other.host
}

/** The bridge has published the address already, for the page's first requests; that value cannot be replaced. */
function injection({
  editorUrl,
  launchKey,
  isDev,
}: Pick<MainWindowOptions, "editorUrl" | "launchKey" | "isDev">) {
  const globals = {
    __DESKTOP_API_URL__: editorUrl,
    __DESKTOP_LAUNCH_KEY__: launchKey,
    __DESKTOP_MODE__: true,
    __IS_DEV__: isDev,
    API_BASE_URL: editorUrl,
  }
  return Object.entries(globals)
    .map(([name, value]) => `window.${name} = ${JSON.stringify(value)};`)
    .join("\n")
}

function askBeforeClosing(window: BrowserWindow, options: MainWindowOptions): void {
  let closeConfirmed = false
  let checking = false
  const askPage = (script: string, timeoutMs: number) =>
    withinTime(window.webContents.executeJavaScript(script), timeoutMs)
  window.on("close", async event => {
    if (closeConfirmed || options.isBackendStopped()) return
    event.preventDefault()
    if (checking) return
    checking = true
    closeConfirmed =
      (await options.mayLoseSource()) &&
      (await mayClose({
        readProjectId: () => askPage("window.__KELVARIN_PROJECT_ID__", 3000),
        readFileName: () => askPage("window.__KELVARIN_FILE_ON_DISK__?.readName()", 3000),
        // Another program may have changed the file, which the user is then asked about.
        updateFile: async () =>
          (await askPage("window.__KELVARIN_FILE_ON_DISK__?.update()", 60_000)) === true,
        ...draftRequests(options.editorUrl, options.launchKey),
        ask: question => askAboutDraft(window, question),
      }))
    checking = false
    if (window.isDestroyed()) return
    if (closeConfirmed) window.close()
    else options.onCloseCancelled()
  })
}

async function askAboutDraft(window: BrowserWindow, { failure, fileName }: DraftQuestion) {
  const answers = [
    ["save", "Save & Exit"],
    ...(fileName === undefined ? [] : [["update", "Update File & Exit"] as const]),
    ["leave", "Exit Without Saving"],
    ["cancel", "Cancel"],
  ] as const
  const details = [
    failure,
    fileName &&
      `Save & Exit saves them in the project. Update File & Exit also writes them into ${fileName} on your computer.`,
    "Exit Without Saving keeps your changes as a draft — they will be recovered next time you open this project.",
  ]
  const { response } = await dialog.showMessageBox(window, {
    type: "question",
    message: failure === undefined ? "You have unsaved changes" : "Your changes could not be saved",
    detail: details.filter(Boolean).join("\n\n"),
    buttons: answers.map(([, label]) => label),
    defaultId: 0,
    cancelId: answers.length - 1,
  })
  return answers[response]?.[0] ?? "cancel"
}

function withinTime<Value>(work: Promise<Value>, timeoutMs: number): Promise<Value> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error("The page does not answer")), timeoutMs)
    work.then(resolve, reject).finally(() => clearTimeout(timer))
  })
}
