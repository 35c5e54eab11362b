import { createHash } from "node:crypto"
import { readdir, readFile, rm, stat, writeFile } from "node:fs/promises"
import { join, sep } from "node:path"
import { fileURLToPath } from "node:url"

const root = fileURLToPath(new URL("..", import.meta.url))

interface BuiltFrom {
  /** Folders of this project. */
  readonly sources: readonly string[]
  /** What else the result depends on. */
  readonly settings?: readonly unknown[]
}

/** Builds into a folder, unless it holds what was built from the same sources and settings. */
export async function buildIfChanged(
  folder: string,
  from: BuiltFrom,
  build: () => Promise<unknown>,
): Promise<void> {
  const mark = join(folder, "built-from")
  const state = await stateOf(from)
  if ((await readFile(mark, "utf8").catch(() => "")) === state) return
  await rm(mark, { force: true })
  await build()
  await writeFile(mark, state)
}

async function stateOf({ sources, settings }: BuiltFrom): Promise<string> {
  const files = ["package-lock.json"]
  for (const source of sources) {
    const names = await readdir(join(root, source), { recursive: true })
    files.push(...names.map(name => join(source, name)))
  }
  const facts = await Promise.all(
    files
      // What has been built there is no source.
      .filter(file => !file.split(sep).includes("dist"))
      .sort()
      .map(async file => {
        const found = await stat(join(root, file))
        return found.isFile() && [file, found.size, found.mtimeMs]
      }),
  )
  return createHash("sha256")
    .update(JSON.stringify([settings, facts]))
    .digest("hex")
}
