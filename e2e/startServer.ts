/*
 * Runs the ontology server as a child process for the tests and hands out its address, a way to
 * call it and control over its life. `startServer` picks a free port, starts the server there and
 * tries again with another port if that fails. The returned object keeps its port and data folder,
 * so after `stop` a further `start` brings the same server back.
 */
import { type ChildProcess, spawn } from "node:child_process"
import { createServer } from "node:net"
import { fileURLToPath } from "node:url"
import { type Ask, askServer } from "../scripts/askServer.ts"

/** An ontology server in a process of its own. */
export interface Server {
  readonly address: string
  /** Calls the server as another program on the machine would. */
  readonly request: Ask
  stop(signal?: NodeJS.Signals): Promise<void>
  start(): Promise<void>
}

interface ServerSettings {
  /**
   * A function, because the address is known only after a port was chosen.
   */
  readonly switches: (address: string) => readonly string[]
  readonly environment?: Readonly<Record<string, string>>
}

/** The desktop application's server, or with other settings a team's. */
export async function startServer(
  dataFolder: string,
  settings: ServerSettings = { switches: () => ["--kelvarin.desktop.mode=true"] },
): Promise<Server> {
  // Counts from 3 down to 0, so there are four attempts before the error reaches the caller.
  for (let triesLeft = 3; ; triesLeft--) {
    const server = serverOn(await freePort(), dataFolder, settings)
    try {
      await server.start()
      return server
    } catch (error) {
      // On a busy machine somebody else may have taken the port meanwhile.
      if (triesLeft === 0) throw error
    }
  }
}

function serverOn(port: number, dataFolder: string, settings: ServerSettings): Server {
  const address = `http://127.0.0.1:${port}`
  let child: ChildProcess
  return {
    address,
    request: askServer(address),
    async start() {
      child = spawn(
        process.execPath,
        [
          "--import",
          "tsx",
          // Whoever interrupts the journeys ends them without a word.
          "--import",
          import.meta.resolve("../scripts/endWithParent.ts"),
          fileURLToPath(new URL("../ontology-server/program.ts", import.meta.url)),
          `--server.port=${port}`,
          `--kelvarin.data.dir=${dataFolder}`,
          `--kelvarin.desktop.plugins.bundled-dir=${process.env.KELVARIN_PLUGIN_FOLDER ?? ""}`,
          ...settings.switches(address),
        ],
        { env: { ...process.env, ...settings.environment }, stdio: ["ignore", "pipe", "inherit"] },
      )
      // Settles with whichever comes first: the output that names the port, or the end of the
      // process. What happens later no longer changes the result.
      await new Promise<void>((resolve, reject) => {
        child.stdout?.on("data", line => String(line).includes(`on port ${port}`) && resolve())
        child.once("exit", code => reject(new Error(`The ontology server ended with ${code}`)))
      })
    },
    async stop(signal = "SIGTERM") {
      // A process that has ended sends no second "exit", so waiting for one would never finish.
      if (child.exitCode !== null || child.signalCode !== null) return
      // Listens before the signal is sent, so that the end cannot be missed.
      const ended = new Promise(resolve => child.once("exit", resolve))
      child.kill(signal)
      await ended
    },
  }
}

function freePort(): Promise<number> {
  return new Promise((resolve, reject) => {
    // Port 0 lets the system choose. The probe must be closed before the number is given away, or
    // the server could not listen there.
    const probe = createServer()
    probe.once("error", reject).listen(0, "127.0.0.1", () => {
      const address = probe.address()
      probe.close(() =>
        address && typeof address === "object" ? resolve(address.port) : reject(new Error()),
      )
    })
  })
}
