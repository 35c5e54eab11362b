import { spawn } from "node:child_process"
import { createHash } from "node:crypto"
import { copyFileSync, createReadStream, existsSync, readFileSync } from "node:fs"
import { basename, dirname, join } from "node:path"
import { pipeline } from "node:stream/promises"
import { textOf } from "./textOf.ts"

/** How a program is started; a test takes its place. */
export interface ProgramStarter {
  /** Starts a program that outlives this one; fails when the system could not start it. */
  spawnDetached(program: string, args: readonly string[]): Promise<void>
  /** Has the system open a file; the answer is the error's text. */
  openPath(path: string): Promise<string>
}

const installerArguments = ["--updated", "--force-run"]

/** The installer that the update client has left in its cache folder, if any. */
export function resolveCachedInstallerPath(cacheFolder: string): string | undefined {
  const pending = join(cacheFolder, "pending")
  const candidates = [join(pending, "windows-x64"), join(cacheFolder, "installer.exe")]
  const record = join(pending, "update-info.json")
  if (existsSync(record)) {
    try {
      const { fileName }: { fileName?: unknown } = JSON.parse(readFileSync(record, "utf8"))
      // A name with a path in it leads out of the folder.
      if (typeof fileName === "string" && fileName !== "" && !/[/\\]|^\.\.?$/.test(fileName)) {
        candidates.unshift(join(pending, fileName))
      }
    } catch (error) {
      console.warn(`[AutoUpdater] Could not read update-info.json: ${textOf(error)}`)
    }
  }
  return candidates.find(path => existsSync(path))
}

export async function sha512Of(path: string): Promise<string> {
  const hash = createHash("sha512")
  await pipeline(createReadStream(path), hash)
  return hash.digest("base64")
}

/** Tries the ways to start an installer one after the other; fails with the last one's reason. */
export async function launchCachedInstaller(
  installer: string,
  resourcesFolder: string,
  { spawnDetached, openPath }: ProgramStarter,
): Promise<void> {
  const program = asExecutable(installer)
  console.log(`[AutoUpdater] Launching installer: ${program}`)
  try {
    return await spawnDetached(program, installerArguments)
  } catch (error) {
    console.warn(`[AutoUpdater] Direct spawn failed: ${textOf(error)}`)
  }
  const elevate = join(resourcesFolder, "elevate.exe")
  if (existsSync(elevate)) {
    try {
      return await spawnDetached(elevate, [program, ...installerArguments])
    } catch (error) {
      console.warn(`[AutoUpdater] elevate.exe spawn failed: ${textOf(error)}`)
    }
  }
  const failure = await openPath(program)
  if (failure) throw new Error(failure)
}

export function spawnDetached(program: string, args: readonly string[]): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, { detached: true, stdio: "ignore", windowsHide: false })
    child.once("error", reject)
    child.once("spawn", () => {
      child.unref()
      resolve()
    })
  })
}

/** Windows starts a file by its ending. */
function asExecutable(installer: string): string {
  if (basename(installer).toLowerCase().endsWith(".exe")) return installer
  const copy = join(dirname(installer), "Kelvarin-Update-Installer.exe")
  try {
    copyFileSync(installer, copy)
    return copy
  } catch (error) {
    console.warn(`[AutoUpdater] Could not copy installer to .exe: ${textOf(error)}`)
    return installer
  }
}
