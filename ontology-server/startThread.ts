import { Worker, type WorkerOptions } from "node:worker_threads"

/** A thread that runs one of this server's files. */
export function startThread(file: URL, options: WorkerOptions = {}): Worker {
  // Laid out for the desktop application the server is plain JavaScript.
  if (file.pathname.endsWith(".js")) return new Worker(file, options)
  // Node 20 does not hand the loader of this process down to its threads.
  const loader = JSON.stringify(import.meta.resolve("tsx/esm/api"))
  const start = `import(${loader}).then(({ register }) => { register(); return import(${JSON.stringify(file.href)}) })`
  return new Worker(start, { ...options, eval: true, execArgv: [] })
}
