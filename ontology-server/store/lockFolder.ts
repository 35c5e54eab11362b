import { createHash } from "node:crypto"
import { realpath, rm } from "node:fs/promises"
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
  const name = `kelvarin-${createHash("sha256")
    .update(await realpath(folder))
    .digest("hex")
    .slice(0, 24)}`
  if (platform === "win32") return listen(`\\\\.\\pipe\\${name}`)
  if (platform === "linux") return listen(`\0${name}`)
  // Elsewhere the name is a file that outlives a killed process.
  const path = join(tmpdir(), name)
  const free = await listen(path)
  if (free || (await answers(path))) return free
  await rm(path, { force: true })
  return listen(path)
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
