import { mkdirSync } from "node:fs"
import { join } from "node:path"

export type BackendPlaces = ReturnType<typeof backendPlaces>

/** Where the backend's programs lie, and where its data go. */
export function backendPlaces(userData: string, backendFolder: string, platform = process.platform) {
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

    ontologyServerJar: jar("quendle.jar"),
    tripleStoreJar: jar("fuseki-server.jar"),
    ruleServiceJar: jar("ambrith.jar"),
    libraries: join(backendFolder, "lib"),
    ruleServiceRuntime: join(backendFolder, "jre17"),
    bundledPostgres: join(backendFolder, "postgres", platform),
    tripleStoreHome: join(backendFolder, "fuseki"),
    pluginBundles: join(backendFolder, "plugin-bundles"),
  }
}

export function ensureDirs(places: BackendPlaces): void {
  const { cluster, tripleStoreData, ontologies, blobs, logs, tripleStoreBase, diagnostics } = places
  for (const folder of [cluster, tripleStoreData, ontologies, blobs, logs, tripleStoreBase, diagnostics]) {
    mkdirSync(folder, { recursive: true })
  }
}
