import { randomBytes } from "node:crypto"
import { link, readFile, rename, rm, writeFile } from "node:fs/promises"
import { connect, createServer } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"

/**
 * Makes sure that one server at a time works in a folder; gives the function that frees it, or undefined
 * when another server has it. The lock is a name that a process listens on, so the system frees it however
 * that process ends, and no number of a process that is long gone can be mistaken for a running one.
 */
export async function lockFolder(
  folder: string,
  platform: NodeJS.Platform = process.platform,
): Promise<(() => Promise<void>) | undefined> {
  const name = `kelvarin-${await secretOf(folder)}`
  if (platform === "win32") return listen(`\\\\.\\pipe\\${name}`)
  if (platform === "linux") return listen(`\0${name}`)
  // Elsewhere the name is a file that outlives a killed process.
  const path = join(tmpdir(), name)
  const free = await listen(path)
  if (free || (await answers(path))) return free
  await rm(path, { force: true })
  return listen(path)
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

function listen(path: string): Promise<(() => Promise<void>) | undefined> {
  return new Promise((resolve, reject) => {
    const server = createServer(socket => socket.destroy())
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

function answers(path: string): Promise<boolean> {
  return new Promise(resolve => {
    const socket = connect(path)
    socket.on("connect", () => resolve(true)).on("error", () => resolve(false))
    socket.on("connect", () => socket.destroy())
  })
}
