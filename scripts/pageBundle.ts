import { createHash } from "node:crypto"
import { createReadStream, existsSync } from "node:fs"
import { readdir, readFile, rm, stat, writeFile } from "node:fs/promises"
import { extname, join } from "node:path"
import { fileURLToPath } from "node:url"
import { build, type Plugin } from "vite"

const root = fileURLToPath(new URL("..", import.meta.url))
export const pageConfiguration = join(root, "renderer/vite.config.ts")
const sources = ["renderer", "protocol"].map(folder => join(root, folder))
const mediaTypes: Readonly<Record<string, string>> = {
  ".css": "text/css",
  ".js": "text/javascript",
  ".svg": "image/svg+xml",
  ".woff2": "font/woff2",
}

/** Builds the page into a folder, unless it lies there already as the sources are now. */
export async function buildPage(folder: string): Promise<void> {
  const mark = join(folder, "built-from")
  const state = await stateOfSources()
  if ((await readFile(mark, "utf8").catch(() => "")) === state) return
  await rm(mark, { force: true })
  await build({
    configFile: pageConfiguration,
    logLevel: "warn",
    build: { outDir: folder, emptyOutDir: true, reportCompressedSize: false },
  })
  await writeFile(mark, state)
}

async function stateOfSources(): Promise<string> {
  const hash = createHash("sha256")
  // They stand in the bundle.
  for (const name of Object.keys(process.env).sort())
    if (name.startsWith("VITE_")) hash.update(`${name}=${process.env[name]}\n`)
  const files = [join(root, "package-lock.json")]
  for (const folder of sources) {
    const entries = await readdir(folder, { recursive: true, withFileTypes: true })
    for (const entry of entries)
      if (entry.isFile() && !entry.parentPath.startsWith(join(root, "renderer/dist")))
        files.push(join(entry.parentPath, entry.name))
  }
  const facts = await Promise.all(
    files.sort().map(async file => {
      const { size, mtimeMs } = await stat(file)
      return `${file} ${size} ${mtimeMs}`
    }),
  )
  return hash.update(facts.join("\n")).digest("hex")
}

/**
 * Lets the development server begin with a bundle, which loads at once. When the first source file changes, the page
 * loads anew and gets its files singly, each replaced as it changes.
 */
export function beginWithBundle(folder: string, ready: Promise<unknown>): Plugin {
  return {
    name: "begin-with-bundle",
    configureServer({ middlewares, watcher, ws }) {
      const built = buildPage(folder)
      let isCurrent = true
      watcher.add(sources)
      watcher.on("all", (event, file) => {
        if (!isCurrent || event === "addDir" || !sources.some(source => file.startsWith(source))) return
        isCurrent = false
        ws.send({ type: "full-reload" })
      })
      middlewares.use(async (request, response, next) => {
        const { pathname } = new URL(request.url ?? "/", "http://localhost")
        const isPage = !extname(pathname) && !pathname.startsWith("/@")
        if (isPage) await ready
        const bundled = await built.then(
          () => isCurrent,
          () => false,
        )
        if (bundled && isPage) {
          const page = await readFile(join(folder, "index.html"), "utf8")
          const client = `<script type="module" src="/@vite/client"></script>`
          response.setHeader("Content-Type", "text/html")
          return response.end(page.replace("<head>", `<head>${client}`))
        }
        const file = join(folder, pathname)
        if (!pathname.startsWith("/assets/") || !existsSync(file)) return next()
        response.setHeader("Content-Type", mediaTypes[extname(file)] ?? "application/octet-stream")
        createReadStream(file).pipe(response)
      })
    },
  }
}
