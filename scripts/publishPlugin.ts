import { existsSync } from "node:fs"
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { fileURLToPath } from "node:url"
import { type CataloguedPlugin, PublishedPlugins } from "../ontology-server/store/PublishedPlugins.ts"
import { bundlePlugin } from "../plugins/bundlePlugin.ts"

/** Builds a plugin and offers it as a new version on a server that may be running: its pages see it at once. */
const [id = "", dataFolder] = process.argv.slice(2)
const root = fileURLToPath(new URL("..", import.meta.url))
const manifest = await readFile(join(root, "desktop/scripts/plugins-manifest.json"), "utf8")
const plugin = (JSON.parse(manifest) as readonly CataloguedPlugin[]).find(({ pluginId }) => pluginId === id)
if (!plugin || !dataFolder) {
  console.error("Say which plugin to publish and where: npm run publish-plugin -- sparql-editor DATA_FOLDER")
  process.exit(1)
}
if (!existsSync(join(dataFolder, "projects"))) {
  console.error(`${dataFolder} is no server's data folder.`)
  process.exit(1)
}
await bundlePlugin(id)
const bundle = await readFile(join(root, "plugins", id, "dist/index.js"))
const published = new PublishedPlugins(dataFolder)
if (await published.publish(plugin, bundle, { replace: false })) {
  console.error(
    `${id} ${plugin.version} is out already, with another bundle: raise the version in its manifest.`,
  )
  process.exit(1)
}
console.log(`${id} ${plugin.version} is offered now.`)
