/*
 * Types the requests by which editor plugins are listed, fetched, installed and rated. `Routes`
 * merges this table with those of the other areas, and `RouteRequest` and `RouteAnswer` look
 * entries up by their key, so changing a key or field changes what callers must pass or receive.
 * These types are gone at run time and check no answer there.
 */
import type { Done } from "./answers.ts"

/** Bundles that show as tabs of the editor, and what people think of them. */
export interface PluginRoutes {
  "GET /api/plugins": { query: { size?: number }; answer: readonly PluginEntry[] }
  "GET /api/plugins/{id}": {
    answer: { pluginId: string; name: string; latestVersion: string; manifest: PluginManifest }
  }
  "GET /api/plugins/{id}/download": { query: { version?: string }; answer: Blob }
  "POST /api/plugins/{id}/install": { query: { version?: string }; answer: Done }
  "POST /api/plugins/{id}/uninstall": { answer: Done }
  "GET /api/plugins/{id}/stats": { answer: PluginStats }
  "GET /api/plugins/{id}/versions": { answer: readonly PluginVersionInfo[] }
  "POST /api/plugins/{id}/rate": { body: PluginRating; answer: Done }
  "GET /api/plugins/{id}/my-rating": { answer: PluginRating }
  "GET /api/plugins/{id}/ratings": { answer: readonly (PluginRating & { readonly username: string })[] }
}

/**
 * Carries no manifest; `GET /api/plugins/{id}` answers with that.
 */
export interface PluginEntry {
  readonly pluginId: string
  readonly name: string
  readonly description: string
  readonly latestVersion: string
  readonly author: string
  readonly category: string
  readonly verified: boolean
}

export interface PluginVersionInfo {
  /**
   * Plain text: compared as strings, "1.10.0" sorts before "1.9.0".
   */
  readonly version: string
  readonly publishedAt: string
  readonly downloads: number
  readonly changelog: string
  /** Of the bundle, as a script element's `integrity` takes it: only the bundle that it names is run. */
  readonly integrity: string
}

export interface PluginManifest {
  readonly name: string
  readonly displayName: string
  readonly version: string
  readonly description: string
  /** The bundle's entry file. */
  readonly main: string
  readonly category: string
  readonly author: string
}

export interface PluginStats {
  readonly totalDownloads: number
  /**
   * Required even when `totalRatings` is 0.
   */
  readonly averageRating: number
  readonly totalRatings: number
  readonly activeInstalls: number
}

/**
 * Both sent and received, so a field made required here must also be in the body of `rate`.
 */
export interface PluginRating {
  /**
   * The type sets no range and admits fractions.
   */
  readonly stars: number
  readonly review?: string
  readonly merits?: string
  readonly demerits?: string
  readonly recommended: boolean
}
