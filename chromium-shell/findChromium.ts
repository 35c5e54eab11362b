/*
 * Looks for a Chromium or Chrome program: a path from the environment wins, otherwise the first
 * existing candidate counts. One function reports a missing program as undefined, the other
 * throws.
 */
import { existsSync } from "node:fs"
import { delimiter, join } from "node:path"

export function findChromium(): string {
  const found = installedChromium()
  if (!found) throw new Error("Chromium is not installed. Install it, or set CHROMIUM_PATH to its program.")
  return found
}

/** `CHROMIUM_PATH`, else the first of the usual names on the search path. */
export function installedChromium(): string | undefined {
  const chosen = process.env.CHROMIUM_PATH
  if (chosen) return chosen
  const names = ["chromium", "chromium-browser", "google-chrome", "google-chrome-stable", "chrome.exe"]
  const folders = (process.env.PATH ?? "").split(delimiter)
  // Names outrank folders: chromium in the last folder is found before google-chrome in the first.
  const places = [
    ...names.flatMap(name => folders.map(folder => join(folder, name))),
    "/Applications/Chromium.app/Contents/MacOS/Chromium",
    "/Applications/Google Chrome.app/Contents/MacOS/Google Chrome",
  ]
  return places.find(place => existsSync(place))
}
