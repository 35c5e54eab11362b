/*
 * Holds the single entry for the plugin marketplace; the dot for plugin updates is drawn by the
 * menu bar.
 */
import { editorCommands } from "../model/commands.ts"
import { CommandItem } from "./CommandItem.tsx"
import { MenuPanel } from "./MenuPanel.tsx"
import type { MenuProps } from "./menuPanels.ts"

export function ToolsMenu({ close }: MenuProps) {
  return (
    <MenuPanel label="Tools">
      <CommandItem command={editorCommands.pluginMarketplace} close={close} />
    </MenuPanel>
  )
}
