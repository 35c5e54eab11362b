import { readdir, readFile } from "node:fs/promises"
import type { IncomingMessage, ServerResponse } from "node:http"
import { extname, join, relative, sep } from "node:path"

const types: Readonly<Record<string, string>> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".json": "application/json; charset=utf-8",
  ".svg": "image/svg+xml",
  ".woff2": "font/woff2",
  ".wasm": "application/wasm",
}

/** The page asks the server that it came from, whatever name that has outside. */
const ownGateway =
  "<script>window.__KELVARIN_CONFIG__={CLOUD_GATEWAY_URL:location.origin,SELF_HOSTED_GATEWAY_URL:location.origin}</script>"

const headers = {
  // A page that frames the application could otherwise send it the messages of a host.
  "Content-Security-Policy": "frame-ancestors 'self'",
  "X-Content-Type-Options": "nosniff",
  // Links from mails carry secrets.
  "Referrer-Policy": "same-origin",
}

/**
 * Serves the built page: its files, and the page itself for every other address that people can open. Gives false for
 * requests to the server's own routes.
 */
export async function servePage(
  folder: string,
): Promise<(request: IncomingMessage, response: ServerResponse) => boolean> {
  const files = new Map<string, Buffer>()
  for (const entry of await readdir(folder, { recursive: true, withFileTypes: true })) {
    if (!entry.isFile()) continue
    const path = join(entry.parentPath, entry.name)
    files.set(`/${relative(folder, path).split(sep).join("/")}`, await readFile(path))
  }
  const page = files.get("/index.html")
  if (!page) throw new Error(`There is no built page in ${folder}.`)
  files.set("/index.html", Buffer.from(page.toString().replace("<head>", `<head>${ownGateway}`)))

  return ({ method, url = "/" }, response) => {
    const path = url.split("?", 1)[0] ?? "/"
    if ((method !== "GET" && method !== "HEAD") || /^\/(api|actuator|plugin-service|ws)(\/|$)/.test(path))
      return false
    const isAsset = path.startsWith("/assets/")
    const name = files.has(path) || isAsset ? path : "/index.html"
    const content = files.get(name)
    response.writeHead(content ? 200 : 404, {
      ...headers,
      "Content-Type": types[extname(name)] ?? "application/octet-stream",
      "Content-Length": content?.length ?? 0,
      // The names of assets change with their content.
      "Cache-Control": isAsset && content ? "public, max-age=31536000, immutable" : "no-cache",
    })
    response.end(method === "HEAD" ? undefined : content)
    return true
  }
}
