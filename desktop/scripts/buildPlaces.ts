import { dirname, join } from "node:path"
import { fileURLToPath } from "node:url"

/** The desktop application's sources; another tree can be built by naming it. */
export const APP_DIR = process.env.KELVARIN_APP_DIR ?? fileURLToPath(new URL("../..", import.meta.url))

/**
 * Where a backend written in Java has its modules, and how they are called. This project's own backend is none:
 * `prepare-resources` lays it out, and without `KELVARIN_JAVA_ROOT` there is nothing to build.
 */
export const hasJavaBackend = process.env.KELVARIN_JAVA_ROOT !== undefined
const javaSettings = {
  root: process.env.KELVARIN_JAVA_ROOT ?? dirname(APP_DIR),
  desktop: process.env.KELVARIN_JAVA_DESKTOP ?? "desktop-app",
  rules: process.env.KELVARIN_JAVA_RULES ?? "swrl-service",
}

export const REPO_ROOT = javaSettings.root
export const DESKTOP_JAVA = join(REPO_ROOT, javaSettings.desktop)
export const javaModules = {
  shared: ["shared-models", "shared-utils"],
  editor: ["auth-service", "editor-service"],
  plugins: "plugin-service",
  rules: javaSettings.rules,
} as const

const resources = (path: string) => join(APP_DIR, "resources/backend", path)

export const backendFolder = resources("")
export const ownServer = resources("server/ontology-server/program.js")
export const DESKTOP_JAR_SRC = join(DESKTOP_JAVA, `target/${javaSettings.desktop}-1.0.0.jar`)
export const DESKTOP_JAR_DEST = resources("jars/quendle.jar")
export const DESKTOP_LIB_SRC = join(DESKTOP_JAVA, "target/lib")
export const DESKTOP_LIB_DEST = resources("lib")
export const SWRL_JAR_SRC = join(REPO_ROOT, javaSettings.rules, `target/${javaSettings.rules}-1.0.0.jar`)
export const SWRL_JAR_DEST = resources("jars/ambrith.jar")

export const WEBVIEW = join(APP_DIR, "renderer")
export const WEBVIEW_DIST = join(APP_DIR, "build/page")
export const RENDERER_DIST = join(APP_DIR, "renderer/dist")

export const PLUGINS_ROOT = join(APP_DIR, "plugins")
export const PLUGIN_BUNDLES_DIR = resources("plugin-bundles")
export const PLUGINS_MANIFEST_SRC = join(APP_DIR, "desktop/scripts/plugins-manifest.json")

/** Where the installer builder leaves installers and unpacked builds. */
export const installerOutput = join(APP_DIR, "build/installers")
