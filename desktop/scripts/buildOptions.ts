/*
 * Turns the arguments of the build driver into one `BuildOptions` object and writes its help text.
 * Each flag stands in a table with the options it switches on; `parseBuildOptions` lays these over
 * the defaults from left to right and afterwards adds the steps that an installer or a portable
 * folder needs. The help comes from a table of its own, so a new flag has to be entered there as
 * well.
 */
import { join } from "node:path"

export type InstallerPlatform = "win" | "mac" | "linux"

/** What Node calls each of them. */
export const systems = { win: "win32", mac: "darwin", linux: "linux" } as const

/** What a run of the build driver does, in the order in which it prints it. */
export interface BuildOptions {
  java: boolean
  web: boolean
  resources: boolean
  /**
   * Starts no step by itself; it is handed on to `prepare-resources` when that runs.
   */
  buildJavaInResources: boolean
  renderer: boolean
  installer: boolean
  portable: boolean
  /**
   * Stays null unless an installer flag names a system; of several such flags the last one counts.
   */
  platform: InstallerPlatform | null
  skipJre: boolean
  plugins: boolean
  /**
   * Packages without Maven's `clean` and leaves out `prepare-resources`, unless that is wanted for
   * another reason.
   */
  quick: boolean
  patch: boolean
  /** No argument sets it: a patch leaves the packages of the staging folder as they are. */
  skipStagingDeps: boolean
  portableDir: string
  stagingDir: string
  help: boolean
}

const windowsFolders = {
  portable: process.env.KELVARIN_PORTABLE_DIR ?? "D:\\kelvarin-portable",
  staging: process.env.KELVARIN_STAGING_DIR ?? "D:\\kelvarin-archive-staging",
}

function defaultFolders(): { readonly portable: string; readonly staging: string } {
  if (process.platform === "win32") return windowsFolders
  // An empty HOME falls back as well; otherwise the folders would be relative to wherever the
  // build was started.
  const home = process.env.HOME || "/tmp"
  return { portable: join(home, "kelvarin-portable"), staging: join(home, "kelvarin-archive-staging") }
}

type Changes = Partial<BuildOptions>

/**
 * Notes only the platform; the steps of `--full` that go with it are added once all arguments are
 * read.
 */
const installer = (platform: InstallerPlatform): Changes => ({ installer: true, platform })

/**
 * No entry sets an option back to false, so flags add up in any order. Only the platform and the
 * two folders depend on which argument comes last.
 */
const flags: Readonly<Record<string, Changes>> = {
  "--help": { help: true },
  "-h": { help: true },
  "--full": { java: true, web: true, resources: true, renderer: true, plugins: true },
  "--quick": { quick: true, java: true, web: true, renderer: true, portable: true, skipJre: true },
  "--patch": { patch: true, portable: true, skipJre: true, java: true, web: true, renderer: true },
  "--patch-java": { patch: true, portable: true, skipJre: true, java: true },
  "--patch-web": { patch: true, portable: true, skipJre: true, web: true, renderer: true },
  "--plugins": { plugins: true },
  "--java": { java: true },
  "--web": { web: true },
  "--resources": { resources: true },
  "--build-java": { buildJavaInResources: true },
  "--renderer": { renderer: true },
  "--portable": { portable: true },
  "--win": installer("win"),
  "--mac": installer("mac"),
  "--linux": installer("linux"),
  "--skip-jre": { skipJre: true },
}

/**
 * The "=" belongs to the prefix, so `--portable-dir` followed by a space and a path is reported as
 * two unknown arguments.
 */
const pathOptions = { "--portable-dir=": "portableDir", "--staging-dir=": "stagingDir" } as const

export function parseBuildOptions(args: readonly string[]): BuildOptions {
  const folders = defaultFolders()
  const options: BuildOptions = {
    java: false,
    web: false,
    resources: false,
    buildJavaInResources: false,
    renderer: false,
    installer: false,
    portable: false,
    platform: null,
    skipJre: false,
    plugins: false,
    quick: false,
    patch: false,
    skipStagingDeps: false,
    portableDir: folders.portable,
    stagingDir: folders.staging,
    help: false,
  }
  for (const argument of args) {
    const path = Object.entries(pathOptions).find(([prefix]) => argument.startsWith(prefix))
    // Cuts off the prefix only, so a path may contain "=" itself: `--portable-dir=a=b` gives
    // "a=b".
    if (path) options[path[1]] = argument.slice(path[0].length)
    else if (Object.hasOwn(flags, argument)) Object.assign(options, flags[argument])
    else console.warn(`Unknown argument: ${argument} (use --help)`)
  }
  // `--full` has no platform among its changes, so the one chosen before stays.
  if (options.installer) Object.assign(options, flags["--full"])
  // A portable folder needs a page to pack: `--portable --java` gets web, renderer and resources
  // too. Whoever names `--web` has chosen the steps already, and a patch such as `--patch-java`
  // must not grow into a full build.
  if (options.portable && !options.web && !options.patch) {
    Object.assign(options, { web: true, renderer: true, resources: true })
  }
  return options
}

/**
 * Printed in this order. The first text goes beside the flag and further ones go below it, at the
 * same column.
 */
const descriptions: readonly (readonly [flag: string, ...lines: string[]])[] = [
  ["--full", "Java + web + resources + copy renderer (recommended for releases)"],
  [
    "--quick",
    "Dev iteration: java + web + portable only (~3–5 min). Skips plugins,",
    "JRE rebuild, and prepare-resources when quendle.jar already exists.",
  ],
  [
    "--patch",
    "Fast update of an EXISTING portable folder (~1–3 min). Use with",
    "--patch-java and/or --patch-web (default: both).",
  ],
  ["--patch-java", "Patch only quendle.jar (backend fix, ~60–90s). Restart app after."],
  ["--patch-web", "Patch only the application archive (UI fix, ~1–2 min), no backend build"],
  ["--java", "Package the desktop application module with Maven → quendle.jar"],
  ["--web", "Build the page for the desktop"],
  ["--resources", "prepare-resources: the ontology server, its plugins and the programs beside it"],
  ["--resources --build-java", "Same, but run Maven when quendle.jar is missing"],
  ["--renderer", "Copy the page build → renderer/dist"],
  ["--win | --mac | --linux", "Run the installer builder for that platform (implies --full steps)"],
  ["--portable", "Pack the application archive into a portable folder (no installer)"],
  ["--portable-dir=PATH", `Portable output root (default: ${windowsFolders.portable} on Windows)`],
  ["--staging-dir=PATH", `Archive staging folder (default: ${windowsFolders.staging})`],
  ["--skip-jre", "Pass through to prepare-resources (skip JRE download/jlink)"],
  [
    "--plugins",
    "Build plugin bundles → resources/backend/plugin-bundles",
    "(seeded into the local database on first desktop run)",
  ],
]

const command = "npm run build-desktop --"
const examples = [
  "--full --resources --plugins --portable",
  "--full --win",
  "--quick --portable-dir=PATH",
  "--patch-java --portable-dir=PATH",
  "--patch-web --portable-dir=PATH",
]

export function usageText(): string {
  // A flag of 20 or more characters is not padded and gets one space instead, so that it does not
  // run into its text: "--resources --build-java" has 24, while "--portable-dir=PATH" has 19 and
  // still fits.
  const column = 20
  const entries = descriptions.flatMap(([flag, first = "", ...others]) => [
    `  ${flag.padEnd(column)}${flag.length >= column ? " " : ""}${first}`,
    ...others.map(line => `  ${" ".repeat(column)}${line}`),
  ])
  return [
    "",
    "Kelvarin Studio desktop build",
    "",
    "Flags (combine as needed):",
    ...entries,
    "",
    "Examples:",
    ...examples.map(example => `  ${command} ${example}`),
    "",
  ].join("\n")
}
