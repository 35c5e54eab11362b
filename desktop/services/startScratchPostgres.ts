/*
 * Brings up a throwaway PostgreSQL server and hands it over only once it accepts connections. The
 * cluster is prepared and its password applied before the server is spawned on the port that was
 * found. A failure while waiting kills the new process before the error goes on; after success the
 * caller holds the process, the port and the password.
 */
import { type ChildProcess, spawn } from "node:child_process"
import { randomBytes } from "node:crypto"
import { join } from "node:path"
import { findFreePort } from "./findFreePort.ts"
import type { HelperProcesses } from "./HelperProcesses.ts"
import type { Log } from "./Launcher.ts"
import { applyPassword, binPath, prepareCluster, serverArgs } from "./PostgresRuntime.ts"
import { asOrdinaryUser } from "./runProgram.ts"
import { hasEnded } from "./ServiceProcess.ts"
import { waitUntilAccepting } from "./waitUntilAccepting.ts"

const firstPort = 15600

export interface ScratchPostgres {
  readonly server: ChildProcess
  readonly port: number
  readonly password: string
}

/** A database server for one training, with an empty cluster and a password of its own. */
export async function startScratchPostgres(
  scratch: string,
  {
    root,
    templateRoot,
    helpers,
    log,
    signal,
  }: {
    readonly root: string
    readonly templateRoot: string
    readonly helpers: HelperProcesses
    readonly log: Log
    readonly signal: AbortSignal
  },
): Promise<ScratchPostgres> {
  // Tries 15600 to 15619, with no ports ruled out beforehand.
  const port = await findFreePort(firstPort, [], "CDS training PostgreSQL: no free port found near")
  const cluster = join(scratch, "postgres")
  const password = randomBytes(24).toString("base64url")
  await prepareCluster(root, cluster, password, { log, templateRoot, signal })
  await applyPassword(root, cluster, password, { signal })
  // An abort up to here starts no server. From here on the signal is not looked at again.
  signal.throwIfAborted()
  const program = binPath(root, "postgres")
  const server = spawn(...asOrdinaryUser(program, serverArgs(cluster, port, "64MB")), {
    stdio: "ignore",
    windowsHide: true,
  })
  // Registered before the wait, so the helpers know of the process while it is still starting.
  helpers.add("Scratch PostgreSQL", program, server)
  try {
    await waitUntilAccepting(port, 60_000, () => hasEnded(server))
  } catch (error) {
    await helpers.killAndWait(server)
    throw error
  }
  return { server, port, password }
}
