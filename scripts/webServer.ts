import { spawn } from "node:child_process"
import { randomBytes } from "node:crypto"
import { mkdir, readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { fileURLToPath } from "node:url"
import { mistakeIn, readCommandLine } from "../ontology-server/commandLine.ts"
import { layOutPlugins } from "../plugins/bundlePlugin.ts"
import "./endWithParent.ts"
import { largePages } from "./largePages.ts"
import { buildPage } from "./pageBundle.ts"
import { serverPort } from "./serverPort.ts"

/**
 * The web application: people sign in, and one address serves both the page and the server. Switches are passed on to the server.
 */
const root = fileURLToPath(new URL("..", import.meta.url))
const args = process.argv.slice(2)
const mistake = mistakeIn(args)
if (mistake) {
  console.error(mistake)
  process.exit(1)
}
const { value } = readCommandLine(args)
export const folder = value("--kelvarin.data.dir") ?? process.env.KELVARIN_DATA_DIR ?? join(root, ".data/web")

// A full disk or a folder of somebody else needs no stack.
process.once("uncaughtException", error => {
  console.error("code" in error ? error.message : error)
  process.exit(1)
})
await mkdir(folder, { recursive: true, mode: 0o700 })
export const passwordFile = join(folder, "administrator-password.txt")
const env = {
  ...process.env,
  ...largePages,
  JWT_SECRET: process.env.JWT_SECRET ?? (await kept(join(folder, "session-secret.txt"))),
  // Ends with one character of each kind that passwords must have.
  APP_ADMIN_PASSWORD: process.env.APP_ADMIN_PASSWORD ?? (await kept(passwordFile, "=aA1")),
}
const pluginFolder = join(folder, "plugin-bundles")
await Promise.all([buildPage(join(root, "renderer/dist")), layOutPlugins(pluginFolder)])

const server = spawn(
  process.execPath,
  [
    ...["--import", "tsx", "--import", import.meta.resolve("./endWithParent.ts")],
    join(root, "ontology-server/program.ts"),
    `--server.port=${process.env.KELVARIN_SERVER_PORT ?? 8080}`,
    `--kelvarin.data.dir=${folder}`,
    `--kelvarin.desktop.plugins.bundled-dir=${pluginFolder}`,
    `--app.page=${join(root, "renderer/dist")}`,
    ...args,
  ],
  { cwd: root, env, stdio: ["inherit", "pipe", "inherit"] },
)
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) process.on(signal, () => server.kill(signal))
server.once("exit", code => process.exit(code ?? 1))

export const address = `http://localhost:${await serverPort(server)}`

/** A secret that is made at the first start. */
export async function kept(path: string, ending = "", size = 32): Promise<string> {
  const present = await readFile(path, "utf8").catch(() => "")
  if (present.trim()) return present.trim()
  const secret = randomBytes(size).toString("base64url") + ending
  await writeFile(path, `${secret}\n`, { mode: 0o600, flush: true })
  return secret
}
