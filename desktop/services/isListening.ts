import { readdirSync, readFileSync, readlinkSync } from "node:fs"

const listening = "0A"

/**
 * Whether a process is the one that answers at a local port. Another account's copy of this application has services just like ours.
 * Only Linux tells; elsewhere a service that finds its port taken ends, which shows the same a little later.
 */
export function isListening({ pid }: { readonly pid?: number | undefined }, port: number): boolean {
  if (process.platform !== "linux" || pid === undefined) return true
  try {
    const address = `:${port.toString(16).toUpperCase().padStart(4, "0")}`
    const sockets = ["tcp", "tcp6"]
      .flatMap(table => readFileSync(`/proc/net/${table}`, "utf8").split("\n").slice(1))
      .map(line => line.trim().split(/\s+/))
      .filter(([, local, , state]) => local?.endsWith(address) && state === listening)
      .map(fields => `socket:[${fields[9]}]`)
    const files = `/proc/${pid}/fd`
    return readdirSync(files).some(file => {
      try {
        return sockets.includes(readlinkSync(`${files}/${file}`))
      } catch {
        // Closed meanwhile.
        return false
      }
    })
  } catch {
    // The process has ended, or the system shows its files to nobody.
    return false
  }
}
