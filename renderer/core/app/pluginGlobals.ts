import * as icons from "lucide-react"
import * as React from "react"
import * as ReactDOM from "react-dom"
import { authenticatedFetch, getAuthHeaders } from "../hostEnvironment.ts"

const iconsOfPlugins = ["Check", "X", "AlertCircle", "Loader2", "Play", "Save"]

/** Gives plugin bundles the page's own libraries, so that their components work inside the page's. */
export function publishPluginGlobals(): void {
  Object.assign(window, { authenticatedFetch, getAuthHeaders, React, ReactDOM, LucideReact: icons })
  const missing = iconsOfPlugins.filter(name => !(name in icons))
  if (missing.length > 0) console.warn("[Globals] Icons missing for plugins:", missing.join(", "))
}
