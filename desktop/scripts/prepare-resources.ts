import { backendFolder, layOutBackend, missingPrograms } from "../../scripts/layOutBackend.ts"
import { hasJavaBackend } from "./buildPlaces.ts"

/**
 * Fills the backend folder that the application brings along, for the system that `TARGET_PLATFORM` names. There is
 * nothing in it that `--build-java` or `--skip-jre` could change; a backend written in Java is put there by its own build.
 */
const platform = (process.env.TARGET_PLATFORM || process.platform) as NodeJS.Platform
if (!hasJavaBackend) {
  await layOutBackend(backendFolder, { movable: true, platform })
  for (const program of missingPrograms(platform))
    console.warn(`⚠  Not in the package for ${platform}: ${program}`)
}
