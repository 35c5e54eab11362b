/*
 * Answers the requests of the pages by binding each channel name to a function over the stores,
 * file services, sync, updater and supervisor that the caller hands in. Dialogs are attached to
 * the main window when there is one and stand alone otherwise. Saving under a chosen path and
 * writing back to a known one end in the same inner function, which asks before it replaces
 * foreign changes and afterwards records the sign of what it wrote. The folder last used for a
 * file is kept on the file router, so that opening and saving share it.
 */
import { existsSync } from "node:fs"
import { readFile } from "node:fs/promises"
import { basename, dirname, extname, join } from "node:path"
import {
  app,
  type BrowserWindow,
  dialog,
  type MessageBoxOptions,
  Notification,
  type OpenDialogOptions,
  shell,
} from "electron"
import { isOntologyFilePath, isUploadPath, uploadExtensions } from "../../protocol/ontologyFiles.ts"
import type { DesktopConfig, UpdateInstallResult } from "../../protocol/records.ts"
import type { AutoUpdater } from "../services/AutoUpdater.ts"
import type { SyncManager } from "../services/SyncManager.ts"
import type { Supervisor } from "./Backend.ts"
import type { KnownFiles } from "./KnownFiles.ts"
import type { OntologyFileRouter } from "./OntologyFileRouter.ts"
import { readOntologyFilePayload } from "./readOntologyFilePayload.ts"
import type { RequestHandlers } from "./registerRequestChannels.ts"
import type { SealedSettings } from "./SealedSettings.ts"
import type { SettingsStore } from "./SettingsStore.ts"
import { saveTextFile } from "./saveTextFile.ts"
import { signOf } from "./signOf.ts"

interface HandlerParts {
  readonly store: SettingsStore
  readonly sealed: SealedSettings
  readonly files: OntologyFileRouter
  readonly knownFiles: KnownFiles
  readonly sync: SyncManager
  readonly updater: AutoUpdater
  /** None in a copy without a backend of its own. */
  readonly supervisor: Supervisor | undefined
  /** Where the services are expected in that case. */
  readonly outsidePorts: Pick<Supervisor, "FUSEKI_PORT" | "SWRL_PORT"> | undefined
  /**
   * Also serves the synchronous channel, so it has to return its value at once and not a promise.
   */
  readonly readConfig: () => DesktopConfig
  /**
   * A function and not a window, because the window may not exist yet when the handlers are made;
   * each use asks anew.
   */
  readonly mainWindow: () => BrowserWindow | undefined
  readonly cancelStartup: () => Promise<void>
  readonly setUnsavedSource: (isUnsaved: boolean) => void
  readonly installAppUpdate: () => Promise<UpdateInstallResult>
}

/** What the desktop process does for each request of its pages. */
export function createRequestHandlers(parts: HandlerParts): RequestHandlers {
  const { store, sealed, files, knownFiles, sync, updater, supervisor, readConfig, mainWindow } = parts

  /** In development the services run outside of this application, and nobody here could start them. */
  const ensure = (name: "Fuseki" | "Swrl", port: number | undefined) =>
    supervisor?.[`ensure${name}`]() ?? { running: true, port: port ?? 0 }

  // Undefined when the user cancels. Only the first path counts, as neither caller lets the user
  // select several.
  async function choosePath(options: OpenDialogOptions): Promise<string | undefined> {
    const owner = mainWindow()
    const { canceled, filePaths } = await (owner
      ? dialog.showOpenDialog(owner, options)
      : dialog.showOpenDialog(options))
    return canceled ? undefined : filePaths[0]
  }

  // True only for the first button, whose index is 0. The default and the cancel button are both
  // index 1, so a hasty Enter or Escape keeps the other program's version.
  async function mayReplaceChanges(path: string): Promise<boolean> {
    const options: MessageBoxOptions = {
      type: "warning",
      message: `Another program has changed “${basename(path)}”`,
      detail: "What your ontology lacks of it would be lost. To keep that, cancel and open the file first.",
      buttons: ["Replace", "Cancel"],
      defaultId: 1,
      cancelId: 1,
    }
    const owner = mainWindow()
    const { response } = await (owner
      ? dialog.showMessageBox(owner, options)
      : dialog.showMessageBox(options))
    return response === 0
  }

  /** False when the user would rather keep what another program has written. */
  async function write(path: string, content: string): Promise<boolean> {
    // The question comes only after a change was found, and a refusal leaves before anything is
    // written.
    if ((await knownFiles.isChanged(path)) && !(await mayReplaceChanges(path))) return false
    // A failed save throws here, so the sign below is noted only for content that was saved.
    await saveTextFile(path, content)
    // Others may hold the new file, or change it, at once.
    await knownFiles.noteKnown(path, signOf(Buffer.from(content)))
    return true
  }

  return {
    async "file:open"() {
      const path = await choosePath({
        title: "Open Ontology File",
        defaultPath: files.folder,
        properties: ["openFile"],
        filters: [
          { name: "Ontology Files", extensions: [...uploadExtensions] },
          { name: "All Files", extensions: ["*"] },
        ],
      })
      if (!path) return null
      files.folder = dirname(path)
      // Awaited before the answer, so that the page cannot ask to write the file back before it
      // has been noted.
      await knownFiles.noteOpened(path)
      // For the file that is active already the router gives the answer, and its contents are not
      // read here.
      return files.isActiveOntologyFile(path)
        ? files.sendFocusExistingFile(path)
        : readOntologyFilePayload(path)
    },
    // Answers with the path written, or null when the user cancels the dialog or declines to
    // replace foreign changes. The name “wine.ttl” offers the ending “ttl”, as extname gives
    // “.ttl” and slice drops the dot; a name without an ending, or no name, offers “owl”.
    async "file:saveAs"({ content, defaultName }) {
      const options = {
        title: "Save Ontology File",
        defaultPath: join(files.folder, defaultName || "ontology.owl"),
        // The text has its format already: another ending would only hide it.
        filters: [
          { name: "Ontology File", extensions: [extname(defaultName ?? "").slice(1) || "owl"] },
          { name: "All Files", extensions: ["*"] },
        ],
      }
      const owner = mainWindow()
      const { canceled, filePath } = await (owner
        ? dialog.showSaveDialog(owner, options)
        : dialog.showSaveDialog(options))
      if (canceled || !filePath) return null
      // Remembered even when the user then declines to replace the file.
      files.folder = dirname(filePath)
      return (await write(filePath, content)) ? filePath : null
    },
    "file:getActivePath": () => files.activePath,
    "file:setActivePath": path => files.setActivePath(path),
    "file:clearActivePath": () => files.setActivePath(""),
    // The page itself says which files are known: it is to get hold of no others.
    "file:readChanged": path => (isUploadPath(path) ? knownFiles.readChanged(path) : null),
    "file:noteKnown": ({ path, sign }) => knownFiles.noteKnown(path, sign),
    // Null means that nothing exists at the path, true that the contents give another sign than
    // the page holds. False covers equal signs, but also a path that is no ontology file and a
    // file that could not be read.
    async "file:isUnlike"({ path, sign }) {
      if (!isOntologyFilePath(path)) return false
      if (!existsSync(path)) return null
      const content = await readFile(path).catch(() => undefined)
      return content !== undefined && signOf(content) !== sign
    },
    // Resolves to false when the user keeps the other program's version; a refused path and a
    // failed save reject instead.
    async "file:writeBack"({ path, content }) {
      // Without a question of its own it reaches nothing but the user's ontologies.
      if (!isOntologyFilePath(path) || !knownFiles.isKnown(path))
        throw new Error(`“${basename(path)}” did not come from here.`)
      return write(path, content)
    },

    "auth:get": () => sealed.readToken(),
    "auth:save": token => sealed.writeToken(token),
    "auth:clear": () => sealed.clearToken(),
    "assistantKey:get": () => ({ value: sealed.read("assistantKeySealed"), secure: sealed.secure }),
    "assistantKey:set": key => {
      // Without a usable key store this removes the stored value instead of keeping the new one,
      // and the answer tells the page so with secure as false.
      sealed.write("assistantKeySealed", key)
      return { secure: sealed.secure }
    },
    "zoteroKey:get": () => ({ value: sealed.read("zoteroKeySealed"), secure: sealed.secure }),
    "zoteroKey:set": key => {
      sealed.write("zoteroKeySealed", key)
      return { secure: sealed.secure }
    },
    "profile:get": () => store.get("localProfile", null),
    "profile:save": profile => store.set("localProfile", profile),

    "config:get": readConfig,
    "config:get-sync": readConfig,
    "notification:show": ({ title, message }) => notify(title, message),
    "services:status": () =>
      supervisor?.status() ?? { postgres: false, fuseki: false, desktop: false, swrl: false },
    "services:ensureFuseki": () => ensure("Fuseki", parts.outsidePorts?.FUSEKI_PORT),
    "services:ensureSwrl": () => ensure("Swrl", parts.outsidePorts?.SWRL_PORT),
    "devtools:toggle": () => mainWindow()?.webContents.toggleDevTools(),
    "logs:open": openLogs,
    "splash:quit": parts.cancelStartup,

    "update:getStatus": () => updater.getStatus(),
    "update:check": () => updater.checkForUpdates(),
    "update:download": () => updater.downloadUpdate(),
    "update:install": parts.installAppUpdate,
    "source:setUnsaved": parts.setUnsavedSource,

    "sync:status": () => ({ running: sync.isRunning() }),
    "sync:deviceId": () => sync.getDeviceId(),
    "sync:folders": () => sync.listFolders(),
    "sync:shareFolder": ({ folderPath, label }) =>
      sync.shareFolder(folderPath, label || basename(folderPath)),
    "sync:addPeer": ({ deviceId, folderId, peerName }) => sync.addPeer(deviceId, folderId, peerName),
    "sync:removePeer": ({ deviceId, folderId }) => sync.removePeer(deviceId, folderId),
    "sync:generateLink": ({ folderIds }) => sync.generateShareLink(folderIds),
    "sync:parseLink": ({ link }) => sync.parseShareLink(link),
    "sync:completion": ({ folderId, deviceId }) => sync.folderCompletion(folderId, deviceId),
    "sync:setPaused": ({ folderId, paused }) => sync.setFolderPaused(folderId, paused),
    async "sync:shareWorkspace"({ label }) {
      const folderPath = await choosePath({
        title: "Select workspace folder to share",
        properties: ["openDirectory"],
      })
      if (!folderPath) return null
      // Sharing comes first, because the link is made from the id that it returns. Without a label
      // the last part of the path serves, so a folder at “/data/wines” is shared as “wines”.
      const folderId = await sync.shareFolder(folderPath, label || basename(folderPath))
      return { folderPath, folderId, link: await sync.generateShareLink([folderId]) }
    },
  }
}

/** A notification of the system, where it has any. */
export function notify(title: string, body: string): void {
  if (Notification.isSupported()) new Notification({ title, body }).show()
}

/**
 * openPath reports a failure in the text it resolves to and does not reject, so this promise
 * resolves even when the folder could not be opened.
 */
export async function openLogs(): Promise<void> {
  await shell.openPath(join(app.getPath("userData"), "logs"))
}
