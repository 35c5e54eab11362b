/*
 * Provides what the start of a Fuseki triple store needs: its configuration file, the removal of
 * stale locks and the command line. The command line names the file that writeConfiguration
 * writes, so that has to happen before the launch, and so does the clearing of the locks. Nothing
 * here starts a process.
 */
import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import type { BackendPlaces } from "./BackendPlaces.ts"
import type { JavaSettings } from "./JavaServices.ts"
import type { Log, ServiceLaunch } from "./Launcher.ts"
import { textOf } from "./textOf.ts"

const FUSEKI_QUERY_TIMEOUT_MS = 120_000
/**
 * Jena takes a pair of limits in milliseconds, the first of them for the first result; both are
 * two minutes here. The same text goes into the command line and the configuration.
 */
const timeouts = `${FUSEKI_QUERY_TIMEOUT_MS},${FUSEKI_QUERY_TIMEOUT_MS}`

/**
 * Shared by the writer and the command line, so that both name the same file.
 */
const configurationFile = ({ tripleStoreBase }: BackendPlaces) => join(tripleStoreBase, "kelvarin-config.ttl")

/**
 * Java reads its own switches before -jar and hands what follows the archive to Fuseki, so the
 * order of the groups matters. The budget must be at least 256 MB, because Java refuses a first
 * heap size above the largest one.
 */
export function tripleStoreLaunch(settings: JavaSettings): ServiceLaunch {
  const { places, ports, budget, java, commonSwitches } = settings
  return {
    program: java,
    args: [
      ...[`-Xmx${budget.fusekiMb}m`, "-Xms256m", ...commonSwitches],
      ...["-jar", places.tripleStoreJar, "--port", String(ports.fuseki), "--localhost"],
      ...[`--timeout=${timeouts}`, "--config", configurationFile(places)],
    ],
    environment: { FUSEKI_HOME: places.tripleStoreHome, FUSEKI_BASE: places.tripleStoreBase },
  }
}

/**
 * Replaces the file on each call, so changes made to it by hand do not last. The folder has to
 * exist already.
 */
export function writeConfiguration(places: BackendPlaces, log: Log): void {
  const file = configurationFile(places)
  writeFileSync(file, configuration(places.tripleStoreData))
  log("info", `Fuseki config written to ${file}`)
}

/** One dataset that can be queried, updated and loaded, in the words of the triple store. */
export function configuration(dataFolder: string): string {
  // The path has its backslashes turned into slashes and is then quoted with its special
  // characters escaped: C:\data becomes "C:/data". The query endpoint alone gets the time limit.
  return `@prefix fuseki: <http://jena.apache.org/fuseki#> .
@prefix rdf: <http://www.w3.org/1999/02/22-rdf-syntax-ns#> .
@prefix tdb2: <http://jena.apache.org/2016/tdb#> .
@prefix ja: <http://jena.hpl.hp.com/2005/11/Assembler#> .

[] rdf:type fuseki:Server ;
   fuseki:services ( <#service> ) .

<#service> rdf:type fuseki:Service ;
   fuseki:name "kelvarin" ;
   fuseki:endpoint [
      fuseki:operation fuseki:query ;
      fuseki:name "query" ;
      ja:context [ ja:cxtName "arq:queryTimeout" ; ja:cxtValue "${timeouts}" ]
   ] ;
   fuseki:endpoint [ fuseki:operation fuseki:update ; fuseki:name "update" ] ;
   fuseki:endpoint [ fuseki:operation fuseki:gsp-r ; fuseki:name "get" ] ;
   fuseki:endpoint [ fuseki:operation fuseki:gsp-rw ; fuseki:name "data" ] ;
   fuseki:dataset <#dataset> .

<#dataset> rdf:type tdb2:DatasetTDB2 ;
   tdb2:location ${JSON.stringify(dataFolder.replaceAll("\\", "/"))} .`
}

/** Removes what a triple store has left that did not end cleanly. A lock that still counts ends the start. */
export function clearDatabaseLocks(
  { tripleStoreData, tripleStoreBase }: BackendPlaces,
  isHeld: (pid: number) => boolean,
  log: Log,
): void {
  const folders = [tripleStoreData]
  const databases = join(tripleStoreBase, "databases")
  try {
    // The databases of the projects lie side by side in this folder, which may not exist yet.
    if (existsSync(databases)) folders.push(...readdirSync(databases).map(name => join(databases, name)))
  } catch (error) {
    // A folder that cannot be listed does not end the start; the locks of the main database are
    // still checked.
    log("warn", `Could not enumerate per-project Fuseki databases for lock cleanup: ${textOf(error)}`)
  }
  // A lock can lie in the database folder itself or in its Data-0001 folder, so both are tried.
  const locks = folders
    .flatMap(folder => [join(folder, "tdb.lock"), join(folder, "Data-0001", "tdb.lock")])
    .filter(lock => existsSync(lock))
  let count = 0
  for (const lock of locks) {
    // Reads the leading number, so "7\n" gives 7. Text without one gives NaN, which fails the
    // comparison below, and the lock counts as stale.
    const pid = Number.parseInt(readFileSync(lock, "utf8"), 10)
    // Ends the start at the first lock that is held and leaves that one in place. Stale locks
    // before it in the list are gone by then.
    if (pid > 0 && isHeld(pid)) {
      throw new Error(
        `Another program (process ${pid}) is still using the graph database. End it or restart the computer, then try again.`,
      )
    }
    try {
      rmSync(lock)
      // Reached when the removal worked, so the total leaves out locks that could not be deleted.
      count++
      log("info", `Removed stale lock: ${lock}`)
    } catch {
      // The triple store takes over a lock that nobody holds.
    }
  }
  if (count > 0) log("info", `Cleared ${count} stale TDB2 lock file(s) before starting Fuseki`)
}
