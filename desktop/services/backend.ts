/*
 * Puts together the backend that runs on this computer: one supervisor for the services and a
 * proxy that is given this supervisor and the same allowed origins. Whether Java is needed and a
 * triple store is there is found out once, when the module loads.
 */
import { existsSync } from "node:fs"
import { join } from "node:path"
import type { Backend } from "../main/Backend.ts"
import { resourcesFolder, userData } from "../main/desktopSettings.ts"
import { check } from "../scripts/detect-java.ts"
import { backendPlaces, hasOwnServer } from "./BackendPlaces.ts"
import { loadDesktopSecrets } from "./DesktopSecrets.ts"
import { ProxyServer } from "./ProxyServer.ts"
import { ServiceManager } from "./ServiceManager.ts"
import { SharedGuard } from "./SharedGuard.ts"

const backendFolder = join(resourcesFolder, "backend")
const places = backendPlaces(userData, backendFolder)

/** The pages that the ontology server and the proxy in front of it answer. */
const allowedOrigins = () =>
  process.env.KELVARIN_ALLOWED_ORIGINS?.split(",").map(origin => origin.trim()) ?? []

/**
 * The origins go in as a function, so the environment variable is read when they are asked for.
 * The port offset is read once, here, and is 0 when unset.
 */
const supervisor = new ServiceManager({
  userData,
  backendFolder,
  guard: SharedGuard,
  allowedOrigins,
  portOffset: Number(process.env.KELVARIN_PORT_OFFSET ?? 0),
})

/** The backend on this computer. */
export const backend: Backend = {
  supervisor,
  proxy: new ProxyServer({ services: supervisor, allowedOrigins }),
  needsJava: !hasOwnServer(places),
  hasTripleStore: existsSync(places.tripleStoreJar),
  // Gives the version, or false without a suitable Java. On success it also hands the program it
  // found to the supervisor, so it does more than check.
  async checkJava() {
    const java = await check({ backendFolder })
    if (!java) return false
    supervisor.javaBin = java.program
    return java.version
  },
  loadDesktopSecrets,
}
