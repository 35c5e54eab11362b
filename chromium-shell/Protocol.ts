import type * as Electron from "electron"
import { PartOfElectron } from "./PartOfElectron.ts"

type Handler = Parameters<Electron.Protocol["handle"]>[1]

/**
 * Schemes of the application's own. Plain Chromium knows none, so `app://name/x` lives at
 * `http://name.app.localhost/x` there: a fixed origin whose requests are answered before any network sees them.
 */
class Protocol
  extends PartOfElectron
  implements Pick<Electron.Protocol, "handle" | "registerSchemesAsPrivileged">
{
  private readonly handlers = new Map<string, Handler>()

  registerSchemesAsPrivileged(): void {
    // Every localhost address has these rights already.
  }

  handle(scheme: string, handler: Handler): void {
    this.handlers.set(scheme, handler)
  }

  webPatterns(): readonly string[] {
    return [...this.handlers.keys()].map(scheme => `http://*.${scheme}.localhost/*`)
  }

  toWeb(address: string): string {
    const { protocol, host, pathname, search, hash } = new URL(address)
    const scheme = protocol.slice(0, -1)
    if (!this.handlers.has(scheme)) return address
    return `http://${host}.${scheme}.localhost${pathname || "/"}${search}${hash}`
  }

  fromWeb(address: string): string {
    const own = /^http:\/\/([^/]+)\.([^./]+)\.localhost(\/.*)?$/.exec(address)
    return own?.[2] && this.handlers.has(own[2]) ? `${own[2]}://${own[1]}${own[3] ?? "/"}` : address
  }

  /** The answer to a request for one of the schemes; none for any other address. */
  answer(webAddress: string, method: string): Promise<Response> | undefined {
    const address = this.fromWeb(webAddress)
    const handler = this.handlers.get(new URL(address).protocol.slice(0, -1))
    if (!handler) return undefined
    return Promise.resolve(handler(new Request(address, { method }) as Parameters<Handler>[0])).catch(
      error => new Response(String(error), { status: 500 }),
    )
  }
}

export const protocol = new Protocol()
