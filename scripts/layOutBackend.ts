import { existsSync, realpathSync } from "node:fs"
import { copyFile, mkdir, rm, symlink, writeFile } from "node:fs/promises"
import { delimiter, dirname, join } from "node:path"
import { fileURLToPath } from "node:url"
import { layOutPlugins } from "../plugins/bundlePlugin.ts"
import { buildIfChanged } from "./buildIfChanged.ts"
import { compileSources } from "./compileSources.ts"
import { copyProgram, librariesOf } from "./copyPrograms.ts"
import { installPackages } from "./installPackages.ts"

const root = fileURLToPath(new URL("..", import.meta.url))

export const backendFolder = join(root, "resources/backend")

/** Where whoever packs for another system puts that system's programs, in a folder for each. */
const programsFolder = join(root, "build-assets/programs")

interface BackendLayout {
  /** Holds copies of all that it needs, so that it also works on another computer. */
  readonly movable?: boolean
  /** The system for which a movable folder is. */
  readonly platform?: NodeJS.Platform
}

/**
 * Lays out the folder in which the desktop process looks for its backend: the ontology server as plain JavaScript, its
 * plugins, and the programs that work beside it. What lies there from unchanged sources stays.
 */
export function layOutBackend(
  backend = backendFolder,
  { movable = false, platform = process.platform }: BackendLayout = {},
): Promise<void> {
  const sources = ["ontology-server", "protocol", "plugins", "renderer/ui", "scripts"]
  const programs = movable ? Object.values(findPrograms(platform)) : []
  return buildIfChanged(backend, { sources, settings: [movable, platform, programs] }, () =>
    layOutAnew(backend, movable, platform),
  )
}

async function layOutAnew(backend: string, movable: boolean, platform: NodeJS.Platform): Promise<void> {
  // Whatever lies there is started.
  await rm(backend, { recursive: true, force: true })
  const server = join(backend, "server")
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
    await writeFile(join(server, "package.json"), `{ "type": "module" }\n`)
    await symlink(join(root, "node_modules"), join(server, "node_modules"), "junction")
  }
  await layOutPlugins(join(backend, "plugin-bundles"))

  const { konclude, syncthing } = findPrograms(platform)
  if (konclude && movable) {
    if (platform === "linux" && platform === process.platform) copyProgram(konclude, join(server, "programs"))
    else await copy(konclude, join(server, "programs", programName("Konclude", platform)))
  }
  const sync = join(backend, "syncthing", platform, programName("syncthing", platform))
  if (syncthing) await (movable ? copy(syncthing, sync) : link(syncthing, sync))
}

/** What the folder for a system lacks, and what people then do without. */
export function missingPrograms(platform: NodeJS.Platform = process.platform): readonly string[] {
  const { konclude, syncthing } = findPrograms(platform)
  return [
    ...(konclude ? [] : ["Konclude: the reasoner overlooks some conclusions of OWL 2 DL, and says so"]),
    ...(syncthing ? [] : ["Syncthing: folders cannot be shared between computers"]),
  ].map(text => `${text}. Its program goes into ${join(programsFolder, platform)}.`)
}

/** The programs that a movable backend holds copies of, with the libraries that came along. */
export function copiedPrograms(platform: NodeJS.Platform = process.platform): readonly string[] {
  const { konclude, syncthing } = findPrograms(platform)
  const libraries =
    konclude && platform === "linux" && platform === process.platform ? librariesOf(konclude) : []
  const found = [konclude, ...libraries, syncthing]
  return found.filter(path => path !== undefined)
}

function findPrograms(platform: NodeJS.Platform) {
  const own = platform === process.platform ? (process.env.PATH ?? "").split(delimiter) : []
  const places = [join(programsFolder, platform), ...own]
  const find = (...names: readonly string[]) => {
    const files = places.flatMap(folder => names.map(name => join(folder, programName(name, platform))))
    const path = files.find(existsSync)
    return path && realpathSync(path)
  }
  return { konclude: find("Konclude", "konclude"), syncthing: find("syncthing") }
}

const programName = (name: string, platform: NodeJS.Platform) => (platform === "win32" ? `${name}.exe` : name)

async function copy(source: string, path: string): Promise<void> {
  await mkdir(dirname(path), { recursive: true })
  await copyFile(source, path)
}

async function link(target: string, path: string): Promise<void> {
  await mkdir(dirname(path), { recursive: true })
  await symlink(target, path)
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await layOutBackend()
