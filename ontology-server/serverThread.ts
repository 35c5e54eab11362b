import { setTimeout as wait } from "node:timers/promises"
import { parentPort, workerData } from "node:worker_threads"
import { startServer } from "./main.ts"
import { prepareThread } from "./owl/runInThread.ts"

/** The server in a thread of its own: when its memory runs out, the process is still there to say so. */
try {
  const server = await startServer(workerData)
  parentPort?.once("message", async () => {
    // Everything answered is on disk; an ontology that is still being read need not be waited for.
    await Promise.race([server.close(), wait(7_000)])
    process.exit(0)
  })
  void server.lost.then(() => {
    console.error("Another server has taken over the data folder.")
    process.exit(1)
  })
  parentPort?.postMessage(server.port)
  // Whoever starts the server waits for its first answers; the first large ontology comes later.
  setTimeout(prepareThread, 1000).unref()
} catch (error) {
  const { code, message } = error as NodeJS.ErrnoException
  const reason =
    code === "EADDRINUSE"
      ? `Port ${workerData.port} is in use; KELVARIN_SERVER_PORT names another one.`
      : message
  console.error(`The ontology server cannot start: ${reason}`)
  process.exit(1)
}
