import * as React from "react"
import * as DOM from "react-dom"
import { createRoot, hydrateRoot } from "react-dom/client"
import { authenticatedFetch, getAuthHeaders } from "../core/hostEnvironment.ts"
import { alsoPreload } from "../ui/screenOnDemand.tsx"

const iconsOfPlugins = ["Check", "X", "AlertCircle", "Loader2", "Play", "Save"]

/** Gives plugin bundles the page's own libraries, so that their components work inside the page's. */
export function publishPluginGlobals(): void {
  const ReactDOM = { ...DOM, createRoot, hydrateRoot }
  Object.assign(window, { authenticatedFetch, getAuthHeaders, React, ReactDOM })
}

/** The whole icon set is large and needed by bundles alone. */
const loadIconSet = alsoPreload(() => import("lucide-react/dist/cjs/lucide-react.js"))

/** Wait for it before a bundle runs. */
export async function publishIconSet(): Promise<void> {
  const { default: icons } = await loadIconSet()
  Object.assign(window, { LucideReact: icons })
  const missing = iconsOfPlugins.filter(name => !(name in icons))
  if (missing.length > 0) console.warn("[Globals] Icons missing for plugins:", missing.join(", "))
}
