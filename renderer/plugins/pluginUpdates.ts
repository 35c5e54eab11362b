/*
 * Finds installed plugins for which the server has a higher version, and keeps the result in
 * localStore for a day. A check tries that cache first, then leaves out built-in plugins and those
 * the server does not list, asks about the rest side by side and compares the versions part by
 * part. The result is stored when at least one plugin was answered for or there was none to ask
 * about.
 */
import type { RouteAnswer } from "../../protocol/routes/routes.ts"
import { localStore } from "../core/browserStorage.ts"
import { pluginLoader } from "./PluginLoader.ts"
import { builtInCategory } from "./PluginRegistry.ts"
import { offeredPlugins, readPlugin } from "./pluginService.ts"

export interface PluginUpdateInfo {
  readonly pluginId: string
  readonly name: string
  readonly installedVersion: string
  readonly latestVersion: string
}

export interface PluginUpdateCache {
  readonly checkedAt: number
  readonly updates: readonly PluginUpdateInfo[]
}

const storageKey = "kelvarin:pluginUpdateCheck"
const keptMs = 24 * 60 * 60 * 1000

/** 1 when the first version is newer, -1 when the second is; missing parts count as 0. */
export function compareDottedVersions(a: string, b: string): number {
  // Parts are compared as numbers, so 1.10 is above 1.9. parseInt takes leading digits, so
  // "3-beta" counts as 3, and a part without any counts as 0.
  const [one, other] = [a, b].map(version => version.split(".").map(part => Number.parseInt(part, 10) || 0))
  for (let index = 0; index < Math.max(one?.length ?? 0, other?.length ?? 0); index++) {
    const difference = (one?.[index] ?? 0) - (other?.[index] ?? 0)
    if (difference !== 0) return Math.sign(difference)
  }
  return 0
}

export function readPluginUpdateCache(): PluginUpdateCache | null {
  const stored = localStore.getJson(storageKey) as Partial<PluginUpdateCache> | null | undefined
  // Stored text of another shape reads as no cache, which makes the next check ask the server.
  return typeof stored?.checkedAt === "number" && Array.isArray(stored.updates)
    ? { checkedAt: stored.checkedAt, updates: stored.updates }
    : null
}

export function writePluginUpdateCache(updates: readonly PluginUpdateInfo[]): void {
  localStore.set(storageKey, JSON.stringify({ checkedAt: Date.now(), updates }))
}

export function clearPluginUpdateCache(): void {
  localStore.remove(storageKey)
}

/** Which installed plugins have a newer version; asks the server once a day at most unless forced. */
export async function checkPluginUpdates(forced = false): Promise<readonly PluginUpdateInfo[]> {
  const cache = readPluginUpdateCache()
  if (!forced && cache && Date.now() - cache.checkedAt < keptMs) return cache.updates
  const updates: PluginUpdateInfo[] = []
  // What came with the application is always the newest.
  const chosen = pluginLoader
    .getInstalledPlugins()
    .filter(({ manifest }) => manifest.category !== builtInCategory)
  // Undefined when the server does not say; the filter below then lets all chosen plugins through.
  const offered = chosen.length > 0 ? await offeredPlugins() : undefined
  const installed = chosen.filter(({ id }) => !offered || offered.has(id))
  let answered = installed.length === 0
  await Promise.all(
    installed.map(async ({ id, manifest }) => {
      // A failed read becomes null, so it drops its own plugin and does not make Promise.all
      // reject for the others.
      const record: Partial<RouteAnswer<"GET /api/plugins/{id}">> | null = await readPlugin(id).catch(
        () => null,
      )
      if (!record) return
      answered = true
      const latestVersion = record.latestVersion ?? record.manifest?.version
      if (!latestVersion || !manifest.version) return
      if (compareDottedVersions(latestVersion, manifest.version) !== 1) return
      const name = record.name ?? manifest.displayName ?? id
      // Added as the answers come in, so the order of the updates can differ from that of the
      // installed plugins.
      updates.push({ pluginId: id, name, installedVersion: manifest.version, latestVersion })
    }),
  )
  // Without a connection nothing is known, and the next start asks again.
  if (answered) writePluginUpdateCache(updates)
  return updates
}
