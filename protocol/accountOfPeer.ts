/**
 * The account that holds the other end of a connection within this machine, from Linux's table of connections
 * (`/proc/net/tcp`). Undefined when that end is gone.
 */
export function accountOfPeer(table: string, peerPort: number, ownPort: number): number | undefined {
  const end = (port: number) => `:${port.toString(16).toUpperCase().padStart(4, "0")}`
  for (const line of table.split("\n")) {
    const [, from, to, , , , , account, , file] = line.trim().split(/\s+/)
    // Without a file the process has let go of it, and the account says nothing any more.
    if (from?.endsWith(end(peerPort)) && to?.endsWith(end(ownPort)) && file !== "0") return Number(account)
  }
  return undefined
}
