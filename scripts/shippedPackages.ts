/*
 * Finds the packages that reach users by reading import statements out of the source text and
 * following the dependencies in the packages' own manifests. Direct imports fill a queue, and an
 * accepted package appends its dependencies, so the loop walks a list that grows under it.
 */
import { existsSync, readdirSync, readFileSync } from "node:fs"
import { join } from "node:path"
import { fileURLToPath } from "node:url"
import { isShipped } from "./compileSources.ts"

interface ShippedPackage {
  readonly name: string
  readonly version: string
  readonly license: string
  readonly homepage: string | undefined
  readonly folder: string
  /** The package that brings it along; none for what the sources import themselves. */
  readonly neededBy: string | undefined
}

const notShipped = /^(electron$|vitest$|playwright|@playwright\/|@testing-library\/|@types\/)/
const root = fileURLToPath(new URL("..", import.meta.url))
/** What runs at the user's, as opposed to what builds or tests it. */
const shippedFolders = ["chromium-shell", "desktop", "ontology-server", "plugins", "protocol", "renderer"]
const isBuildFile = (path: string) =>
  !isShipped(path) || /(^|\/)(dist|node_modules|vite\.config\.ts|bundlePlugin\.ts)(\/|$)/.test(path)

/** Every package that the sources import, and what those need in turn. */
export function shippedPackages(): readonly ShippedPackage[] {
  const found = new Map<string, ShippedPackage>()
  const waiting = shippedFolders
    .flatMap(folder => importsIn(join(root, folder)))
    .map(name => ({ name, neededBy: undefined as string | undefined }))
  for (const { name, neededBy } of waiting) {
    const folder = join(root, "node_modules", name)
    // The first visit to a name decides its entry. Direct imports come first in the queue, so a
    // package that others need as well keeps an undefined neededBy. Skipping known names also ends
    // circular dependencies.
    if (found.has(name) || notShipped.test(name) || !existsSync(folder)) continue
    const {
      version,
      license,
      licenses,
      homepage,
      repository,
      dependencies = {},
    } = JSON.parse(readFileSync(join(folder, "package.json"), "utf8"))
    found.set(name, {
      name,
      version,
      license: typeof license === "string" ? license : (license?.type ?? licenses?.[0]?.type ?? ""),
      homepage: homepage ?? addressOf(repository),
      folder,
      neededBy,
    })
    waiting.push(...Object.keys(dependencies).map(each => ({ name: each, neededBy: name })))
  }
  return [...found.values()].sort((one, other) => one.name.localeCompare(other.name))
}

function importsIn(folder: string): string[] {
  return readdirSync(folder, { recursive: true, encoding: "utf8" })
    .filter(path => /\.(tsx?|css)$/.test(path) && !isBuildFile(path))
    .flatMap(path => {
      const text = readFileSync(join(folder, path), "utf8")
      // Keeps the package's name without any path behind it: "vitest/config" gives vitest, while a
      // scoped name keeps both parts. Relative imports do not match, and "node:fs" gives node,
      // which counts only if such a package folder exists.
      return [...text.matchAll(/(?:from|import|import\()\s*"((?:@[\w.-]+\/)?[\w-][\w.-]*)[^"]*"/g)]
    })
    .map(([, name = ""]) => name)
}

function addressOf(repository: unknown): string | undefined {
  // Object() turns a missing repository into an empty object, so reading url gives undefined
  // instead of throwing.
  const address = typeof repository === "string" ? repository : Object(repository).url
  const [, place] =
    /^(?:github:|.*github\.com[/:])?([\w-]+\/[\w.-]+?)(?:\.git)?$/.exec(String(address ?? "")) ?? []
  return place && `https://github.com/${place}`
}
