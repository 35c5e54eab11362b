import { execFile } from "node:child_process"
import { fileURLToPath } from "node:url"
import { promisify } from "node:util"
import { buildIfChanged } from "./buildIfChanged.ts"

const run = promisify(execFile)
const vite = fileURLToPath(new URL("../node_modules/vite/bin/vite.js", import.meta.url))
export const pageConfiguration = fileURLToPath(new URL("../renderer/vite.config.ts", import.meta.url))
/** What the page is made of, and the styles that plugins use. */
export const pageSources = ["renderer", "protocol", "plugins"]

/** Builds the page into a folder, unless it lies there already as the sources are now. */
export function buildPage(folder: string): Promise<void> {
  // They stand in the bundle.
  const settings = Object.entries(process.env).filter(([name]) => name.startsWith("VITE_"))
  return buildIfChanged(folder, { sources: pageSources, settings }, () => {
    console.log("Building the page…")
    // In a process of its own, which takes its hundreds of megabytes with it. Builds beside each other go into different folders.
    return run(process.execPath, [
      ...[vite, "build", "--bypass-lock"],
      ...["--config", pageConfiguration, "--logLevel", "warn", "--outDir", folder, "--emptyOutDir"],
    ])
  })
}
