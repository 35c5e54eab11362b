import { createServer } from "node:net"

/** How many ports are tried, rising from the preferred one. */
const portsToTry = 20

/** The first port from the preferred one on that is neither in use nor taken already. */
export async function findFreePort(
  preferred: number,
  taken: readonly number[],
  failure: string,
): Promise<number> {
  for (let port = preferred; port < preferred + portsToTry; port++) {
    if (!taken.includes(port) && (await isPortFree(port))) return port
  }
  throw new Error(`${failure} ${preferred}`)
}

export function isPortFree(port: number): Promise<boolean> {
  return new Promise(resolve => {
    const server = createServer()
    server.once("error", () => resolve(false))
    server.listen({ port, host: "127.0.0.1", exclusive: true }, () => server.close(() => resolve(true)))
  })
}
