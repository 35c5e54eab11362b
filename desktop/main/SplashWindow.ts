import { join } from "node:path"
import { BrowserWindow } from "electron"

/** Shows how the start goes, until the main window is there. */
export function createSplash(builtFolder: string): BrowserWindow {
  const window = new BrowserWindow({
    width: 560,
    height: 620,
    title: "Kelvarin Studio – Starting…",
    frame: false,
    resizable: false,
    center: true,
    alwaysOnTop: true,
    webPreferences: { preload: join(builtFolder, "SplashBridge.cjs") },
  })
  // The start goes on without it.
  window.loadFile(join(builtFolder, "splash.html")).catch(error => console.warn("No splash page:", error))
  return window
}
