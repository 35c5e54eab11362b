import {
  chmodSync,
  closeSync,
  existsSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs"
import { basename, join } from "node:path"
import type { JavaService } from "./JavaServices.ts"

/** A training lock of this age was left behind. */
const CDS_LOCK_STALE_MS = 15 * 60_000

/** What a cache was made for; another runtime or jar cannot use it. */
export interface CacheOrigin {
  readonly javaBin: string
  readonly jarFingerprint: string
}

/** The start-up cache of one service on disk. */
export class CacheFolder {
  readonly folder: string
  /** The service's jar as its own tool lays it out, which an archive needs. */
  readonly extractedFolder: string
  readonly extractedJar: string
  readonly archive: string
  readonly partialArchive: string
  readonly trainingLog: string
  readonly scratch: string
  readonly #originFile: string
  readonly #failuresFile: string
  readonly #lockFile: string

  constructor({ name, jar, cacheFolder }: Pick<JavaService, "name" | "jar" | "cacheFolder">) {
    const inside = (file: string) => join(cacheFolder, file)
    this.folder = cacheFolder
    this.extractedFolder = inside("extracted")
    this.extractedJar = join(this.extractedFolder, basename(jar))
    this.archive = inside(`${name.toLowerCase()}.jsa`)
    this.partialArchive = `${this.archive}.tmp`
    this.trainingLog = inside("training.log")
    this.scratch = inside("scratch")
    this.#originFile = inside(".java-bin")
    this.#failuresFile = inside(".train-failures")
    this.#lockFile = inside("training.lock")
  }

  get exists(): boolean {
    return existsSync(this.folder)
  }

  get isReady(): boolean {
    return existsSync(this.archive) && existsSync(this.extractedJar)
  }

  isFor({ javaBin, jarFingerprint }: CacheOrigin): boolean {
    try {
      const origin: Partial<CacheOrigin> | null = JSON.parse(readFileSync(this.#originFile, "utf8"))
      return origin?.javaBin === javaBin && origin.jarFingerprint === jarFingerprint
    } catch {
      return false
    }
  }

  noteOrigin(origin: CacheOrigin): void {
    writeFileSync(this.#originFile, JSON.stringify(origin))
  }

  /** Trainings that have failed since the cache was last cleared or ready. */
  get failures(): number {
    try {
      return Number.parseInt(readFileSync(this.#failuresFile, "utf8"), 10) || 0
    } catch {
      return 0
    }
  }

  set failures(count: number) {
    if (count === 0) rmSync(this.#failuresFile, { force: true })
    else writeFileSync(this.#failuresFile, String(count))
  }

  /** False while another session trains. */
  acquireLock(): boolean {
    mkdirSync(this.folder, { recursive: true })
    for (const _attempt of [1, 2]) {
      try {
        closeSync(openSync(this.#lockFile, "wx"))
        return true
      } catch (error) {
        if (!(error instanceof Error && "code" in error && error.code === "EEXIST")) return false
      }
      try {
        if (Date.now() - statSync(this.#lockFile).mtimeMs < CDS_LOCK_STALE_MS) return false
        rmSync(this.#lockFile)
      } catch {
        return false
      }
    }
    return false
  }

  unlock(): void {
    rmSync(this.#lockFile, { force: true })
  }

  discardPartialArchive(): void {
    try {
      chmodSync(this.partialArchive, 0o666)
      rmSync(this.partialArchive)
    } catch {
      // There is none, or the next training replaces it.
    }
  }
}

/** Deletes a folder, also when Java has made files in it read-only. */
export function removeCdsDir(folder: string): void {
  try {
    rmSync(folder, { recursive: true, force: true })
  } catch (error) {
    if (!(error instanceof Error && "code" in error && /^(EPERM|EACCES)$/.test(String(error.code))))
      throw error
    for (const entry of readdirSync(folder, { recursive: true, withFileTypes: true })) {
      if (entry.isFile()) chmodSync(join(entry.parentPath, entry.name), 0o666)
    }
    rmSync(folder, { recursive: true, force: true })
  }
}
