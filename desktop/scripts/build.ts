import { fileURLToPath } from "node:url"
import { build } from "esbuild"
import { buildWindows } from "./buildWindows.ts"

/** Builds everything that Electron's program runs: it reads plain scripts only. */
await buildWindows()
await build({
  entryPoints: [fileURLToPath(new URL("../main/DesktopMain.ts", import.meta.url))],
  outfile: fileURLToPath(new URL("../dist/DesktopMain.js", import.meta.url)),
  bundle: true,
  packages: "external",
  format: "esm",
  platform: "node",
  sourcemap: true,
})
