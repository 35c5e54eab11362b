import { execFileSync } from "node:child_process"
import { chmodSync, cpSync, mkdirSync, writeFileSync } from "node:fs"
import { basename, join } from "node:path"

/** Every Linux has these, and they belong to its kernel and to each other. */
const ofSystem = /^(ld-linux|libc\.|libm\.|libpthread|libdl|librt|libresolv|libnss)/

/** A program with the libraries it needs, which it finds from wherever the folder lies. */
export function copyProgram(program: string, folder: string): void {
  const files = join(folder, "files")
  mkdirSync(files, { recursive: true })
  for (const path of [program, ...librariesOf(program)])
    cpSync(path, join(files, basename(path)), { dereference: true })
  const start = join(folder, basename(program))
  writeFileSync(
    start,
    `#!/bin/sh\nfiles="\${0%/*}/files"\nLD_LIBRARY_PATH="$files" exec "$files/${basename(program)}" "$@"\n`,
  )
  chmodSync(start, 0o755)
}

export function librariesOf(program: string): readonly string[] {
  const lines = execFileSync("ldd", [program], { encoding: "utf8" }).split("\n")
  const paths = lines.flatMap(line => /=> (\/\S+)/.exec(line)?.[1] ?? [])
  return paths.filter(path => !ofSystem.test(basename(path)))
}
