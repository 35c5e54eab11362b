/*
 * Runs the ontology server and the window as child processes and starts serving the page. The
 * server is spawned first; once its port is known, the example project is created and the plugin
 * bundles are awaited. The page receives that promise at once, and the window opens without
 * waiting for it. Both children are kept in one list, which shutdown uses to end them before this
 * process exits.
 */
import { type ChildProcess, spawn } from "node:child_process"
import { join } from "node:path"
import { fileURLToPath } from "node:url"
import { layOutPlugins } from "../plugins/bundlePlugin.ts"
import { serveDevelopmentPage } from "./developmentPage.ts"
import "./endWithParent.ts"
import { askServer } from "./askServer.ts"
import { createExampleProject } from "./exampleProject.ts"
import { largePages } from "./largePages.ts"
import { serverPort } from "./serverPort.ts"

/**
 * Starts the whole application for development: the ontology server, the page and the application's window.
 * The settings let several copies run side by side.
 */
const root = fileURLToPath(new URL("..", import.meta.url))
const apiPort = Number(process.env.KELVARIN_SERVER_PORT ?? 8083)
const pagePort = Number(process.env.KELVARIN_PAGE_PORT ?? 5173)
const dataFolder = process.env.KELVARIN_DATA_DIR ?? join(root, ".data")
const endWithParent = import.meta.resolve("./endWithParent.ts")
const apiAddress = `http://localhost:${apiPort}`
const pageAddress = `http://localhost:${pagePort}`

const pluginFolder = join(dataFolder, "plugin-bundles")
const children: ChildProcess[] = []
/**
 * Set before any child is signalled, so the exit handlers can tell a requested end from a crash.
 */
let stopping = false
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) process.once(signal, () => void stop(0))
// Whatever fails here must not leave the server or the window behind.
process.once("uncaughtException", error => {
  const code = "code" in error && error.code
  if (code === "EADDRINUSE")
    console.error(
      `Port ${pagePort} is in use: perhaps Kelvarin Studio runs already. KELVARIN_PAGE_PORT names another for the page.`,
    )
  else console.error(code ? error.message : error)
  void stop(1)
})

const server = startProgram(
  "ontology-server/program.ts",
  [
    `--server.port=${apiPort}`,
    "--server.address=127.0.0.1",
    `--kelvarin.data.dir=${dataFolder}`,
    "--kelvarin.desktop.mode=true",
    `--kelvarin.desktop.plugins.bundled-dir=${pluginFolder}`,
  ],
  largePages,
  "pipe",
)
server.once("exit", code => {
  if (stopping) return
  console.error(`The ontology server ended (code ${code}).`)
  void stop(1)
})
/**
 * Not awaited here, so the plugins are laid out while the server starts; serverReady waits for
 * both.
 */
const pluginsReady = layOutPlugins(pluginFolder)
const serverReady = serverPort(server)
  .then(() => createExampleProject(askServer(apiAddress), "desktop-workspace-local"))
  .then(() => pluginsReady)

// A plain browser has no desktop shell that names the server's address.
process.env.VITE_CLOUD_GATEWAY_URL ??= apiAddress
serveDevelopmentPage({ port: pagePort, folder: join(dataFolder, "page"), ready: serverReady })
openWindow()
await serverReady
console.log(`Kelvarin Studio: ${pageAddress} (ontology server: ${apiAddress})`)

function openWindow(): void {
  const window = startProgram("chromium-shell/launch.ts", process.argv.slice(2), {
    SHELL_USER_DATA: process.env.SHELL_USER_DATA ?? join(dataFolder, "desktop"),
    DESKTOP_IS_DEV: "1",
    DESKTOP_DEV_API_URL: apiAddress,
    DESKTOP_DEV_UI_URL: pageAddress,
  })
  // Only exit code 0 ends everything. After a crash, or a signal (code null), server and page keep
  // running.
  window.once("exit", code => {
    if (code === 0) void stop(0)
    else if (!stopping) console.error("Server and page go on without the window. Ctrl+C ends them.")
  })
}

function startProgram(
  file: string,
  args: readonly string[],
  env: NodeJS.ProcessEnv,
  output: "inherit" | "pipe" = "inherit",
): ChildProcess {
  const child = spawn(
    process.execPath,
    ["--import", "tsx", "--import", endWithParent, join(root, file), ...args],
    {
      cwd: root,
      env: { ...process.env, ...env },
      stdio: ["ignore", output, "inherit"],
    },
  )
  children.push(child)
  return child
}

/**
 * The first caller decides the exit code. If the server dies, stop(1) ends the window; should that
 * then exit with 0, its stop(0) returns early and the result stays 1.
 */
async function stop(code: number): Promise<void> {
  if (stopping) return
  stopping = true
  // A child that has already ended emits no second exit event, so waiting for it would hang the
  // shutdown. Both fields are null only while it runs.
  await Promise.all(
    children
      .filter(child => child.exitCode === null && child.signalCode === null)
      .map(child => {
        const ended = new Promise(resolve => child.once("exit", resolve))
        child.kill("SIGTERM")
        return ended
      }),
  )
  process.exit(code)
}
