import { join } from "node:path"
import { copiedPrograms } from "../../scripts/layOutBackend.ts"
import type { InstallerPlatform } from "./buildOptions.ts"
import { APP_DIR } from "./buildPlaces.ts"
import { copyLicences } from "./copyLicences.ts"
import { ensure512 } from "./ensure-build-icons.ts"
import { run } from "./run.ts"
import { syncPortableStaging } from "./staging.ts"

/** Not among the packages: it brings hundreds of its own, and only a release needs them. */
const builder = "electron-builder@26.18.1"

export async function runInstaller(platform: InstallerPlatform): Promise<void> {
  if (platform === "mac") {
    console.log("\n→ macOS icon (512x512)")
    await ensure512()
  }
  await syncPortableStaging({ stagingDir: join(APP_DIR, "build/app"), skipStagingDeps: false })
  copyLicences(join(APP_DIR, "build/licences"), copiedPrograms())
  run(["npx", "--yes", builder, `--${platform}`, "--config", "desktop/installers.json"], {
    label: `Installer: ${platform}`,
    cwd: APP_DIR,
  })
}
