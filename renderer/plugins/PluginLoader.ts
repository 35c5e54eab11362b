/*
 * Installs and removes plugins, and turns an installed one into a component by running its bundle
 * as a script. Installing only registers a manifest, stores it and records the installation; the
 * bundle runs when loadPlugin is called. That method picks a version with its integrity hash, adds
 * the script to the page and takes the component from a global on window. The entries and
 * listeners live in the registry it extends, and a load reports its end there. A failed
 * installation is thrown to the caller, while a failed load is noted in the entry and gives null.
 */
import type { PluginManifest, PluginVersionInfo } from "../../protocol/routes/plugins.ts"
import { routeAddress } from "../../protocol/routes/routeAddress.ts"
import { getGatewayUrl } from "../core/apiAddress.ts"
import { delay } from "../core/delay.ts"
import { isDesktopApp } from "../core/hostEnvironment.ts"
import {
  builtInCategory,
  type InstalledPlugin,
  type PluginComponent,
  PluginRegistry,
} from "./PluginRegistry.ts"
import { publishIconSet } from "./pluginGlobals.ts"
import { isBuiltIn, PLUGIN_GLOBAL_NAMES } from "./pluginIds.ts"
import {
  askPluginService,
  offeredPlugins,
  readPlugin,
  readPluginVersions,
  recordPlugin,
} from "./pluginService.ts"

const retryMs = 1500

/** Installs plugins and runs their bundles, which give their components. */
export class PluginLoader extends PluginRegistry {
  async installPlugin(id: string, version?: string): Promise<void> {
    try {
      const manifest = isBuiltIn(id)
        ? await this.#builtInManifest(id)
        : await this.#downloadedManifest(id, version)
      // Has to be read before register, after which the plugin counts as installed in either case.
      const isReplaced = this.isPluginInstalled(id)
      // Registering makes a new entry without a component, so a plugin that was already running
      // must be loaded again. A load still under way for the former entry can no longer write its
      // outcome.
      this.register(id, version ? { ...manifest, version } : manifest)
      this.saveToStorage()
      // It counts as installed once.
      if (isReplaced) await recordPlugin(routeAddress("POST /api/plugins/{id}/uninstall", { params: { id } }))
      const query = { version: version ?? manifest.version }
      await recordPlugin(routeAddress("POST /api/plugins/{id}/install", { params: { id }, query }))
      this.notifyListeners()
      console.log(`[PluginLoader] ✅ Installed plugin: ${id}`)
    } catch (error) {
      console.error(`[PluginLoader] ❌ Failed to install plugin ${id}:`, error)
      throw error
    }
  }

  async uninstallPlugin(id: string): Promise<void> {
    // An id that is not installed ends here, so nothing is stored or recorded for it.
    if (!this.remove(id)) return
    this.saveToStorage()
    await recordPlugin(routeAddress("POST /api/plugins/{id}/uninstall", { params: { id } }))
    this.notifyListeners()
  }

  /** The plugin's component, or null when there is none to be had. */
  async loadPlugin(id: string): Promise<PluginComponent | null> {
    const plugin = this.getPlugin(id)
    if (!plugin) {
      console.log(`[PluginLoader] Plugin not found: ${id}`)
      return null
    }
    // A component that is there is given back at once, without asking the server or running the
    // script twice.
    if (plugin.loaded && plugin.component) return plugin.component
    const settle = this.beginLoad(id)
    try {
      const globalName = PLUGIN_GLOBAL_NAMES.get(id)
      // A bundle that could never be shown does not run either.
      if (!globalName) throw new Error(`Unknown plugin library name for ${id}`)
      const offered = await offeredPlugins()
      // Without a list of offered plugins the load goes on; only a list that lacks the id marks
      // the plugin as missing.
      if (offered && !offered.has(id)) {
        settle({ isMissing: true })
        return null
      }
      const { version, integrity } = await this.#versionToRun(plugin)
      await publishIconSet()
      const address = routeAddress("GET /api/plugins/{id}/download", { params: { id }, query: { version } })
      // What an earlier version has left would pass for this one, should its script fail.
      Reflect.set(window, globalName, undefined)
      await this.#runBundle(id, getGatewayUrl() + address, integrity)
      const library: unknown = Reflect.get(window, globalName)
      // A script can load without fault and still not set the global that is expected of it.
      if (!library) throw new Error(`Plugin ${id} library not found on window`)
      const component = componentOf(library)
      // The version that ran goes into the manifest, and the outcome is settled before saving so
      // that storage receives it too.
      settle({ component, loaded: true, manifest: { ...plugin.manifest, version } })
      this.saveToStorage()
      return component
    } catch (error) {
      console.error(`[PluginLoader] Failed to load plugin ${id}:`, error)
      settle({ error: (error instanceof Error && error.message) || "Unknown error" })
      return null
    }
  }

  loadScriptFromUrl(url: string, integrity: string): Promise<void> {
    // The promise carries no value, as the bundle leaves its result on window. A bundle that does
    // not match the integrity hash fires the error event and so rejects.
    return new Promise((resolve, reject) => {
      const script = document.createElement("script")
      script.src = url
      // A bundle that is not the one in the catalogue does not run. Another origin's is only checked when it consents.
      script.integrity = integrity
      script.crossOrigin = "anonymous"
      script.addEventListener("load", () => resolve())
      script.addEventListener("error", () => reject(new Error(`Failed to load script: ${url}`)))
      document.head.append(script)
    })
  }

  async #builtInManifest(id: string): Promise<PluginManifest> {
    try {
      return manifestIn(await readPlugin(id))
    } catch (error) {
      console.warn("[PluginLoader] Backend request failed, using default manifest:", error)
      // The made-up version 1.0.0 of this manifest does no harm to a later load: its built-in
      // category makes #versionToRun take the first version listed.
      return this.defaultBuiltinManifest(id)
    }
  }

  async #downloadedManifest(id: string, version: string | undefined): Promise<PluginManifest> {
    const query = version ? { version } : {}
    const address = routeAddress("GET /api/plugins/{id}/download", { params: { id }, query })
    const download = await askPluginService(address)
    if (!download.ok) throw new Error(`Failed to download plugin: ${download.statusText}`)
    return manifestIn(await readPlugin(id))
  }

  /** The installed version; the newest when nobody has chosen one, or the server no longer has it. */
  async #versionToRun({ id, manifest }: InstalledPlugin): Promise<PluginVersionInfo> {
    const versions = await readPluginVersions(id)
    const isChosen = manifest.category !== builtInCategory
    // With 1.3.0 and 1.2.0 listed in that order, a plugin of another category at 1.2.0 gets 1.2.0,
    // and a built-in one gets 1.3.0. An empty list gives undefined, which the next check turns
    // into an error.
    const found = (isChosen && versions.find(({ version }) => version === manifest.version)) || versions[0]
    if (!found?.integrity) throw new Error(`The server does not say which bundle of ${id} is the right one`)
    return found
  }

  async #runBundle(id: string, address: string, integrity: string): Promise<void> {
    // The desktop application tries once, a browser twice. The second address ends in an open
    // parameter, to which the current time is added.
    const addresses = isDesktopApp() ? [address] : [address, `${address}&_t=`]
    for (const [index, url] of addresses.entries()) {
      console.log(`[PluginLoader] Loading ${id}, attempt ${index + 1} of ${addresses.length}: ${url}`)
      try {
        // A second attempt gets past an answer that was kept.
        return await this.loadScriptFromUrl(index === 0 ? url : url + Date.now(), integrity)
      } catch (error) {
        // The last failure goes to the caller without a wait; an earlier one is followed by a
        // pause of 1500 ms.
        if (index === addresses.length - 1) throw error
        await delay(retryMs)
      }
    }
  }
}

export const pluginLoader = new PluginLoader()

/** Some servers answer with the manifest itself. */
function manifestIn(record: PluginManifest | { readonly manifest: PluginManifest }): PluginManifest {
  return "manifest" in record ? record.manifest : record
}

function componentOf(library: unknown): PluginComponent {
  // A library of the form { default: Component } gives its default, any other value is taken as
  // the component itself. The cast checks nothing.
  const isModule = typeof library === "object" && library !== null && "default" in library
  return (isModule ? library.default : library) as PluginComponent
}
