import { readFileSync } from "node:fs"
import { fileURLToPath } from "node:url"
import { buildSync } from "esbuild"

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

let built: { pageWorld: string; bridgeWorld: string } | undefined

function bundles(): { pageWorld: string; bridgeWorld: string } {
  const bundle = (name: string) =>
    buildSync({
      entryPoints: [fileURLToPath(new URL(`./page/${name}.ts`, import.meta.url))],
      bundle: true,
      write: false,
      format: "iife",
      globalName: "world",
    }).outputFiles[0]?.text ?? ""
  built ??= { pageWorld: bundle("pageWorld"), bridgeWorld: bundle("bridgeWorld") }
  return built
}
