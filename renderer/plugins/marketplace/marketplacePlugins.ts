/*
 * Turns the server's plugin list into the cards of the marketplace, and filters and sorts them for
 * display. Loading joins three sources: the list from the server, the statistics of each plugin,
 * and the installed version from the plugin loader. What the server leaves out is filled with
 * defaults here, so that the views and the filter can rely on the required fields of a card.
 * Choosing is a pure function of cards and choice and can run on every render.
 */
import type { PluginEntry, PluginStats } from "../../../protocol/routes/plugins.ts"
import { routeAddress } from "../../../protocol/routes/routeAddress.ts"
import { compareAsRead } from "../../../protocol/sortKeyOf.ts"
import { pluginLoader } from "../PluginLoader.ts"
import { askPluginService, getPluginStats } from "../pluginService.ts"
import { compareDottedVersions } from "../pluginUpdates.ts"

export type MarketplacePlugin = Pick<PluginEntry, "pluginId" | "name" | "description" | "latestVersion"> &
  Partial<PluginEntry> & { /** The address of an image. */ readonly icon?: string }

export interface MarketplaceCard {
  readonly pluginId: string
  readonly name: string
  readonly description: string
  readonly author: string
  readonly icon?: string | undefined
  /**
   * The latest version on the server; the one in use is installedVersion.
   */
  readonly version: string
  readonly category: string
  readonly verified: boolean
  readonly stats?: PluginStats | undefined
  readonly installed: boolean
  /**
   * Undefined for a plugin that is not installed, and also for one the loader does not know. No
   * update is offered then.
   */
  readonly installedVersion?: string | undefined
  readonly hasUpdate: boolean
}

/**
 * A card has to carry exactly one of these names to be found under it. With another category it
 * appears under "All" only.
 */
export const marketplaceCategories = [
  "All",
  "Visualization",
  "Editor",
  "Reasoning",
  "Query",
  "Import/Export",
  "Utility",
] as const

/**
 * The keys are also the values of the select and the names of the orders in chosenCards, so a new
 * key needs a comparison there.
 */
export const sortKeys = {
  downloads: "Sort by Downloads",
  rating: "Sort by Rating",
  name: "Sort by Name",
} as const

export interface CardChoice {
  readonly search: string
  readonly category: (typeof marketplaceCategories)[number]
  readonly sort: keyof typeof sortKeys
}

/** Compares major, minor and patch; what comes after does not count. */
export function isNewerVersion(a: string, b: string): boolean {
  const main = (version: string) => version.split(".").slice(0, 3).join(".")
  return compareDottedVersions(main(a), main(b)) > 0
}

/**
 * Resolves when the statistics of all plugins have been answered; they are asked for side by side,
 * and the cards keep the server's order. A refused list rejects with status and body, which the
 * dialog shows.
 */
export async function loadMarketplaceList(
  installedPlugins: ReadonlySet<string>,
): Promise<readonly MarketplaceCard[]> {
  const address = routeAddress("GET /api/plugins", { query: { size: 50 } })
  console.log("[PluginMarketplace]", address)
  const answer = await askPluginService(address)
  if (!answer.ok) throw new Error(`HTTP ${answer.status}: ${await answer.text()}`)
  const plugins = listedIn(await answer.json())
  return Promise.all(
    plugins.map(async plugin => {
      // Missing statistics do not keep a plugin from the list; its card just has none.
      const stats = (await getPluginStats(plugin.pluginId)) ?? undefined
      const installed = installedPlugins.has(plugin.pluginId)
      const installedVersion = installed
        ? pluginLoader.getPlugin(plugin.pluginId)?.manifest.version
        : undefined
      return {
        pluginId: plugin.pluginId,
        name: plugin.name ?? "",
        description: plugin.description ?? "",
        author: plugin.author ?? "",
        icon: plugin.icon,
        version: plugin.latestVersion,
        category: plugin.category || "Utility",
        verified: plugin.verified ?? false,
        stats,
        installed,
        installedVersion,
        hasUpdate: installedVersion !== undefined && isNewerVersion(plugin.latestVersion, installedVersion),
      }
    }),
  )
}

/** Some servers answer with a page of a longer list. */
function listedIn(answer: unknown): readonly MarketplacePlugin[] {
  // An answer of null or an object without "content" gives undefined here and so ends as an empty
  // list.
  const list = Array.isArray(answer) ? answer : (answer as { content?: unknown } | null)?.content
  return Array.isArray(list) ? list : []
}

export function chosenCards(
  cards: readonly MarketplaceCard[],
  { search, category, sort }: CardChoice,
): readonly MarketplaceCard[] {
  // An empty search is part of every text and therefore lets all cards through.
  const text = search.toLowerCase()
  const orders = {
    name: (a: MarketplaceCard, b: MarketplaceCard) => compareAsRead(a.name, b.name),
    // The operands are swapped to put the highest first. Cards without statistics count as zero
    // and come after those with downloads.
    downloads: (a: MarketplaceCard, b: MarketplaceCard) =>
      (b.stats?.totalDownloads ?? 0) - (a.stats?.totalDownloads ?? 0),
    rating: (a: MarketplaceCard, b: MarketplaceCard) =>
      (b.stats?.averageRating ?? 0) - (a.stats?.averageRating ?? 0),
  }
  // Filtering makes a new array, so the sorting, which works in place, leaves the caller's cards
  // in their order.
  return cards
    .filter(card => category === "All" || card.category === category)
    .filter(({ name, description }) => [name, description].some(each => each.toLowerCase().includes(text)))
    .sort(orders[sort])
}
