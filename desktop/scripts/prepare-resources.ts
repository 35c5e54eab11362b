import { mkdirSync } from "node:fs"
import { join } from "node:path"
import { backendFolder, layOutBackend } from "../../scripts/layOutBackend.ts"

/**
 * Fills the backend folder that the application brings along: its ontology server with a runtime, PostgreSQL and
 * Syncthing. There is nothing in it that `--build-java` or `--skip-jre` could change; a backend written in Java would
 * be built or left alone here.
 */
await layOutBackend(backendFolder, { movable: true })
// Where a backend of Java keeps the libraries beside its jar.
mkdirSync(join(backendFolder, "lib"), { recursive: true })
