import { chmodSync, copyFileSync, rmSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { bundleOf } from "../../chromium-shell/pageScripts.ts"
import { compileSources } from "../../scripts/compileSources.ts"
import { copyDir } from "./run.ts"

/**
 * Where Electron's program could not be had, the application opens in the windows of the Chromium that the computer
 * has. `program` then starts it, as the real one would.
 */
export async function layOutStandIn(portableDir: string, staging: string, program: string): Promise<void> {
  const folder = join(portableDir, "shell")
  rmSync(folder, { recursive: true, force: true })
  await compileSources("chromium-shell", folder)
  for (const world of ["pageWorld", "bridgeWorld"] as const)
    writeFileSync(join(folder, `chromium-shell/page/${world}.bundle.js`), await bundleOf(world))
  writeFileSync(join(folder, "package.json"), `{ "type": "module" }\n`)
  // Electron's program would be one itself.
  copyFileSync(process.execPath, join(folder, "node"))
  // Only Electron's program reads archives.
  copyDir(staging, join(folder, "app"))
  const start = join(portableDir, program)
  writeFileSync(
    start,
    [
      "#!/bin/sh",
      `here=$(dirname "$(readlink -f "$0")")`,
      // Nobody could see its windows, and every later start would only wake this one.
      `if [ "$(uname)" = Linux ] && [ -z "$DISPLAY$WAYLAND_DISPLAY$SHELL_HEADLESS" ]; then`,
      `  echo "Kelvarin Studio needs a display: start it in a graphical session." >&2`,
      "  exit 1",
      "fi",
      `export SHELL_APP="$here/shell/app" SHELL_RESOURCES="$here/resources"`,
      `exec "$here/shell/node" "$here/shell/chromium-shell/launch.js" "$@"`,
      "",
    ].join("\n"),
  )
  chmodSync(start, 0o755)
}
