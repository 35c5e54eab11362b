import type { ChildProcess } from "node:child_process"
import { createInterface } from "node:readline"

/**
 * The port on which an ontology server listens, as soon as it does. Only the server itself can tell: whoever answers at the port that it was
 * to have may be another copy of it. Its output goes on to the terminal.
 */
export function serverPort({ stdout }: ChildProcess): Promise<number> {
  if (!stdout) throw new Error("The server's output is not read")
  stdout.pipe(process.stdout)
  return new Promise(resolve =>
    createInterface({ input: stdout }).on("line", line => {
      const [, port] = /^Started ontology server on port (\d+)/.exec(line) ?? []
      if (port) resolve(Number(port))
    }),
  )
}
