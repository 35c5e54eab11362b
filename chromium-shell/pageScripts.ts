import { readFile } from "node:fs/promises"
import { fileURLToPath } from "node:url"

/** The shell's scripts for the two worlds of a window; the bridge's world ends with the bridge script itself. */
export async function pageScripts(
  secret: string,
  holdsWindow: boolean,
  bridgeScript?: string,
): Promise<{ page: string; bridge: string }> {
  const secretText = JSON.stringify(secret)
  built ??= Promise.all([bundleOf("pageWorld"), bundleOf("bridgeWorld")])
  const [pageWorld, bridgeWorld] = await built
  const bridge = bridgeScript ? await readFile(bridgeScript, "utf8") : ""
  return {
    page: mainFrameOnly(`${pageWorld}; world.startPageWorld(${secretText})`),
    bridge: mainFrameOnly(
      `${bridgeWorld}; const load = world.startBridgeWorld(${secretText}, ${holdsWindow});
      (function (require, module, exports) {${bridge}\n})(load, { exports: {} }, {})`,
    ),
  }
}

function mainFrameOnly(script: string): string {
  return `if (window === window.top) { (() => { ${script} })() }`
}

let built: Promise<readonly [string, string]> | undefined

/** A packed application brings it along; the tool that makes it is there in development only. */
export async function bundleOf(world: "pageWorld" | "bridgeWorld"): Promise<string> {
  const packed = await readFile(new URL(`./page/${world}.bundle.js`, import.meta.url), "utf8").catch(() => "")
  if (packed) return packed
  const { build } = await import("esbuild")
  const { outputFiles } = await build({
    entryPoints: [fileURLToPath(new URL(`./page/${world}.ts`, import.meta.url))],
    bundle: true,
    write: false,
    format: "iife",
    globalName: "world",
  })
  return outputFiles[0]?.text ?? ""
}
