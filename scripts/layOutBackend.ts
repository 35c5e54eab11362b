import { execFileSync } from "node:child_process"
import { existsSync, realpathSync } from "node:fs"
import { chmod, mkdir, readdir, readFile, rm, symlink, writeFile } from "node:fs/promises"
import { delimiter, dirname, join } from "node:path"
import { fileURLToPath } from "node:url"
import { transform } from "esbuild"
import { largePages } from "./largePages.ts"

const root = fileURLToPath(new URL("..", import.meta.url))

/**
 * Lays out the folder in which the desktop process looks for its backend: the ontology server as plain
 * JavaScript, and in the place of the Java runtimes the program that becomes the server a command line names.
 * PostgreSQL and Syncthing are this machine's own.
 */
export async function layOutBackend(backend = join(root, "resources/backend")): Promise<void> {
  await rm(join(backend, "server"), { recursive: true, force: true })
  await Promise.all(["ontology-server", "protocol"].map(folder => compile(folder, join(backend, "server"))))
  await write(join(backend, "server/package.json"), `{ "type": "module" }\n`)
  await symlink(join(root, "node_modules"), join(backend, "server/node_modules"), "junction")
  const runtime = [
    "#!/bin/sh",
    "# One process from beginning to end: whoever stops it knows only its number.",
    `export GLIBC_TUNABLES="\${GLIBC_TUNABLES:-${largePages.GLIBC_TUNABLES}}"`,
    `KELVARIN_STARTED_AS="$0" exec "${process.execPath}" "\${0%/*}/../../server/ontology-server/program.js" "$@"`,
  ]
  for (const folder of ["jre", "jre17"]) {
    const path = join(backend, folder, "bin/java")
    await write(path, `${runtime.join("\n")}\n`)
    await chmod(path, 0o755)
  }
  for (const archive of ["quendle.jar", "ambrith.jar", "fuseki-server.jar"]) {
    const path = join(backend, "jars", archive)
    // A new file would end the start-up cache that was made for the old one.
    if (!existsSync(path)) await write(path, "Its name tells the program at jre/bin/java what to become.\n")
  }
  await layOutPostgres(join(backend, "postgres", process.platform))
  const syncthing = findProgram("syncthing")
  if (syncthing) await link(syncthing, join(backend, "syncthing", process.platform, "syncthing"))
}

/** PostgreSQL as the application brings it along: its programs and the major version. */
export async function layOutPostgres(root: string): Promise<void> {
  // Debian keeps the server's programs off the search path.
  const postgres = findProgram("postgres", "/usr/lib/postgresql/15/bin")
  if (!postgres) return
  await link(dirname(postgres), join(root, "bin"))
  const version = execFileSync(postgres, ["--version"], { encoding: "utf8" })
  await write(join(root, "PG_MAJOR"), /\d+/.exec(version)?.[0] ?? "")
}

function findProgram(name: string, ...folders: readonly string[]): string | undefined {
  const places = [...folders, ...(process.env.PATH ?? "").split(delimiter)]
  const path = places.map(folder => join(folder, name)).find(candidate => existsSync(candidate))
  return path && realpathSync(path)
}

async function link(target: string, path: string): Promise<void> {
  await rm(path, { recursive: true, force: true })
  await mkdir(dirname(path), { recursive: true })
  await symlink(target, path)
}

/** File by file, so that threads find their files where the sources have them. */
async function compile(folder: string, target: string): Promise<void> {
  const files = await readdir(join(root, folder), { recursive: true })
  const sources = files.filter(file => file.endsWith(".ts") && !file.endsWith(".test.ts"))
  await Promise.all(
    sources.map(async file => {
      const source = await readFile(join(root, folder, file), "utf8")
      const { code } = await transform(source, { loader: "ts", target: "node20", sourcefile: file })
      const linked = code.replace(/(["'])(\.\.?\/[^"'\n]*)\.ts\1/g, "$1$2.js$1")
      await write(join(target, folder, file.replace(/ts$/, "js")), linked)
    }),
  )
}

async function write(path: string, content: string): Promise<void> {
  await mkdir(dirname(path), { recursive: true })
  await writeFile(path, content)
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await layOutBackend()
