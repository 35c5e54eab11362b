import { existsSync, readFileSync } from "node:fs"
import { createRequire } from "node:module"
import { fileURLToPath } from "node:url"

/** The shell's scripts for the two worlds of a window; the bridge's world ends with the bridge script itself. */
export function pageScripts(
  secret: string,
  holdsWindow: boolean,
  bridgeScript?: string,
): { page: string; bridge: string } {
  const secretText = JSON.stringify(secret)
  const bridge = bridgeScript ? readFileSync(bridgeScript, "utf8") : ""
  return {
    page: mainFrameOnly(`${bundles().pageWorld}; world.startPageWorld(${secretText})`),
    bridge: mainFrameOnly(
      `${bundles().bridgeWorld}; const load = world.startBridgeWorld(${secretText}, ${holdsWindow});
      (function (require, module, exports) {${bridge}\n})(load, { exports: {} }, {})`,
    ),
  }
}

function mainFrameOnly(script: string): string {
  return `if (window === window.top) { (() => { ${script} })() }`
}

type World = "pageWorld" | "bridgeWorld"

let built: Readonly<Record<World, string>> | undefined

function bundles(): Readonly<Record<World, string>> {
  built ??= { pageWorld: bundleOf("pageWorld"), bridgeWorld: bundleOf("bridgeWorld") }
  return built
}

/** A packed application brings it along; the tool that makes it is there in development only. */
export function bundleOf(world: World): string {
  const packed = new URL(`./page/${world}.bundle.js`, import.meta.url)
  if (existsSync(packed)) return readFileSync(packed, "utf8")
  const { buildSync }: typeof import("esbuild") = createRequire(import.meta.url)("esbuild")
  const { outputFiles } = buildSync({
    entryPoints: [fileURLToPath(new URL(`./page/${world}.ts`, import.meta.url))],
    bundle: true,
    write: false,
    format: "iife",
    globalName: "world",
  })
  return outputFiles[0]?.text ?? ""
}
