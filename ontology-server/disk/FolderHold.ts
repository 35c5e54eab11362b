import { randomUUID } from "node:crypto"
import { readFileSync, readlinkSync } from "node:fs"
import { mkdir, open, readdir, readFile, rename, rm, stat, utimes } from "node:fs/promises"
import { hostname } from "node:os"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { Refusal } from "../Refusal.ts"
import { isMissing } from "./isMissing.ts"
import { writeFlushed } from "./replaceFile.ts"

interface Holder {
  readonly id: string
  readonly host: string
  readonly process: number
  /** Two servers in the same place cannot both have the lock of `lockFolder`. */
  readonly place: string
}

interface Times {
  readonly renewal: number
  /** A holder that has not renewed its record for so long is gone. */
  readonly patience: number
  /** Older records need not even be watched. */
  readonly longAgo: number
}

const records = "holder"
const refusals = {
  lost: "Another server has taken over these ontologies. Please reload the page.",
  away: "The folder with the ontologies cannot be reached. Nothing can be changed until it is back.",
} as const
const usualTimes: Times = { renewal: 4_000, patience: 12_000, longAgo: 60_000 }

/**
 * A record in a folder that says who works there, for servers that see nothing else of each other: in another container or on
 * another machine. The holder renews it; each successor begins the next one, so that only one of several can.
 */
export class FolderHold {
  readonly #folder: string
  /** By this it is known again. */
  #folderNumber = 0
  readonly #own: Holder
  /** Of the record. */
  #number: number
  readonly #renewing: NodeJS.Timeout
  /** Ends when another server has taken the folder over. */
  readonly lost: Promise<void>

  /** Throws when another server is at work in the folder. Nobody else `here` may be. */
  static async take(folder: string, here = placeOfThisServer(), times = usualTimes): Promise<FolderHold> {
    await mkdir(join(folder, records), { recursive: true })
    const id = randomUUID()
    for (;;) {
      const numbers = await recordsIn(folder)
      const latest = numbers.at(-1) ?? 0
      const record = join(folder, records, String(latest))
      if ((await read(record))?.place !== here && (await isAtWork(record, times)))
        throw new Error(await whoHolds(folder))
      const path = join(folder, records, String(latest + 1))
      const own: Holder = { id, host: hostname(), process: process.pid, place: here }
      const isFirst = await writeFlushed(path, JSON.stringify(own)).then(
        () => true,
        async error => {
          const code = error instanceof Error && "code" in error && error.code
          if (code === "EEXIST") return false
          if (code !== "ENOSPC" && code !== "EDQUOT") throw error
          // On a full disk people can still read and export. The number is this server's, and a former record has room.
          const former = await recordWithRoom(folder, numbers)
          if (!former) {
            await rm(path, { force: true })
            throw error
          }
          await overwrite(former, JSON.stringify(own))
          await rename(former, path)
          return true
        },
      )
      if (!isFirst) continue
      // From now on the others know that they have lost it; only then may anything be read.
      for (const number of numbers) await rm(join(folder, records, String(number)), { force: true })
      const hold = new FolderHold(folder, own, latest + 1, times)
      try {
        hold.#folderNumber = (await stat(folder)).ino
        await hold.check()
      } catch (error) {
        clearInterval(hold.#renewing)
        throw error
      }
      return hold
    }
  }

  private constructor(folder: string, own: Holder, number: number, { renewal }: Times) {
    this.#folder = folder
    this.#own = own
    this.#number = number
    let lose = () => {}
    this.lost = new Promise(resolve => {
      lose = resolve
    })
    const renew = async () => {
      const state = await this.#state()
      if (state === "lost") lose()
      else if (state === "away") await this.#beginAgain()
      else await utimes(this.#path, new Date(), new Date())
    }
    // A disk that cannot be reached for a moment says nothing.
    this.#renewing = setInterval(() => void renew().catch(() => {}), renewal).unref()
  }

  get #path(): string {
    return join(this.#folder, records, String(this.#number))
  }

  /**
   * Refuses when another server has taken the folder over, as it does while this one's machine sleeps, and while the folder cannot be
   * reached.
   */
  async check(): Promise<void> {
    const state = await this.#state()
    if (state !== "held") throw new Refusal("failed", refusals[state])
  }

  async #state(): Promise<"held" | keyof typeof refusals> {
    try {
      const holder = await read(this.#path)
      if (holder) return holder.id === this.#own.id ? "held" : "lost"
      // Whoever takes over removes this record, and has written another one before.
      const others = (await recordsIn(this.#folder)).filter(number => number !== this.#number)
      return others.length > 0 ? "lost" : "away"
    } catch {
      return "away"
    }
  }

  /** Somebody has deleted the record of a folder that is still here. Of this server and a new one only one can write the first. */
  async #beginAgain(): Promise<void> {
    if ((await stat(this.#folder)).ino !== this.#folderNumber) return
    await mkdir(join(this.#folder, records)).catch(() => {})
    await writeFlushed(join(this.#folder, records, "1"), JSON.stringify(this.#own))
    this.#number = 1
  }

  /** The record stays, as one of long ago: its room may be the last on the disk. */
  async free(): Promise<void> {
    clearInterval(this.#renewing)
    if ((await this.#state()) === "held") await utimes(this.#path, 0, 0)
  }
}

/** For whoever cannot have the folder. */
export async function whoHolds(folder: string): Promise<string> {
  const latest = (await recordsIn(folder)).at(-1)
  const holder = await read(join(folder, records, String(latest)))
  const who = holder ? `The server on ${holder.host} (process ${holder.process})` : "Another server"
  return `${who} is using the data folder ${folder}. Stop it first.`
}

/** The latest comes last. */
async function recordsIn(folder: string): Promise<number[]> {
  const names = await readdir(join(folder, records)).catch(() => [])
  return names.map(Number).sort((one, other) => one - other)
}

async function isAtWork(path: string, { renewal, patience, longAgo }: Times): Promise<boolean> {
  const renewed = async () => (await stat(path).catch(() => undefined))?.mtimeMs
  const before = await renewed()
  if (before === undefined || Date.now() - before > longAgo) return false
  for (let waited = 0; waited < patience; waited += renewal / 4) {
    await wait(renewal / 4)
    const now = await renewed()
    if (now !== before) return now !== undefined
  }
  return false
}

async function recordWithRoom(folder: string, numbers: readonly number[]): Promise<string | undefined> {
  for (const number of numbers.toReversed()) {
    const path = join(folder, records, String(number))
    // A server that found no room may have left an empty one.
    if ((await stat(path).catch(() => undefined))?.size) return path
  }
}

/** Takes no more room than the file has, and none away. */
async function overwrite(path: string, content: string): Promise<void> {
  const file = await open(path, "r+")
  try {
    await file.write(content.padEnd((await file.stat()).size), 0)
    await file.sync()
  } finally {
    await file.close()
  }
}

/** Undefined when it is gone, or was never finished. */
async function read(path: string): Promise<Holder | undefined> {
  const text = await readFile(path, "utf8").catch(error => {
    if (isMissing(error)) return ""
    throw error
  })
  return text === "" ? undefined : JSON.parse(text)
}

/** How far the names reach that `lockFolder` listens on. */
function placeOfThisServer(): string {
  if (process.platform !== "linux") return hostname()
  const start = readFileSync("/proc/sys/kernel/random/boot_id", "utf8").trim()
  return `${start} ${readlinkSync("/proc/self/ns/net")}`
}
