/*
 * Finds out whether a service jar bundles shared modules that were compiled for a newer Java than
 * the one it is to run on. Entries are located through the directory at the end of the archive and
 * unpacked one at a time, and the header of a class file tells its Java version. A bundled library
 * is a jar within the jar, so the same functions run first on the outer file and then on the bytes
 * of each matching library. Damaged archives and unsupported compression throw instead of counting
 * as fine.
 */
import { readFileSync } from "node:fs"
import { inflateRawSync } from "node:zlib"

const END_OF_DIRECTORY = 0x06054b50
const DIRECTORY_ENTRY = 0x02014b50
const CLASS_MAGIC = 0xcafebabe
/** Java 8 writes class files of major version 52. */
const JAVA_OFFSET = 44

/**
 * The end record has 22 fixed bytes and then a comment whose length is a 16-bit field, so it
 * begins at most 22 + 65535 bytes before the end.
 */
const endRecordSize = 22
const longestComment = 0xffff

/** How the modules are called that rule service and editor share. */
const sharedModulePrefix = process.env.KELVARIN_SHARED_MODULES ?? "kelvarin-shared-"
const libraryFolder = "BOOT-INF/lib/"

interface ZipEntry {
  readonly method: number
  /** Compressed. */
  readonly size: number
  /** Where its local header begins. */
  readonly offset: number
  readonly name: string
}

/** What a ZIP or jar file holds, in the order of its directory. */
export function readEntries(buf: Buffer): readonly ZipEntry[] {
  const entries: ZipEntry[] = []
  const end = findEndRecord(buf)
  let at = buf.readUInt32LE(end + 16)
  for (let left = buf.readUInt16LE(end + 10); left > 0; left--) {
    // Checked before the fields are read, so that a wrong offset or count ends in this message and
    // not in a range error.
    if (at + 46 > buf.length || buf.readUInt32LE(at) !== DIRECTORY_ENTRY) {
      throw new Error("damaged zip directory")
    }
    const nameLength = buf.readUInt16LE(at + 28)
    entries.push({
      method: buf.readUInt16LE(at + 10),
      size: buf.readUInt32LE(at + 20),
      offset: buf.readUInt32LE(at + 42),
      name: buf.toString("utf8", at + 46, at + 46 + nameLength),
    })
    // Name, extra field and comment follow the 46 fixed bytes: a name of 10 bytes with 4 extra
    // bytes and no comment puts the next entry 60 bytes further on.
    at += 46 + nameLength + buf.readUInt16LE(at + 30) + buf.readUInt16LE(at + 32)
  }
  return entries
}

function findEndRecord(buf: Buffer): number {
  const first = Math.max(0, buf.length - endRecordSize - longestComment)
  // Goes backwards because the comment's length is not known yet. With fewer than 22 bytes the
  // loop does not run at all, and the error below follows.
  for (let at = buf.length - endRecordSize; at >= first; at--) {
    if (buf.readUInt32LE(at) === END_OF_DIRECTORY) return at
  }
  throw new Error("not a zip or jar file")
}

export function entryBytes(buf: Buffer, { method, size, offset }: ZipEntry): Buffer {
  if (offset + 30 > buf.length) throw new Error("damaged zip directory")
  // The local header has its own lengths for name and extra field, and the latter may differ from
  // the directory's, so the start of the data has to be computed from here.
  const start = offset + 30 + buf.readUInt16LE(offset + 26) + buf.readUInt16LE(offset + 28)
  const data = buf.subarray(start, start + size)
  // subarray cuts off silently at the end of the buffer; only the length shows that data are
  // missing.
  if (data.length < size) throw new Error("damaged zip directory")
  if (method === 0) return data
  if (method === 8) return inflateRawSync(data)
  throw new Error(`unsupported zip method ${method}`)
}

export function javaVersionOfClass(bytes: Buffer): number {
  if (bytes.length < 8 || bytes.readUInt32BE(0) !== CLASS_MAGIC) throw new Error("not a class file")
  // The major version is the big-endian number at byte 6: 61 - 44 gives Java 17.
  return bytes.readUInt16BE(6) - JAVA_OFFSET
}

/** The first class tells for all of them; 0 without one. */
export function highestJavaInJar(jarBuffer: Buffer): number {
  // A module-info.class may be compiled for a newer Java than the classes around it, so it would
  // give a wrong answer.
  const first = readEntries(jarBuffer).find(
    ({ name }) => name.endsWith(".class") && !name.endsWith("module-info.class"),
  )
  return first ? javaVersionOfClass(entryBytes(jarBuffer, first)) : 0
}

interface TooNewLibrary {
  readonly library: string
  readonly java: number
}

/** The shared modules inside a jar that need a Java newer than this one. */
export function findTooNew(jarPath: string, maxJava: number): readonly TooNewLibrary[] {
  const jar = readFileSync(jarPath)
  return readEntries(jar)
    .filter(({ name }) => name.startsWith(libraryFolder + sharedModulePrefix) && name.endsWith(".jar"))
    .filter(({ name }) => !name.slice(libraryFolder.length).includes("/"))
    .map(entry => ({
      library: entry.name.slice(libraryFolder.length),
      java: highestJavaInJar(entryBytes(jar, entry)),
    }))
    .filter(({ java }) => java > maxJava)
}

/** Why the rule service would not start from this jar, for whoever builds it. */
export function describeProblem(jarPath: string, maxJava: number): string | undefined {
  const tooNew = findTooNew(jarPath, maxJava)
  if (tooNew.length === 0) return undefined
  const list = tooNew.map(({ library, java }) => `${library} (Java ${java})`).join(", ")
  return [
    `${jarPath} contains code built for a newer Java than ${maxJava}: ${list}.`,
    `The rule service runs on Java ${maxJava} and would crash at startup.`,
    `Rebuild it with: mvn -pl swrl-service -am clean package -DskipTests -Djava.version=${maxJava} -Dmaven.compiler.release=${maxJava}`,
  ].join(" ")
}
