import { findFreePort } from "./findFreePort.ts"
import type { Log } from "./Launcher.ts"

export interface BackendPorts {
  readonly postgres: number
  readonly fuseki: number
  readonly desktop: number
  readonly swrl: number
  readonly proxy: number
}

export const DEFAULT_PORTS: BackendPorts = {
  postgres: 15432,
  fuseki: 13030,
  desktop: 18083,
  swrl: 18084,
  proxy: 18085,
}

const labels: readonly (readonly [keyof BackendPorts, string])[] = [
  ["postgres", "PostgreSQL"],
  ["fuseki", "Fuseki"],
  ["desktop", "Desktop"],
  ["swrl", "SWRL"],
  ["proxy", "Routing proxy"],
]

/** The preferred port for each service, or the next free one. */
export async function resolveAllPorts(offset = 0, log: Log): Promise<BackendPorts> {
  log("info", "Checking port availability…")
  const chosen: Record<keyof BackendPorts, number> = { ...DEFAULT_PORTS }
  const taken: number[] = []
  for (const [service, label] of labels) {
    const preferred = DEFAULT_PORTS[service] + offset
    const port = await findFreePort(preferred, taken, `${label}: no free port found near`)
    if (port !== preferred) log("warn", `${label}: port ${preferred} in use, using ${port} instead`)
    taken.push(port)
    chosen[service] = port
  }
  const { postgres, fuseki, desktop, swrl, proxy } = chosen
  log(
    "info",
    `Ports → PostgreSQL:${postgres}  Fuseki:${fuseki}  Desktop:${desktop}  SWRL:${swrl}  Proxy:${proxy}`,
  )
  return chosen
}
