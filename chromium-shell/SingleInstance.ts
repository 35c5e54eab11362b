import {
  lstatSync,
  lutimesSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  renameSync,
  rmSync,
  symlinkSync,
  watch,
  writeFileSync,
} from "node:fs"
import { join } from "node:path"

interface SecondLaunch {
  readonly argv: string[]
  readonly workingDirectory: string
}

const beatMs = 10_000
/** After a crash and a new start of the machine, the process id in the lock may be somebody else's. */
const staleMs = 6 * beatMs

/**
 * One instance for each data folder. A later launch leaves a note there, which the first one reads. Both sides work
 * without waiting, as Electron's lock does.
 */
export function takeSingleInstanceLock(
  userData: string,
  onSecondLaunch: (launch: SecondLaunch) => void,
): boolean {
  const folder = join(userData, "instance")
  const lock = join(folder, "lock")
  // The first that anybody makes of the application's folder, which is the user's own.
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const notes = () => readdirSync(folder).filter(name => name.endsWith(".json"))

  if (!take(lock)) {
    const launch: SecondLaunch = { argv: process.argv, workingDirectory: process.cwd() }
    const note = join(folder, `${process.pid}`)
    writeFileSync(note, JSON.stringify(launch))
    renameSync(note, `${note}.json`)
    return false
  }

  for (const name of notes()) rmSync(join(folder, name))
  setInterval(() => lutimesSync(lock, new Date(), new Date()), beatMs).unref()
  watch(folder, () => {
    for (const name of notes()) {
      const launch: SecondLaunch = JSON.parse(readFileSync(join(folder, name), "utf8"))
      rmSync(join(folder, name))
      onSecondLaunch(launch)
    }
  }).unref()
  process.once("exit", () => rmSync(lock, { force: true }))
  return true
}

/** The lock is a link that leads to the process's id: it finds room on a full disk, too. */
function take(lock: string): boolean {
  try {
    symlinkSync(String(process.pid), lock)
    return true
  } catch (error) {
    if (!existsAlready(error)) throw error
    if (isHeld(lock)) return false
    rmSync(lock, { force: true })
    symlinkSync(String(process.pid), lock)
    return true
  }
}

function existsAlready(error: unknown): boolean {
  return error instanceof Error && "code" in error && error.code === "EEXIST"
}

function isHeld(lock: string): boolean {
  if (Date.now() - lstatSync(lock).mtimeMs > staleMs) return false
  try {
    process.kill(Number(readlinkSync(lock)), 0)
    return true
  } catch {
    return false
  }
}
