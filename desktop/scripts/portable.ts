/*
 * Packs a folder from which the application runs without being installed: the shell of this
 * system, the staged application as one archive, the backend and the licences. packPortable also
 * works on a folder that exists already, so it lays files over what is there instead of clearing
 * everything. patchPortableJarOnly is the short way that touches the backend alone. A copy still
 * running from the folder may lock files, so the archives are removed with retries, and what fails
 * in the end is explained by portableLockHint.
 */
import { copyFileSync, existsSync, readdirSync, rmSync, unlinkSync, writeFileSync } from "node:fs"
import { dirname, join, resolve } from "node:path"
import { copiedPrograms } from "../../scripts/layOutBackend.ts"
import type { BuildOptions } from "./buildOptions.ts"
import {
  APP_DIR,
  backendFolder,
  DESKTOP_JAR_DEST,
  DESKTOP_LIB_DEST,
  hasJavaBackend,
  installerOutput,
  ownServer,
  RENDERER_DIST,
} from "./buildPlaces.ts"
import { copyDesktopLibs } from "./buildSteps.ts"
import { copyLicences } from "./copyLicences.ts"
import { desktopEntry } from "./desktopEntry.ts"
import { refuseForeignPrograms } from "./foreignPrograms.ts"
import { copyDir, ensureDir, run } from "./run.ts"
import { syncPortableStaging } from "./staging.ts"
import { layOutStandIn } from "./standInShell.ts"

/** The executable shell of each system: the program, and where the installer builder leaves it unpacked. */
const shells: Partial<Record<NodeJS.Platform, { readonly program: string; readonly unpacked: string }>> = {
  win32: { program: "Kelvarin Studio.exe", unpacked: "win-unpacked" },
  darwin: { program: "Kelvarin Studio.app", unpacked: process.arch === "arm64" ? "mac-arm64" : "mac" },
}
/**
 * Systems other than Windows and macOS are all treated like Linux.
 */
const shell = shells[process.platform] ?? { program: "Kelvarin Studio", unpacked: "linux-unpacked" }

/** What a locked file in the folder means, for whoever packs. */
export function portableLockHint(portableDir: string): string {
  // The empty first entry starts a new line, as orExplain appends the hint right behind the cause.
  return [
    "",
    `Portable folder is locked: ${portableDir}`,
    "  • Quit Kelvarin Studio if it was started from that folder",
    "  • End stray java.exe / postgres.exe from an old portable run (Task Manager)",
    `  • Or use a fresh output path: --portable-dir=${portableDir}-2`,
    "Then retry packaging only:",
    "  npm run build-desktop -- --portable --renderer",
  ].join("\n")
}

/** Gives whatever fails the words that help. */
function orExplain<Result>(portableDir: string, what: string, work: () => Result): Result {
  // Covers work that fails while it runs; the rejection of a promise returned by it would pass by
  // without the hint.
  try {
    return work()
  } catch (error) {
    const cause = error instanceof Error ? error.message : String(error)
    throw new Error(`${what}: ${cause}${portableLockHint(portableDir)}`)
  }
}

export async function packPortable(options: BuildOptions): Promise<void> {
  // Made absolute because the path is handed on to other steps and shown in messages.
  const portableDir = resolve(options.portableDir)
  ensureDir(portableDir)
  ensurePortableShell(portableDir)
  const staging = await syncPortableStaging(options)
  const isStandIn = !existsSync(join(portableDir, shell.program)) || existsSync(join(portableDir, "shell"))
  const standIn = isStandIn ? [process.execPath] : []
  if (isStandIn) {
    await layOutStandIn(portableDir, staging, shell.program)
    console.log(`  ✓  ${shell.program}: a stand-in, which opens the windows of the computer's own Chromium`)
  }
  if (process.platform === "linux")
    writeFileSync(join(portableDir, "kelvarin-studio.desktop"), desktopEntry(shell.program))
  const resources = join(portableDir, "resources")
  ensureDir(resources)

  // Outside of the portable folder, where a running copy may hold files open.
  const temporary = join(dirname(staging), "kelvarin-app.asar.tmp")
  // An earlier run that broke off may have left its archive behind.
  orExplain(portableDir, `Cannot remove ${temporary}`, () => unlinkWithRetry(temporary))
  // With --no-install npx takes the asar among the installed packages and fails when there is
  // none, instead of fetching one.
  run(["npx", "--no-install", "asar", "pack", staging, temporary], {
    label: "Pack the application archive",
    cwd: APP_DIR,
  })
  const archive = join(resources, "app.asar")
  console.log("\n→ Install the application archive into the portable folder")
  // The archive is packed completely before the old one is touched, so a failure in packing leaves
  // the portable folder with the archive it had.
  orExplain(portableDir, `Cannot update ${archive}`, () => {
    unlinkWithRetry(archive)
    copyFileSync(temporary, archive)
    unlinkWithRetry(temporary)
  })
  console.log(`  ✓  ${archive}`)

  const backend = join(resources, "backend")
  // A patch of the page alone relies on the backend that is already in the folder;
  // refuseNothingToPatch checks for it.
  if (options.patch && !options.java) console.log("\n→ Patch web only — skipping backend jar overlay")
  else if (existsSync(backendFolder)) {
    // Checked before the overlay, so foreign programs don't get into the portable folder.
    refuseForeignPrograms(backendFolder, process.platform)
    console.log("\n→ Sync backend resources (overlay, no full delete)")
    orExplain(portableDir, `Cannot sync backend to ${backend}`, () => {
      // The application starts what lies there, also what an earlier version has brought.
      if (!hasJavaBackend) rmSync(backend, { recursive: true, force: true })
      syncDirOverlay(backendFolder, backend)
    })
    console.log(`  ✓  Backend resources → ${backend}`)
  }
  // Comes after the overlay, so this jar replaces one of the same name that the backend folder
  // brought.
  if (existsSync(DESKTOP_JAR_DEST)) {
    copyDesktopJar(join(backend, "jars"))
    console.log("  ✓  quendle.jar → portable")
    copyDesktopLibs(DESKTOP_LIB_DEST, join(backend, "lib"))
  }
  // Without an argument, unlike in the installer build, as a portable folder is packed for the
  // system this runs on.
  copyLicences(join(portableDir, "licences"), [...standIn, ...copiedPrograms()])
  console.log("  ✓  licences")
  const bundles = join(backend, "plugin-bundles")
  if (existsSync(bundles)) {
    const plugins = readdirSync(bundles, { withFileTypes: true }).filter(entry => entry.isDirectory())
    console.log(`  ✓  plugin-bundles (${plugins.length} plugins)`)
  }
  console.log(`\n✓  Portable build ready: ${portableDir}\n   Run: ${join(portableDir, shell.program)}`)
}

function copyDesktopJar(folder: string): void {
  ensureDir(folder)
  copyFileSync(DESKTOP_JAR_DEST, join(folder, "quendle.jar"))
}

/** A patch of the page alone brings no backend. */
export function refuseNothingToPatch({
  patch,
  java,
  portableDir,
}: Pick<BuildOptions, "patch" | "java" | "portableDir">): void {
  // Refuses patch without java when resources/backend is missing, as the result would have no
  // backend. With java the patch may go on.
  const folder = resolve(portableDir)
  if (patch && !java && !existsSync(join(folder, "resources/backend")))
    throw new Error(`Portable folder missing: ${folder}\n  Run --quick once to create it.`)
}

/** The quick way for a change in the backend alone. */
export function patchPortableJarOnly(options: Pick<BuildOptions, "portableDir">): void {
  const portableDir = resolve(options.portableDir)
  const backend = join(portableDir, "resources/backend")
  // Both checks come before the first copy, so a refused patch leaves the folder as it was.
  if (hasJavaBackend && !existsSync(DESKTOP_JAR_DEST))
    throw new Error("quendle.jar missing — run with --patch-java first")
  if (!existsSync(portableDir)) {
    throw new Error(`Portable folder missing: ${portableDir}\n  Run --quick once to create it.`)
  }
  if (!hasJavaBackend) {
    // Without a Java backend these two folders are laid over the old ones; the rest of the backend
    // stays as the last pack left it.
    for (const folder of ["server/ontology-server", "server/protocol"])
      copyDir(join(backendFolder, folder), join(backend, folder))
    console.log(`\n→ Patch the ontology server only\n  ✓  ${backend}`)
    return
  }
  copyDesktopJar(join(backend, "jars"))
  copyDesktopLibs(DESKTOP_LIB_DEST, join(backend, "lib"))
  console.log(`\n→ Patch quendle.jar only\n  ✓  ${join(backend, "jars/quendle.jar")}`)
  console.log(
    "\n  Quit Kelvarin Studio completely (Task Manager: end java.exe), then restart the portable exe.",
  )
}

export function ensurePortableShell(portableDir: string): void {
  const { program } = shell
  if (existsSync(join(portableDir, program))) return
  const unpacked = join(installerOutput, shell.unpacked)
  // A build that has failed leaves the folder without it.
  if (!existsSync(join(unpacked, program))) {
    console.warn(`\n⚠  Portable folder has no ${program} and ${unpacked} is missing.`)
    console.warn(
      "   Run the installer build for this system once (--win, --mac or --linux), then pack again,",
    )
    console.warn(
      "   or copy an unpacked build into the folder by hand and keep the resources/ of this build.",
    )
    return
  }
  console.log(`\n→ Seed the application shell (${program} and its libraries; resources/ stays as it is)`)
  for (const entry of readdirSync(unpacked, { withFileTypes: true })) {
    const [from, to] = [join(unpacked, entry.name), join(portableDir, entry.name)]
    // packPortable fills resources/ itself; copying the one of the installer build would mix its
    // archive and backend into this one.
    if (entry.name === "resources") continue
    if (entry.isDirectory()) copyDir(from, to)
    else copyFileSync(from, to)
  }
  console.log(`  ✓  ${program} + runtime → ${portableDir}`)
}

/** A running copy may hold files open; those are never deleted, and what only the target has stays. */
export const syncDirOverlay = copyDir

/**
 * What the system reports while another process holds a file open; other errors are thrown at
 * once, as waiting wouldn't help.
 */
const lockedCodes = ["EPERM", "EBUSY", "EACCES"]

/**
 * Deletes a file, with growing pauses while it is locked; a missing file is fine. With 8 tries the
 * pauses are 400, 800 and so on up to 2800 ms, so a file that stays locked throws after about 11
 * seconds.
 */
export function unlinkWithRetry(filePath: string, retries = 8): void {
  for (let attempt = 1; existsSync(filePath); attempt++) {
    try {
      unlinkSync(filePath)
    } catch (error) {
      // An error without a code gets the empty text, which isn't among the locked codes, and is
      // thrown.
      const { code = "" } = error as NodeJS.ErrnoException
      if (attempt >= retries || !lockedCodes.includes(code)) throw error
      sleepSync(400 * attempt)
    }
  }
}

/**
 * Blocks the whole thread: the shared number stays 0 and nobody wakes the wait, so it ends by its
 * timeout. This lets unlinkWithRetry stay synchronous, which orExplain needs to catch its errors.
 */
export function sleepSync(ms: number): void {
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms)
}

/**
 * Checks that the backend, either the jar or the ontology server, and the page have been built,
 * and ends the process with code 1 if not.
 */
export function verifyBundle(): void {
  console.log("\n=== Bundle verification ===")
  const parts = [
    hasJavaBackend ? ["quendle.jar", DESKTOP_JAR_DEST] : ["ontology server", ownServer],
    ["renderer/index.html", join(RENDERER_DIST, "index.html")],
  ] as const
  // Prints while it filters, so each part is shown with its state before the process ends.
  const missing = parts.filter(([label, path]) => {
    const exists = existsSync(path)
    console.log(`  ${exists ? "✓" : "✗"}  ${label}`)
    return !exists
  })
  if (missing.length === 0) return
  console.error("\nBundle incomplete. Use --full or pass --java --web --resources --renderer\n")
  process.exit(1)
}
