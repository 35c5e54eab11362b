/*
 * Joins two sources: a manifest in the plugin folder, which says what is on offer, and one JSON
 * file in the data folder, which holds counts and ratings by plugin id. Both are read from disk at
 * each call, so nothing is cached here. Callers get an entry from the manifest first and pass it
 * to the other methods, which use its id as the key. Whatever alters the figures goes through one
 * queue, which has to be awaited by closing before shutdown.
 */
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import type { PluginRating, PluginStats } from "../../protocol/routes/plugins.ts"
import { replaceFile } from "./replaceFile.ts"
import { Turns } from "./Turns.ts"
import type { User } from "./User.ts"

/** One entry of `plugins-manifest.json`, which the build puts beside the bundles. */
export interface CataloguedPlugin {
  readonly pluginId: string
  readonly name: string
  readonly shortDescription: string
  readonly description: string
  readonly version: string
  readonly category: string
}

interface Figures {
  readonly downloads: number
  readonly installs: number
  /** By user, one each. */
  readonly ratings: Readonly<Record<string, PluginRating & { readonly username: string }>>
}

/**
 * Stands in for a plugin that has no figures yet, so that its first install counts from 0.
 */
const noFigures: Figures = { downloads: 0, installs: 0, ratings: {} }

/** The plugins that this server offers, and how they are received. */
export class PluginCatalogue {
  readonly #folder: string | undefined
  readonly #file: string
  readonly #turns = new Turns()

  constructor(dataFolder: string, folder: string | undefined) {
    this.#folder = folder
    this.#file = join(dataFolder, "plugins.json")
  }

  /**
   * Without a folder, or when the manifest can't be read or parsed, the catalogue is empty instead
   * of failing. Should an id occur twice, the later entry wins.
   */
  async #readManifest(): Promise<ReadonlyMap<string, CataloguedPlugin>> {
    if (!this.#folder) return new Map()
    try {
      const text = await readFile(join(this.#folder, "plugins-manifest.json"), "utf8")
      const list: readonly CataloguedPlugin[] = JSON.parse(text)
      return new Map(list.map(plugin => [plugin.pluginId, plugin]))
    } catch (error) {
      console.warn("There are no plugins to offer:", error instanceof Error ? error.message : error)
      return new Map()
    }
  }

  async all(): Promise<readonly CataloguedPlugin[]> {
    return [...(await this.#readManifest()).values()]
  }

  /** Only what the manifest names: ids come from requests and would else be paths. */
  async find(id: string): Promise<CataloguedPlugin | undefined> {
    return (await this.#readManifest()).get(id)
  }

  /**
   * The id becomes a folder name here, so the entry has to come from the manifest and not from a
   * request.
   */
  async bundle({ pluginId }: CataloguedPlugin): Promise<Buffer | undefined> {
    return readFile(join(this.#folder ?? "", pluginId, "index.js")).catch(() => undefined)
  }

  async stats({ pluginId }: CataloguedPlugin): Promise<PluginStats> {
    const { downloads, installs, ratings } = (await this.#read())[pluginId] ?? noFigures
    const stars = Object.values(ratings).map(rating => rating.stars)
    return {
      totalDownloads: downloads,
      activeInstalls: installs,
      totalRatings: stars.length,
      averageRating: stars.length === 0 ? 0 : stars.reduce((sum, each) => sum + each, 0) / stars.length,
    }
  }

  async ratings({ pluginId }: CataloguedPlugin): Promise<Figures["ratings"]> {
    return (await this.#read())[pluginId]?.ratings ?? {}
  }

  countInstall(plugin: CataloguedPlugin): Promise<void> {
    return this.#change(plugin, ({ downloads, installs }) => ({
      downloads: downloads + 1,
      installs: installs + 1,
    }))
  }

  countUninstall(plugin: CataloguedPlugin): Promise<void> {
    // Downloads stay as they are: one install and two uninstalls leave 1 download and 0 installs.
    return this.#change(plugin, ({ installs }) => ({ installs: Math.max(0, installs - 1) }))
  }

  rate(plugin: CataloguedPlugin, user: User, rating: PluginRating): Promise<void> {
    return this.#change(plugin, ({ ratings }) => ({
      ratings: { ...ratings, [user.id]: { ...rating, username: user.name } },
    }))
  }

  async close(): Promise<void> {
    await this.#turns.finished()
  }

  #change({ pluginId }: CataloguedPlugin, change: (figures: Figures) => Partial<Figures>): Promise<void> {
    return this.#turns.run(async () => {
      // Read within the turn, as figures from before it could lack what an earlier change wrote.
      const all = await this.#read()
      const figures = all[pluginId] ?? noFigures
      // `change` returns just the fields that differ; the others, and all other plugins, are
      // carried over.
      const changed = { ...all, [pluginId]: { ...figures, ...change(figures) } }
      await replaceFile(this.#file, JSON.stringify(changed))
    })
  }

  async #read(): Promise<Readonly<Record<string, Figures>>> {
    const text = await readFile(this.#file, "utf8").catch(() => "{}")
    try {
      return JSON.parse(text)
    } catch {
      // Counts are no reason to refuse a plugin.
      return {}
    }
  }
}
