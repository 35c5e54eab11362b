/*
 * Checks the helpers that look into jars, programs and runtime libraries, using small binary files
 * put together byte by byte. `zip` and `classFile` make the jars, also jars within jars, and carry
 * only the fields that these tests need. The tests share one temporary folder that is removed
 * after the last of them, so each uses names of its own in it.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { deflateRawSync } from "node:zlib"
import { afterAll, expect, test } from "vitest"
import { refuseForeignPrograms } from "./foreignPrograms.ts"
import { findArchMismatches, peMachine } from "./peArch.ts"
import { describeProblem, entryBytes, highestJavaInJar, readEntries } from "./swrlJar.ts"
import { bundleVcRuntime } from "./vcRuntime.ts"

const folder = mkdtempSync(join(tmpdir(), "build-helpers-"))
afterAll(() => rmSync(folder, { recursive: true }))

/** A ZIP file with one entry for each name, deflated or stored in turn. */
function zip(files: Readonly<Record<string, Buffer>>, comment = 0): Buffer {
  const locals: Buffer[] = []
  const directory: Buffer[] = []
  let offset = 0
  for (const [index, [name, content]] of Object.entries(files).entries()) {
    // 8 means deflated and 0 stored, so the first entry is compressed, the second is not, and a
    // jar with two entries covers both ways of reading.
    const method = index % 2 === 0 ? 8 : 0
    const data = method === 8 ? deflateRawSync(content) : content
    // The header before the data gets only the length of its name. Method, size and position stand
    // in the directory alone, so a reader has to take them from there.
    const local = Buffer.alloc(30)
    // Counts characters where the format wants bytes, so names have to be plain ASCII.
    local.writeUInt16LE(name.length, 26)
    const entry = Buffer.alloc(46)
    entry.writeUInt32LE(0x02014b50)
    entry.writeUInt16LE(method, 10)
    entry.writeUInt32LE(data.length, 20)
    entry.writeUInt16LE(name.length, 28)
    // Where this entry's own header begins, counted from the start of the file; `offset` moves on
    // only after it has been noted.
    entry.writeUInt32LE(offset, 42)
    locals.push(local, Buffer.from(name), data)
    directory.push(entry, Buffer.from(name))
    offset += local.length + name.length + data.length
  }
  const end = Buffer.alloc(22)
  end.writeUInt32LE(0x06054b50)
  end.writeUInt16LE(Object.keys(files).length, 10)
  // By now `offset` is the length of all headers, names and data together, which is where the
  // directory begins.
  end.writeUInt32LE(offset, 16)
  end.writeUInt16LE(comment, 20)
  return Buffer.concat([...locals, ...directory, end, Buffer.alloc(comment)])
}

/**
 * The last byte is the class file's major version, which is the Java version plus 44: Java 17
 * gives 61.
 */
const classFile = (java: number) => Buffer.from([0xca, 0xfe, 0xba, 0xbe, 0, 0, 0, java + 44])

test("jars are read whatever their comment, and cut ones say so", () => {
  const files = { "a.txt": Buffer.from("deflated"), "b.txt": Buffer.from("stored") }
  // The longest comment that the 16-bit field can tell of, which puts the end record as far from
  // the end of the file as it can be.
  const jar = zip(files, 65_535)
  expect(readEntries(jar).map(entry => entryBytes(jar, entry).toString())).toEqual(["deflated", "stored"])
  expect(() => readEntries(jar.subarray(0, 40))).toThrow("not a zip or jar file")
  expect(() => readEntries(Buffer.alloc(5))).toThrow("not a zip or jar file")
  // The end record survives this cut, but the position it gives for the directory is now 50 bytes
  // too far.
  expect(() => readEntries(zip(files).subarray(50))).toThrow("damaged zip directory")
})

test("the first class tells which Java a jar needs; shared modules that are too new are named", () => {
  // The module descriptor comes first and claims Java 30, so a reader that did not pass over it
  // would answer 30 instead of `java`. With nothing but a descriptor the answer is 0.
  const jar = (java: number) => zip({ "module-info.class": classFile(30), "A.class": classFile(java) })
  expect(highestJavaInJar(jar(17))).toBe(17)
  expect(highestJavaInJar(zip({ "module-info.class": classFile(30) }))).toBe(0)
  const path = join(folder, "rules.jar")
  const library = (name: string) => `BOOT-INF/lib/${name}.jar`
  const rules = (shared: number) =>
    zip({
      [library("kelvarin-shared-models")]: jar(shared),
      [library("kelvarin-shared-utils")]: jar(17),
      [library("other")]: jar(21),
      [library("deeper/kelvarin-shared-x")]: jar(21),
    })
  writeFileSync(path, rules(21))
  expect(describeProblem(path, 17)).toContain(
    "than 17: kelvarin-shared-models.jar (Java 21). The rule service",
  )
  // The two other libraries still need Java 21, yet there is no problem now: only shared modules
  // directly in "BOOT-INF/lib" count.
  writeFileSync(path, rules(17))
  expect(describeProblem(path, 17)).toBeUndefined()
})

test("programs for another processor are found, files that only sound like programs are not", () => {
  // The smallest file that passes for a Windows program: "MZ" at the start, at 0x3c the position
  // of the second header, here 70, then "PE" at 70 and the processor's code right after its four
  // bytes, at 74.
  const program = (machine: number) => {
    const bytes = Buffer.alloc(80)
    bytes.writeUInt16LE(0x5a4d)
    bytes.writeUInt32LE(70, 0x3c)
    bytes.writeUInt32LE(0x4550, 70)
    bytes.writeUInt16LE(machine, 74)
    return bytes
  }
  const native = join(folder, "native")
  mkdirSync(join(native, "deeper"), { recursive: true })
  const files = { "A.EXE": program(0x8664), "deeper/b.dll": program(0xaa64), "c.dll": program(0x1c0) }
  for (const [name, bytes] of Object.entries(files)) writeFileSync(join(native, name), bytes)
  // Begins with "MZ" and is long enough to have bytes at 0x3c, but read as a number those letters
  // point far beyond the end of the file.
  writeFileSync(
    join(native, "text.dll"),
    "MZ but no program at all, however long it may be, and then some more text",
  )
  expect(peMachine(join(native, "A.EXE"))).toBe("x64")
  expect(peMachine(join(native, "text.dll"))).toBeUndefined()
  // A folder that does not exist adds nothing and does not throw. The order in which the files are
  // found is left open.
  expect(findArchMismatches([native, join(folder, "missing")], "x64")).toEqual(
    expect.arrayContaining([
      { file: join(native, "c.dll"), arch: "unknown(0x1c0)" },
      { file: join(native, "deeper/b.dll"), arch: "arm64" },
    ]),
  )
})

test("a package for one system refuses the programs of another", () => {
  const backend = join(folder, "backend")
  mkdirSync(join(backend, "syncthing"), { recursive: true })
  writeFileSync(join(backend, "syncthing/syncthing"), "\x7fELF and more")
  // A script may begin with the same two letters as a Windows program and must still pass on
  // Linux.
  writeFileSync(join(backend, "server.js"), "MZ is no program")
  expect(() => refuseForeignPrograms(backend, "linux")).not.toThrow()
  expect(() => refuseForeignPrograms(backend, "win32")).toThrow("syncthing/syncthing (linux)")
})

test("runtime libraries come from the first folder that has them", () => {
  const [bin, one, other] = ["bin", "one", "other"].map(name => join(folder, name)) as [
    string,
    string,
    string,
  ]
  for (const path of [bin, one, other]) mkdirSync(path)
  writeFileSync(join(bin, "a.dll"), "own")
  writeFileSync(join(one, "a.dll"), "one")
  // Writes "0" into the first folder's copy and "1" into the second's, so the content tells later
  // which one was taken. The library already in `bin` keeps its "own".
  for (const [index, path] of [one, other].entries()) writeFileSync(join(path, "b.dll"), String(index))
  expect(bundleVcRuntime(bin, [one, other], ["a.dll", "b.dll", "c.dll"])).toEqual({
    copied: ["b.dll"],
    present: ["a.dll"],
    missing: ["c.dll"],
  })
  expect(readdirSync(bin).map(name => readFileSync(join(bin, name), "utf8"))).toEqual(["own", "0"])
})
