/*
 * Copies the backend's folders over those of an already unpacked application, once the programs it
 * cannot do without are known to exist. The check comes before the first copy, so an incomplete
 * source leaves the target as it was.
 */
import { existsSync } from "node:fs"
import { join } from "node:path"
import { backendFolder, hasJavaBackend, installerOutput, ownServer } from "./buildPlaces.ts"
import { copyDir } from "./run.ts"

/** Puts the backend folder into an unpacked build that was made without it: `--target=FOLDER` names another one. */
const DEFAULT_TARGET = join(installerOutput, "win-unpacked/resources/backend")

const prefix = "--target="
/**
 * An empty `--target=` also falls back to the default, because of `||`.
 */
const target =
  process.argv.find(argument => argument.startsWith(prefix))?.slice(prefix.length) || DEFAULT_TARGET

const java = process.platform === "win32" ? "java.exe" : "java"
const ofJava = ["jars/quendle.jar", "jars/fuseki-server.jar", `jre/bin/${java}`].map(file =>
  join(backendFolder, file),
)
const needed = hasJavaBackend ? ofJava : [ownServer]
const missing = needed.filter(path => !existsSync(path))
if (missing.length > 0) {
  console.error("Source backend is incomplete. Run first:\n  npm run build-desktop -- --java --resources\n")
  for (const path of missing) console.error(`  missing: ${path}`)
  process.exit(1)
}

console.log(`Syncing backend → ${target}`)
for (const folder of ["jars", "lib", "jre", "server", "postgres", "plugin-bundles", "fuseki", "syncthing"]) {
  // Folders beyond the required files are optional; one that the source lacks is left alone in the
  // target.
  if (!existsSync(join(backendFolder, folder))) continue
  copyDir(join(backendFolder, folder), join(target, folder))
  console.log(`  ✓  ${folder}/`)
}
console.log("Done. Restart Kelvarin Desktop.")
