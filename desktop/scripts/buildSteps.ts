/*
 * Holds the single steps of the build: they call Maven, npm and vite and copy what these leave
 * into the application's resources and the renderer's folder. Steps know of each other only
 * through files, as when `copyRenderer` takes the page that `buildWeb` has left. After a tool has
 * run, its result is looked for on disk, and a missing one is thrown as an error that names the
 * path.
 */
import { copyFileSync, existsSync, readdirSync, readFileSync, rmSync } from "node:fs"
import { dirname, join } from "node:path"
import { type BuildOptions, systems } from "./buildOptions.ts"
import {
  APP_DIR,
  DESKTOP_JAR_DEST,
  DESKTOP_JAR_SRC,
  DESKTOP_JAVA,
  DESKTOP_LIB_DEST,
  DESKTOP_LIB_SRC,
  javaModules,
  PLUGIN_BUNDLES_DIR,
  PLUGINS_MANIFEST_SRC,
  PLUGINS_ROOT,
  RENDERER_DIST,
  REPO_ROOT,
  SWRL_JAR_DEST,
  SWRL_JAR_SRC,
  WEBVIEW_DIST,
} from "./buildPlaces.ts"
import { copyDir, ensureDir, run } from "./run.ts"
import { describeProblem } from "./swrlJar.ts"

/** The rule service runs on this Java. */
const rulesJava = 17

/**
 * `modules` is only for the label; what Maven builds is decided by `cwd` and `args`.
 */
function maven(cwd: string, modules: string, ...args: readonly string[]): void {
  run(["mvn", "-q", ...args], { label: `Maven: ${modules}`, cwd })
}

/**
 * The label gets its names with spaces, but `-pl` wants them with commas alone, which is what
 * `join()` without an argument gives.
 */
const install = (modules: readonly string[]) =>
  maven(REPO_ROOT, modules.join(", "), "-pl", modules.join(), "install", "-DskipTests")

const packageGoals = (clean: boolean) => [...(clean ? ["clean"] : []), "package", "-DskipTests"]

export function buildJava(quick: boolean): void {
  // `-N` installs the root's descriptor without its modules. The separate Maven runs below find
  // it, and the modules installed before them, in the local repository, so the order of these
  // calls matters.
  maven(REPO_ROOT, "root descriptor", "-N", "install")
  install(javaModules.shared)
  install(javaModules.editor)
  maven(join(REPO_ROOT, javaModules.plugins), javaModules.plugins, "install", "-DskipTests")
  maven(DESKTOP_JAVA, "desktop application", ...packageGoals(!quick))
  takeDesktopJar("The backend build")

  const { rules } = javaModules
  // A module may take its Java level from any of these properties, and values on the command line
  // go before those in its descriptor.
  const level = ["java.version", "maven.compiler.release", "maven.compiler.source", "maven.compiler.target"]
  const levels = level.map(name => `-D${name}=${rulesJava}`)
  // `-am` also builds the modules that the rule service depends on, in the same run and therefore
  // for the same Java.
  maven(REPO_ROOT, `${rules} (Java ${rulesJava})`, "-pl", rules, "-am", ...packageGoals(!quick), ...levels)
  requireBuilt(SWRL_JAR_SRC, "The backend build")
  // Checked before copying, so that a jar which needs a newer Java does not replace the one in the
  // resources.
  const problem = describeProblem(SWRL_JAR_SRC, rulesJava)
  if (problem) throw new Error(problem)
  // The folder "jars" exists by now because `takeDesktopJar` has created it for its own jar.
  copyFileSync(SWRL_JAR_SRC, SWRL_JAR_DEST)
  console.log(`  ✓  ambrith.jar → ${SWRL_JAR_DEST}`)
}

/** The short way for a change in the editor's part of the backend. */
export function buildJavaPatch(): void {
  // A list with the last module only, "editor-service"; the other modules are taken as an earlier
  // build installed them.
  install(javaModules.editor.slice(-1))
  maven(DESKTOP_JAVA, "desktop application", ...packageGoals(true))
  takeDesktopJar("The patch build")
}

function takeDesktopJar(build: string): void {
  requireBuilt(DESKTOP_JAR_SRC, build)
  ensureDir(dirname(DESKTOP_JAR_DEST))
  copyFileSync(DESKTOP_JAR_SRC, DESKTOP_JAR_DEST)
  console.log(`  ✓  quendle.jar → ${DESKTOP_JAR_DEST}`)
  copyDesktopLibs(DESKTOP_LIB_SRC, DESKTOP_LIB_DEST)
}

function requireBuilt(path: string, build: string): void {
  if (!existsSync(path)) throw new Error(`${build} did not leave ${path}`)
}

/** Libraries whose licence keeps them outside of the jar. */
export function copyDesktopLibs(srcDir: string, destDir: string): void {
  // Emptied first, since a library that the application has dropped would otherwise stay beside
  // the new ones.
  rmSync(destDir, { recursive: true, force: true })
  if (!existsSync(srcDir)) {
    throw new Error(`Missing LGPL lib folder ${srcDir}. Package the desktop application module first.`)
  }
  ensureDir(destDir)
  for (const entry of readdirSync(srcDir, { withFileTypes: true })) {
    // Takes jars that lie directly in the folder; a "notes.txt" or a subfolder is passed over.
    if (!entry.isDirectory() && entry.name.endsWith(".jar"))
      copyFileSync(join(srcDir, entry.name), join(destDir, entry.name))
  }
  console.log(`  ✓  lib/ → ${destDir}`)
}

export function buildPlugins(): void {
  const plugins: readonly { readonly pluginId: string }[] = JSON.parse(
    readFileSync(PLUGINS_MANIFEST_SRC, "utf8"),
  )
  // Removes the bundles of plugins that the manifest no longer names.
  rmSync(PLUGIN_BUNDLES_DIR, { recursive: true, force: true })
  ensureDir(PLUGIN_BUNDLES_DIR)
  copyFileSync(PLUGINS_MANIFEST_SRC, join(PLUGIN_BUNDLES_DIR, "plugins-manifest.json"))
  for (const { pluginId } of plugins) {
    const folder = join(PLUGINS_ROOT, pluginId)
    if (!existsSync(folder)) throw new Error(`Plugin source not found: ${folder}`)
    if (!existsSync(join(folder, "node_modules"))) {
      run(["npm", "install", "--no-package-lock", "--no-audit", "--no-fund"], {
        label: `Install packages: ${pluginId}`,
        cwd: folder,
      })
    }
    run(["npm", "run", "build"], { label: `Build plugin: ${pluginId}`, cwd: folder })
    // This one file is all that is taken over, so a plugin's build has to put everything it needs
    // into it.
    const bundle = join(folder, "dist/index.js")
    if (!existsSync(bundle)) throw new Error(`Plugin bundle missing after build: ${bundle}`)
    ensureDir(join(PLUGIN_BUNDLES_DIR, pluginId))
    copyFileSync(bundle, join(PLUGIN_BUNDLES_DIR, pluginId, "index.js"))
    console.log(`  ✓  ${pluginId} → plugin-bundles/${pluginId}/index.js`)
  }
  console.log(`  ✓  ${plugins.length} plugins bundled for offline desktop`)
}

export function buildWeb(): void {
  // This one package stands for the whole installation: if it is there, nothing is installed.
  if (!existsSync(join(APP_DIR, "node_modules/@vitejs/plugin-react"))) {
    run(["npm", "ci", "--no-audit", "--no-fund"], { label: "Install the page's packages", cwd: APP_DIR })
  }
  // `--no-install` keeps npx from fetching another vite when the project has none. `--emptyOutDir`
  // clears the folder even where it lies outside of vite's root, so no files of an earlier page
  // remain.
  run(
    [
      ...(["npx", "--no-install", "vite", "build"] as const),
      ...["--config", "renderer/vite.config.ts", "--outDir", WEBVIEW_DIST, "--emptyOutDir"],
    ],
    { label: "Build the page", cwd: APP_DIR },
  )
  if (!existsSync(join(WEBVIEW_DIST, "index.html"))) {
    throw new Error(`Missing ${join(WEBVIEW_DIST, "index.html")} after web build`)
  }
}

export function copyRenderer(): void {
  // Comes before the removal, so that a missing page build leaves the copy from last time in
  // place.
  if (!existsSync(WEBVIEW_DIST)) throw new Error(`Run --web first; missing ${WEBVIEW_DIST}`)
  rmSync(RENDERER_DIST, { recursive: true, force: true })
  copyDir(WEBVIEW_DIST, RENDERER_DIST)
  console.log("  ✓  renderer/dist synced from webview-src/dist")
}

export function runPrepareResources({
  buildJavaInResources,
  skipJre,
  platform,
}: Pick<BuildOptions, "buildJavaInResources" | "skipJre" | "platform">): void {
  // Both flags are passed on only when set. A chosen platform travels as `TARGET_PLATFORM` under
  // Node's name for it, so "win" becomes "win32"; without one the variable is not set here.
  const args = [...(buildJavaInResources ? ["--build-java"] : []), ...(skipJre ? ["--skip-jre"] : [])]
  run([process.execPath, "--import", "tsx", "desktop/scripts/prepare-resources.ts", ...args], {
    label: "prepare-resources",
    cwd: APP_DIR,
    ...(platform && { env: { TARGET_PLATFORM: systems[platform] } }),
  })
}
