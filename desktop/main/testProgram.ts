/*
 * Runs DesktopProcess in a real Electron application on a backend that starts no services and
 * prints calls such as start and stop as lines beginning with "backend:". `TEST_BACKEND` is read
 * once and picks the branches that fail, wait or refuse. A slow start and the stop share
 * `cancelStart`, through which stopping ends a start that is still pending.
 */
import { existsSync } from "node:fs"
import { join } from "node:path"
import { app } from "electron"
import type { Backend } from "./Backend.ts"
import { DesktopProcess } from "./DesktopProcess.ts"

/**
 * The desktop process with a backend that only says what is asked of it. `TEST_BACKEND` names how it misbehaves:
 * "slow start", "failing start", "held stop" (until there is a file "may-stop"), "refused stop", "no java".
 */
const behaviour = process.env.TEST_BACKEND ?? ""
const say = (text: string) => console.log(`backend: ${text}`)
const wait = (milliseconds: number) => new Promise(resolve => setTimeout(resolve, milliseconds))

let cancelStart = () => {}

const backend: Backend = {
  supervisor: {
    onLog: () => {},
    onServiceEvent: () => {},
    setDesktopSecrets: () => say("secrets"),
    async startAll() {
      say("start")
      if (behaviour === "failing start") throw new Error("No free port")
      if (behaviour !== "slow start") return
      await new Promise((_, reject) => {
        // The start stays pending until `stopAll` calls this. In the other behaviours
        // `cancelStart` remains the empty function, so stopping calls it without effect.
        cancelStart = () => reject(new Error("Startup cancelled"))
      })
    },
    async stopAll() {
      cancelStart()
      await wait(300)
      // Looks for the file every 50 ms, so "stopped" is printed only once somebody has put
      // "may-stop" into the user data folder.
      while (behaviour === "held stop" && !existsSync(join(app.getPath("userData"), "may-stop")))
        await wait(50)
      say("stopped")
    },
    killAllSync: () => {},
    status: () => ({ postgres: true, fuseki: false, desktop: true, swrl: false }),
    ensureFuseki: async () => ({ running: true, port: 1 }),
    ensureSwrl: async () => ({ running: true, port: 1 }),
    DESKTOP_LAUNCH_KEY: "launch-key",
    DESKTOP_PORT: 1,
    SWRL_PORT: 1,
    FUSEKI_PORT: 1,
    PROXY_PORT: 1,
  },
  proxy: {
    start: async () => say("proxy"),
    async stop() {
      if (behaviour === "refused stop") throw new Error("Still in use")
    },
    PROXY_PORT: 1,
  },
  needsJava: true,
  hasTripleStore: true,
  checkJava: async () => (behaviour === "no java" ? false : "17.0.9"),
  loadDesktopSecrets: () => ({
    jwtSecret: "",
    adminPassword: "",
    dbPassword: "",
    created: true,
    sealed: true,
  }),
}

if (app.requestSingleInstanceLock()) new DesktopProcess({ backend, updateClient: undefined })
else app.quit()
