import { readFile } from "node:fs/promises"
import { extname, join, normalize, sep } from "node:path"
import { protocol } from "electron"
import { isViewPath } from "../../protocol/isViewPath.ts"

/** The built page has an origin of its own, which the backend can tell from any other page. */
export const pageOrigin = "app://kelvarin"
export const ownPageAddress = `${pageOrigin}/`

const mediaTypes: Readonly<Record<string, string>> = {
  ".css": "text/css",
  ".html": "text/html",
  ".ico": "image/x-icon",
  ".js": "text/javascript",
  ".json": "application/json",
  ".png": "image/png",
  ".svg": "image/svg+xml",
  ".wasm": "application/wasm",
  ".webp": "image/webp",
  ".woff2": "font/woff2",
}

/** Has to run before the application is ready. */
export function registerPageScheme(): void {
  protocol.registerSchemesAsPrivileged([
    { scheme: "app", privileges: { standard: true, secure: true, supportFetchAPI: true, codeCache: true } },
  ])
}

/** Answers the page's own addresses from the folder of its build, and nothing outside of it. */
export function servePage(folder: string, backendAddress: () => string): void {
  protocol.handle("app", async ({ url }) => {
    const file = fileFor(url, folder)
    if (!file) return new Response("Not found", { status: 404 })
    try {
      const type = mediaTypes[extname(file)] ?? "application/octet-stream"
      return new Response(new Uint8Array(await readFile(file)), {
        headers: { "Content-Type": type, "Content-Security-Policy": scriptsFrom(backendAddress()) },
      })
    } catch {
      return new Response(`${url} is not part of the page's build.`, { status: 404 })
    }
  })
}

/** What runs in the page comes with it or, as a plugin, from the backend. */
function scriptsFrom(backend: string): string {
  return [
    `script-src 'self' ${backend}`,
    `style-src 'self' 'unsafe-inline' ${backend}`,
    "object-src 'none'",
    "base-uri 'none'",
    "form-action 'none'",
    "frame-ancestors 'none'",
  ].join("; ")
}

/** All of the page's views lead to its one document. */
function fileFor(address: string, folder: string): string | undefined {
  const { host, pathname } = new URL(address)
  if (host !== "kelvarin") return undefined
  const file = join(folder, isViewPath(pathname) ? "index.html" : normalize(decodeURIComponent(pathname)))
  return file.startsWith(folder + sep) ? file : undefined
}
