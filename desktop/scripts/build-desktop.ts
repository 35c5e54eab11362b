/*
 * Reads the command line and runs the wanted build steps in a fixed order, whatever the order of
 * the flags. The steps hand their results on as files, so the page is built before it is copied,
 * and copied before the portable folder is packed. A step that throws ends the run with its
 * message and exit code 1.
 */
import { parseBuildOptions, usageText } from "./buildOptions.ts"
import { hasJavaBackend } from "./buildPlaces.ts"
import {
  buildJava,
  buildJavaPatch,
  buildPlugins,
  buildWeb,
  copyRenderer,
  runPrepareResources,
} from "./buildSteps.ts"
import { runInstaller } from "./installer.ts"
import { packPortable, patchPortableJarOnly, refuseNothingToPatch, verifyBundle } from "./portable.ts"

/** Puts together what a release consists of, one step after another. `--help` lists them. */
async function main(args: readonly string[]): Promise<number> {
  const options = parseBuildOptions(args)
  const { java, plugins, web, resources, renderer, installer, portable, patch, quick, platform } = options
  // `quick`, `patch` and `skipJre` are left out here because they only change how other steps
  // work.
  const isWanted = java || web || resources || renderer || installer || portable || plugins
  if (options.help || !isWanted) {
    console.log(usageText())
    return options.help ? 0 : 1
  }
  refuseNothingToPatch(options)
  console.log(`\n=== Kelvarin Studio build-desktop ===\n${JSON.stringify(options, null, 2)}`)

  if (java && hasJavaBackend) patch ? buildJavaPatch() : buildJava(quick)
  if (plugins) buildPlugins()
  if (web) buildWeb()
  // The project's own backend is built there.
  if (resources || (java && !hasJavaBackend)) runPrepareResources(options)
  else if (quick) console.log("\n→ quick: skipping prepare-resources (quendle.jar already present)")
  if (renderer) copyRenderer()
  // A patch of Java alone replaces files in the portable folder. `--patch` also has `web` set, so
  // it goes on to `packPortable`, with the staging folder's packages left as they are.
  if (patch && java && !web) patchPortableJarOnly(options)
  else if (portable) await packPortable({ ...options, skipStagingDeps: patch })
  if (installer || java || web) verifyBundle()
  if (installer && platform) await runInstaller(platform)
  console.log("\n✓  Done.\n")
  return 0
}

try {
  process.exitCode = await main(process.argv.slice(2))
} catch (error) {
  console.error((error instanceof Error && error.message) || String(error))
  process.exitCode = 1
}
