import { fileURLToPath } from "node:url"
import { buildIfChanged } from "./buildIfChanged.ts"

export const pageConfiguration = fileURLToPath(new URL("../renderer/vite.config.ts", import.meta.url))
/** What the page is made of, and the styles that plugins use. */
export const pageSources = ["renderer", "protocol", "plugins"]

/** Builds the page into a folder, unless it lies there already as the sources are now. */
export function buildPage(folder: string): Promise<void> {
  // They stand in the bundle.
  const settings = Object.entries(process.env).filter(([name]) => name.startsWith("VITE_"))
  return buildIfChanged(folder, { sources: pageSources, settings }, async () => {
    // Takes a while to load, and most starts need no build.
    const { build } = await import("vite")
    await build({
      configFile: pageConfiguration,
      logLevel: "warn",
      build: { outDir: folder, emptyOutDir: true, reportCompressedSize: false },
    })
  })
}
