import * as React from "react"
import * as DOM from "react-dom"
import { createRoot, hydrateRoot } from "react-dom/client"
import { authenticatedFetch, getAuthHeaders } from "../core/hostEnvironment.ts"

const iconsOfPlugins = ["Check", "X", "AlertCircle", "Loader2", "Play", "Save"]

/** Gives plugin bundles the page's own libraries, so that their components work inside the page's. */
export function publishPluginGlobals(): void {
  const ReactDOM = { ...DOM, createRoot, hydrateRoot }
  Object.assign(window, { authenticatedFetch, getAuthHeaders, React, ReactDOM })
}

/** The whole icon set is large and needed by bundles alone: wait for it before one runs. */
export async function publishIconSet(): Promise<void> {
  const { default: icons } = await import("lucide-react/dist/cjs/lucide-react.js")
  Object.assign(window, { LucideReact: icons })
  const missing = iconsOfPlugins.filter(name => !(name in icons))
  if (missing.length > 0) console.warn("[Globals] Icons missing for plugins:", missing.join(", "))
}
