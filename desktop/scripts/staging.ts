/*
 * Assembles in one folder what the desktop process needs at run time: compiled sources, assets,
 * the page and the production packages. The window build is awaited before anything is copied, and
 * the packages come last, installed along with the descriptor that names the entry point. The
 * resolved folder is the result, so callers can go on with an absolute path.
 */
import { existsSync, rmSync } from "node:fs"
import { join, resolve } from "node:path"
import { compileSources } from "../../scripts/compileSources.ts"
import { installPackages } from "../../scripts/installPackages.ts"
import { downloadAddresses } from "../downloadAddresses.ts"
import type { BuildOptions } from "./buildOptions.ts"
import { APP_DIR, RENDERER_DIST, WEBVIEW_DIST } from "./buildPlaces.ts"
import { buildWindows } from "./buildWindows.ts"
import { copyDir, ensureDir } from "./run.ts"

const { version } = (await import("../../package.json", { with: { type: "json" } })).default

/** How the application calls itself, and where it begins. */
const descriptor = {
  name: "kelvarin-desktop",
  productName: "Kelvarin Studio",
  version,
  type: "module",
  main: "desktop/main/DesktopMain.js",
  downloads: downloadAddresses(),
}

/** Everything that the desktop process and its page are, as Electron's program reads it. */
export async function syncPortableStaging(
  options: Pick<BuildOptions, "stagingDir" | "skipStagingDeps">,
): Promise<string> {
  const staging = resolve(options.stagingDir)
  ensureDir(staging)
  await buildWindows()
  for (const folder of ["desktop", "protocol"]) await compileSources(folder, staging)
  for (const folder of ["desktop/dist", "assets"]) copyDir(join(APP_DIR, folder), join(staging, folder))

  const page = join(staging, "renderer/dist")
  // copyDir only adds and overwrites, so without this removal files of an earlier page would stay
  // among the new ones.
  rmSync(page, { recursive: true, force: true })
  // The webview's build fills the same place when there is no renderer build.
  copyDir(existsSync(RENDERER_DIST) ? RENDERER_DIST : WEBVIEW_DIST, page)
  if (options.skipStagingDeps) console.log("  Patch: the staging folder keeps its packages")
  else installStagingDeps(staging)
  console.log(`  ✓  Staging → ${staging}`)
  return staging
}

export function installStagingDeps(staging: string): void {
  console.log("\n→ Portable staging: production dependencies")
  installPackages(staging, descriptor, ["conf", "electron-updater"])
}
