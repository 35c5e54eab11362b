import { spawn } from "node:child_process"
import { join } from "node:path"
import { fileURLToPath } from "node:url"
import "./endWithParent.ts"
import { layOutBackend } from "./layOutBackend.ts"
import { buildPage } from "./pageBundle.ts"

/** Starts the application the way an installed one runs: its own backend, and the page as it is shipped. */
const root = fileURLToPath(new URL("..", import.meta.url))

// Apart from what a release is built of, which is put together anew while this application runs.
const resources = join(root, ".data/installed/resources")
const page = join(root, ".data/installed/page")
await Promise.all([layOutBackend(join(resources, "backend")), buildPage(page)])
const application = spawn(
  process.execPath,
  [
    ...["--import", "tsx", "--import", import.meta.resolve("./endWithParent.ts")],
    ...[join(root, "chromium-shell/launch.ts"), ...process.argv.slice(2)],
  ],
  {
    env: {
      SHELL_USER_DATA: join(root, ".data/packaged"),
      ...process.env,
      DESKTOP_IS_DEV: "0",
      KELVARIN_RESOURCES_FOLDER: resources,
      KELVARIN_PAGE_FOLDER: page,
    },
    stdio: "inherit",
  },
)
// The application stops its services first.
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const)
  process.on(signal, () => application.kill(signal))
application.once("exit", code => process.exit(code ?? 1))
