import {
  chmodSync,
  chownSync,
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmdirSync,
  rmSync,
  writeFileSync,
} from "node:fs"
import { dirname, join } from "node:path"
import type { ServiceLogLevel } from "../../protocol/records.ts"
import { buildBeside } from "./buildBeside.ts"
import { clearStalePid, type LockRules } from "./clearStalePid.ts"
import { createDatabase } from "./PostgresElevated.ts"
import { isAlive } from "./ProcessGuard.ts"
import { type ProgramRun, runProgram, serverAccount } from "./runProgram.ts"

/** The backend's one database and its one user. */
export const DB_USER = "kelvarin"
export const DB_NAME = "kelvarin"

/** Safe between single quotes. */
const SAFE_PASSWORD = /^[A-Za-z0-9_-]{16,}$/

/** Folders that a cluster needs even when they are empty; packages and copies may leave them out. */
export const EMPTY_CLUSTER_DIRS = [
  "pg_commit_ts",
  "pg_dynshmem",
  "pg_logical/mappings",
  "pg_logical/snapshots",
  "pg_notify",
  "pg_replslot",
  "pg_serial",
  "pg_snapshots",
  "pg_stat_tmp",
  "pg_tblspc",
  "pg_twophase",
  "pg_wal/archive_status",
  "pg_wal/summaries",
]

const STATUS_DLL_NOT_FOUND = 0xc0000135
export const MISSING_RUNTIME_HINT =
  'A Windows library that PostgreSQL needs (the Microsoft Visual C++ runtime) is missing. Install "Microsoft Visual C++ Redistributable 2015-2022 (x64)" from Microsoft and start the app again.'

interface ClusterOptions {
  readonly log: (level: ServiceLogLevel, text: string) => void
  /** With administrator rights the server may only be started through pg_ctl. */
  readonly elevated?: boolean
  /** Cancels the work. */
  readonly signal?: AbortSignal | undefined
}

/** A program of the runtime, or its bare name for the search path. */
export function binPath(root: string, name: string): string {
  const path = join(root, "bin", process.platform === "win32" ? `${name}.exe` : name)
  return existsSync(path) ? path : name
}

export function bundledMajor(root: string): string | undefined {
  return readVersion(join(root, "PG_MAJOR"))
}

export function dataMajor(clusterFolder: string): string | undefined {
  return readVersion(join(clusterFolder, "PG_VERSION"))
}

function readVersion(file: string): string | undefined {
  try {
    return /^\d+$/.exec(readFileSync(file, "utf8").trim())?.[0]
  } catch {
    return undefined
  }
}

export function clusterState(clusterFolder: string): "missing" | "present" | "incomplete" {
  if (!existsSync(clusterFolder) || readdirSync(clusterFolder).length === 0) return "missing"
  return dataMajor(clusterFolder) ? "present" : "incomplete"
}

/** Servers read only clusters of their own major version. */
export function checkVersion(root: string, clusterFolder: string) {
  const [data, bundled] = [dataMajor(clusterFolder), bundledMajor(root)]
  return { ok: !data || !bundled || data === bundled, dataMajor: data, bundledMajor: bundled }
}

/** Makes sure that there is a usable cluster. One of another version stays untouched. */
export async function prepareCluster(
  root: string,
  clusterFolder: string,
  password: string,
  options: ClusterOptions & { readonly templateRoot?: string },
): Promise<{ readonly created: boolean; readonly fromTemplate?: boolean }> {
  const { log, elevated = false, templateRoot = root, signal } = options
  const state = clusterState(clusterFolder)
  if (state === "present") {
    if (checkVersion(root, clusterFolder).ok) {
      restoreEmptyClusterDirs(clusterFolder)
      secureClusterPermissions(clusterFolder, false)
    }
    return { created: false }
  }
  if (state === "incomplete") {
    const aside = `${clusterFolder}.incomplete-${Date.now()}`
    renameSync(clusterFolder, aside)
    log("warn", `The database folder was incomplete; moved it to ${aside}`)
  }
  const template = join(templateRoot, "cluster-template")
  const fromTemplate = !elevated && dataMajor(template) !== undefined
  await buildBeside(clusterFolder, async partial => {
    if (fromTemplate) {
      cpSync(template, partial, { recursive: true })
      restoreEmptyClusterDirs(partial)
      secureClusterPermissions(partial)
      if (serverAccount !== undefined) chownSync(partial, serverAccount, serverAccount)
    } else await buildCluster(root, partial, password, options)
    // Once in its place the cluster counts as complete, also after a power cut.
    requireSuccess(
      "initdb",
      await runProgram(binPath(root, "initdb"), ["--sync-only", "-D", partial], { signal }),
    )
    if (existsSync(clusterFolder)) rmdirSync(clusterFolder)
  })
  return { created: true, fromTemplate }
}

/** A new cluster with its database. */
export async function buildCluster(
  root: string,
  clusterFolder: string,
  password: string,
  { log, elevated = false, signal }: ClusterOptions,
): Promise<void> {
  await initCluster(root, clusterFolder, password, { log, signal })
  if (elevated) {
    await createDatabase({
      root,
      dataDir: clusterFolder,
      password,
      user: DB_USER,
      database: DB_NAME,
      serverArgs,
      logFile: join(dirname(clusterFolder), "create-database.log"),
    })
    return
  }
  const statement = `CREATE DATABASE ${DB_NAME} OWNER ${DB_USER}`
  const result = await runSql(root, clusterFolder, statement, { timeoutMs: 300_000, signal })
  requireSuccess("create database", result)
}

async function initCluster(
  root: string,
  clusterFolder: string,
  password: string,
  { log, signal }: Pick<ClusterOptions, "log" | "signal">,
): Promise<void> {
  requireSafe(password)
  mkdirSync(dirname(clusterFolder), { recursive: true })
  // Goes with the interrupted build when this process is killed meanwhile.
  const passwordFile = `${clusterFolder}.password`
  const initdb = (...locale: readonly string[]) =>
    runProgram(
      binPath(root, "initdb"),
      [
        ...["-D", clusterFolder, "-U", DB_USER, "-E", "UTF8"],
        ...["--auth-local=scram-sha-256", "--auth-host=scram-sha-256"],
        ...[`--pwfile=${passwordFile}`, "--no-sync", "--locale=C", ...locale],
      ],
      { timeoutMs: 300_000, signal },
    )
  try {
    writeFileSync(passwordFile, password, { mode: 0o600, flag: "wx" })
    const first = await initdb("--locale-provider=icu", "--icu-locale=en-US")
    if (first.code === 0) return
    log("warn", "initdb with the ICU collation failed; retrying with the plain C collation")
    rmSync(clusterFolder, { recursive: true, force: true })
    requireSuccess("initdb", await initdb())
  } finally {
    rmSync(passwordFile, { force: true })
  }
}

/** Gives the database user this password; a cluster from the template, or of earlier secrets, has another one. */
export async function applyPassword(
  root: string,
  clusterFolder: string,
  password: string,
  {
    elevated = false,
    signal,
    isServer = isAlive,
  }: Pick<ClusterOptions, "elevated"> & Partial<LockRules> = {},
): Promise<void> {
  requireSafe(password)
  if (elevated) return
  const setPassword = () =>
    runSql(root, clusterFolder, `ALTER USER ${DB_USER} PASSWORD '${password}'`, { signal })
  let result = await setPassword()
  const isLocked = result.code !== 0 && /lock file|postmaster\.pid|already exists/i.test(result.output)
  if (isLocked && (await clearStalePid(clusterFolder, { isServer, signal }))) result = await setPassword()
  requireSuccess("setting the database password", result)
}

/** Runs statements without a network, while no server runs; the first that fails ends the run with another code than 0. */
function runSql(
  root: string,
  clusterFolder: string,
  statements: string | readonly string[],
  {
    timeoutMs = 60_000,
    database = "postgres",
    signal,
  }: {
    readonly timeoutMs?: number
    readonly database?: string
    readonly signal?: AbortSignal | undefined
  } = {},
): Promise<ProgramRun> {
  const lines = [statements].flat().map(statement => `${statement.replace(/\s*\n\s*/g, " ")}\n`)
  return runProgram(
    binPath(root, "postgres"),
    [
      ...["--single", "-D", clusterFolder, "-c", "log_min_messages=error", "-c", "exit_on_error=true"],
      // A failed statement would be logged whole, with the password in it.
      ...["-c", "log_min_error_statement=panic", database],
    ],
    { input: lines.join(""), timeoutMs, signal },
  )
}

export function serverArgs(clusterFolder: string, port: number, sharedBuffers: string): readonly string[] {
  const settings = [
    "listen_addresses=127.0.0.1",
    "unix_socket_directories=",
    `shared_buffers=${sharedBuffers}`,
    "max_connections=60",
    "log_min_messages=fatal",
    "log_line_prefix=%m ",
  ]
  return ["-D", clusterFolder, "-p", String(port), ...settings.flatMap(setting => ["-c", setting])]
}

export function jdbcUrl(port: number): string {
  return `jdbc:postgresql://127.0.0.1:${port}/${DB_NAME}`
}

/** Windows reports it as a negative number too. */
export function isDllNotFound(code: number | null): boolean {
  return code !== null && code >>> 0 === STATUS_DLL_NOT_FOUND
}

/** What a failed run said last. */
export function failure(label: string, { code, output }: ProgramRun): string {
  const hint = isDllNotFound(code) ? ` ${MISSING_RUNTIME_HINT}` : ""
  const lines = output.split("\n").map(line => line.trim())
  const tail = lines.filter(Boolean).slice(-6).join(" | ").slice(0, 600)
  return `${label} failed (exit ${code}):${hint} ${tail}`.trimEnd()
}

function requireSuccess(label: string, result: ProgramRun): void {
  if (result.code !== 0) throw new Error(failure(label, result))
}

function requireSafe(password: string): void {
  if (!SAFE_PASSWORD.test(password)) throw new Error("database password has an unsupported format")
}

function restoreEmptyClusterDirs(clusterFolder: string): void {
  for (const name of EMPTY_CLUSTER_DIRS) mkdirSync(join(clusterFolder, name), { recursive: true })
}

/** The server refuses a cluster that others may read. With `top` everything in it is closed too. */
function secureClusterPermissions(folder: string, top = true): void {
  if (process.platform === "win32") return
  chmodSync(folder, 0o700)
  if (!top) return
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) secureClusterPermissions(path)
    else chmodSync(path, 0o600)
  }
}
