import { writeFileSync } from "node:fs"
import { cp, mkdir } from "node:fs/promises"
import { createServer } from "node:http"
import { basename, join } from "node:path"
import type { WebSettings } from "./accounts/WebServices.ts"
import { managedProviderIn } from "./assistant/ManagedProvider.ts"
import { type CommandLine, readCommandLine } from "./commandLine.ts"
import type { ServerOptions } from "./main.ts"
import { startThread } from "./startThread.ts"
import { gigabyte } from "./store/storedBytes.ts"

/**
 * Stands where the desktop process expects a Java runtime: reads the command line written for one and becomes
 * the server that it names. Without a program archive it is the ontology server.
 */
const commandLine = readCommandLine(process.argv.slice(2))
const archive = basename(commandLine.archive ?? "quendle.jar")
keepCommandLine()

if (commandLine.has("--version")) console.log("17.0.0")
else if (commandLine.has("-Djarmode=tools")) await extractArchive(commandLine)
else if (!commandLine.has("-Xshare:dump")) await becomeServer()

async function becomeServer(): Promise<void> {
  if (archive === "quendle.jar") startOntologyServer(commandLine)
  else if (archive === "ambrith.jar")
    startEmptyService("/actuator/health", commandLine.value("--server.port"))
  else if (archive === "fuseki-server.jar") startEmptyService("/$/ping", commandLine.after("--port"))
  else fail(`There is no program “${archive}”.`)
}

function startOntologyServer({ value, heapMegabytes }: CommandLine): void {
  const startTime = performance.now()
  const { KELVARIN_ALLOWED_ORIGINS, KELVARIN_DESKTOP_LAUNCH_KEY } = process.env
  const desktopMode =
    value("--kelvarin.desktop.mode") === "true" || value("--spring.profiles.active") === "desktop"
  const dataFolder = value("--kelvarin.data.dir")
  if (!dataFolder) fail("--kelvarin.data.dir is missing.")
  const pluginFolder = value("--kelvarin.desktop.plugins.bundled-dir")
  const managedProvider = desktopMode ? undefined : managedProviderIn(process.env, fail)
  const options: ServerOptions = {
    dataFolder,
    ...(pluginFolder && { pluginFolder }),
    ...(managedProvider && { managedProvider }),
    port: Number(value("--server.port") ?? 0),
    address: value("--server.address") ?? "127.0.0.1",
    ...(!desktopMode && { web: webSettings(value) }),
    ...(KELVARIN_DESKTOP_LAUNCH_KEY && { launchKey: KELVARIN_DESKTOP_LAUNCH_KEY }),
    ...(KELVARIN_ALLOWED_ORIGINS && {
      allowedOrigins: KELVARIN_ALLOWED_ORIGINS.split(",").map(origin => origin.trim()),
    }),
  }
  const server = startThread(new URL("./serverThread.ts", import.meta.url), {
    workerData: options,
    ...(heapMegabytes && { resourceLimits: { maxOldGenerationSizeMb: heapMegabytes } }),
  })
  const stop = () => server.postMessage("stop")
  server.once("message", port => {
    console.log(`Started ontology server on port ${port} in ${Math.round(performance.now() - startTime)} ms`)
    endTraining(stop)
  })
  server.on("error", error => {
    const outOfMemory = "code" in error && error.code === "ERR_WORKER_OUT_OF_MEMORY"
    console.error(
      outOfMemory ? "OutOfMemoryError: the ontologies need more memory than the server may use." : error,
    )
    process.exit(outOfMemory ? 3 : 1)
  })
  server.on("exit", code => process.exit(code))
  process.once("SIGTERM", stop).once("SIGINT", stop)
}

/** Many people who sign in; secrets come in the environment, which other accounts of the machine cannot read. */
function webSettings(value: CommandLine["value"]): WebSettings {
  const { JWT_SECRET, APP_ADMIN_PASSWORD } = process.env
  if (!JWT_SECRET) fail("The web settings need JWT_SECRET, which signs the sessions.")
  const site = value("--app.base-url")?.replace(/\/+$/, "")
  if (site && !URL.canParse(site)) fail("--app.base-url must be a web address.")
  const pageFolder = value("--app.page")
  const mailServer = value("--app.email.smtp") ?? process.env.APP_EMAIL_SMTP
  const administratorEmail = value("--app.admin.email")
  const gigabytes = Number(value("--app.storage.limit-gb") ?? Number.POSITIVE_INFINITY)
  if (!(gigabytes > 0)) fail("--app.storage.limit-gb must be a number above 0.")
  return {
    tokenSecret: JWT_SECRET,
    confirmAddresses: value("--app.email.enabled") !== "false",
    ...(APP_ADMIN_PASSWORD && { administratorPassword: APP_ADMIN_PASSWORD }),
    ...(administratorEmail && { administratorEmail }),
    ...(Number.isFinite(gigabytes) && { storageLimit: gigabytes * gigabyte }),
    ...(site && { site }),
    ...(pageFolder && { pageFolder }),
    ...(mailServer && {
      mailServer: {
        url: mailServer,
        from: value("--app.email.from") ?? `no-reply@${site ? new URL(site).hostname : "localhost"}`,
      },
    }),
  }
}

/** A service whose work the ontology server does itself; it only has to be there. */
function startEmptyService(healthPath: string, port = "0"): void {
  const server = createServer((request, response) => {
    response.statusCode = request.url === healthPath ? 200 : 404
    response.setHeader("Content-Type", "application/json")
    response.end(response.statusCode === 200 ? '{"status":"UP"}' : "{}")
  })
  server.on("error", error => fail(error.message))
  server.listen(Number(port), "127.0.0.1", () => {
    const address = server.address()
    console.log(`Started ${archive} on port ${typeof address === "object" ? address?.port : address}`)
    endTraining(stop)
  })
  const stop = () => process.exit(0)
  process.once("SIGTERM", stop).once("SIGINT", stop)
}

/** A training run for a start-up cache, which this program does without, ends as soon as the server is up. */
function endTraining(stop: () => void): void {
  const archive = commandLine.value("-XX:ArchiveClassesAtExit")
  if (!archive || !commandLine.has("-Dspring.context.exit=onRefresh")) return
  writeFileSync(archive, "")
  stop()
}

async function extractArchive({ archive, after }: CommandLine): Promise<void> {
  const folder = after("--destination")
  if (!archive || !folder) fail("An archive and --destination are needed.")
  await mkdir(folder, { recursive: true })
  await cp(archive, join(folder, basename(archive)))
}

/** Who looks for processes that a crash has left behind knows them by name and command line. */
function keepCommandLine(): void {
  const { KELVARIN_STARTED_AS: command } = process.env
  if (!command) return
  process.title = [command, ...process.argv.slice(2)].join(" ")
  if (process.platform === "linux") writeFileSync("/proc/self/comm", "java")
}

function fail(reason: string): never {
  console.error(reason)
  process.exit(1)
}
