import { randomBytes } from "node:crypto"
import { link, readFile, rename, rm, stat, writeFile } from "node:fs/promises"
import { connect, createServer } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"

const patience = 1_000

/**
 * Makes sure that one server at a time works in a folder; gives the function that frees it, or undefined
 * when another server has it. The lock is a name that a process listens on, so the system frees it however
 * that process ends, and no number of a process that is long gone can be mistaken for a running one.
 */
export async function lockFolder(
  folder: string,
  platform: NodeJS.Platform = process.platform,
): Promise<(() => Promise<void>) | undefined> {
  const path = await addressOf(folder, platform)
  const sign = await signOf(folder)
  const free = await listen(path, sign)
  if (free || platform === "win32" || platform === "linux" || (await answer(path)) !== undefined) return free
  // Elsewhere the name is a file that outlives a killed process.
  await rm(path, { force: true })
  return listen(path, sign)
}

/** Whether the server that has the lock works in another folder, from which this one was copied. */
export async function isLockCopied(folder: string, platform = process.platform): Promise<boolean> {
  const told = await answer(await addressOf(folder, platform))
  return Boolean(told) && told !== (await signOf(folder))
}

async function addressOf(folder: string, platform: NodeJS.Platform): Promise<string> {
  const name = `kelvarin-${await secretOf(folder)}`
  if (platform === "win32") return `\\\\.\\pipe\\${name}`
  return platform === "linux" ? `\0${name}` : join(tmpdir(), name)
}

/** The same by whatever path the folder is reached, and another one for a copy. */
async function signOf(folder: string): Promise<string> {
  const { ino } = await stat(join(folder, "lock"), { bigint: true })
  return String(ino)
}

/** Kept in the folder: the same by whatever path that is reached, and unknown to other accounts. */
async function secretOf(folder: string): Promise<string> {
  const path = join(folder, "lock")
  const read = () => readFile(path, "utf8").catch(() => undefined)
  const known = await read()
  if (known) return known
  const beside = `${path}.${randomBytes(6).toString("hex")}.new`
  await writeFile(beside, randomBytes(12).toString("hex"), { mode: 0o600, flush: true })
  // Whoever is first wins; some disks know no links.
  await link(beside, path).catch(async () => (await read()) ?? rename(beside, path))
  await rm(beside, { force: true })
  return readFile(path, "utf8")
}

function listen(path: string, sign: string): Promise<(() => Promise<void>) | undefined> {
  return new Promise((resolve, reject) => {
    const server = createServer(socket => {
      // Whoever asks and does not listen must not keep the folder from being freed.
      socket.setTimeout(patience, () => socket.destroy())
      socket.on("error", () => {}).end(sign)
    })
    server.on("error", error => {
      if ("code" in error && error.code === "EADDRINUSE") resolve(undefined)
      else reject(error)
    })
    server.listen(path, () => {
      server.unref()
      resolve(() => new Promise(done => server.close(() => done())))
    })
  })
}

/** What whoever listens there says; undefined when nobody does. */
function answer(path: string): Promise<string | undefined> {
  return new Promise(resolve => {
    let told = ""
    const socket = connect(path).setEncoding("utf8")
    socket.on("data", text => {
      told += text
    })
    socket.on("end", () => resolve(told)).on("error", () => resolve(undefined))
  })
}
