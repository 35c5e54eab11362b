interface Connection {
  readonly remotePort?: number | undefined
  readonly localPort?: number | undefined
}

/**
 * Whether the other end of a connection within this machine belongs to the account of this process. Linux lists the
 * ends of all connections with their accounts; where nothing tells, everybody on the machine counts.
 */
export function isOwnAccount(
  { remotePort = 0, localPort = 0 }: Connection,
  readFile: (path: string, encoding: "latin1") => string,
): boolean {
  if (process.platform !== "linux") return true
  const ends = ["/proc/net/tcp", "/proc/net/tcp6"].flatMap(path => {
    try {
      return readFile(path, "latin1").split("\n").slice(1)
    } catch {
      return []
    }
  })
  return ends.length === 0 || accountOfPeer(ends, remotePort, localPort) === process.getuid?.()
}

/** Undefined when the other end is gone. */
function accountOfPeer(ends: readonly string[], peerPort: number, ownPort: number): number | undefined {
  const end = (port: number) => `:${port.toString(16).toUpperCase().padStart(4, "0")}`
  const [peer, own] = [end(peerPort), end(ownPort)]
  for (const line of ends) {
    const [, from, to, , , , , account, , file] = line.trim().split(/\s+/)
    // Without a file the process has let go of it, and the account says nothing any more.
    if (from?.endsWith(peer) && to?.endsWith(own) && file !== "0") return Number(account)
  }
  return undefined
}
