import { createHash } from "node:crypto"
import { mkdir, readdir, readFile } from "node:fs/promises"
import { join } from "node:path"
import { replaceFile } from "../disk/replaceFile.ts"

/** One entry of `plugins-manifest.json`, which the build puts beside the bundles. */
export interface CataloguedPlugin {
  readonly pluginId: string
  readonly name: string
  readonly shortDescription: string
  readonly description: string
  readonly version: string
  readonly category: string
  /** What this version has brought. */
  readonly changelog?: string
}

export interface PublishedPlugin extends CataloguedPlugin {
  readonly publishedAt: string
  /** Of the bundle, as a script element's `integrity` takes it. */
  readonly integrity: string
}

const plainName = /^[\w-]+$/
const plainVersion = /^\d+(\.\d+){0,3}$/

/**
 * Every version of every plugin that a server has ever offered, as `ID/VERSION/plugin.json` with its bundle beside
 * it. Read anew for each request, since `npm run publish-plugin` adds to the folder of a running server.
 */
export class PublishedPlugins {
  readonly #folder: string

  constructor(dataFolder: string) {
    this.#folder = join(dataFolder, "plugins")
  }

  async ids(): Promise<readonly string[]> {
    return (await readdir(this.#folder).catch(() => [])).sort()
  }

  /** The newest first. */
  async versions(id: string): Promise<readonly PublishedPlugin[]> {
    if (!plainName.test(id)) return []
    const names = await readdir(join(this.#folder, id)).catch(() => [])
    const found = await Promise.all(names.map(version => this.#find(id, version)))
    return found.filter(plugin => plugin !== undefined).sort((a, b) => compareVersions(b.version, a.version))
  }

  async bundle({ pluginId, version }: PublishedPlugin): Promise<Buffer | undefined> {
    return readFile(join(this.#folder, pluginId, version, "index.js")).catch(() => undefined)
  }

  /** A version that is already there keeps its date. Gives whether its bundle was another one. */
  async publish(
    plugin: CataloguedPlugin,
    bundle: Buffer,
    { replace }: { replace: boolean },
  ): Promise<boolean> {
    const { pluginId, version } = plugin
    if (!plainName.test(pluginId) || !plainVersion.test(version))
      throw new Error(`No plugin can be called ${pluginId} ${version}`)
    const integrity = `sha256-${createHash("sha256").update(bundle).digest("base64")}`
    const former = await this.#find(pluginId, version)
    const isOther = former !== undefined && former.integrity !== integrity
    if (isOther && !replace) return true
    const published: PublishedPlugin = {
      ...plugin,
      integrity,
      publishedAt: former?.publishedAt ?? new Date().toISOString(),
    }
    const folder = join(this.#folder, pluginId, version)
    await mkdir(folder, { recursive: true })
    if (!former || isOther) await replaceFile(join(folder, "index.js"), bundle)
    await replaceFile(join(folder, "plugin.json"), JSON.stringify(published))
    return isOther
  }

  async #find(id: string, version: string): Promise<PublishedPlugin | undefined> {
    try {
      return JSON.parse(await readFile(join(this.#folder, id, version, "plugin.json"), "utf8"))
    } catch {
      return undefined
    }
  }
}

function compareVersions(one: string, other: string): number {
  return one.localeCompare(other, "en", { numeric: true })
}
