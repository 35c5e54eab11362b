import { mkdtemp, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { fileURLToPath } from "node:url"
import { build, preview } from "vite"
import { layOutBackend } from "../scripts/layOutBackend.ts"

const configFile = fileURLToPath(new URL("../renderer/vite.config.ts", import.meta.url))

/**
 * Builds the page and the installed application's backend once for all journeys, and serves the page. Each run has
 * copies of its own, which no other build replaces.
 */
export default async function servePage(): Promise<() => Promise<void>> {
  const outDir = await mkdtemp(join(tmpdir(), "kelvarin-page-"))
  const settings = { configFile, logLevel: "warn", build: { outDir, emptyOutDir: true } } as const
  await build(settings)
  const resources = join(outDir, "resources")
  await layOutBackend(join(resources, "backend"))
  process.env.KELVARIN_RESOURCES_FOLDER = resources
  process.env.KELVARIN_PLUGIN_FOLDER = join(resources, "backend/plugin-bundles")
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
