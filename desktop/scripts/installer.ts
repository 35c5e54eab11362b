import { join } from "node:path"
import { copiedPrograms } from "../../scripts/layOutBackend.ts"
import { type InstallerPlatform, systems } from "./buildOptions.ts"
import { APP_DIR, BACKEND } from "./buildPlaces.ts"
import { copyLicences } from "./copyLicences.ts"
import { ensure512 } from "./ensure-build-icons.ts"
import { refuseForeignPrograms } from "./foreignPrograms.ts"
import { run } from "./run.ts"
import { syncPortableStaging } from "./staging.ts"

/** Not among the packages: it brings hundreds of its own, and only a release needs them. */
const builder = "electron-builder@26.18.1"

export async function runInstaller(platform: InstallerPlatform): Promise<void> {
  refuseForeignPrograms(BACKEND, systems[platform])
  if (platform === "mac") {
    console.log("\n→ macOS icon (512x512)")
    await ensure512()
  }
  await syncPortableStaging({ stagingDir: join(APP_DIR, "build/app"), skipStagingDeps: false })
  copyLicences(join(APP_DIR, "build/licences"), copiedPrograms(systems[platform]))
  run(["npx", "--yes", builder, `--${platform}`, "--config", "desktop/installers.json"], {
    label: `Installer: ${platform}`,
    cwd: APP_DIR,
  })
}
