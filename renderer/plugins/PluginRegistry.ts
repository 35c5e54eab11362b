import type { ComponentType } from "react"
import type { PluginManifest } from "../../protocol/routes/plugins.ts"
import { localStore } from "../core/browserStorage.ts"
import { isDesktopApp } from "../core/hostEnvironment.ts"
import { BUILT_IN_PLUGIN_IDS } from "./pluginIds.ts"

export type PluginComponent = ComponentType<Readonly<Record<string, unknown>>>

export interface InstalledPlugin {
  readonly id: string
  readonly manifest: PluginManifest
  readonly component: PluginComponent | null
  readonly loaded: boolean
  /** Why the last load has failed. */
  readonly error?: string
  /** The server does not have it, so there is nothing to load. */
  readonly isMissing?: boolean
}

/** Of plugins that came with the application; installing one by hand gives it the category of the catalogue. */
export const builtInCategory = "Built-in"

const storageKey = "kelvarin_installed_plugins"

/** Which plugins are installed, here and after the next start. */
export class PluginRegistry {
  readonly #plugins = new Map<string, InstalledPlugin>()
  /** Changes when an entry is made anew, so that a load under way does not write into the new one. */
  readonly #generations = new Map<string, symbol>()
  readonly #listeners = new Set<() => void>()

  defaultBuiltinManifest(id: string): PluginManifest {
    return {
      name: id,
      displayName: id.replaceAll("-", " ").replace(/\b\w/g, letter => letter.toUpperCase()),
      version: "1.0.0",
      description: "Built-in plugin",
      main: "./index.js",
      category: builtInCategory,
      author: "Kelvarin Studio",
    }
  }

  ensureDefaultBuiltInPlugins(): void {
    const missing = BUILT_IN_PLUGIN_IDS.filter(id => !this.#plugins.has(id))
    for (const id of missing) this.register(id, this.defaultBuiltinManifest(id))
    if (missing.length === 0) return
    this.saveToStorage()
    this.notifyListeners()
  }

  getInstalledPlugins(): readonly InstalledPlugin[] {
    return [...this.#plugins.values()]
  }

  getPlugin(id: string): InstalledPlugin | undefined {
    return this.#plugins.get(id)
  }

  isPluginInstalled(id: string): boolean {
    return this.#plugins.has(id)
  }

  subscribe(listener: () => void): () => void {
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }

  notifyListeners(): void {
    for (const listener of this.#listeners) listener()
  }

  saveToStorage(): void {
    const stored = this.getInstalledPlugins().map(({ id, manifest }) => ({ id, manifest }))
    try {
      localStorage.setItem(storageKey, JSON.stringify(stored))
    } catch (error) {
      console.error("[PluginLoader] Failed to save plugins to storage:", error)
    }
  }

  loadFromStorage(): void {
    const text = localStore.get(storageKey)
    try {
      if (text !== null) {
        for (const { id, manifest } of storedPlugins(text)) this.register(id, manifest)
        this.notifyListeners()
      }
    } catch (error) {
      console.error("[PluginLoader] Failed to load plugins from storage:", error)
    }
    if (isDesktopApp()) this.ensureDefaultBuiltInPlugins()
  }

  /** Puts an entry back as it was, with its component. */
  restore(plugin: InstalledPlugin): void {
    this.register(plugin.id, plugin.manifest)
    this.#plugins.set(plugin.id, plugin)
    this.saveToStorage()
    this.notifyListeners()
  }

  protected register(id: string, manifest: PluginManifest): void {
    this.#plugins.set(id, { id, manifest, component: null, loaded: false })
    this.#generations.set(id, Symbol(id))
  }

  protected remove(id: string): boolean {
    return this.#plugins.delete(id)
  }

  /** Gives what notes how a load that begins now has ended. */
  protected beginLoad(id: string): (outcome: Partial<InstalledPlugin>) => void {
    const generation = this.#generations.get(id)
    return outcome => {
      const latest = this.#generations.get(id) === generation && this.#plugins.get(id)
      if (latest) {
        const { error: _, isMissing: __, ...rest } = latest
        this.#plugins.set(id, { ...rest, ...outcome })
      }
      this.notifyListeners()
    }
  }
}

/** Entries that an older version or somebody else has left are passed over. */
function storedPlugins(text: string): readonly Pick<InstalledPlugin, "id" | "manifest">[] {
  const stored: unknown = JSON.parse(text)
  if (!Array.isArray(stored)) throw new Error("The stored plugins are no list")
  return stored.filter(
    entry => typeof entry?.id === "string" && typeof entry.manifest === "object" && entry.manifest !== null,
  )
}
