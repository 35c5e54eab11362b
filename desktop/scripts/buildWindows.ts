import { mkdir, readFile, rename, writeFile } from "node:fs/promises"
import { basename, join } from "node:path"
import { fileURLToPath } from "node:url"
import { build } from "esbuild"

const desktop = fileURLToPath(new URL("..", import.meta.url))
const built = join(desktop, "dist")

/**
 * Puts together what the windows load: the bridge scripts, each of which has to be one plain script, and the splash
 * page.
 */
export async function buildWindows(): Promise<void> {
  const shared = { bundle: true, write: false, outdir: built, entryNames: "[name]" } as const
  const [bridges, splash] = await Promise.all([
    build({
      ...shared,
      entryPoints: [join(desktop, "bridge/RendererBridge.ts"), join(desktop, "splash/SplashBridge.ts")],
      outExtension: { ".js": ".cjs" },
      external: ["electron"],
      format: "cjs",
      platform: "browser",
    }),
    build({ ...shared, entryPoints: [join(desktop, "splash/splash.ts")], format: "iife" }),
  ])

  await mkdir(built, { recursive: true })
  for (const { path, contents } of [...bridges.outputFiles, ...splash.outputFiles])
    await replace(path, contents)
  for (const file of ["splash/splash.html", "splash/splash.css", "../renderer/ui/icon.svg"]) {
    await replace(join(built, basename(file)), await readFile(join(desktop, file)))
  }
}

/** Several copies of the application may start at once. */
async function replace(path: string, content: Uint8Array): Promise<void> {
  await writeFile(`${path}.${process.pid}`, content)
  await rename(`${path}.${process.pid}`, path)
}
