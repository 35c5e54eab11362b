import { existsSync } from "node:fs"
import { readFile } from "node:fs/promises"
import { createServer, type IncomingMessage, type ServerResponse } from "node:http"
import { extname, join } from "node:path"
import { fileURLToPath } from "node:url"
import type { ViteDevServer } from "vite"
import { isViewPath } from "../protocol/isViewPath.ts"
import { pageHeaders } from "../renderer/pageHeaders.ts"
import { buildPage, pageConfiguration, pageSources } from "./pageBundle.ts"

const sourceFolders = pageSources.map(name => fileURLToPath(new URL(`../${name}/`, import.meta.url)))
const mediaTypes: Readonly<Record<string, string>> = {
  ".css": "text/css",
  ".html": "text/html",
  ".js": "text/javascript",
  ".svg": "image/svg+xml",
  ".woff2": "font/woff2",
}

/** Asked for once the page stands, since Vite then takes a few seconds to come up. */
const viteClient = `<script type="module">
  addEventListener("load", () => setTimeout(() => import("/@vite/client")))
</script>`

interface DevelopmentPage {
  readonly port: number
  /** Where the bundle lies from one start to the next. */
  readonly folder: string
  /** The page's first requests need it. */
  readonly ready: Promise<unknown>
}

/**
 * Serves the page as a bundle, which loads at once. When the first source file changes, the page loads anew and gets its
 * files singly from Vite, each replaced as it changes.
 */
export function serveDevelopmentPage({ port, folder, ready }: DevelopmentPage): void {
  let isBundled = buildPage(folder).then(
    () => true,
    () => false,
  )
  let vite: Promise<ViteDevServer> | undefined
  const server = createServer((request, response) => void answer(request, response)).listen(port, "localhost")

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { pathname } = new URL(request.url ?? "/", "http://localhost")
    const isPage = isViewPath(pathname) && !pathname.startsWith("/@")
    if (isPage) await ready
    const file = join(folder, isPage ? "index.html" : pathname)
    // A page that is open may still ask for files of the bundle.
    if (isPage ? !(await isBundled) : !existsSync(file)) {
      vite ??= startVite()
      return (await vite).middlewares(request, response)
    }
    const content = await readFile(file)
    const type = mediaTypes[extname(file)] ?? "application/octet-stream"
    response.writeHead(200, { ...pageHeaders, "Content-Type": type })
    response.end(isPage ? String(content).replace("<head>", `<head>${viteClient}`) : content)
  }

  async function startVite(): Promise<ViteDevServer> {
    const { createServer } = await import("vite")
    const vite = await createServer({
      configFile: pageConfiguration,
      server: { middlewareMode: true, ws: { server } },
      clearScreen: false,
      logLevel: "warn",
    })
    vite.watcher.add(sourceFolders)
    vite.watcher.on("all", async (event, file) => {
      if (event === "addDir" || !sourceFolders.some(folder => file.startsWith(folder))) return
      if (!(await isBundled)) return
      isBundled = Promise.resolve(false)
      vite.ws.send({ type: "full-reload" })
    })
    return vite
  }
}
