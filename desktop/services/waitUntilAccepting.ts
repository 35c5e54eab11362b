/*
 * Polls a PostgreSQL server over a bare socket: it sends a startup message and judges the first
 * bytes that come back. No password is needed, as being asked for one already proves that logins
 * are taken.
 */
import { connect } from "node:net"
import { setTimeout as wait } from "node:timers/promises"
import { startupMessage } from "./PgSimpleClient.ts"
import { DB_NAME, DB_USER } from "./PostgresRuntime.ts"

/** Class 57P0: the server is starting or shutting down. */
const notYetReady = /C57P0\d/

/** Asks a database server for a login, without logging in. */
export function probe(
  port: number,
  { host = "127.0.0.1", timeoutMs = 1500 } = {},
): Promise<"ready" | "starting" | "down"> {
  return new Promise(resolve => {
    const socket = connect({ host, port, timeout: timeoutMs })
    // Several events may follow one another, such as close after destroy; only the first verdict
    // settles the promise.
    const judge = (verdict: "ready" | "starting" | "down") => {
      socket.destroy()
      resolve(verdict)
    }
    socket.once("connect", () => socket.write(startupMessage(DB_USER, DB_NAME)))
    socket.once("data", chunk => {
      const answer = chunk.toString("latin1")
      // In PostgreSQL's protocol R opens an authentication message and E an error. An error other
      // than 57P0x, such as an unknown database, still comes from a server that is up.
      if (answer.startsWith("R")) judge("ready")
      else if (answer.startsWith("E")) judge(notYetReady.test(answer) ? "starting" : "ready")
      else judge("down")
    })
    for (const event of ["timeout", "error", "close"]) socket.once(event, () => judge("down"))
  })
}

export async function waitUntilAccepting(
  port: number,
  timeoutMs: number,
  isDead: () => boolean,
): Promise<void> {
  const deadline = Date.now() + timeoutMs
  while (Date.now() < deadline) {
    if (isDead()) throw new Error("PostgreSQL exited before it became ready")
    if ((await probe(port)) === "ready") return
    await wait(100)
  }
  throw new Error(`Timeout waiting for PostgreSQL on 127.0.0.1:${port}`)
}
