import { execFileSync } from "node:child_process"
import { existsSync } from "node:fs"
import { chmod, mkdir, rm, symlink, writeFile } from "node:fs/promises"
import { delimiter, dirname, join } from "node:path"
import { fileURLToPath } from "node:url"
import { build } from "esbuild"

/** For tests: a backend of several services, with this machine's PostgreSQL and a program that plays the Java ones. */
export async function layOutJavaBackend(backend: string): Promise<void> {
  const program = join(backend, "java.mjs")
  await build({
    entryPoints: [fileURLToPath(new URL("testJava.ts", import.meta.url))],
    outfile: program,
    bundle: true,
    format: "esm",
    platform: "node",
  })
  for (const folder of ["jre", "jre17"]) {
    const java = join(backend, folder, "bin/java")
    // One process from beginning to end: whoever stops it knows only its number.
    await write(java, `#!/bin/sh\nSTARTED_AS="$0" exec "${process.execPath}" "${program}" "$@"\n`)
    await chmod(java, 0o755)
  }
  for (const archive of ["quendle.jar", "ambrith.jar", "fuseki-server.jar"])
    await write(join(backend, "jars", archive), "Its name tells the runtime what to play.\n")
  await layOutPostgres(join(backend, "postgres", process.platform))
}

/** PostgreSQL as an installation brings it along: its programs and the major version. */
export async function layOutPostgres(root: string): Promise<void> {
  // Debian keeps the server's programs off the search path.
  const folders = ["/usr/lib/postgresql/15/bin", ...(process.env.PATH ?? "").split(delimiter)]
  const programs = folders.find(folder => existsSync(join(folder, "postgres")))
  if (!programs) throw new Error("These tests need PostgreSQL")
  await rm(join(root, "bin"), { recursive: true, force: true })
  await mkdir(root, { recursive: true })
  await symlink(programs, join(root, "bin"))
  const version = execFileSync(join(programs, "postgres"), ["--version"], { encoding: "utf8" })
  await write(join(root, "PG_MAJOR"), /\d+/.exec(version)?.[0] ?? "")
}

async function write(path: string, content: string): Promise<void> {
  await mkdir(dirname(path), { recursive: true })
  await writeFile(path, content)
}
