/*
 * Gives a folder its own package.json and a lock file cut down from the project's, then lets npm
 * install what they name. Both files have to be there before npm runs, and both draw on the files
 * in the project's root, which is how the versions stay the same.
 */
import { execFileSync } from "node:child_process"
import { readFileSync, rmSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { fileURLToPath } from "node:url"

const root = fileURLToPath(new URL("..", import.meta.url))

interface LockedPackage {
  readonly dependencies?: Readonly<Record<string, string>>
  readonly optionalDependencies?: Readonly<Record<string, string>>
  readonly dev?: boolean
}

/** Puts some of this project's packages into a folder that is to run by itself, in the versions used here. */
export function installPackages(folder: string, descriptor: object, names: readonly string[]): void {
  const { dependencies: versions } = readJson<{ dependencies: Record<string, string> }>("package.json")
  const { packages } = readJson<{ packages: Record<string, LockedPackage> }>("package-lock.json")
  const dependencies = Object.fromEntries(names.map(name => [name, versions[name]]))
  // Goes into both files, because `npm ci` stops when package.json and the lock file disagree. The
  // entry "" in the lock file stands for the folder itself.
  const own = { ...descriptor, dependencies }
  const locked = { "": own, ...lockedFor(names, packages) }
  writeJson(join(folder, "package.json"), own)
  writeJson(join(folder, "package-lock.json"), { lockfileVersion: 3, requires: true, packages: locked })
  rmSync(join(folder, "node_modules"), { recursive: true, force: true })
  // On Windows npm is a command script, which needs a shell to start.
  execFileSync("npm", ["ci", "--omit=dev", "--no-audit", "--no-fund", "--loglevel=error"], {
    cwd: folder,
    stdio: "inherit",
    shell: process.platform === "win32",
  })
}

/** The packages with all that they need, as the lock file has them. */
function lockedFor(names: readonly string[], packages: Readonly<Record<string, LockedPackage>>) {
  const found = new Map<string, LockedPackage>()
  const include = (name: string, from: string): void => {
    // As Node looks for a package: first within the one that asks, then outwards.
    for (let at = from; ; at = at.slice(0, Math.max(0, at.lastIndexOf("node_modules/") - 1))) {
      const path = `${at && `${at}/`}node_modules/${name}`
      const entry = packages[path]
      if (entry) {
        // Ends the recursion where packages need each other in a circle.
        if (found.has(path)) return
        found.set(path, entry)
        for (const needed of Object.keys({ ...entry.dependencies, ...entry.optionalDependencies }))
          include(needed, path)
      }
      // A package that is not found at the root either is passed over, as an optional one may be.
      if (entry || !at) return
    }
  }
  for (const name of names) include(name, "")
  return Object.fromEntries([...found].sort(([one], [other]) => one.localeCompare(other)))
}

function readJson<Content>(name: string): Content {
  return JSON.parse(readFileSync(join(root, name), "utf8"))
}

function writeJson(path: string, content: unknown): void {
  writeFileSync(path, `${JSON.stringify(content, null, 2)}\n`)
}
