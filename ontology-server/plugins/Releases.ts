/*
 * Tells which installers can be downloaded, finds their files and counts events by platform. What
 * is on offer follows from releases.json together with the files that really lie in the folder.
 * The list is read again at each call, so a new release shows without a restart. Counts go to a
 * file of their own, one change per turn.
 */
import { readFile, stat } from "node:fs/promises"
import { basename, join } from "node:path"
import type { DownloadEntry, DownloadInfo, SystemRequirements } from "../../protocol/routes/help.ts"
import { readNotes } from "../disk/readRecord.ts"
import { replaceFile } from "../disk/replaceFile.ts"
import { Turns } from "../Turns.ts"

/**
 * Both the type of platforms and the order in which info goes through them come from this list, so
 * a new platform has to be added here.
 */
export const releasePlatforms = [
  "windows-x64",
  "linux-x64",
  "mac-arm64",
  "mac-x64",
  "linux-deb",
  "linux-deb-arm64",
  "linux-flatpak",
  "linux-arm64",
] as const

export type ReleasePlatform = (typeof releasePlatforms)[number]

/** An entry of `releases.json`, which whoever publishes a release puts beside the installers. */
interface Release {
  readonly version: string
  readonly filename: string
  readonly releaseNotes?: string
  readonly publishedAt?: string
}

export interface ReleaseList extends Partial<Record<ReleasePlatform, Release>> {
  readonly systemRequirements?: SystemRequirements
}

/** The installers that lie in a folder, and how often they were asked for. */
export class Releases {
  readonly #folder: string
  readonly #turns = new Turns()

  constructor(dataFolder: string) {
    this.#folder = join(dataFolder, "downloads")
  }

  async info(): Promise<DownloadInfo> {
    const list = await this.#list()
    const latest: Record<string, DownloadEntry> = {}
    for (const platform of releasePlatforms) {
      const file = await this.file(platform)
      const release = list[platform]
      // A release that is listed but whose file is missing is left out, as is a platform without
      // an entry.
      if (file && release)
        latest[platform] = {
          version: release.version,
          filename: release.filename,
          size: file.size,
          releaseNotes: release.releaseNotes ?? "",
          publishedAt: release.publishedAt ?? "",
          downloadUrl: `/api/downloads/${platform}`,
        }
    }
    return { latest, systemRequirements: list.systemRequirements }
  }

  async file(platform: ReleasePlatform) {
    const name = (await this.#list())[platform]?.filename
    return name === undefined ? undefined : this.#find(name)
  }

  /** Of the updater's feed; such a name comes from outside. */
  updateFile(name: string) {
    // The pattern admits no slashes, so a name can't lead into another folder by a path. Two dots
    // alone do pass, but they name a folder, and #find gives undefined for anything that isn't a
    // file.
    return /^[\w.() -]+$/.test(name) ? this.#find(join("updates", "win", name)) : undefined
  }

  /** By platform, day and event. Nobody's address is kept. */
  count(platform: ReleasePlatform, event: string): Promise<void> {
    return this.#turns.run(async () => {
      const path = join(this.#folder, "counts.json")
      const counts = await readNotes<Record<string, number>>(path, {})
      // The day is that of UTC, not of the server's time zone. The first event under a key counts
      // from 0 to 1.
      const key = `${new Date().toISOString().slice(0, 10)} ${platform} ${event}`
      await replaceFile(
        path,
        Buffer.from(JSON.stringify({ ...counts, [key]: (counts[key] ?? 0) + 1 })),
      ).catch(
        // Without the folder there is nothing to count either.
        () => {},
      )
    })
  }

  async #find(name: string): Promise<{ path: string; name: string; size: number } | undefined> {
    const path = join(this.#folder, name)
    const found = await stat(path).catch(() => undefined)
    // The name is given without its folders, so a file of the updater's feed loses "updates/win".
    return found?.isFile() ? { path, name: basename(name), size: found.size } : undefined
  }

  async #list(): Promise<ReleaseList> {
    // A missing list is normal and means no releases. One that isn't valid JSON is logged and then
    // treated the same way.
    const text = await readFile(join(this.#folder, "releases.json"), "utf8").catch(() => "{}")
    try {
      return JSON.parse(text)
    } catch (error) {
      console.error("releases.json cannot be read:", error)
      return {}
    }
  }
}
