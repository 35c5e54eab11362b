import { copyFile, mkdir, rm } from "node:fs/promises"
import { join } from "node:path"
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
      try {
        if (filePath) await copyFile(received, filePath)
      } catch (error) {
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
