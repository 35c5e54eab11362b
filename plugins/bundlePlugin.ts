import { cp, mkdir, readFile } from "node:fs/promises"
import { join } from "node:path"
import { fileURLToPath, pathToFileURL } from "node:url"
import { build, type Plugin } from "esbuild"
import { PLUGIN_GLOBAL_NAMES } from "../renderer/plugins/pluginIds.ts"

const folder = fileURLToPath(new URL(".", import.meta.url))
const manifest = fileURLToPath(new URL("../desktop/scripts/plugins-manifest.json", import.meta.url))

/** The page lends a plugin its own libraries, so that both draw with the same ones. */
const libraries: Readonly<Record<string, string>> = {
  react: "module.exports = window.React",
  "react-dom": "module.exports = window.ReactDOM",
  "lucide-react": "module.exports = window.LucideReact",
  "react/jsx-runtime": `
    const { createElement, Fragment } = window.React
    const element = spread => (type, { children, ...props }, key) =>
      createElement(type, key === undefined ? props : { ...props, key },
        ...(children === undefined ? [] : spread ? children : [children]))
    module.exports = { Fragment, jsx: element(false), jsxs: element(true) }`,
}

const lent: Plugin = {
  name: "lent",
  setup({ onResolve, onLoad }) {
    onResolve({ filter: /^(react|react-dom|react\/jsx-runtime|lucide-react)$/ }, ({ path }) => ({
      path,
      namespace: "lent",
    }))
    onLoad({ filter: /.*/, namespace: "lent" }, ({ path }) => ({ contents: libraries[path] }))
  },
}

/** Makes one classic script of a plugin, which defines the global that the page looks for. */
export async function bundlePlugin(id: string): Promise<void> {
  const globalName = PLUGIN_GLOBAL_NAMES.get(id)
  if (!globalName)
    throw new Error(`“${id}” is not in renderer/plugins/pluginIds.ts, so no page would run it.`)
  await build({
    entryPoints: [join(folder, id, "index.tsx")],
    outfile: join(folder, id, "dist/index.js"),
    bundle: true,
    minify: true,
    format: "iife",
    globalName,
    jsx: "automatic",
    target: "es2022",
    plugins: [lent],
  })
}

/** All plugins of this project, laid out as the ontology server hands them out. */
export async function layOutPlugins(target: string): Promise<void> {
  const plugins: readonly { readonly pluginId: string }[] = JSON.parse(await readFile(manifest, "utf8"))
  await mkdir(target, { recursive: true })
  await cp(manifest, join(target, "plugins-manifest.json"))
  await Promise.all(
    plugins.map(async ({ pluginId }) => {
      await bundlePlugin(pluginId)
      await cp(join(folder, pluginId, "dist"), join(target, pluginId), { recursive: true })
    }),
  )
}

// `npm run build` in the folder of a plugin
if (import.meta.url === pathToFileURL(process.argv[1] ?? "").href) {
  await bundlePlugin(process.cwd().replace(/.*[\\/]/, ""))
}
