import { findFreePort, isPortFree } from "./findFreePort.ts"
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

/**
 * Ports are looked for some time before they are bound, and another account's copy of this application may look for its own at the same
 * moment. Gives the next free port when that has happened.
 */
export async function replaceTakenPort(
  ports: BackendPorts,
  service: keyof BackendPorts,
  log: Log,
): Promise<BackendPorts | undefined> {
  const taken = ports[service]
  if (await isPortFree(taken)) return undefined
  const [, label] = labels.find(([name]) => name === service) ?? labels[0]!
  const port = await findFreePort(taken + 1, Object.values(ports), `${label}: no free port found near`)
  log("warn", `${label}: port ${taken} in use, using ${port} instead`)
  return { ...ports, [service]: port }
}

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
