/*
 * Archives the built application with tar and writes a release list beside it. The version from
 * package.json, the system and the processor type make up the file name: version 1.2.0 on 64-bit
 * Linux gives kelvarin-studio-1.2.0-linux-x64.tar.gz.
 */
import { execFileSync } from "node:child_process"
import { mkdirSync, readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { fileURLToPath } from "node:url"
import type { ReleaseList, ReleasePlatform } from "../ontology-server/plugins/Releases.ts"

/** Packs what `npm run package` has built, for the `downloads` folder of a server. */
const root = fileURLToPath(new URL("..", import.meta.url))
const { version } = JSON.parse(readFileSync(join(root, "package.json"), "utf8"))
const systems: Partial<Record<NodeJS.Platform, string>> = { win32: "windows", darwin: "mac", linux: "linux" }
const platform = `${systems[process.platform]}-${process.arch}` as ReleasePlatform
const folder = join(root, "build/downloads")
const filename = `kelvarin-studio-${version}-${platform}.tar.gz`
mkdirSync(folder, { recursive: true })
// With -C the paths in the archive begin at the application's folder instead of the root of the
// disk. A failing tar throws, so no list is then written for it.
execFileSync("tar", ["-czf", join(folder, filename), "-C", join(root, "build"), "Kelvarin Studio"])
const releases: ReleaseList = { [platform]: { version, filename, publishedAt: new Date().toISOString() } }
writeFileSync(join(folder, "releases.json"), `${JSON.stringify(releases, null, 2)}\n`)
console.log(`✓  ${join("build/downloads", filename)}: copy this folder into the server's data folder.`)
