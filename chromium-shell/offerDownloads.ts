import { copyFile, mkdir, rename, rm } from "node:fs/promises"
import { dirname, join } from "node:path"
import { BrowserWindow } from "./BrowserWindow.ts"
import type { Chromium } from "./Chromium.ts"
import { dialog } from "./Dialog.ts"

/** Asks where a download goes, as Electron does; Chromium alone would put it into a folder without a word. */
export async function offerDownloads(chromium: Chromium, folder: string): Promise<void> {
  await mkdir(folder, { recursive: true })
  const names = new Map<string, string>()
  chromium.on("Browser.downloadWillBegin", ({ guid, suggestedFilename }) =>
    names.set(guid, suggestedFilename),
  )
  chromium.on(
    "Browser.downloadProgress",
    async ({ guid, state, filePath: received = join(folder, guid) }) => {
      if (state !== "completed") return
      const options = { defaultPath: names.get(guid) ?? "" }
      const owner = BrowserWindow.getFocusedWindow()
      const { filePath } = await (owner
        ? dialog.showSaveDialog(owner, options)
        : dialog.showSaveDialog(options))
      // A disk that is full leaves the old file as it was.
      const beside = join(dirname(filePath), `.${guid}.part`)
      try {
        if (filePath) await copyFile(received, beside).then(() => rename(beside, filePath))
      } catch (error) {
        await rm(beside, { force: true })
        await dialog.showMessageBox({ type: "error", title: "Download", message: String(error) })
      }
      await rm(received, { force: true })
    },
  )
  await chromium.send("Browser.setDownloadBehavior", {
    behavior: "allowAndName",
    downloadPath: folder,
    eventsEnabled: true,
  })
}
