import { mkdir } from "node:fs/promises"
import { createServer } from "node:http"
import { answer } from "./http/answer.ts"
import { desktopUser } from "./http/User.ts"
import { allRoutes } from "./routes/routes.ts"
import type { Services } from "./Services.ts"

export interface ServerOptions {
  /** Everything the server keeps lies in here. */
  readonly dataFolder: string
  /** 0 (the default) takes a free one. */
  readonly port?: number
  readonly address?: string
  readonly desktopMode?: boolean
}

export interface RunningServer {
  readonly port: number
  /** Finishes what it is writing and gives the data folder free. */
  close(): Promise<void>
}

export async function startServer(options: ServerOptions): Promise<RunningServer> {
  const { dataFolder, port = 0, address = "127.0.0.1", desktopMode = true } = options
  await mkdir(dataFolder, { recursive: true })
  const services: Services = {
    desktopMode,
    dataFolder,
    files: { find: () => undefined, touch: () => {} },
  }
  const router = allRoutes(services)
  const server = createServer((request, response) => {
    void answer(router, request, response, () => desktopUser)
  })
  await new Promise<void>((resolve, reject) => {
    server.once("error", reject).listen(port, address, resolve)
  })
  const bound = server.address()
  return {
    port: typeof bound === "object" && bound ? bound.port : port,
    close: () =>
      new Promise(resolve => {
        server.close(() => resolve())
        server.closeIdleConnections()
      }),
  }
}
