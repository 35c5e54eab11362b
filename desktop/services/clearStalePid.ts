import { readFileSync, rmSync } from "node:fs"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"

export interface LockRules {
  /** Whether a process with this id is a database server that may use the cluster. */
  readonly isServer: (pid: number) => boolean
  /** How long a running server gets to end. */
  readonly timeoutMs?: number
  readonly signal?: AbortSignal | undefined
}

/**
 * Removes the lock file that a server has left in its cluster; gives whether there was one. Two servers ruin a cluster,
 * so a lock that still counts ends the start.
 */
export async function clearStalePid(
  clusterFolder: string,
  { isServer, timeoutMs = 10_000, signal }: LockRules,
): Promise<boolean> {
  const lockFile = join(clusterFolder, "postmaster.pid")
  const deadline = Date.now() + timeoutMs
  for (;;) {
    const lines = readLines(lockFile)
    if (!lines) return false
    // A server without a network notes its id as a negative number.
    const pid = Math.abs(Number.parseInt(lines[0] ?? "", 10))
    if (!isMemoryInUse(lines) && !(pid > 0 && isServer(pid))) {
      rmSync(lockFile, { force: true })
      return true
    }
    if (Date.now() >= deadline) {
      throw new Error(
        `Another database server (process ${pid}) is still using ${clusterFolder}. End it or restart the computer, then open Kelvarin Studio again.`,
      )
    }
    await wait(250, undefined, { signal })
  }
}

function readLines(lockFile: string): readonly string[] | undefined {
  try {
    return readFileSync(lockFile, "utf8").split("\n")
  } catch {
    return undefined
  }
}

/**
 * The processes of a server that was killed may go on writing for a moment. They hold the shared memory that its lock
 * file names; only Linux tells.
 */
function isMemoryInUse(lines: readonly string[]): boolean {
  const id = lines[6]?.trim().split(/\s+/)[1]
  if (!id) return false
  try {
    const segments = readFileSync("/proc/sysvipc/shm", "utf8").split("\n")
    return segments.some(segment => {
      const fields = segment.trim().split(/\s+/)
      return fields[1] === id && Number(fields[6]) > 0
    })
  } catch {
    return false
  }
}
