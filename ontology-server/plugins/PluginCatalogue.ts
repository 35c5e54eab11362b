/*
 * Offers the published plugins and keeps account of who installed and rated them. Plugins and
 * their bundles come from PublishedPlugins, while the figures lie in one JSON file, by plugin and
 * then by user. Listing or finding plugins first takes in those that came with the server. Figures
 * are read from the file for each question, and both kinds of change go through #change.
 */
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import type { PluginRating, PluginStats, PluginVersionInfo } from "../../protocol/routes/plugins.ts"
import { readNotes } from "../disk/readRecord.ts"
import { replaceFile } from "../disk/replaceFile.ts"
import type { User } from "../projects/User.ts"
import { Turns } from "../Turns.ts"
import { type CataloguedPlugin, type PublishedPlugin, PublishedPlugins } from "./PublishedPlugins.ts"

interface Figures {
  /** By user, who counts once however often they install it. */
  readonly installers?: Readonly<
    Record<string, { readonly hasIt: boolean; readonly versions: readonly string[] }>
  >
  /** By user, one each. */
  readonly ratings: Readonly<Record<string, PluginRating & { readonly username: string }>>
}

/**
 * Stands in for a plugin that nobody has installed or rated yet.
 */
const noFigures: Figures = { ratings: {} }

/** The plugins that this server offers, and how they are received. */
export class PluginCatalogue {
  readonly #bundledFolder: string | undefined
  readonly #published: PublishedPlugins
  readonly #file: string
  readonly #turns = new Turns()
  /**
   * Shared by requests that come while the bundled plugins are being taken in, so that they wait
   * for the same run. It is undefined before the first attempt and again after a failed one.
   */
  #bundledAreIn: Promise<boolean> | undefined

  constructor(dataFolder: string, bundledFolder: string | undefined) {
    this.#bundledFolder = bundledFolder
    this.#published = new PublishedPlugins(dataFolder)
    this.#file = join(dataFolder, "plugins.json")
  }

  /** The newest version of each. */
  async all(): Promise<readonly PublishedPlugin[]> {
    await this.#takeInBundled()
    const ids = await this.#published.ids()
    // Versions come newest first. A folder without a readable version gives undefined here and is
    // filtered out below.
    const newest = await Promise.all(ids.map(async id => (await this.#published.versions(id))[0]))
    return newest.filter(plugin => plugin !== undefined)
  }

  /** The newest, or the version that is asked for. */
  async find(id: string, version?: string): Promise<PublishedPlugin | undefined> {
    await this.#takeInBundled()
    const versions = await this.#published.versions(id)
    return version === undefined ? versions[0] : versions.find(plugin => plugin.version === version)
  }

  bundle(plugin: PublishedPlugin): Promise<Buffer | undefined> {
    return this.#published.bundle(plugin)
  }

  async versions(id: string): Promise<readonly PluginVersionInfo[]> {
    // A version's downloads are the users who ever had it, so one person can count for several
    // versions but once for each.
    const installers = Object.values((await this.#read())[id]?.installers ?? {})
    return (await this.#published.versions(id)).map(
      ({ version, publishedAt, integrity, changelog = "" }) => ({
        version,
        publishedAt,
        integrity,
        changelog,
        downloads: installers.filter(({ versions }) => versions.includes(version)).length,
      }),
    )
  }

  async stats({ pluginId }: PublishedPlugin): Promise<PluginStats> {
    // Removing a plugin lowers the active installs but not the downloads: a user who installed 1.0
    // and 1.1 and then removed the plugin counts as 1 download in total, 0 active installs, and 1
    // download for each of the two versions.
    const { installers = {}, ratings } = (await this.#read())[pluginId] ?? noFigures
    const stars = Object.values(ratings).map(rating => rating.stars)
    return {
      totalDownloads: Object.keys(installers).length,
      activeInstalls: Object.values(installers).filter(({ hasIt }) => hasIt).length,
      totalRatings: stars.length,
      averageRating: stars.length === 0 ? 0 : stars.reduce((sum, each) => sum + each, 0) / stars.length,
    }
  }

  async ratings({ pluginId }: PublishedPlugin): Promise<Figures["ratings"]> {
    return (await this.#read())[pluginId]?.ratings ?? {}
  }

  /** Notes that somebody has installed the plugin, or has it no more. Strangers don't count. */
  async noteInstaller(plugin: PublishedPlugin, { id }: User, hasIt: boolean): Promise<void> {
    if (!id) return
    await this.#change(plugin, ({ installers = {} }) => {
      // A removal by somebody who was never noted as an installer must not create an entry, as
      // that would count as a download.
      if (!hasIt && !installers[id]) return {}
      // The earlier versions are kept on removal too, and the set keeps a repeated install from
      // listing a version twice.
      const versions = new Set(installers[id]?.versions)
      if (hasIt) versions.add(plugin.version)
      return { installers: { ...installers, [id]: { hasIt, versions: [...versions] } } }
    })
  }

  /**
   * Rating again replaces the user's former rating. The name is stored as it is at that moment.
   */
  rate(plugin: PublishedPlugin, user: User, rating: PluginRating): Promise<void> {
    return this.#change(plugin, ({ ratings }) => ({
      ratings: { ...ratings, [user.id]: { ...rating, username: user.name } },
    }))
  }

  /**
   * What came with this server joins what it has offered before. The build may still be laying it out, and then the
   * next request tries again.
   */
  async #takeInBundled(): Promise<void> {
    this.#bundledAreIn ??= this.#publishBundled()
    if (!(await this.#bundledAreIn)) this.#bundledAreIn = undefined
  }

  async #publishBundled(): Promise<boolean> {
    const folder = this.#bundledFolder
    // Without a folder there is nothing to wait for, so this counts as done and isn't tried again.
    if (!folder) return true
    try {
      const text = await readFile(join(folder, "plugins-manifest.json"), "utf8")
      for (const plugin of JSON.parse(text) as readonly CataloguedPlugin[]) {
        const bundle = await readFile(join(folder, plugin.pluginId, "index.js"))
        // Replacing lets a rebuilt bundle take the place of a stored one with the same version,
        // which keeps its date. So a run that stopped halfway can start again from the top.
        await this.#published.publish(plugin, bundle, { replace: true })
      }
      return true
    } catch (error) {
      console.warn("A plugin cannot be offered:", error instanceof Error ? error.message : error)
      return false
    }
  }

  async close(): Promise<void> {
    await this.#turns.finished()
  }

  /**
   * The given function returns just the fields that change; the others, and the other plugins, are
   * carried over.
   */
  #change({ pluginId }: PublishedPlugin, change: (figures: Figures) => Partial<Figures>): Promise<void> {
    return this.#turns.run(async () => {
      // Read inside the turn, not before it: a change based on figures read earlier would
      // overwrite what another change had written meanwhile.
      const all = await this.#read()
      const figures = all[pluginId] ?? noFigures
      const changed = { ...all, [pluginId]: { ...figures, ...change(figures) } }
      await replaceFile(this.#file, JSON.stringify(changed))
    })
  }

  #read(): Promise<Readonly<Record<string, Figures>>> {
    return readNotes(this.#file, {})
  }
}
