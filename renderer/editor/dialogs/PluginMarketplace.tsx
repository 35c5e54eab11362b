/*
 * Shows the plugin marketplace, whose code is imported on demand, and passes it the store's
 * install and uninstall functions.
 */
import { screenOnDemand } from "../../ui/screenOnDemand.tsx"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import type { ScreenDialog } from "./ScreenDialog.ts"

/**
 * Created once at module level; made inside Dialog, it would be a new component type on each
 * render and lose its state.
 */
const Marketplace = screenOnDemand(
  async () => (await import("../../plugins/marketplace/PluginMarketplace.tsx")).PluginMarketplace,
)

export const pluginMarketplace: ScreenDialog = {
  outlivesOntology: true,
  Dialog({ onClose }) {
    const { installPluginTab, uninstallPluginTab } = useEditorScreenStore().getState()
    return (
      <Marketplace
        onClose={onClose}
        onInstall={installPluginTab}
        onUninstall={uninstallPluginTab}
        installedPlugins={useEditorScreen(model => model.installedPlugins)}
      />
    )
  },
}
