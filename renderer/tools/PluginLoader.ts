/*
 * Keeps the register of installed plugins and turns a plugin's bundle into a React component.
 * Entries come from storage, from an installation or from the desktop defaults, and start without
 * a component. loadPlugin then checks that the server has the plugin, publishes the page's
 * libraries, appends the bundle's script and picks the component off window by its known name.
 * Entries are replaced and not changed in place, and subscribers are called so that they can read
 * the list again. Ratings and figures go straight to the server and leave the register alone.
 */
import type { ComponentType } from "react"
import type { PluginEntry, PluginManifest, PluginRating, PluginStats } from "../../protocol/routes/plugins.ts"
import { type RouteAddress, routeAddress } from "../../protocol/routes/routeAddress.ts"
import { getGatewayUrl } from "../core/apiAddress.ts"
import { apiClient } from "../core/apiClient.ts"
import { localStore } from "../core/browserStorage.ts"
import { delay } from "../core/delay.ts"
import { isDesktopApp } from "../core/hostEnvironment.ts"
import { failureStatus } from "../core/serverAnswers.ts"
import { publishPluginGlobals } from "./pluginGlobals.ts"
import { BUILT_IN_PLUGIN_IDS, isBuiltIn, PLUGIN_GLOBAL_NAMES } from "./pluginIds.ts"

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

const storageKey = "kelvarin_installed_plugins"
const RETRY_MS = 1500
const loginFirst = "Please log in to rate plugins"

/** Which plugins are installed, and their components once their bundles have run. */
export class PluginLoader {
  /**
   * A Map keeps the order of first insertion, so a plugin installed again keeps its place in the
   * list.
   */
  readonly #registry = new Map<string, InstalledPlugin>()
  /** Changes when an entry is made anew, so that a load under way does not write into the new one. */
  readonly #generations = new Map<string, symbol>()
  readonly #listeners = new Set<() => void>()
  /**
   * Set just while a request for the list is under way.
   */
  #offered: Promise<ReadonlySet<string> | undefined> | undefined

  getAuthToken(): string | null {
    return localStore.get("authToken")
  }

  /**
   * Used where the server's own manifest is not at hand. The display name comes from the id:
   * "swrl-rules" becomes "swrl rules" and then "Swrl Rules".
   */
  defaultBuiltinManifest(id: string): PluginManifest {
    return {
      name: id,
      displayName: id.replaceAll("-", " ").replace(/\b\w/g, letter => letter.toUpperCase()),
      version: "1.0.0",
      description: "Built-in plugin",
      main: "./index.js",
      category: "Built-in",
      author: "Kelvarin Studio",
    }
  }

  /**
   * Adds what is absent and leaves existing entries with their manifests and components. When
   * nothing is absent, neither the storage nor the listeners are touched.
   */
  ensureDefaultBuiltInPlugins(): void {
    const missing = BUILT_IN_PLUGIN_IDS.filter(id => !this.#registry.has(id))
    for (const id of missing) this.#register(id, this.defaultBuiltinManifest(id))
    if (missing.length === 0) return
    this.saveToStorage()
    this.notifyListeners()
  }

  getInstalledPlugins(): readonly InstalledPlugin[] {
    // A new array on each call, so its identity says nothing about a change; an entry keeps its
    // identity until it is replaced.
    return [...this.#registry.values()]
  }

  isPluginInstalled(id: string): boolean {
    return this.#registry.has(id)
  }

  subscribe(listener: () => void): () => void {
    this.#listeners.add(listener)
    // Listeners are a Set: one function subscribed twice is called once, and a single unsubscribe
    // ends both.
    return () => this.#listeners.delete(listener)
  }

  notifyListeners(): void {
    for (const listener of this.#listeners) listener()
  }

  saveToStorage(): void {
    // Components are functions and cannot be stored as JSON, and the state of a load belongs to
    // this session, so just the id and manifest are kept.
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
        // storedPlugins throws before the loop begins when the text is not a JSON list, so
        // unreadable storage registers nothing.
        for (const { id, manifest } of storedPlugins(text)) this.#register(id, manifest)
        this.notifyListeners()
      }
    } catch (error) {
      console.error("[PluginLoader] Failed to load plugins from storage:", error)
    }
    // Comes after the stored entries, so that those win over the defaults, and outside the try, so
    // that it also happens when the storage could not be read.
    if (isDesktopApp()) this.ensureDefaultBuiltInPlugins()
  }

  /** Takes over what the server says of a plugin that came with the application. */
  adoptManifest(id: string, manifest: PluginManifest): void {
    const plugin = this.#registry.get(id)
    if (!plugin) return
    // Keeps the component and, unlike #register, the generation, so a load under way can still
    // write its outcome. Listeners are not called here.
    this.#registry.set(id, { ...plugin, manifest })
    this.saveToStorage()
  }

  async installPlugin(id: string, version?: string): Promise<void> {
    try {
      // A built-in plugin falls back to its default manifest and can be installed without the
      // server. For others a failed request throws here, before anything has been registered.
      const manifest = isBuiltIn(id)
        ? await this.#builtInManifest(id)
        : await this.#downloadedManifest(id, version)
      // The record is asked for without a version, so a requested one is written over what the
      // record says. Registering again also drops the component of the former version.
      this.#register(id, version ? { ...manifest, version } : manifest)
      this.saveToStorage()
      const query = { version: version ?? manifest.version }
      await this.#record(routeAddress("POST /api/plugins/{id}/install", { params: { id }, query }))
      this.notifyListeners()
      console.log(`[PluginLoader] ✅ Installed plugin: ${id}`)
    } catch (error) {
      console.error(`[PluginLoader] ❌ Failed to install plugin ${id}:`, error)
      throw error
    }
  }

  async uninstallPlugin(id: string): Promise<void> {
    // An unknown id ends here, so a second call neither saves nor reports anything.
    if (!this.#registry.delete(id)) return
    this.saveToStorage()
    // The entry is already gone and saved, so a failed report cannot undo the removal; listeners
    // hear of it once this request has settled.
    await this.#record(routeAddress("POST /api/plugins/{id}/uninstall", { params: { id } }))
    this.notifyListeners()
  }

  /** The plugin's component, or null when there is none to be had. */
  async loadPlugin(id: string): Promise<PluginComponent | null> {
    const plugin = this.#registry.get(id)
    if (!plugin) {
      console.log(`[PluginLoader] Plugin not found: ${id}`)
      return null
    }
    // An entry that failed or was missing does not stop here, so calling again is how a load is
    // retried.
    if (plugin.loaded && plugin.component) return plugin.component
    // Taken before the first await, so that it belongs to the entry this load began with.
    const generation = this.#generations.get(id)
    const settle = (outcome: Partial<InstalledPlugin>) => {
      // Empty when the entry was made anew or removed during the load. The outcome is then
      // dropped, so a late load cannot bring back a removed plugin or mark a new version as
      // loaded.
      const latest = this.#generations.get(id) === generation && this.#registry.get(id)
      if (latest) {
        // The marks of the last load are taken off first: a plugin once missing that now loads
        // ends with loaded true and no isMissing.
        const { error: _, isMissing: __, ...rest } = latest
        this.#registry.set(id, { ...rest, ...outcome })
      }
      this.notifyListeners()
    }
    try {
      const globalName = PLUGIN_GLOBAL_NAMES.get(id)
      // A bundle that could never be shown does not run either.
      if (!globalName) throw new Error(`Unknown plugin library name for ${id}`)
      const offered = await this.offeredPlugins()
      // An unknown list does not stop the load; just a list that lacks the id does. That is no
      // error, so the entry gets a mark instead of a message.
      if (offered && !offered.has(id)) {
        settle({ isMissing: true })
        return null
      }
      // Has to come before the script, since the bundle needs these globals as soon as it runs.
      await publishPluginGlobals()
      const address = routeAddress("GET /api/plugins/{id}/download", { params: { id } })
      await this.#runBundle(id, getGatewayUrl() + address)
      // A script's load event fires even if it threw while running, so the global itself has to be
      // looked for.
      const library: unknown = Reflect.get(window, globalName)
      if (!library) throw new Error(`Plugin ${id} library not found on window`)
      const component = componentOf(library)
      settle({ component, loaded: true })
      return component
    } catch (error) {
      console.error(`[PluginLoader] Failed to load plugin ${id}:`, error)
      // Something thrown that is no Error, or an Error without a message, becomes "Unknown error",
      // so a failed entry has a text to show.
      settle({ error: (error instanceof Error && error.message) || "Unknown error" })
      return null
    }
  }

  /** Which plugins the server has; undefined when it does not say. Whoever asks meanwhile gets the same answer. */
  offeredPlugins(): Promise<ReadonlySet<string> | undefined> {
    // #askOffered catches its own failures, so those who share this promise need not handle a
    // rejection.
    this.#offered ??= this.#askOffered().finally(() => {
      this.#offered = undefined
    })
    return this.#offered
  }

  async #askOffered(): Promise<ReadonlySet<string> | undefined> {
    try {
      const answer = await this.#fetch(routeAddress("GET /api/plugins", { query: { size: 1000 } }))
      // Joins the path of a failed connection and gives undefined. An empty set would instead mark
      // all plugins as missing.
      if (!answer.ok) throw new Error(answer.statusText)
      const plugins = (await answer.json()) as readonly PluginEntry[]
      return new Set(plugins.map(({ pluginId }) => pluginId))
    } catch (error) {
      console.warn("[PluginLoader] The list of plugins cannot be had:", error)
      return undefined
    }
  }

  loadScriptFromUrl(url: string): Promise<void> {
    return new Promise((resolve, reject) => {
      const script = document.createElement("script")
      script.src = url
      script.addEventListener("load", () => resolve())
      script.addEventListener("error", () => reject(new Error(`Failed to load script: ${url}`)))
      // The browser starts to fetch when the element joins the document, by which time both
      // listeners are in place.
      document.head.append(script)
    })
  }

  async ratePlugin(
    id: string,
    stars: number,
    review: string,
    merits: string,
    demerits: string,
    recommended: boolean,
  ): Promise<void> {
    if (!this.getAuthToken()) throw new Error(loginFirst)
    try {
      const body = { stars, review, merits, demerits, recommended }
      await apiClient.request("POST /api/plugins/{id}/rate", { params: { id }, body })
      console.log(`[PluginLoader] Rated ${id} with ${stars} stars`)
    } catch (error) {
      console.error("[PluginLoader] Failed to rate plugin:", error)
      // Having a token is not enough, as the server may refuse it; the user then reads the same
      // request to log in as without one.
      const isRefused = failureStatus(error) === 401 || String(error).includes("Unauthorized")
      throw isRefused ? new Error(loginFirst) : error
    }
  }

  async getUserRating(id: string): Promise<PluginRating | null> {
    if (!this.getAuthToken()) return null
    try {
      return await apiClient.request("GET /api/plugins/{id}/my-rating", { params: { id } })
    } catch (error) {
      // Not being logged in and having no rating yet are ordinary cases, so they are not logged.
      const isNone = [401, 404, 204].includes(Number(failureStatus(error)))
      if (!isNone) console.warn("[PluginLoader] Failed to get user rating:", error)
      return null
    }
  }

  async getPluginRatings(id: string): Promise<readonly PluginRating[]> {
    const address = routeAddress("GET /api/plugins/{id}/ratings", { params: { id } })
    // A failed request gives null in #read and an empty list here, so a caller cannot tell it from
    // a plugin without ratings.
    return (await this.#read("ratings", address)) ?? []
  }

  getPluginStats(id: string): Promise<PluginStats | null> {
    return this.#read("stats", routeAddress("GET /api/plugins/{id}/stats", { params: { id } }))
  }

  async #read<Answer>(what: string, address: RouteAddress<Answer>): Promise<Answer | null> {
    try {
      const answer = await this.#fetch(address)
      if (!answer.ok) throw new Error(`Failed to get ${what}: ${answer.statusText}`)
      return (await answer.json()) as Answer
    } catch (error) {
      console.error("[PluginLoader]", error)
      return null
    }
  }

  /**
   * Starts an entry over, with no component and a new generation; loads begun before this no
   * longer write to it.
   */
  #register(id: string, manifest: PluginManifest): void {
    this.#registry.set(id, { id, manifest, component: null, loaded: false })
    this.#generations.set(id, Symbol(id))
  }

  async #builtInManifest(id: string): Promise<PluginManifest> {
    try {
      const answer = await this.#fetch(pluginAddress(id))
      // A bad status and a failed connection both end in the default manifest, so this method does
      // not reject for either.
      if (answer.ok) return manifestIn(await answer.json())
      console.warn("[PluginLoader] Could not fetch metadata from backend, using default manifest")
    } catch (error) {
      console.warn("[PluginLoader] Backend request failed, using default manifest:", error)
    }
    return this.defaultBuiltinManifest(id)
  }

  async #downloadedManifest(id: string, version: string | undefined): Promise<PluginManifest> {
    const query = version ? { version } : {}
    // Asked first to learn whether this version can be had at all. The body is not read; the
    // manifest comes from the plugin's record.
    const download = await this.#fetch(
      routeAddress("GET /api/plugins/{id}/download", { params: { id }, query }),
    )
    if (!download.ok) throw new Error(`Failed to download plugin: ${download.statusText}`)
    const record = await this.#fetch(pluginAddress(id))
    if (!record.ok) throw new Error(`Failed to fetch manifest: ${record.statusText}`)
    return manifestIn(await record.json())
  }

  async #record(address: RouteAddress): Promise<void> {
    // fetch rejects when no answer comes, not for a bad status, so just the former is logged here.
    // Neither fails the installation or removal being reported.
    await this.#fetch(address, { method: "POST" }).catch(error =>
      console.warn("[PluginLoader] Failed to track it on the backend:", address, error),
    )
  }

  async #runBundle(id: string, address: string): Promise<void> {
    // The address must come without a query, because the second one adds its own: ".../download"
    // becomes ".../download?_t=" and the current time in milliseconds. The desktop application
    // makes one attempt.
    const addresses = isDesktopApp() ? [address] : [address, `${address}?_t=`]
    for (const [index, url] of addresses.entries()) {
      console.log(`[PluginLoader] Loading ${id}, attempt ${index + 1} of ${addresses.length}: ${url}`)
      try {
        // A second attempt gets past an answer that was kept.
        return await this.loadScriptFromUrl(index === 0 ? url : url + Date.now())
      } catch (error) {
        // The error of the last attempt goes out to loadPlugin, which puts it into the entry; an
        // earlier one is followed by a wait of 1500 ms.
        if (index === addresses.length - 1) throw error
        await delay(RETRY_MS)
      }
    }
  }

  #fetch(address: RouteAddress, options: RequestInit = {}): Promise<Response> {
    const token = this.getAuthToken()
    // The headers come after the spread options and replace any given there. Without a token the
    // inner spread adds nothing, and no Authorization header is sent.
    return fetch(getGatewayUrl() + address, {
      ...options,
      headers: { "Content-Type": "application/json", ...(token && { Authorization: `Bearer ${token}` }) },
    })
  }
}

/**
 * The instance that the page shares. It is empty until loadFromStorage or another of its methods
 * fills it.
 */
export const pluginLoader = new PluginLoader()

/** Entries that an older version or somebody else has left are passed over. */
function storedPlugins(text: string): readonly Pick<InstalledPlugin, "id" | "manifest">[] {
  const stored: unknown = JSON.parse(text)
  if (!Array.isArray(stored)) throw new Error("The stored plugins are no list")
  // The ?. lets null and numbers in the list fail the test without throwing, and null needs a
  // check of its own because its typeof is "object".
  return stored.filter(
    entry => typeof entry?.id === "string" && typeof entry.manifest === "object" && entry.manifest !== null,
  )
}

/** Where the server tells what it knows of a plugin. */
export function pluginAddress(id: string) {
  return routeAddress("GET /api/plugins/{id}", { params: { id } })
}

/**
 * Takes both shapes of answer: a record that holds a manifest, and one that is itself the
 * manifest.
 */
function manifestIn(record: PluginManifest & { readonly manifest?: PluginManifest }): PluginManifest {
  return record.manifest ?? record
}

function componentOf(library: unknown): PluginComponent {
  // A bundle's global may be a module with a default export or the component itself. Components
  // made by memo or forwardRef are objects too, but have no "default" and are taken as they are.
  const isModule = typeof library === "object" && library !== null && "default" in library
  return (isModule ? library.default : library) as PluginComponent
}
