/*
 * Imitates a code editor with a single web server that tells three sites apart by host name: the
 * editor's window, the page in its frame, and another extension. A message from the page goes to
 * the editor's window, from there through `answerPage` into this process, and what `answer`
 * returns is posted back. The token, the keys and the exports live here and not in the page, so
 * they outlast a reload of the frame.
 */
import { readFile } from "node:fs/promises"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { extname, join } from "node:path"
import type { FrameLocator, Page } from "@playwright/test"
import type { HostToPageMessage, PageToHostMessage } from "../protocol/hostMessages.ts"

/** A code editor as far as the page sees one: a window of its own, in which the page lies in a frame beside those of other extensions. */
export interface CodeEditor {
  /** Where its webviews come from. */
  readonly origin: string
  /** The keys that the page has left with it. */
  readonly keys: { assistant: string; hasZotero: boolean }
  /** What the page has exported, by file name. */
  readonly exports: ReadonlyMap<string, string>
  /** Opens the page of a server, with these settings. */
  open(page: Page, server: string, settings: object): Promise<FrameLocator>
  close(): Promise<void>
}

/**
 * The page does not lie at the root here. Absolute paths in the built page are rewritten to this
 * folder, and a request beneath it is mapped back to the folder of the build.
 */
const folder = "/extensions/kelvarin-1.2/page"
/**
 * Browsers refuse module scripts that come with a wrong type. Whatever is not listed goes out as
 * HTML, which suits "/" as it has no extension.
 */
const types: Readonly<Record<string, string>> = {
  ".js": "text/javascript",
  ".css": "text/css",
  ".woff2": "font/woff2",
  ".wasm": "application/wasm",
}
/** Without "allow-modals": nobody sees a dialog of the browser's. */
const sandbox = "allow-scripts allow-same-origin allow-forms allow-downloads"

export async function startCodeEditor(): Promise<CodeEditor> {
  const files = process.env.KELVARIN_PAGE_FOLDER ?? ""
  // Read before the server starts, so a missing build fails at once and not as an empty frame.
  const builtPage = await readFile(join(files, "index.html"), "utf8")
  let settings: object = {}
  // The HTML is put together at each request and so contains the settings of the latest `open`.
  // Paths are rewritten before the script is inserted, which leaves the settings untouched. The
  // editor's window listens only to its first frame, so the page's frame must stay ahead of the
  // stranger's.
  const webServer = createServer(async ({ url = "/", headers: { host = "" } }, response) => {
    const html = host.startsWith("webview.")
      ? builtPage.replaceAll('="/', `="${folder}/`).replace(
          "<head>",
          `<head><script>
              window.vscode = { postMessage: message => parent.postMessage(message, "*") }
              window.__KELVARIN_CONFIG__ = ${JSON.stringify(settings)}
            </script>`,
        )
      : host.startsWith("editor.")
        ? `<style>iframe { border: 0; width: 100%; height: 98vh } #stranger { height: 1px }</style>
          <iframe id="studio" sandbox="${sandbox}" src="${originOf("webview")}/"></iframe>
          <iframe id="stranger" sandbox="allow-scripts" src="${originOf("stranger")}/"></iframe>
          <script>addEventListener("message", async ({ data, source }) => {
            if (source !== frames[0]) return
            for (const answer of await answerPage(data)) source.postMessage(answer, "*")
          })</script>`
        : "<title>Another extension</title>"
    const file = url.startsWith(`${folder}/`) ? join(files, url.slice(folder.length)) : ""
    // A file that can't be read becomes a 404 and does not bring down the server.
    const content = url === "/" ? html : await readFile(file).catch(() => null)
    response.writeHead(content === null ? 404 : 200, {
      "Content-Type": types[extname(url)] ?? "text/html; charset=utf-8",
    })
    response.end(content)
  })
  // With port 0 the system picks a free one, so several editors can run side by side.
  await new Promise<void>(resolve => webServer.listen(0, "127.0.0.1", resolve))
  const { port } = webServer.address() as AddressInfo
  const originOf = (name: string) => `http://${name}.localhost:${port}`

  // Callers hold this very object, so it is changed in place and never replaced. `hasZotero`
  // starts as true to make its clearing visible.
  const keys: CodeEditor["keys"] = { assistant: "", hasZotero: true }
  const exports = new Map<string, string>()
  let token: string | null = null

  // Gives the messages to post back, in order; an empty list means that the page gets no answer.
  async function answer(server: string, message: PageToHostMessage): Promise<readonly HostToPageMessage[]> {
    const ask = (
      url: string,
      method = "GET",
      body?: unknown,
      headers: Readonly<Record<string, string>> = {},
    ) =>
      fetch(new URL(url, server), {
        method,
        headers: { "Content-Type": "application/json", ...headers },
        ...(body !== undefined && { body: JSON.stringify(body) }),
      })
    switch (message.type) {
      case "webviewReady":
      case "requestAuthToken":
        return [{ type: "storedAuthToken", token }]
      case "saveAuthToken":
        token = message.token
        return []
      case "logout":
        token = null
        return [{ type: "loggedOut" }]
      case "apiGet":
      case "apiPost":
      case "apiPut":
      case "apiPatch":
      case "apiDelete": {
        const { requestId, type, url, params, body, headers } = message
        // Left in, a missing value would be sent as the word "undefined" or "null". Zero, false
        // and empty text are kept.
        const query = Object.entries(params ?? {}).filter(
          ([, value]) => value !== undefined && value !== null,
        )
        const address = new URL(url, server)
        for (const [name, value] of query) address.searchParams.set(name, String(value))
        // The method comes from the message type: "apiPatch" becomes "Patch" and then "PATCH". The
        // capitals matter, as fetch does not correct the case of this method.
        const reply = await ask(address.href, type.slice(3).toUpperCase(), body, headers).catch(() => null)
        if (!reply) {
          // Without an answer the page would wait for minutes.
          const error = { code: "ERR_NETWORK", message: "The server can't be reached." }
          return [{ type: "apiResponse", requestId, error }]
        }
        // An answer without JSON, such as an empty one, counts as null, and its status still
        // decides between response and error.
        const data = await reply.json().catch(() => null)
        return [
          reply.ok
            ? { type: "apiResponse", requestId, response: data }
            : { type: "apiResponse", requestId, error: { status: reply.status, data } },
        ]
      }
      case "downloadOntology": {
        // Here the editor adds the token it keeps, whereas the api messages bring their own
        // headers.
        const reply = await ask(message.url ?? "", "GET", undefined, { Authorization: `Bearer ${token}` })
        exports.set(message.filename, await reply.text())
        return [{ type: "downloadOntologyComplete", requestId: message.requestId }]
      }
      case "assistantKeySet":
        keys.assistant = message.value
        return [
          { type: "assistantKeyResult", requestId: message.requestId, value: keys.assistant, secure: true },
        ]
      case "assistantKeyGet":
        return [
          { type: "assistantKeyResult", requestId: message.requestId, value: keys.assistant, secure: true },
        ]
      case "clearZoteroConfig":
        keys.hasZotero = false
        return []
      default:
        return []
    }
  }

  return {
    origin: originOf("webview"),
    keys,
    exports,
    async open(page, server, chosen) {
      // Settings and `answerPage` must be in place before the window loads, because the page reads
      // the one and calls for the other as soon as it starts. The chosen settings come last and
      // win. A page can be opened only once, since Playwright refuses to expose the same name
      // twice.
      settings = { CLOUD_GATEWAY_URL: server, SELF_HOSTED_GATEWAY_URL: server, ...chosen }
      await page.exposeFunction("answerPage", (message: PageToHostMessage) => answer(server, message))
      await page.goto(originOf("editor"))
      return page.frameLocator("#studio")
    },
    close: () =>
      new Promise(resolve => {
        // No new connections are accepted from here on. Those kept alive by the browser would hold
        // up the callback, so they are cut right after.
        webServer.close(() => resolve())
        webServer.closeAllConnections()
      }),
  }
}
