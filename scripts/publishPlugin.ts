/*
 * Bundles one plugin and hands the result to the plugin store in a server's data folder. The
 * arguments, the folder and the manifest entry are checked before anything is built, and each
 * failed check ends the process with a message.
 */
import { existsSync } from "node:fs"
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { fileURLToPath } from "node:url"
import { type CataloguedPlugin, PublishedPlugins } from "../ontology-server/plugins/PublishedPlugins.ts"
import { bundlePlugin } from "../plugins/bundlePlugin.ts"

/** Builds a plugin and offers it as a new version on a server that may be running: its pages see it at once. */
const [id, dataFolder] = process.argv.slice(2)
if (!id || !dataFolder)
  stop("Say which plugin to publish and where: npm run publish-plugin -- sparql-editor DATA_FOLDER")
if (!existsSync(join(dataFolder, "projects"))) stop(`${dataFolder} is no server's data folder.`)
const root = fileURLToPath(new URL("..", import.meta.url))
const manifest = await readFile(join(root, "desktop/scripts/plugins-manifest.json"), "utf8")
const plugin = (JSON.parse(manifest) as readonly CataloguedPlugin[]).find(({ pluginId }) => pluginId === id)
if (!plugin) stop(`“${id}” is not in desktop/scripts/plugins-manifest.json.`)
// Has to finish before the next line, which reads the bundle from the plugin's dist folder.
await bundlePlugin(id).catch((error: Error) => stop(error.message))
const bundle = await readFile(join(root, "plugins", id, "dist/index.js"))
const published = new PublishedPlugins(dataFolder)
// A truthy answer means that nothing new was published, so the process ends with an error instead
// of reporting success.
if (await published.publish(plugin, bundle, { replace: false }))
  stop(`${id} ${plugin.version} is out already, with another bundle: raise the version in its manifest.`)
console.log(`${id} ${plugin.version} is offered now.`)

/**
 * The declared never tells TypeScript that id, dataFolder and plugin are defined after their
 * checks.
 */
function stop(reason: string): never {
  console.error(reason)
  process.exit(1)
}
