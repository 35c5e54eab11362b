import "./hook.ts"
import { pathToFileURL } from "node:url"

/**
 * Runs the desktop application in Chromium's windows, where Electron's program is not installed:
 *
 *     node --import tsx chromium-shell/launch.ts [ontology file]
 *
 * Besides the application's own settings:
 * - `CHROMIUM_PATH`, the program; `SHELL_USER_DATA`, the folder of the application's data;
 * - `SHELL_HEADLESS=1`, no window even where there is a display;
 * - `SHELL_PROGRAM`, another entry module; `SHELL_APP` and `SHELL_RESOURCES`, the folders of a packed application;
 * - for tests `SHELL_WATCHED=1`, a port through which one looks on, and `SHELL_KEY_STORE=1`, a key store.
 */
if (process.env.SHELL_WATCHED && process.connected) {
  // A release has it only while it is tested.
  const { serveTestControl } = await import("./testControl.ts")
  serveTestControl()
}
// Chromium gives the page of the application's own scheme this origin.
process.env.KELVARIN_ALLOWED_ORIGINS ??= "http://kelvarin.app.localhost"
const { SHELL_APP, SHELL_PROGRAM } = process.env
if (SHELL_APP) await import(SHELL_PROGRAM ?? pathToFileURL(`${SHELL_APP}/desktop/main/DesktopMain.js`).href)
else {
  const { buildWindows } = await import("../desktop/scripts/buildWindows.ts")
  await buildWindows()
  await import(SHELL_PROGRAM ?? "../desktop/main/DesktopMain.ts")
}
