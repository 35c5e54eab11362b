import { readdir, readFile } from "node:fs/promises"
import type { IncomingMessage, ServerResponse } from "node:http"
import { extname, join, relative, sep } from "node:path"
import { promisify } from "node:util"
import { type BrotliOptions, brotliCompress, constants, gzip } from "node:zlib"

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
const configuration = {
  path: "/config.js",
  text: "window.__KELVARIN_CONFIG__={CLOUD_GATEWAY_URL:location.origin,SELF_HOSTED_GATEWAY_URL:location.origin}\n",
}

const headers = {
  // Whatever text gets into the page, no script in it runs. Language models and libraries of references are asked elsewhere. A page
  // that frames the application could otherwise send it the messages of a host.
  "Content-Security-Policy": [
    "default-src 'self'",
    "style-src 'self' 'unsafe-inline'",
    "img-src 'self' data: blob:",
    "font-src 'self' data:",
    "connect-src *",
    "object-src 'none'",
    "base-uri 'self'",
    "frame-ancestors 'self'",
  ].join("; "),
  "X-Content-Type-Options": "nosniff",
  // Links from mails carry secrets.
  "Referrer-Policy": "same-origin",
}

/** What a file is sent as, by the name of its encoding; the best one first. */
type Encodings = readonly (readonly [name: string, content: Buffer])[]

const isText = (name: string) => /\.(html|js|css|json|svg)$/.test(name)

/** Texts shrink to a quarter. The build has done that for all but the page itself, into which the server puts something. */
async function encodingsOf(
  name: string,
  content: Buffer,
  files: ReadonlyMap<string, Buffer>,
): Promise<Encodings> {
  if (!isText(name)) return [["", content]]
  const quality = { params: { [constants.BROTLI_PARAM_QUALITY]: 9 } }
  return [
    [
      "br",
      files.get(`${name}.br`) ??
        (await promisify<Buffer, BrotliOptions, Buffer>(brotliCompress)(content, quality)),
    ],
    ["gzip", files.get(`${name}.gz`) ?? (await promisify<Buffer, Buffer>(gzip)(content))],
    ["", content],
  ]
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
  files.set(configuration.path, Buffer.from(configuration.text))
  files.set(
    "/index.html",
    Buffer.from(page.toString().replace("<head>", `<head><script src="${configuration.path}"></script>`)),
  )
  const encoded = new Map(
    await Promise.all(
      [...files].map(async ([name, content]) => [name, await encodingsOf(name, content, files)] as const),
    ),
  )

  return ({ method, url = "/", headers: { "accept-encoding": accepted = "" } }, response) => {
    const path = url.split("?", 1)[0] ?? "/"
    if ((method !== "GET" && method !== "HEAD") || /^\/(api|actuator|plugin-service|ws)(\/|$)/.test(path))
      return false
    const isAsset = path.startsWith("/assets/")
    const name = encoded.has(path) || isAsset ? path : "/index.html"
    const [encoding, content] = encoded.get(name)?.find(([each]) => String(accepted).includes(each)) ?? []
    response.writeHead(content ? 200 : 404, {
      ...headers,
      "Content-Type": types[extname(name)] ?? "application/octet-stream",
      "Content-Length": content?.length ?? 0,
      ...(encoding && { "Content-Encoding": encoding }),
      Vary: "Accept-Encoding",
      // The names of assets change with their content.
      "Cache-Control": isAsset && content ? "public, max-age=31536000, immutable" : "no-cache",
    })
    response.end(method === "HEAD" ? undefined : content)
    return true
  }
}
