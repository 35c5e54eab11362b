import { existsSync } from "node:fs"
import { basename, dirname, resolve } from "node:path"
import { isOntologyFilePath } from "../../protocol/ontologyFiles.ts"
import type { FocusFilePayload, OntologyFilePayload } from "../../protocol/records.ts"
import type { DesktopEvents } from "../../protocol/requestChannels.ts"
import { textOf } from "../services/textOf.ts"
import { readOntologyFilePayload } from "./readOntologyFilePayload.ts"

/** The same file can come by two ways at once, such as a second launch and the system's event. */
const repeatMs = 2000

/** The main window's page, as far as files are delivered to it. */
interface FileReceiver {
  /** False while there is no window or its page is loading. */
  isReady(): boolean
  focusExistingWindow(): void
  send<Event extends "menu:open-file" | "desktop:focus-file">(event: Event, file: DesktopEvents[Event]): void
  /** The file is about to be read for the page. */
  noteOpened(path: string): void
  showError(title: string, text: string): void
}

/**
 * Hands ontology files from outside to the page. The page alone says which file is active, once it has brought it into
 * a project: until then a file is delivered with its content every time, afterwards it only comes to the front.
 */
export class OntologyFileRouter {
  /** Where the user's files lie, once one is known: dialogs begin there. */
  folder = ""
  readonly #receiver: FileReceiver
  #activeOntologyFilePath = ""
  /** Everything that was active at some time, so that a file of the command line is offered only until then. */
  readonly #onceActive = new Set<string>()
  #pendingOpenFile: OntologyFilePayload | undefined
  #pendingFocusFile: FocusFilePayload | undefined
  #lastDeliveredFilePath = ""
  #lastDeliveredAt = 0

  constructor(receiver: FileReceiver) {
    this.#receiver = receiver
  }

  get activePath(): string {
    return this.#activeOntologyFilePath
  }

  setActivePath(path: unknown): void {
    this.#activeOntologyFilePath = typeof path === "string" ? normalizeFilePath(path) : ""
    if (!this.#activeOntologyFilePath) return
    this.#onceActive.add(this.#activeOntologyFilePath)
    this.folder = dirname(String(path))
  }

  isActiveOntologyFile(path: string): boolean {
    const normalised = normalizeFilePath(path)
    return normalised !== "" && normalised === this.#activeOntologyFilePath
  }

  openOntologyFileFromPath(path: string): void {
    const filePath = resolve(path)
    if (!isOntologyFilePath(filePath) || !existsSync(filePath)) return
    this.folder = dirname(filePath)
    if (this.isActiveOntologyFile(filePath)) {
      this.sendFocusExistingFile(filePath)
      return
    }
    this.#receiver.noteOpened(filePath)
    try {
      this.#deliverOpenFileToRenderer(readOntologyFilePayload(filePath))
    } catch (error) {
      this.#receiver.showError("Open ontology file", `Could not open:\n${filePath}\n\n${textOf(error)}`)
    }
  }

  sendFocusExistingFile(path: string): FocusFilePayload {
    const filePath = resolve(path)
    const file: FocusFilePayload = { focusOnly: true, filePath, fileName: basename(filePath) }
    if (this.#receiver.isReady()) this.#focus(file)
    else this.#pendingFocusFile = file
    return file
  }

  /** A page that begins anew has nothing of what the one before it was given. */
  pageReplaced(): void {
    this.#lastDeliveredFilePath = ""
  }

  /** Delivers what waited for the page, then the file of this process's own command line. */
  pageLoaded(commandLine: readonly string[]): void {
    const file = this.#pendingOpenFile
    this.#pendingOpenFile = undefined
    if (file) this.#openOrFocus(file)

    const focus = this.#pendingFocusFile
    this.#pendingFocusFile = undefined
    if (focus) this.#focus(focus)

    const path = extractOntologyPathFromArgv(commandLine)
    if (!path) return
    // The user has closed it since, and may be at work on something else.
    if (this.#onceActive.has(normalizeFilePath(path)) && !this.isActiveOntologyFile(path)) return
    this.openOntologyFileFromPath(path)
  }

  #deliverOpenFileToRenderer(file: OntologyFilePayload): void {
    const isRepeated =
      file.filePath === this.#lastDeliveredFilePath && Date.now() - this.#lastDeliveredAt < repeatMs
    if (isRepeated) this.#receiver.focusExistingWindow()
    else if (this.#receiver.isReady()) this.#openOrFocus(file)
    else this.#pendingOpenFile = file
  }

  #openOrFocus(file: OntologyFilePayload): void {
    if (this.isActiveOntologyFile(file.filePath)) {
      this.sendFocusExistingFile(file.filePath)
      return
    }
    this.#lastDeliveredFilePath = file.filePath
    this.#lastDeliveredAt = Date.now()
    this.#receiver.focusExistingWindow()
    this.#receiver.send("menu:open-file", file)
  }

  #focus(file: FocusFilePayload): void {
    this.#receiver.focusExistingWindow()
    this.#receiver.send("desktop:focus-file", file)
  }
}

/** The last ontology file that a command line names; its relative names belong to the folder of that launch. */
export function extractOntologyPathFromArgv(
  argv: readonly string[],
  workingFolder = process.cwd(),
): string | undefined {
  return argv
    .filter(argument => argument !== "" && !argument.startsWith("-"))
    .map(argument => resolve(workingFolder, argument))
    .findLast(path => isOntologyFilePath(path) && existsSync(path))
}

/** Windows and macOS take paths that differ in the case of their letters for one file. */
export function normalizeFilePath(path: string): string {
  const whole = path === "" ? "" : resolve(path)
  return process.platform === "linux" ? whole : whole.toLowerCase()
}
