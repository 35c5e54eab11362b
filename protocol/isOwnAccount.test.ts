/*
 * Makes real connections within this process and asks isOwnAccount about them, using the system's
 * own lists. The same lists with a changed address or account must then give the opposite answer.
 */
import { readFileSync } from "node:fs"
import { connect, createServer, type Socket } from "node:net"
import { expect, test } from "vitest"
import { isOwnAccount } from "./isOwnAccount.ts"

test.each([
  ["127.0.0.1", "127.0.0.1"],
  ["::", "127.0.0.1"],
  ["::", "::1"],
])(
  "a connection to %s from %s belongs to the account that made it, port and address alike",
  async (listen, from) => {
    const server = createServer()
    const accepted = new Promise<Socket>(resolve => server.once("connection", resolve))
    // Port 0 lets the system choose a free one, which is known only once listening has begun.
    await new Promise<void>(resolve => server.listen(0, listen, resolve))
    const address = server.address()
    const client = connect(typeof address === "object" && address ? address.port : 0, from)
    const { remoteAddress, remotePort, localAddress, localPort } = await accepted
    const connection = { remoteAddress, remotePort, localAddress, localPort }
    const inUse = (path: string) => readFileSync(path, "latin1")
    expect(isOwnAccount(connection, inUse)).toBe(true)
    // Another account can use the same port number on a neighbouring address.
    expect(isOwnAccount({ ...connection, remoteAddress: "127.0.0.2" }, inUse)).toBe(false)
    // Puts account 4242 into the eighth column. With only two groups, "$14242" means group 1
    // followed by 4242.
    const foreign = (path: string) => inUse(path).replace(/^( *(\S+ +){7})\d+/gm, "$14242")
    expect(isOwnAccount(connection, foreign)).toBe(false)
    client.destroy()
    server.close()
  },
)
