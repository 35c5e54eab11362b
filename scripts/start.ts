import { spawnSync } from "node:child_process"
import { fileURLToPath } from "node:url"
import { installedChromium } from "../chromium-shell/findChromium.ts"
import { providerAddresses } from "../protocol/providerCall.ts"
import { startFakeModel } from "./fakeModel/startFakeModel.ts"

/**
 * Starts the application where it can be seen: in a window of its own, or without a display or Chromium in the browser. With
 * `--assistant=fake` its assistant can be tried without a key for a language model.
 */
const fakeModel = process.argv.indexOf("--assistant=fake")
if (fakeModel > 0) {
  process.argv.splice(fakeModel, 1)
  // Always the same port, so that the page need not be built anew.
  const { settings } = await startFakeModel({
    port: Number(process.env.KELVARIN_MODEL_PORT ?? 8084),
    pause: 30,
  })
  for (const [name, address] of Object.entries(settings)) process.env[`VITE_${name}`] = address
  const keys = Object.keys(providerAddresses).map(provider => `“${provider}-key”`)
  console.log(`The assistant's model is a fake, which takes the keys ${keys.join(", ")}.`)
}

// Only a window needs Chromium, which is large.
const programs = hasDisplay() && !installedChromium() ? ["chromium", "konclude"] : ["konclude"]
const setup = fileURLToPath(new URL("setup.mjs", import.meta.url))
spawnSync(process.execPath, [setup, ...programs], { stdio: "inherit" })
await import(hasDisplay() && installedChromium() ? "./startWindow.ts" : "./startInBrowser.ts")

function hasDisplay(): boolean {
  return (
    process.env.SHELL_HEADLESS === "1" ||
    process.platform !== "linux" ||
    Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)
  )
}
