import { execFile } from "node:child_process"
import { readFile } from "node:fs/promises"
import { platform } from "node:os"
import { setTimeout as wait } from "node:timers/promises"
import { promisify } from "node:util"

/** Milliseconds between two looks: programs take up to 400 MB in a second. Elsewhere each look starts a program. */
const pause = platform() === "linux" ? 100 : 500

/** Ends the largest of some programs whenever they take too much memory together. */
export class MemoryWatch {
  readonly #most: number
  /** What ends each program, by its number. */
  readonly #running = new Map<number, () => void>()
  #isLooking = false

  /** `most` is in bytes. */
  constructor(most: number) {
    this.#most = most
  }

  /** Gives what ends the watch. */
  watch(program: number, end: () => void): () => void {
    this.#running.set(program, end)
    if (!this.#isLooking) void this.#look()
    return () => void this.#running.delete(program)
  }

  async #look(): Promise<void> {
    this.#isLooking = true
    while (this.#running.size > 0) {
      const sizes = await Promise.all(
        Array.from(this.#running.keys(), async program => [program, await memoryOf(program)] as const),
      )
      if (sizes.reduce((sum, [, bytes]) => sum + bytes, 0) > this.#most) {
        const [largest] = sizes.reduce((one, other) => (other[1] > one[1] ? other : one))
        this.#running.get(largest)?.()
        this.#running.delete(largest)
      }
      await wait(pause, undefined, { ref: false })
    }
    this.#isLooking = false
  }
}

const run = promisify(execFile)

/** Bytes that a program has in memory; none once it has ended. */
async function memoryOf(program: number): Promise<number> {
  try {
    return Number(await kilobytesOf(program)) * 1024
  } catch {
    return 0
  }
}

async function kilobytesOf(program: number): Promise<string | undefined> {
  if (platform() === "linux")
    return /^VmRSS:\s*(\d+)/m.exec(await readFile(`/proc/${program}/status`, "utf8"))?.[1] ?? "0"
  if (platform() !== "win32") return (await run("ps", ["-o", "rss=", "-p", `${program}`])).stdout
  const filter = ["/FI", `PID eq ${program}`, "/FO", "CSV", "/NH"]
  const { stdout } = await run("tasklist", filter, { windowsHide: true })
  // The last column, such as "1.234.567 K".
  return stdout.split('","').at(-1)?.replace(/\D/g, "")
}
