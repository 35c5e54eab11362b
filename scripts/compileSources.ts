import { mkdir, readdir, readFile, rm, writeFile } from "node:fs/promises"
import { basename, dirname, join } from "node:path"
import { fileURLToPath } from "node:url"
import { transform } from "esbuild"

const root = fileURLToPath(new URL("..", import.meta.url))

/**
 * Turns a folder of this project into plain JavaScript, file by file, so that each is found where its source has it. Nothing from
 * before stays there.
 */
export async function compileSources(folder: string, target: string): Promise<void> {
  await rm(join(target, folder), { recursive: true, force: true })
  const files = await readdir(join(root, folder), { recursive: true })
  const sources = files.filter(file => file.endsWith(".ts") && isShipped(file))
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

/** Tests and what builds the application stay here; what tests share has a name that begins with "test". */
export function isShipped(file: string): boolean {
  return !/\.test\.tsx?$|(^|[/\\])(test[A-Z][^/\\]*|scripts[/\\](?!detect-java).*)$/.test(file)
}
