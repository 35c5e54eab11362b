import { Worker, type WorkerOptions } from "node:worker_threads"

/** A thread that runs a TypeScript file: Node 20 does not hand the loader of this process down to its threads. */
export function startThread(file: URL, options: WorkerOptions = {}): Worker {
  const loader = JSON.stringify(import.meta.resolve("tsx/esm/api"))
  const start = `import(${loader}).then(({ register }) => { register(); return import(${JSON.stringify(file.href)}) })`
  return new Worker(start, { ...options, eval: true, execArgv: [] })
}
