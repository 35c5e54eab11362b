import * as React from "react"
import * as ReactDOM from "react-dom"
import { authenticatedFetch, getAuthHeaders } from "../core/hostEnvironment.ts"

const iconsOfPlugins = ["Check", "X", "AlertCircle", "Loader2", "Play", "Save"]

/**
 * Gives plugin bundles the page's own libraries, so that their components work inside the page's. Wait for it
 * before running a bundle: the whole icon set is large and comes after the first screen.
 */
export async function publishPluginGlobals(): Promise<void> {
  Object.assign(window, { authenticatedFetch, getAuthHeaders, React, ReactDOM })
  const { default: icons } = await import("lucide-react/dist/cjs/lucide-react.js")
  Object.assign(window, { LucideReact: icons })
  const missing = iconsOfPlugins.filter(name => !(name in icons))
  if (missing.length > 0) console.warn("[Globals] Icons missing for plugins:", missing.join(", "))
}
