/*
 * Tells from the header of a Windows program or library which processor it is made for, and lists
 * those in a folder that are made for another one. peMachine judges by content whatever the file
 * is called, while the folder search picks files by their ending first.
 */
import { closeSync, existsSync, openSync, readdirSync, readSync } from "node:fs"
import { join } from "node:path"

const MACHINES: Readonly<Record<number, string>> = { 332: "x86", 34404: "x64", 43620: "arm64" }
const dosSignature = 0x5a4d
const peSignature = 0x00004550

/** The processor that a Windows program or library is made for; undefined when the file is neither. */
export function peMachine(file: string): string | undefined {
  let handle: number | undefined
  try {
    handle = openSync(file, "r")
    // The position of the second header is the four bytes at 0x3c, which is 60, so 64 bytes just
    // contain it.
    const start = readAt(handle, 0, 64)
    if (start?.readUInt16LE(0) !== dosSignature) return undefined
    // Four bytes of signature and two for the processor: 34404 there gives "x64". A number that
    // isn't in the table still gives a text, so the file counts as a program and as a mismatch.
    const header = readAt(handle, start.readUInt32LE(0x3c), 6)
    if (header?.readUInt32LE(0) !== peSignature) return undefined
    const machine = header.readUInt16LE(4)
    return MACHINES[machine] ?? `unknown(0x${machine.toString(16)})`
  } catch {
    // A file that can't be opened or read counts as neither program nor library.
    return undefined
  } finally {
    if (handle !== undefined) closeSync(handle)
  }
}

function readAt(handle: number, position: number, length: number): Buffer | undefined {
  const bytes = Buffer.alloc(length)
  // Near the end of a file fewer bytes arrive; the rest of the buffer would be zeros and be taken
  // for content.
  return readSync(handle, bytes, 0, length, position) === length ? bytes : undefined
}

/** Every program and library below a folder. */
export function listNativeFiles(dir: string): readonly string[] {
  if (!existsSync(dir)) return []
  return readdirSync(dir, { withFileTypes: true }).flatMap(entry => {
    const path = join(dir, entry.name)
    if (entry.isDirectory()) return listNativeFiles(path)
    return /\.(exe|dll)$/i.test(entry.name) ? [path] : []
  })
}

export function findArchMismatches(
  dirs: readonly string[],
  expected: string,
): readonly { readonly file: string; readonly arch: string }[] {
  return dirs.flatMap(listNativeFiles).flatMap(file => {
    // A file that has the ending but no such header is passed over, not reported.
    const arch = peMachine(file)
    return arch === undefined || arch === expected ? [] : [{ file, arch }]
  })
}
