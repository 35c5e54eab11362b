/*
 * Asks the user questions by drawing them inside a window's page and turns the replies into
 * Electron's dialog results. The methods that ask go through ask(), directly or by way of
 * askPath(); it gives the question an id, sends it to the page and waits for an answer or the
 * window's end. Until then the question is also in openDialogs, whose entries can be answered
 * without the page. An owner that is missing or already closed is replaced by a small window that
 * lives as long as its question.
 */
import { type Dirent, existsSync, readdirSync, statSync } from "node:fs"
import { homedir } from "node:os"
import { basename, dirname, extname, isAbsolute, join, sep } from "node:path"
import type * as Electron from "electron"
import { BrowserWindow } from "./BrowserWindow.ts"
import type { DialogAnswer, DialogQuestion, FolderContent } from "./dialogQuestions.ts"
import { PartOfElectron } from "./PartOfElectron.ts"

type PathQuestion = Exclude<DialogQuestion, { type: "message" }>

type Owned<Options> = [options: Options] | [owner: unknown, options: Options]

export interface OpenDialog {
  readonly id: number
  readonly question: DialogQuestion
  readonly answer: (answer: DialogAnswer) => void
}

/** The dialogs that wait for an answer, oldest first. */
export const openDialogs = new Map<number, OpenDialog>()

let lastId = 0

/** System dialogs, drawn over the window that they belong to. */
class Dialog extends PartOfElectron {
  async showMessageBox(...call: Owned<Electron.MessageBoxOptions>): Promise<Electron.MessageBoxReturnValue> {
    const { owner, options } = readCall(call)
    const buttons = options.buttons?.length ? options.buttons : ["OK"]
    // Without cancelId the first button called Cancel or No stands for dismissal: ["Save",
    // "Discard", "Cancel"] gives 2. If none matches, findIndex gives -1 and the maximum turns it
    // into 0.
    const cancelButton =
      options.cancelId ??
      Math.max(
        0,
        buttons.findIndex(label => /^(cancel|no)$/i.test(label)),
      )
    const answer = await ask(owner, {
      type: "message",
      title: options.title ?? "",
      message: options.message,
      detail: options.detail ?? "",
      buttons,
      defaultButton: options.defaultId ?? 0,
      cancelButton,
    })
    return { response: typeof answer === "number" ? answer : cancelButton, checkboxChecked: false }
  }

  async showOpenDialog(...call: Owned<Electron.OpenDialogOptions>): Promise<Electron.OpenDialogReturnValue> {
    const { owner, options } = readCall(call)
    const type = options.properties?.includes("openDirectory") ? "folder" : "open"
    const path = await askPath(owner, type, options)
    return path && existsSync(path)
      ? { canceled: false, filePaths: [path] }
      : { canceled: true, filePaths: [] }
  }

  async showSaveDialog(...call: Owned<Electron.SaveDialogOptions>): Promise<Electron.SaveDialogReturnValue> {
    const { owner, options } = readCall(call)
    const path = await askPath(owner, "save", options)
    if (!path || !existsSync(path) || (await mayReplace(owner, path)))
      return { canceled: !path, filePath: path }
    // After a refusal the question comes again with the same path proposed. Without an owner
    // undefined is passed, and readCall() leaves it out.
    return this.showSaveDialog(owner, { ...options, defaultPath: path })
  }

  /** Electron blocks here; this process has to go on to draw anything, so the text goes to the terminal. */
  showErrorBox(title: string, content: string): void {
    console.error(`${title}\n${content}`)
  }
}

export const dialog = new Dialog()

/** As the systems' own dialogs ask. */
async function mayReplace(owner: BrowserWindow | undefined, path: string): Promise<boolean> {
  const answer = await ask(owner, {
    type: "message",
    title: "",
    message: `“${basename(path)}” is there already. Replace it?`,
    detail: "What it holds now will be lost.",
    buttons: ["Replace", "Cancel"],
    defaultButton: 1,
    cancelButton: 1,
  })
  // The answer is null when the window closes, so only the Replace button itself lets the file be
  // replaced.
  return answer === 0
}

async function askPath(
  owner: BrowserWindow | undefined,
  type: "open" | "save" | "folder",
  { title = "", defaultPath = "", filters }: Electron.OpenDialogOptions | Electron.SaveDialogOptions,
): Promise<string> {
  const proposal = isAbsolute(defaultPath) ? defaultPath : join(homedir(), defaultPath)
  // Just the first filter counts. With "*" alone the list ends up empty, which readFolder() takes
  // as every file.
  const extensions = filters?.[0]?.extensions.filter(extension => extension !== "*") ?? []
  const answer = await ask(owner, { type, title, proposal, extensions })
  if (typeof answer !== "string") return ""
  const path = isAbsolute(answer) ? answer : join(homedir(), answer)
  // A folder typed into a file dialog names no file.
  return type !== "folder" && existsSync(path) && statSync(path).isDirectory() ? "" : path
}

function ask(owner: BrowserWindow | undefined, question: DialogQuestion): Promise<DialogAnswer> {
  const id = ++lastId
  const ownWindow = owner ? undefined : dialogWindow()
  const window = owner ?? ownWindow
  const page = window?.webContents
  return new Promise<DialogAnswer>(resolve => {
    const draw = () => page?.tell({ kind: "dialog", id, question })
    // Several dialogs can wait on one page, and each hears all its answers, so the id decides.
    const onAnswer = (answered: number, answer: DialogAnswer) => answered === id && settle(answer)
    const onFolder = (asked: number, path: string) => {
      if (asked !== id || question.type === "message") return
      page?.tell({ kind: "folder", id, content: readFolder(path, question) })
    }
    const dismissed = () => settle(null)
    // Ends the dialog in one place. The listeners go first, so destroying the dialog's own window
    // does not come back as a dismissal.
    function settle(answer: DialogAnswer): void {
      page?.tell({ kind: "dialogEnded", id })
      page?.off("did-finish-load", draw).off("dialog-answered", onAnswer).off("folder-asked", onFolder)
      window?.off("closed", dismissed)
      openDialogs.delete(id)
      ownWindow?.destroy()
      resolve(answer)
    }
    openDialogs.set(id, { id, question, answer: settle })
    // A page that loads anew loses the dialog with everything else in it.
    page?.on("did-finish-load", draw).on("dialog-answered", onAnswer).on("folder-asked", onFolder)
    window?.on("closed", dismissed)
    draw()
  })
}

/** The folder that a path leads to; a file leads to its own. */
function readFolder(path: string, { type, extensions }: PathQuestion): FolderContent {
  // A path that does not exist yet, such as a new file's name in a save dialog, lists the folder
  // above it: "/home/new.txt" lists "/home".
  const folder = existsSync(path) && statSync(path).isDirectory() ? path : dirname(path)
  const content: Dirent[] = []
  try {
    content.push(...readdirSync(folder, { withFileTypes: true }))
  } catch {
    // A folder that cannot be read looks empty.
  }
  const names = (wanted: (entry: Dirent) => boolean) =>
    content
      .filter(entry => !entry.name.startsWith(".") && wanted(entry))
      .map(({ name }) => name)
      .sort((one, other) => one.localeCompare(other))
  // "Photo.PNG" is compared as "png", so the extensions have to be in lower case and without a
  // dot.
  const fits = ({ name }: Dirent) =>
    extensions.length === 0 || extensions.includes(extname(name).slice(1).toLowerCase())
  // Both paths end in a single separator. At the root the parent is the folder itself.
  return {
    folder: join(folder, sep),
    parent: join(dirname(folder), sep),
    folders: names(entry => entry.isDirectory()),
    files: type === "folder" ? [] : names(entry => entry.isFile() && fits(entry)),
  }
}

function dialogWindow(): BrowserWindow {
  // The second argument keeps it out of getAllWindows(), so it neither counts as the application's
  // nor holds back a quit.
  const window = new BrowserWindow({ width: 560, height: 360, title: "Kelvarin Studio" }, true)
  void window.loadURL("data:text/html,<title>Kelvarin Studio</title>").catch(() => undefined)
  return window
}

function readCall<Options>(call: Owned<Options>): { owner?: BrowserWindow; options: Options } {
  if (call.length === 1) return { options: call[0] }
  const [owner, options] = call
  // A closed owner would not emit "closed" again, so a dialog tied to it could wait forever.
  return owner instanceof BrowserWindow && !owner.isDestroyed() ? { owner, options } : { options }
}
