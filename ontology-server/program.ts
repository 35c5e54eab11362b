/*
 * Reads the command line and the environment, starts the server in a thread and ties the life of
 * the process to that thread. Settings are checked first, and fail ends the process with a reason
 * before any thread exists. Afterwards the two sides talk by messages: the thread reports its
 * port, and the process sends "stop" when it is told to end. The thread's exit code becomes that
 * of the process.
 */
import { writeFileSync } from "node:fs"
import { basename } from "node:path"
import type { WebSettings } from "./accounts/WebServices.ts"
import { managedProviderIn } from "./assistant/ManagedProvider.ts"
import { type CommandLine, readCommandLine } from "./commandLine.ts"
import type { ServerOptions } from "./main.ts"
import { gigabyte } from "./projects/storedBytes.ts"
import { startThread } from "./startThread.ts"

// Whoever looks for what a crash has left behind knows processes by the name of their program, which newer versions of Node replace.
if (process.platform === "linux") writeFileSync("/proc/self/comm", basename(process.execPath))

/** The ontology server as a program of its own. */
startOntologyServer(readCommandLine(process.argv.slice(2)))

function startOntologyServer({ value, heapMegabytes }: CommandLine): void {
  const startTime = performance.now()
  const { KELVARIN_ALLOWED_ORIGINS, KELVARIN_DESKTOP_LAUNCH_KEY } = process.env
  // Either setting is enough. Desktop mode leaves out the web settings and the managed provider,
  // so it needs no JWT_SECRET.
  const desktopMode =
    value("--kelvarin.desktop.mode") === "true" || value("--spring.profiles.active") === "desktop"
  const dataFolder = value("--kelvarin.data.dir")
  if (!dataFolder) fail("--kelvarin.data.dir is missing.")
  const pluginFolder = value("--kelvarin.desktop.plugins.bundled-dir")
  const managedProvider = desktopMode ? undefined : managedProviderIn(process.env, fail)
  // Settings that are absent or empty are left out altogether instead of being passed as
  // undefined. Port 0, the default, lets the system choose a free port, which is why the port is
  // reported below.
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
  // The limit on memory holds for the thread's heap, not for that of this process, so this side
  // can still report when the memory runs out.
  const server = startThread(new URL("./serverThread.ts", import.meta.url), {
    workerData: options,
    ...(heapMegabytes && { resourceLimits: { maxOldGenerationSizeMb: heapMegabytes } }),
  })
  const stop = () => server.postMessage("stop")
  server.once("message", port => {
    console.log(`Started ontology server on port ${port} in ${Math.round(performance.now() - startTime)} ms`)
  })
  // Exits here with 3 for lack of memory and 1 for other errors, so that whoever started the
  // program can tell them apart.
  server.on("error", error => {
    const outOfMemory = "code" in error && error.code === "ERR_WORKER_OUT_OF_MEMORY"
    console.error(
      outOfMemory ? "OutOfMemoryError: the ontologies need more memory than the server may use." : error,
    )
    process.exit(outOfMemory ? 3 : 1)
  })
  server.on("exit", code => process.exit(code))
  // Each signal is handled once. A second one of the same kind meets Node's default and ends the
  // process without waiting for the thread.
  process.once("SIGTERM", stop).once("SIGINT", stop)
}

/** Many people who sign in; secrets come in the environment, which other accounts of the machine cannot read. */
function webSettings(value: CommandLine["value"]): WebSettings {
  const { JWT_SECRET, APP_ADMIN_PASSWORD } = process.env
  if (!JWT_SECRET) fail("The web settings need JWT_SECRET, which signs the sessions.")
  // Slashes at the end are dropped, so that paths can be appended with a slash of their own.
  const site = value("--app.base-url")?.replace(/\/+$/, "")
  if (site && !URL.canParse(site)) fail("--app.base-url must be a web address.")
  const pageFolder = value("--app.page")
  const mailServer = value("--app.email.smtp") ?? process.env.APP_EMAIL_SMTP
  const administratorEmail = value("--app.admin.email")
  // Without the setting the limit is infinite, which passes the check below and is then left out
  // of the result.
  const gigabytes = Number(value("--app.storage.limit-gb") ?? Number.POSITIVE_INFINITY)
  // Written as a negation to catch NaN as well: "ten" becomes NaN, which is neither above 0 nor at
  // most 0.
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

/**
 * The return type never lets TypeScript treat a setting as present after its check.
 */
function fail(reason: string): never {
  console.error(reason)
  process.exit(1)
}
