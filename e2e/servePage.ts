import { mkdtemp, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { fileURLToPath } from "node:url"
import { build, preview } from "vite"
import { layOutPlugins } from "../plugins/bundlePlugin.ts"

const configFile = fileURLToPath(new URL("../renderer/vite.config.ts", import.meta.url))

/** Builds the page once and serves it to all journeys. Each run has a copy of its own, which no other build replaces. */
export default async function servePage(): Promise<() => Promise<void>> {
  const outDir = await mkdtemp(join(tmpdir(), "kelvarin-page-"))
  const settings = { configFile, logLevel: "warn", build: { outDir, emptyOutDir: true } } as const
  const pluginFolder = join(outDir, "plugin-bundles")
  await build(settings)
  await layOutPlugins(pluginFolder)
  process.env.KELVARIN_PLUGIN_FOLDER = pluginFolder
  const server = await preview({ ...settings, preview: { port: 0 } })
  const address = server.resolvedUrls?.local[0]
  if (!address) throw new Error("The page is not served")
  process.env.KELVARIN_PAGE = address.replace(/\/$/, "")
  process.env.KELVARIN_PAGE_FOLDER = outDir
  return async () => {
    await server.close()
    await rm(outDir, { recursive: true, force: true })
  }
}
