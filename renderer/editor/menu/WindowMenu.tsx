/*
 * Leads to the places outside the editor, to built-in plugins whose tabs are hidden, and to the
 * developer tools and appearance. The plugin entries are worked out from the visible tabs at each
 * render, so a plugin leaves the list once its tab is shown. The dividers depend on what stands
 * above them.
 */
import { BUILT_IN_PLUGIN_IDS } from "../../plugins/pluginIds.ts"
import { MenuDivider, MenuItem } from "../../ui/Menu.tsx"
import { editorCommands } from "../model/commands.ts"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"
import { builtInPlugins } from "../plugins/builtInPlugins.ts"
import { CommandItem } from "./CommandItem.tsx"
import { MenuPanel } from "./MenuPanel.tsx"
import type { MenuProps } from "./menuPanels.ts"

export function WindowMenu({ close }: MenuProps) {
  const { projectDashboard, workspaceSelection, developerTools, appearance } = editorCommands
  // One of the two places is enough for the divider below them.
  const hasPlaces = useEditorScreen(
    model => projectDashboard.isOffered(model) || workspaceSelection.isOffered(model),
  )
  const store = useEditorScreenStore()
  const visibleTabs = useEditorScreen(model => model.visibleTabs)
  // Plugins are listed by id but visibleTabs holds tabs, hence the lookup. The order is that of
  // BUILT_IN_PLUGIN_IDS; with no tab hidden the list is empty and its divider goes too.
  const hiddenPlugins = BUILT_IN_PLUGIN_IDS.filter(id => !visibleTabs.includes(builtInPlugins[id].tab))
  return (
    <MenuPanel label="Window">
      <CommandItem command={projectDashboard} close={close} />
      <CommandItem command={workspaceSelection} close={close} />
      {hasPlaces && <MenuDivider />}
      {hiddenPlugins.map(id => {
        const { label, icon: Icon } = builtInPlugins[id]
        return (
          <MenuItem
            key={id}
            icon={<Icon size={13} />}
            onClick={() => {
              // Takes the plugin's id, not the tab that the filter compared.
              store.getState().showPluginTab(id)
              close()
            }}
          >
            {label}
          </MenuItem>
        )
      })}
      {hiddenPlugins.length > 0 && <MenuDivider />}
      <CommandItem command={developerTools} close={close} />
      <CommandItem command={appearance} close={close} />
    </MenuPanel>
  )
}
