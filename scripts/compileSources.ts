import { mkdir, readdir, readFile, writeFile } from "node:fs/promises"
import { basename, dirname, join } from "node:path"
import { fileURLToPath } from "node:url"
import { transform } from "esbuild"

const root = fileURLToPath(new URL("..", import.meta.url))

/** Turns a folder of this project into plain JavaScript, file by file, so that each is found where its source has it. */
export async function compileSources(folder: string, target: string): Promise<void> {
  const files = await readdir(join(root, folder), { recursive: true })
  const sources = files.filter(file => file.endsWith(".ts") && !isForTests(file))
  await Promise.all(sources.map(file => compileSource(join(folder, file), target)))
}

export async function compileSource(file: string, target: string): Promise<void> {
  const source = await readFile(join(root, file), "utf8")
  const { code } = await transform(source, { loader: "ts", target: "node20", sourcefile: basename(file) })
  const linked = code.replace(/(["'])(\.\.?\/[^"'\n]*)\.ts\1/g, "$1$2.js$1")
  const path = join(target, file.replace(/ts$/, "js"))
  await mkdir(dirname(path), { recursive: true })
  await writeFile(path, linked)
}

/** What tests share has a name that begins with "test". */
export function isForTests(file: string): boolean {
  return /\.test\.tsx?$/.test(file) || /^test[A-Z]/.test(basename(file))
}
