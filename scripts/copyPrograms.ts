import { execFileSync } from "node:child_process"
import { chmodSync, cpSync, mkdirSync, writeFileSync } from "node:fs"
import { basename, dirname, join } from "node:path"

const programs = ["postgres", "initdb", "pg_ctl"]
/** Every Linux has these, and they belong to its kernel and to each other. */
const ofSystem = /^(ld-linux|libc\.|libm\.|libpthread|libdl|librt|libresolv|libnss)/

/**
 * A PostgreSQL that can be carried to another computer of the same system: with the libraries it needs, in the folders
 * in which its programs look for their files, from wherever they are started.
 */
export function copyPostgres(postgres: string, root: string): void {
  const installed = dirname(dirname(postgres))
  const share = installed.replace("/lib/", "/share/")
  const files = join(root, "files")
  const libraries = join(files, "libraries")
  mkdirSync(libraries, { recursive: true })
  const isNeeded = (path: string) => !/bitcode|llvmjit|\/man\//.test(path)
  for (const folder of [join(installed, "lib"), share])
    cpSync(folder, join(files, folder), { recursive: true, dereference: true, filter: isNeeded })
  for (const name of programs) {
    const program = join(installed, "bin", name)
    const copy = join(files, program)
    cpSync(program, copy, { dereference: true })
    for (const library of librariesOf(program))
      cpSync(library, join(libraries, basename(library)), { dereference: true })
    const start = join(root, "bin", name)
    mkdirSync(dirname(start), { recursive: true })
    writeFileSync(
      start,
      [
        "#!/bin/sh",
        `files="\${0%/*}/../files"`,
        `LD_LIBRARY_PATH="$files/libraries" exec "$files${program}" "$@"`,
        "",
      ].join("\n"),
    )
    chmodSync(start, 0o755)
  }
}

/** Another program with the libraries it needs, which it finds from wherever the folder lies. */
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
