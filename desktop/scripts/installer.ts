/*
 * Builds the installer for one system with electron-builder. The backend is checked first, then
 * the icon, the staged application, the configuration and the licences are put in place, and the
 * builder runs last because it reads them.
 */
import { writeFileSync } from "node:fs"
import { join } from "node:path"
import { copiedPrograms } from "../../scripts/layOutBackend.ts"
import { downloadAddresses } from "../downloadAddresses.ts"
import installers from "../installers.json" with { type: "json" }
import { type InstallerPlatform, systems } from "./buildOptions.ts"
import { APP_DIR, backendFolder } from "./buildPlaces.ts"
import { copyLicences } from "./copyLicences.ts"
import { ensure512 } from "./ensure-build-icons.ts"
import { refuseForeignPrograms } from "./foreignPrograms.ts"
import { run } from "./run.ts"
import { syncPortableStaging } from "./staging.ts"

/** Not among the packages: it brings hundreds of its own, and only a release needs them. */
const builder = "electron-builder@26.18.1"

/**
 * Relative to APP_DIR, which is also the folder the builder is started in.
 */
const config = "build/installers.json"

/** The installer tells copies where their updates are, too. */
const withUpdates = () => ({
  ...installers,
  win: { ...installers.win, publish: { provider: "generic", url: downloadAddresses().updates } },
})

export async function runInstaller(platform: InstallerPlatform): Promise<void> {
  // A backend laid out for another system ends the build here, before the slow steps.
  refuseForeignPrograms(backendFolder, systems[platform])
  if (platform === "mac") {
    console.log("\n→ macOS icon (512x512)")
    await ensure512()
  }
  await syncPortableStaging({ stagingDir: join(APP_DIR, "build/app"), skipStagingDeps: false })
  // Written anew on each run, since the address for updates is worked out at build time and isn't
  // part of installers.json.
  writeFileSync(join(APP_DIR, config), JSON.stringify(withUpdates()))
  copyLicences(join(APP_DIR, "build/licences"), copiedPrograms(systems[platform]))
  // With --yes npx fetches the pinned builder without asking, so the build doesn't wait for an
  // answer.
  run(["npx", "--yes", builder, `--${platform}`, "--config", config], {
    label: `Installer: ${platform}`,
    cwd: APP_DIR,
  })
}
