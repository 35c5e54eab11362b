interface Connection {
  readonly remoteAddress?: string | undefined
  readonly remotePort?: number | undefined
  readonly localAddress?: string | undefined
  readonly localPort?: number | undefined
}

/**
 * Whether the other end of a connection within this machine belongs to the account of this process. Linux lists the
 * ends of all connections with their accounts; where nothing tells, everybody on the machine counts.
 */
export function isOwnAccount(
  { remoteAddress = "", remotePort = 0, localAddress = "", localPort = 0 }: Connection,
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
  if (ends.length === 0) return true
  const peers = listedAs(remoteAddress, remotePort)
  const owns = listedAs(localAddress, localPort)
  return ends.some(line => {
    const [, from = "", to = "", , , , , account, , file] = line.trim().split(/\s+/)
    // Without a file the process has let go of it, and the account says nothing any more.
    return peers.includes(from) && owns.includes(to) && file !== "0" && Number(account) === process.getuid?.()
  })
}

/** An IPv4 address also stands among the IPv6 ones when a program asked for it there. */
function listedAs(address: string, port: number): readonly string[] {
  const end = `:${port.toString(16).toUpperCase().padStart(4, "0")}`
  const bytes = address.replace("::ffff:", "").split(".").map(Number)
  if (bytes.length !== 4) return address === "::1" ? [`${"0".repeat(24)}01000000${end}`] : []
  // Words are listed with their last byte first.
  const word = bytes
    .reverse()
    .map(byte => byte.toString(16).toUpperCase().padStart(2, "0"))
    .join("")
  return [word + end, `${"0".repeat(16)}FFFF0000${word}${end}`]
}
