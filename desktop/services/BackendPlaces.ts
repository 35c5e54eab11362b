import { existsSync, mkdirSync } from "node:fs"
import { join } from "node:path"
import type { Log } from "./Launcher.ts"
import { MAX_CRASH_LOG_BYTES, pruneDir, resetDir, rotateLogsAtStartup } from "./LogHygiene.ts"

const MAX_DIAG_FILES = 3

export type BackendPlaces = ReturnType<typeof backendPlaces>

/** Where the backend's programs lie, and where its data go. */
export function backendPlaces(userData: string, backendFolder: string) {
  const data = join(userData, "data")
  const jar = (name: string) => join(backendFolder, "jars", name)
  return {
    data,
    cluster: join(data, "postgres"),
    tripleStoreData: join(data, "fuseki"),
    ontologies: join(data, "ontologies"),
    blobs: join(data, "blobs"),
    /** The PostgreSQL programs, when they must not run from where they are installed. */
    stagedPostgres: join(data, "pg-runtime"),
    startupCaches: join(data, "cds"),
    logs: join(userData, "logs"),
    tripleStoreBase: join(userData, "fuseki-base"),
    tmp: join(userData, "tmp"),
    diagnostics: join(userData, "diagnostics"),
    crashLog: join(userData, "crash.log"),

    /** This application's own server. It needs none of the others. */
    ownServer: join(backendFolder, "server/ontology-server/program.js"),
    ownServerPrograms: join(backendFolder, "server/programs"),
    ontologyServerJar: jar("quendle.jar"),
    tripleStoreJar: jar("fuseki-server.jar"),
    ruleServiceJar: jar("ambrith.jar"),
    libraries: join(backendFolder, "lib"),
    ruleServiceRuntime: join(backendFolder, "jre17"),
    bundledPostgresRoot: join(backendFolder, "postgres", process.platform),
    tripleStoreHome: join(backendFolder, "fuseki"),
    pluginBundles: join(backendFolder, "plugin-bundles"),
  }
}

export function ensureDirs(places: BackendPlaces): void {
  const { cluster, tripleStoreData, ontologies, blobs, logs, tripleStoreBase, diagnostics } = places
  for (const folder of [cluster, tripleStoreData, ontologies, blobs, logs, tripleStoreBase, diagnostics]) {
    // Other accounts of the computer have no business there.
    mkdirSync(folder, { recursive: true, mode: 0o700 })
  }
}

export function hasOwnServer({ ownServer }: Pick<BackendPlaces, "ownServer">): boolean {
  return existsSync(ownServer)
}

/** Keeps what earlier runs have left from growing without end. */
export function prepareHygiene({ tmp, diagnostics, logs, crashLog }: BackendPlaces, log: Log): void {
  resetDir(tmp)
  pruneDir(diagnostics, MAX_DIAG_FILES)
  const rotated = rotateLogsAtStartup(logs, [{ file: crashLog, maxBytes: MAX_CRASH_LOG_BYTES }])
  if (rotated.length > 0) log("info", `Rotated large log files: ${rotated.join(", ")}`)
}

/** A copy without the services' programs cannot start; whoever built it reads how to put them in. */
export function validateBackendBundles(places: BackendPlaces): void {
  if (hasOwnServer(places)) return
  const { ontologyServerJar, tripleStoreJar } = places
  const missing = [ontologyServerJar, tripleStoreJar].filter(jar => !existsSync(jar))
  if (missing.length === 0) return
  throw new Error(
    [
      "Kelvarin Desktop is missing backend JAR files:",
      ...missing.map(jar => `  • ${jar}`),
      "",
      "Your packaged app was built before quendle.jar was copied into resources.",
      "To fix it, run in the desktop application's source folder:",
      "  build-desktop --java --resources",
      "  sync-packaged-backend",
      "or build the whole Windows package again.",
    ].join("\n"),
  )
}
