import { execFileSync } from "node:child_process"
import { existsSync, realpathSync } from "node:fs"
import { chmod, copyFile, mkdir, rm, symlink, writeFile } from "node:fs/promises"
import { delimiter, dirname, join } from "node:path"
import { fileURLToPath } from "node:url"
import { layOutPlugins } from "../plugins/bundlePlugin.ts"
import { buildIfChanged } from "./buildIfChanged.ts"
import { compileSources } from "./compileSources.ts"
import { copyPostgres, copyProgram, librariesOf } from "./copyPrograms.ts"
import { installPackages } from "./installPackages.ts"
import { largePages } from "./largePages.ts"

const root = fileURLToPath(new URL("..", import.meta.url))

export const backendFolder = join(root, "resources/backend")

interface BackendLayout {
  /** Holds copies of all that it needs, so that it also works on another computer of the same system. */
  readonly movable?: boolean
}

/**
 * Lays out the folder in which the desktop process looks for its backend: the ontology server as plain
 * JavaScript, and in the place of the Java runtimes the program that becomes the server a command line names.
 * PostgreSQL and Syncthing are this machine's own. What lies there from unchanged sources stays.
 */
export function layOutBackend(
  backend = backendFolder,
  { movable = false }: BackendLayout = {},
): Promise<void> {
  const sources = ["ontology-server", "protocol", "plugins", "renderer/ui", "scripts"]
  return buildIfChanged(backend, { sources, settings: [process.execPath, movable] }, () =>
    layOutAnew(backend, movable),
  )
}

async function layOutAnew(backend: string, movable: boolean): Promise<void> {
  const server = join(backend, "server")
  await rm(server, { recursive: true, force: true })
  await Promise.all(["ontology-server", "protocol"].map(folder => compileSources(folder, server)))
  if (movable)
    installPackages(server, { type: "module" }, [
      "@stomp/stompjs",
      "busboy",
      "nodemailer",
      "oxigraph",
      "sparqljs",
      "ws",
      "yauzl",
    ])
  else {
    await write(join(server, "package.json"), `{ "type": "module" }\n`)
    await symlink(join(root, "node_modules"), join(server, "node_modules"), "junction")
  }
  if (movable) await copy(process.execPath, join(server, "node"))
  const konclude = movable && findKonclude()
  if (konclude) copyProgram(konclude, join(server, "programs"))
  const runtime = [
    "#!/bin/sh",
    "# One process from beginning to end: whoever stops it knows only its number.",
    `export GLIBC_TUNABLES="\${GLIBC_TUNABLES:-${largePages.GLIBC_TUNABLES}}"`,
    `server="\${0%/*}/../../server"`,
    ...(konclude ? [`export PATH="$server/programs:$PATH"`] : []),
    `KELVARIN_STARTED_AS="$0" exec "${movable ? "$server/node" : process.execPath}" "$server/ontology-server/program.js" "$@"`,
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
  await layOutPlugins(join(backend, "plugin-bundles"))
  await layOutPostgres(join(backend, "postgres", process.platform), { movable })
  const syncthing = findProgram("syncthing")
  const sync = join(backend, "syncthing", process.platform, "syncthing")
  if (syncthing) await (movable ? copy(syncthing, sync) : link(syncthing, sync))
}

/** PostgreSQL as the application brings it along: its programs and the major version. */
export async function layOutPostgres(root: string, { movable = false }: BackendLayout = {}): Promise<void> {
  // Debian keeps the server's programs off the search path.
  const postgres = findProgram("postgres", "/usr/lib/postgresql/15/bin")
  if (!postgres) return
  await rm(join(root, "bin"), { recursive: true, force: true })
  if (movable) copyPostgres(postgres, root)
  else await link(dirname(postgres), join(root, "bin"))
  const version = execFileSync(postgres, ["--version"], { encoding: "utf8" })
  await write(join(root, "PG_MAJOR"), /\d+/.exec(version)?.[0] ?? "")
}

/** The system's programs that a movable backend holds copies of, with the libraries that came along. */
export function copiedPrograms(): readonly string[] {
  const postgres = findProgram("postgres", "/usr/lib/postgresql/15/bin")
  const withLibraries = [postgres, findKonclude()].flatMap(path => (path ? [path, ...librariesOf(path)] : []))
  return [process.execPath, findProgram("syncthing"), ...withLibraries].filter(path => path !== undefined)
}

const findKonclude = () => findProgram("Konclude") ?? findProgram("konclude")

function findProgram(name: string, ...folders: readonly string[]): string | undefined {
  const places = [...folders, ...(process.env.PATH ?? "").split(delimiter)]
  const path = places.map(folder => join(folder, name)).find(candidate => existsSync(candidate))
  return path && realpathSync(path)
}

async function copy(source: string, path: string): Promise<void> {
  await rm(path, { recursive: true, force: true })
  await mkdir(dirname(path), { recursive: true })
  await copyFile(source, path)
}

async function link(target: string, path: string): Promise<void> {
  await rm(path, { recursive: true, force: true })
  await mkdir(dirname(path), { recursive: true })
  await symlink(target, path)
}

async function write(path: string, content: string): Promise<void> {
  await mkdir(dirname(path), { recursive: true })
  await writeFile(path, content)
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await layOutBackend()
