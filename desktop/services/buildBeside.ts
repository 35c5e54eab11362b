import { mkdirSync, readdirSync, renameSync, rmSync } from "node:fs"
import { basename, dirname, join } from "node:path"

/**
 * Makes a folder that exists whole or not at all: it is built beside its place and moved there when it is complete.
 * What interrupted builds have left goes first.
 */
export async function buildBeside(
  folder: string,
  build: (partial: string) => unknown | Promise<unknown>,
): Promise<void> {
  const parent = dirname(folder)
  const beginning = `${basename(folder)}.partial-`
  mkdirSync(parent, { recursive: true })
  for (const name of readdirSync(parent)) {
    if (name.startsWith(beginning)) remove(join(parent, name))
  }
  const partial = join(parent, beginning + process.pid)
  try {
    await build(partial)
    renameSync(partial, folder)
  } catch (error) {
    remove(partial)
    throw error
  }
}

function remove(partial: string): void {
  try {
    rmSync(partial, { recursive: true, force: true, maxRetries: 10 })
  } catch {
    // A program of the interrupted build may still be writing; the next build tries again.
  }
}
