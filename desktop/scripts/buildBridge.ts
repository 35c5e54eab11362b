import { mkdir, rename, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { fileURLToPath } from "node:url"
import { build } from "esbuild"

const desktop = fileURLToPath(new URL("..", import.meta.url))

/** A bridge script runs before a page as one plain script, so its modules are put together beforehand. */
export async function buildBridge(): Promise<void> {
  const { outputFiles } = await build({
    entryPoints: [join(desktop, "bridge/RendererBridge.ts"), join(desktop, "splash/SplashBridge.ts")],
    outdir: join(desktop, "dist"),
    outExtension: { ".js": ".cjs" },
    entryNames: "[name]",
    bundle: true,
    external: ["electron"],
    format: "cjs",
    platform: "browser",
    write: false,
  })
  await mkdir(join(desktop, "dist"), { recursive: true })
  for (const { path, contents } of outputFiles) {
    // Several copies of the application may start at once.
    await writeFile(`${path}.${process.pid}`, contents)
    await rename(`${path}.${process.pid}`, path)
  }
}
