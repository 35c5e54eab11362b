import * as nodeFiles from "node:fs"
import { basename, join } from "node:path"

export const MAX_LOG_BYTES = 20 * 1024 * 1024
/** Older copies of a log; ".1" is the newest. */
export const KEEP_FILES = 3
export const MAX_CRASH_LOG_BYTES = 2 * 1024 * 1024

type Files = typeof nodeFiles

interface RotatingLog {
  readonly maxBytes?: number
  readonly keep?: number
  /** Told why there is no file. */
  readonly cannotOpen?: (error: Error) => void
}

interface RotatingStream {
  write(chunk: string | Uint8Array): void
  end(): void
}

/** Makes a log that has reached its limit its own newest copy; true when the log is empty now. */
export function rotateIfLarge(
  file: string,
  maxBytes = MAX_LOG_BYTES,
  keep = KEEP_FILES,
  files: Files = nodeFiles,
): boolean {
  if (sizeOf(file, files) < maxBytes) return false
  return rotate(file, keep, files)
}

/** Rotates the logs of a folder and the extra files; gives the names of those that were. */
export function rotateLogsAtStartup(
  folder: string,
  extraFiles: readonly { readonly file: string; readonly maxBytes?: number }[] = [],
  files: Files = nodeFiles,
): readonly string[] {
  let names: readonly string[] = []
  try {
    names = files.readdirSync(folder).filter(name => name.toLowerCase().endsWith(".log"))
  } catch {
    // A first start has no logs yet.
  }
  return [
    ...names.filter(name => rotateIfLarge(join(folder, name), MAX_LOG_BYTES, KEEP_FILES, files)),
    ...extraFiles
      .filter(({ file, maxBytes }) => rotateIfLarge(file, maxBytes, KEEP_FILES, files))
      .map(({ file }) => basename(file)),
  ]
}

/** A log for a program's output that starts anew when it has reached its limit. A full disk only costs lines. */
export function createRotatingStream(
  file: string,
  { maxBytes = MAX_LOG_BYTES, keep = KEEP_FILES, cannotOpen }: RotatingLog = {},
  files: Files = nodeFiles,
): RotatingStream {
  rotateIfLarge(file, maxBytes, keep, files)
  let written = Math.max(0, sizeOf(file, files))
  let ended = false
  let stream: nodeFiles.WriteStream | undefined = open()

  function open(): nodeFiles.WriteStream {
    return files.createWriteStream(file, { flags: "a" }).on("error", (error: NodeJS.ErrnoException) => {
      if (error.syscall === "open") cannotOpen?.(error)
    })
  }

  return {
    write(chunk) {
      if (ended || !stream) return
      written += Buffer.byteLength(chunk)
      stream.write(chunk)
      if (written < maxBytes) return
      const full = stream
      stream = undefined
      full.end()
      // "close" also comes after a failure, when "finish" does not.
      full.once("close", () => {
        if (ended) return
        if (sizeOf(file, files) > 0) rotate(file, keep, files)
        written = 0
        stream = open()
      })
    },
    end() {
      ended = true
      stream?.end()
    },
  }
}

/** Appends at once, for the last words of a process; a failure is the caller's. */
export function appendCapped(
  file: string,
  text: string,
  maxBytes = MAX_CRASH_LOG_BYTES,
  files: Files = nodeFiles,
): void {
  rotateIfLarge(file, maxBytes, KEEP_FILES, files)
  files.appendFileSync(file, text)
}

export function resetDir(folder: string, files: Files = nodeFiles): void {
  try {
    files.rmSync(folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 200 })
  } catch {
    // What is still in use stays; the folder serves all the same.
  }
  files.mkdirSync(folder, { recursive: true })
}

/** Keeps the newest entries of a folder and gives the number of those removed. */
export function pruneDir(folder: string, maxFiles: number, files: Files = nodeFiles): number {
  try {
    const old = files
      .readdirSync(folder)
      .map(name => join(folder, name))
      .map(path => ({ path, time: files.statSync(path).mtimeMs }))
      .sort((one, other) => other.time - one.time)
      .slice(maxFiles)
    return old.filter(({ path }) => remove(path, files)).length
  } catch {
    return 0
  }
}

function remove(path: string, files: Files): boolean {
  try {
    files.rmSync(path, { recursive: true })
    return true
  } catch {
    return false
  }
}

function rotate(file: string, keep: number, files: Files): boolean {
  const copy = (number: number) => `${file}.${number}`
  try {
    files.rmSync(copy(keep), { force: true })
    for (let number = keep - 1; number >= 1; number--) {
      if (files.existsSync(copy(number))) files.renameSync(copy(number), copy(number + 1))
    }
    files.renameSync(file, copy(1))
    return true
  } catch {
    // Another program may hold the file open.
    return empty(file, files)
  }
}

function empty(file: string, files: Files): boolean {
  try {
    files.truncateSync(file)
    return true
  } catch {
    return false
  }
}

/** -1 for a file that cannot be read. */
function sizeOf(file: string, files: Files): number {
  try {
    return files.statSync(file).size
  } catch {
    return -1
  }
}
